import "./fulfillmentTimeDialog.css";
import type { Day } from "../core/day.ts";
import { formatTimeHM, localDateTimeToUtc } from "../core/localDateTime.ts";
import type { LocalDateTime, TZLabel } from "../core/localDateTime.ts";
import { writeJsonText } from "../core/jsonText.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../fennic/dom/dynWidget.ts";
import { attr, withClass } from "../fennic/dom/props.ts";
import { combine, dynChanges, holdDyn, holdUniqDyn, sampleDynWith } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { constRef, newRef, Ref } from "../fennic/ref.ts";
import { refLike } from "../form/fieldOperations.ts";
import { mdcDateSelect } from "../form/mdcSelect.ts";
import { translateText } from "../i18n/texts.ts";
import type { FulfillmentTimeChoice } from "../model/checkout/fulfillmentTime.ts";
import { FulfillmentTimeId } from "../model/checkout/orderDraft.ts";
import { withFieldId } from "./action.ts";
import { tabIndex, testIdAttr } from "./attributes.ts";
import { dialogClose, dialogContent, dialogSurface, dialogWhileJust } from "./dialog.ts";
import { lineBreak } from "./elements.ts";
import { makeTile, selectableTilesGrid } from "./tiles.ts";
import type { TilesGridItem, TileValue } from "./tiles.ts";

interface FulfillmentTimeDialogOptions {
  /** The dialog is open while this holds a value. */
  readonly dialogStatus: Ref<true | undefined>;
  /** The restaurant's. */
  readonly tzLabel: TZLabel;
  /** Whether other days can be chosen. */
  readonly preorderEnabled: boolean;
  readonly fulfillmentTimeChoices: Dynamic<readonly FulfillmentTimeChoice[]>;
  readonly isTablet: Dynamic<boolean>;
  readonly today: Dynamic<Day>;
  readonly submit: (choice: FulfillmentTimeChoice) => void;
}

type Choices = Dynamic<readonly FulfillmentTimeChoice[]>;

/** The same, except that nothing is asked when there is no choice. */
function askedWithChoices({ dialogStatus, fulfillmentTimeChoices }: FulfillmentTimeDialogOptions) {
  const asked = sampleDynWith(
    (choices, status: true | undefined) => (choices.length > 0 ? status : undefined),
    fulfillmentTimeChoices,
    dynChanges(dialogStatus.dynamic),
  );
  return new Ref(holdDyn(undefined, asked), dialogStatus.modify);
}

/** Asks when an order is wanted: one tap on a tile answers. */
export const fulfillmentTimeDialogWidget = (options: FulfillmentTimeDialogOptions): void =>
  dialogWhileJust(askedWithChoices(options), (_, close) => {
    let isAnswered = false; // the tiles can still be touched while the dialog fades out
    const submit = (choice: FulfillmentTimeChoice): void => {
      if (isAnswered) return;
      isAnswered = true;
      close();
      options.submit(choice);
    };
    const kinds = options.fulfillmentTimeChoices.map((choices) => kindsOf(choices));
    dynWidgetWith(holdUniqDyn(kinds), (kind) => {
      if (kind === "") return close();
      const size = kind === "both" ? "fulfillment-time-dialog__large" : "fulfillment-time-dialog__small";
      dialogSurface([withClass(`fulfillment-time-dialog ${size}`)], () => {
        dialogContent(() => sections({ ...options, submit }, kind));
        dialogClose(withFieldId("FulfillmentTimeDialog.close", close), translateText("generic.cancel"));
      });
    });
  });

const isAsap = ({ id }: FulfillmentTimeChoice): boolean => id.tag === "ASAP";
const isSpecific = (choice: FulfillmentTimeChoice): boolean => !isAsap(choice);
type Kinds = "" | "asap" | "specific" | "both";
function kindsOf(choices: readonly FulfillmentTimeChoice[]): Kinds {
  if (!choices.some(isSpecific)) return choices.length === 0 ? "" : "asap";
  return choices.some(isAsap) ? "both" : "specific";
}

