import "../printing.css";
import { enumeration } from "../../../core/schema.ts";
import { makeChoiceRef, newChoiceRef } from "../../../fennic/choiceRef.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../../fennic/dom/keyedList.ts";
import type { KeyedItem } from "../../../fennic/dom/keyedList.ts";
import { dynAttr, dynClassWhen, onDomClick, withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { focusRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { checkboxInput, choiceFieldWithLabels } from "../../../form/fieldOperations.ts";
import { formCaption, formHeading } from "../../../form/formLayout.ts";
import { mdcCheckboxLabelled } from "../../../form/mdcCheckbox.ts";
import { mdcRadioGroupOptions } from "../../../form/mdcRadio.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { TextSize } from "../../../model/printing/orderFormat.ts";
import type { OrderFormatSection, TextStyle } from "../../../model/printing/orderFormat.ts";
import { withFieldId } from "../../../ui/action.ts";
import { ariaHidden } from "../../../ui/attributes.ts";
import { iconButton, mdcTextButton } from "../../../ui/buttons.ts";
import { listCol, listItemDiv, plainDiv, plainSpan, section, listColMain, pageColumn } from "../../../ui/elements.ts";
import { emptyState } from "../../../ui/emptyState.ts";
import { iconDelete, iconPrint } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { pageTabs } from "../../../ui/pageTabs.ts";
import { expandButton, insideRow, keepFromRow } from "../../../ui/rowButtons.ts";
import { saveFooter } from "../../../ui/saveFooter.ts";
import { moveArrayItem, sortableList } from "../../../ui/sortableList.ts";
import { toolbarIconButton } from "../../../ui/toolbar.ts";
import type { Session } from "../../session.ts";
import { printoutSettingsState } from "./printoutSettings.ts";
import type { OrderFormatEntry, PrintoutSettings, PrintoutSettingsEnv } from "./printoutSettings.ts";

type Kind = OrderFormatSection["tag"];
type WithoutPrefix<K, Prefix extends string> = K extends `${Prefix}${infer Rest}` ? Rest : never;

const labels: {
  readonly [K in Kind]: WithoutPrefix<PlainKey, "views.settings.printing.printer.orderFormatSections.">;
} = {
  OrderPlacementDateTime: "orderPlacementDateTime",
  OrderNumber: "orderNumber",
  OrderId: "orderId",
  RestaurantName: "restaurantName",
  ExternalOrderId: "externalOrderId",
  FulfillmentMethod: "fulfillmentMethod",
  TableNumber: "tableNumber",
  ServingPointDescription: "servingPointDescription",
  ServingAreaName: "servingAreaName",
  UserAcceptingOrder: "userAcceptingOrder",
  FulfillmentTime: "fulfillmentTime",
  UserBadge: "badge",
  CustomerPhoneNumber: "customerPhoneNumber",
  DeliveryAddress: "deliveryAddress",
  Items: "items",
  Discounts: "discounts",
  DeliveryCost: "deliveryCost",
  TotalCost: "totalCost",
  Tip: "tip",
  GeneratedCoupons: "generatedCoupons",
  PaymentMethod: "paymentMethod",
  VatId: "vatId",
  UserNote: "userNote",
  UserPreviousReview: "userPreviousReview",
  CrmContent: "crmContent",
};
const orderFormatSectionLabel = ({ tag }: OrderFormatSection): string =>
  translateText(`views.settings.printing.printer.orderFormatSections.${labels[tag]}`);
type Text = WithoutPrefix<PlainKey, "views.settings.printing.printer.editPrintoutSettings.">;
const pageText = (key: Text): string => translateText(`views.settings.printing.printer.editPrintoutSettings.${key}`);

/** No printout without dishes and the time. */
const isRemovableSection = ({ tag }: OrderFormatSection): boolean => tag !== "Items" && tag !== "FulfillmentTime";

// What can be chosen for a section

type Fields<K extends Kind> = Omit<Extract<OrderFormatSection, { readonly tag: K }>, "tag">;
/** Those of all kinds. A section has only its own kind's, and its controls ask for no others. */
interface SectionFields extends Fields<"FulfillmentTime">, Fields<"Items"> {}

/** One field of the ref's record as a ref of its own. */
const fieldRef = <T, K extends keyof T>(whole: Ref<T>, key: K): Ref<T[K]> =>
  focusRef({ get: (record) => record[key], set: (record, part) => ({ ...record, [key]: part }) }, whole);

const checkbox = (label: Text, value: Ref<boolean>): void =>
  plainDiv(() => mdcCheckboxLabelled(pageText(label), checkboxInput(value)));

function textStyleControl(groupName: string, style: Ref<TextStyle>): void {
  const sizes = makeChoiceRef(TextSize, constDyn(["Small", "Large"]), fieldRef(style, "size"));
  const sizeText = (size: TextSize): string => pageText(size === "Small" ? "textSize.small" : "textSize.large");
  formCaption(() => text(pageText("textStyle.caption")));
  plainDiv([withClass("printout-style")], () => {
    mdcRadioGroupOptions({ field: choiceFieldWithLabels(sizes, sizeText, TextSize), groupName });
    mdcCheckboxLabelled(pageText("bold"), checkboxInput(fieldRef(style, "bold")));
  });
}

function sectionControls({ key, orderFormatSection: { tag } }: OrderFormatEntry, fields: Ref<SectionFields>): void {
  const groupName = `orderFormatsection.textStyle.${key}`;
  const ofField = <K extends keyof SectionFields>(name: K): Ref<SectionFields[K]> => fieldRef(fields, name);
  if (tag === "FulfillmentTime") {
    const group = (heading: Text, name: "textStyle" | "asapTextStyle" | "onHourTextStyle"): void =>
      plainDiv(() => {
        formHeading(() => text(pageText(heading)));
        textStyleControl(`${groupName}.${pageText(heading)}`, ofField(name));
      });
    plainDiv([withClass("printout-styles")], () => {
      group("fulfillmentTime", "textStyle");
      group("asapLabel", "asapTextStyle");
      group("deadlineLabel", "onHourTextStyle");
    });
  } else textStyleControl(groupName, ofField("textStyle"));
  if (tag === "Items") {
    formCaption(() => text(pageText("displayedInformation")));
    checkbox("showSquareBeforeDish", ofField("showSquareBeforeItem"));
    checkbox("showDishCategory", ofField("showItemCategory"));
    checkbox("showDishPrice", ofField("showItemPrice"));
  }
  checkbox("separatorOnTop", ofField("separatorOnTop"));
}

// The sections that are printed

const dragHandle = (): void =>
  plainSpan([withClass("list-item__handle printout-entry__handle"), ariaHidden, onDomClick(keepFromRow)], () =>
    text(".. .. .. .. .."),
  );

/** The row reads like its section on paper. */
function displayedEntry(settings: PrintoutSettings, index: Dynamic<number>, first: OrderFormatEntry): KeyedItem {
  const { key, orderFormatSection } = first;
  const entry = focusRef<readonly OrderFormatEntry[], OrderFormatEntry>(
    {
      get: (all) => all.find((one) => one.key === key) ?? first,
      set: (all, changed) => all.map((one) => (one.key === key ? changed : one)),
    },
    settings.orderFormatSectionsRef,
  );
  const edited = fieldRef(entry, "orderFormatSection");
  const expanded = fieldRef(entry, "expanded");
  const toggle = (): void => expanded.modify((isOpen) => !isOpen);
  const styled = (holds: (style: TextStyle) => boolean, name: string) =>
    dynClassWhen(
      edited.dynamic.map(({ textStyle }) => holds(textStyle)),
      name,
    );
  const name = [
    withClass("list__col--main"),
    styled(({ size }) => size === "Large", "printout-entry__name--large"),
    styled(({ bold }) => bold, "printout-entry__name--bold"),
  ];
  return {
    tag: "li",
    props: [
      withClass("printout-entry"),
      dynClassWhen(
        edited.dynamic.map(({ separatorOnTop }) => separatorOnTop),
        "printout-entry--separator",
      ),
    ],
    body() {
      listItemLink(actionLink(toggle), [withClass("printout-entry__head")], () => {
        dragHandle();
        listCol(name, () => text(orderFormatSectionLabel(orderFormatSection)));
        if (isRemovableSection(orderFormatSection)) {
          const fieldId = index.map((place) => `EditPrintoutSettings.removeSection${place}`);
          iconButton(
            insideRow(() => settings.remove(key)),
            {
              icon: iconDelete,
              name: translateText("generic.remove"),
              props: [withClass("mdc-button--dense"), dynAttr("data-field-id", fieldId)],
            },
          );
        }
        expandButton(expanded.dynamic, toggle);
      });
      whenDyn(expanded.dynamic, () =>
        plainDiv([withClass("printout-entry__controls")], () =>
          sectionControls(first, edited as unknown as Ref<SectionFields>),
        ),
      );
    },
  };
}

function displayedInformation(settings: PrintoutSettings): void {
  const { dynamic: items, modify } = settings.orderFormatSectionsRef;
  const sortable = sortableList({
    handle: ".list-item__handle",
    draggable: ".printout-entry",
    onEnd: ({ oldDraggableIndex, newDraggableIndex }) =>
      modify((all) => moveArrayItem(oldDraggableIndex, newDraggableIndex, all)),
  });
  section(() =>
    keyedList({
      tag: "ul",
      props: [withClass("printout-entries"), sortable],
      items,
      keyOf: ({ key }) => key,
      render: (index, entry) => displayedEntry(settings, index, entry),
    }),
  );
}

// The others

function removedInformation({ removedOrderFormatSectionsRef, restore }: PrintoutSettings): void {
  const restoreButton = (index: number): void =>
    mdcTextButton(
      withFieldId("EditPrintoutSettings.restoreSection", () => restore(index)),
      [],
      () => text(pageText("restoreRemovedInformation")),
    );
  dynWidgetWith(removedOrderFormatSectionsRef.dynamic, (removed) => {
    if (removed.length === 0) return emptyState(undefined, () => text(pageText("noRemovedInformation")));
    section(() =>
      removed.forEach((one, index) =>
        listItemDiv([withClass("printout-removed")], () => {
          listColMain(() => text(orderFormatSectionLabel(one)));
          restoreButton(index);
        }),
      ),
    );
  });
}

const PrintoutSettingsTab = enumeration(["DisplayedInformation", "RemovedInformation"]);

interface PrintoutSettingsPageEnv extends PrintoutSettingsEnv, Pick<Session, "globalInfo"> {}

/** What an order's printout tells on one printer, in which order and size. */
export function printoutSettingsPage(env: PrintoutSettingsPageEnv): PageLayout {
  const { exit, globalInfo, print, printerId } = env;
  const { save, testPrintout, ...settings } = printoutSettingsState(env);
  const tabs = constDyn(["DisplayedInformation", "RemovedInformation"] as const);
  const tabRef = newChoiceRef(PrintoutSettingsTab, tabs, "DisplayedInformation");
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: constDyn(translateText("views.settings.printing.printer.printoutSettings")),
      extraButtons: () =>
        toolbarIconButton({
          title: translateText("views.settings.testPrintout"),
          icon: iconPrint,
          testId: "PrintTest",
          action: testPrintout,
        }),
    },
    body() {
      pageColumn(() => {
        pageTabs(tabRef, PrintoutSettingsTab, (tab) =>
          pageText(tab === "DisplayedInformation" ? "displayedInformation" : "removedInformation"),
        );
        dynWidgetWith(tabRef.currentChoice.dynamic, (tab) =>
          tab === "DisplayedInformation" ? displayedInformation(settings) : removedInformation(settings),
        );
      });
      saveFooter({
        cancel: exit,
        save,
        canSave: print.lookupPrinter(printerId).map((printer) => printer !== undefined),
      });
    },
  });
}
