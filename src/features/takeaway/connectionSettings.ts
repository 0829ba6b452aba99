/*
 * Lets staff set up, check and restart the relay's connection. The section always offers the
 * settings dialog, which holds the form on the desktop platform and just a notice elsewhere.
 * Saving or removing writes to `configuration`, and the section reads the same source, so the
 * status and restart items depend on whether settings exist. The form also lists the restaurants
 * that the integration reports, as a help in checking their ids; that list is never saved.
 */
import { asyncRequestEach, requestResult } from "../../fennic/asyncRequest.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { formField } from "../../form/field.ts";
import type { FormField } from "../../form/field.ts";
import { textInput } from "../../form/fieldOperations.ts";
import { makeForm, queryValidated } from "../../form/form.ts";
import { formGroup, formGroupNoWrap, formHeading, groupFieldTight } from "../../form/formLayout.ts";
import { groupTextField, requiredSignClass } from "../../form/mdcTextField.ts";
import { recordForm } from "../../form/recordForm.ts";
import { fieldTextCodecInt } from "../../form/textCodec.ts";
import { requireNonEmptyText } from "../../form/validations.ts";
import { translateText } from "../../i18n/texts.ts";
import { withFieldId } from "../../ui/action.ts";
import { dialogButton } from "../../ui/buttons.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, makeSimpleDialog } from "../../ui/dialog.ts";
import { listDivider, paragraph } from "../../ui/elements.ts";
import { formDialog } from "../../ui/formDialog.ts";
import { settingsNavigationItem, settingsStatusItem } from "../../ui/settingsItems.ts";
import { multilineText } from "../../ui/textLines.ts";
import { isDesktopPlatform } from "./integrationRecord.ts";
import type { TakeawayIntegration } from "./integrationRecord.ts";
import { defaultConnectionSettings } from "./integrationSettings.ts";
import { connectionStatusText } from "./statusIndicators.ts";
import "./takeaway.css";

/**
 * For the text fields only. The port is a number and goes without this check.
 */
const required = { validations: [requireNonEmptyText] };
/**
 * The fields match the stored settings, so that a validated form can be written to the
 * configuration as it is.
 */
const connectionForm = recordForm({
  moraineAddress: formField<string>(),
  takeawayAddress: formField<string>(),
  tconnectHost: formField<string>(),
  tconnectPort: formField<number>(),
});

/** As support staff copy them: the marks show where a blank has slipped in. */
function tconnectRestaurants({ readTConnectRestaurants }: TakeawayIntegration): void {
  // A failed read counts as no restaurants, so the rest of the form stays usable without the list.
  const read = asyncRequestEach(constDyn(() => readTConnectRestaurants().catch(() => [])));
  // Until the answer is there the list is taken as empty. Afterwards there is one line for each
  // restaurant, with blanks in the id turned into "@": an id of "ab 12" shows as 'ab@12'.
  el("div", [withClass("relay-form__ids")], () =>
    dynWidgetWith(read.map(requestResult), (known = []) =>
      multilineText(known.map(({ name, uuid }) => `${name}:'${uuid.replaceAll(" ", "@")}'`).join("\n")),
    ),
  );
}