function sections(options: FulfillmentTimeDialogOptions, kinds: Kinds): void {
  const { fulfillmentTimeChoices: choices, isTablet, preorderEnabled, submit, tzLabel } = options;
  const today = options.today.read();
  const day = newRef(today);
  const isToday = day.dynamic.map((chosen) => chosen === today);
  const dateFieldWhen = (shown: Dynamic<boolean>): void => {
    if (preorderEnabled) whenDyn(shown, () => dateField(day));
  };

  if (kinds === "both") dateFieldWhen(isTablet.map((isWide) => !isWide));
  el("div", [withClass("fulfillment-time-dialog__sections")], () => {
    const asap = choices.map((all) => all.filter(isAsap));
    const asapSection = (): void =>
      section({ title: translateText("order.requestedFulfillmentTime.asap"), choices: asap, submit });
    if (kinds === "both") whenDyn(isToday, asapSection);
    else if (kinds === "asap") asapSection();
    if (kinds === "asap") return;
    section({
      title: translateText("order.requestedFulfillmentTime.specific2"),
      besideTitle: () => dateFieldWhen(isTablet),
      choices: combine(choices, day.dynamic, (all, chosen) =>
        chosen === today ? all.filter(isSpecific) : halfHoursOf(chosen, tzLabel),
      ),
      submit,
    });
  });
}

function halfHoursOf(date: Day, zone: TZLabel): readonly FulfillmentTimeChoice[] {
  return Array.from({ length: 48 }, (_, i) => {
    const reading: LocalDateTime = { date, time: i * 1_800_000 };
    return {
      id: { tag: "SpecificTime", contents: localDateTimeToUtc(zone, reading) },
      name: formatTimeHM(reading),
      secondaryName: "",
    };
  });
}

const dateField = (day: Ref<Day>): void =>
  mdcDateSelect({
    field: refLike(day),
    outlined: true,
    // Left out of the tab order, or a phone would open its calendar together with the dialog.
    props: [tabIndex(-1), attr("aria-label", translateText("order.attributes.requestedFulfillmentTime2"))],
  });

interface SectionOptions {
  readonly title: string;
  readonly besideTitle?: () => void;
  readonly choices: Choices;
  readonly submit: (choice: FulfillmentTimeChoice) => void;
}
const section = ({ title, besideTitle = () => {}, choices, submit }: SectionOptions): void =>
  el("section", [withClass("fulfillment-time-dialog__section")], () => {
    el("div", [withClass("fulfillment-time-dialog__section__header")], () => {
      el("h2", [], () => text(title));
      besideTitle();
    });
    el("div", [withClass("fulfillment-time-dialog__section__content")], () =>
      dynWidgetWith(choices, (all) =>
        selectableTilesGrid<FulfillmentTimeChoice>({
          same: () => false,
          items: all.map((choice) => tileOf(choice, submit)),
          selection: constRef<FulfillmentTimeChoice | undefined>(undefined),
          gridProps: [withClass("tilesgrid--tiny_columns")],
        }),
      ),
    );
  });

function tileOf(
  choice: FulfillmentTimeChoice,
  submit: SectionOptions["submit"],
): TilesGridItem<TileValue<FulfillmentTimeChoice>> {
  const { id, name, secondaryName } = choice;
  return makeTile({
    value: { tag: "Action", run: () => submit(choice) },
    tooltip: isAsap(choice) ? `${translateText("order.requestedFulfillmentTime.asap")} ${name}` : name,
    testId: `NewOrder.fulfillmentTime.${writeJsonText(FulfillmentTimeId, id)}`,
    widget: () =>
      el(
        "span",
        [withClass("tilesgrid__tile-label tilesgrid__tile-label--centered"), testIdAttr("acceptConfirm")],
        () => {
          text(name);
          if (secondaryName === "") return;
          lineBreak();
          text(`(${secondaryName})`);
        },
      ),
  });
}