/** Where the relay finds the programs that it connects. */
function takeawayConnectionForm(takeaway: TakeawayIntegration, close: () => void): void {
  const { configuration, environment } = takeaway;
  // Saved settings win. The defaults for the environment only fill the form, and nothing is stored
  // until it is saved.
  const initial = configuration.read() ?? defaultConnectionSettings(environment);
  const form = makeForm(["Settings", "Takeaway"], connectionForm, {
    moraineAddress: { ...required, initial: initial.moraineAddress },
    takeawayAddress: { ...required, initial: initial.takeawayAddress },
    tconnectHost: { ...required, initial: initial.tconnectHost },
    tconnectPort: { initial: initial.tconnectPort },
  });
  // Combines the four fields into one result, either a whole record or a failure, so settings are
  // never stored in part.
  const settings = queryValidated(form);
  const save = (): void => {
    // Read at the moment of saving, so it has the latest input. Settings that fail validation
    // aren't written, and the stored ones stay as they were.
    const entered = settings.read();
    if (entered.ok) configuration.write(entered.value);
    close();
  };
  // Undefined is how missing settings are stored. `isSet` below turns false with it, and the form
  // starts from the defaults again next time.
  const remove = (): void => {
    configuration.write(undefined);
    close();
  };
  // The two addresses differ only in heading and field. The class merely marks the field as
  // required; the check itself comes from `required`.
  const address = (heading: string, field: FormField<string>): void => {
    formHeading(() => text(heading));
    const label = translateText("views.settings.takeawayIntegration.address");
    formGroup(() => groupTextField({ field: textInput(field), label, inputMode: "url", props: [requiredSignClass] }));
  };

  // Cancelling only closes the dialog, so what was typed is dropped and the configuration isn't
  // touched.
  const dialog = {
    title: translateText("views.settings.takeawayIntegration.configuration"),
    submit: save,
    close: withFieldId("Settings.Takeaway.cancel", close),
    // An extra button beside save and cancel. It acts at once, without asking again.
    others: () =>
      dialogButton(withFieldId("Settings.Takeaway.disconnect", remove), [], () =>
        text(translateText("generic.remove")),
      ),
    testId: "Settings.Takeaway",
    confirm: translateText("generic.save"),
  };
  formDialog(dialog, () => {
    formHeading(() => text("T-Connect"));
    formGroup([formGroupNoWrap], () => {
      const host = translateText("views.settings.takeawayIntegration.addressIP");
      groupTextField({ field: textInput(form.tconnectHost), label: host, props: [requiredSignClass] });
      const port = translateText("views.settings.takeawayIntegration.port");
      // The form holds a number while the input holds text; the codec converts between them.
      const field = textInput(form.tconnectPort, fieldTextCodecInt);
      groupTextField({ field, label: port, inputMode: "numeric" }, groupFieldTight);
    });
    address("Korvane", form.moraineAddress);
    address("Takeaway", form.takeawayAddress);
    formHeading(() => text(translateText("views.settings.takeawayIntegration.tconnectIds")));
    tconnectRestaurants(takeaway);
  });
}

/**
 * Shown in place of the form on other platforms, with nothing to fill in and closing as the only
 * action.
 */
const onlyOnDesktop = (close: () => void): void =>
  dialogSurface(() => {
    dialogTitle(() => text(translateText("views.settings.takeawayIntegration.configuration")));
    dialogContent(() =>
      paragraph(() => text(translateText("views.settings.takeawayIntegration.onlyVentarroDesktopWarning"))),
    );
    dialogClose(close, translateText("generic.cancel"));
  });

/** The relay's settings and, once there are some, how it is. */
export function takeawayConnectionSettingsSection(takeaway: TakeawayIntegration): void {
  const { configuration, connectionStatus, statusIndicator, platform } = takeaway;
  // Derived from the live configuration and not read once, so both the text of the first item and
  // the items below follow a save or a removal.
  const isSet = configuration.dynamic.map((settings) => settings !== undefined);
  // The platform is checked when the dialog opens. The item itself is offered everywhere.
  settingsNavigationItem({
    id: "Takeaway.edit",
    title: translateText("views.settings.takeawayIntegration.tconnectConfiguration"),
    secondary: isSet.map((is) => (is ? translateText("views.settings.takeawayIntegration.configurationSet") : "")),
    run: makeSimpleDialog((close) =>
      isDesktopPlatform(platform) ? takeawayConnectionForm(takeaway, close) : onlyOnDesktop(close),
    ),
  });
  // Without settings there is no connection to report on or restart, so these items are left out.
  whenDyn(isSet, () => {
    listDivider();
    settingsStatusItem({
      title: translateText("views.settings.takeawaySettings.status"),
      secondary: () => connectionStatusText(connectionStatus),
      status: statusIndicator,
    });
    listDivider();
    settingsNavigationItem({
      id: "Takeaway.restart",
      title: translateText("views.settings.takeawaySettings.restart"),
      secondary: translateText("views.settings.takeawaySettings.makeSureTConnectTurnedOff"),
      // A counter and not a flag: each tap gives a new value, so a second restart is a change just
      // as the first was, and nothing has to be reset in between.
      run: () => connectionStatus.forceReconnect.modify((count) => count + 1),
    });
  });
}
