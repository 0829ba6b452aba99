import { describe, expect, test } from "vitest";
import type { LocaleCode } from "./locale.ts";
import { en } from "./tables/en.ts";
import { furtherTables, textsOf } from "./texts.ts";

const english = textsOf(en);
const markersIn = (text: string): readonly string[] => text.match(/%\{\w+\}|\{\{\w+\}\}/g) ?? [];
const tagsIn = (text: string): readonly string[] => text.match(/<[^>]*>/g) ?? [];

// Which texts a language has. A list holds keys, also as `a.*` and `a.{b,c}`; `!` takes out again what stands before.

/** Only the complete languages have these, and the counts below leave them out: a new text goes here. */
const newer = `spoken.* views.settings.printing.banner.* views.splitOrder.otherSum
  invoice.{error.receiptWithoutVatId,message.issued} views.{newOrder,splitOrder}.orderChanged
  receipt.action.confirmPrinted receipt.error.{hasInvoice,perhapsPrinted,printedElsewhere} receipt.message.{lookAtPrinter,lookInWkf}
  views.delivery.{deliveryJobDetails,tripDetails}.missing views.delivery.deliveryJobDetails.enteredTwice views.delivery.settlements.{balanceChanged,checkEntries}
  views.incomingOrderDetails.paymentChanged
  views.delivery.unsentChanges views.delivery.tripDetails.{driverChanged,othersTrip} views.delivery.trips.takenMeanwhile
  views.newOrder.{backToIt,beingSent,changeUndone,discardChanges,discardChangesConfirmation,dishOffMenu,dishesOffMenu,noAnswer,notSent,notSentYet,orderFinished,ordersStay,perhapsSent,placedTwice} views.newOrder.enteredFor.*`;

const lackedByMost = `${newer}
  errorReport.problemReadingLogs generic.hide networkConnectionSnackbar.connectionRestored
  order.actions.archiveAndFiscalize order.attributes.cancelled toolbar.banner.connectionError.* upgrade.message.*
  views.incomingOrderDetails.paymentSummary.bankTransfer views.newOrder.errors.invalidPackagingAssignment
  views.settings.fiscalization.{errors,message}.cannotRemoveFiscalPrinter
  views.settings.section.windowsSettings views.settings.windowsSettings.*
  _common.generic.duration.* _common.validations.invalid_range`;

const lackedByRomanian = `${lackedByMost}
  deviceSetup.* !deviceSetup.{fix,introduction,title} invoice.forOrder
  views.delivery.newOrder.{editInvoiceFailureDialog,notification}.* views.delivery.reports.bankTransferTotal
  views.settings.printing.charactersPerLine`;

const lackedBySlovenian = `${lackedByMost}
  !errorReport.problemReadingLogs
  deviceSetup.* generic.duration.* generic.goodJob invoice.forOrder order.externalCourier.* order.{allHandled,for}
  order.attributes.externalCourier print.alphabetUpperLowerCase print.invoice.note upgrade.available.notificationTitle
  views.delivery.courierMarket.* views.delivery.newOrder.* !views.delivery.newOrder.source.title
  views.delivery.reports.bankTransferTotal views.newOrder.itemCreator.recommend
  views.newOrder.errors.{delayedDeliveryOutsideOfOrderingHours,fodAlreadyOrderedToAddress,smsVerificationRequired}
  views.servingLocations.message.* views.settings.printing.{fiscal,reports}.*
  views.settings.printing.printer.{categoryReport,categoryReportDescription,salesReport,salesReportDescription}
  views.settings.takeawayIntegration.liveOrdersConnectionStatusTitle
  _core_types.order.origin.quillmar _common.generic.errors.*`;
const lackedByUkrainian = `${lackedBySlovenian} !_common.validations.invalid_range`;

const boundChecks = "_common.form.errors.{greaterThan*,lessThan*}";

const lackedByCzechAndSlovak = `${lackedByMost} ${boundChecks}
  date.* fiscalization.* invoice.* config.securityPolicy.appstore printReceipt.retryInfo
  deviceSetup.* !deviceSetup.{fix,introduction,title}
  cart.errors.{availabilityScheduleNotFound,comboElementNotSet,comboNotFound,comboUnavailable,invalidComboChoice}
  cart.errors.{packagingContainerNotFound,variantNotAvailable}
  generic.{goodJob,ipAddress,port,requiresAttention,selectAll,unselectAll,undo} generic.{duration,snackbar}.*
  order.{allHandled,for} order.{reports,status}.* order.attributes.{externalCourier,pickupCode}
  print.{alphabetUpperLowerCase,audibleSignal} print.{restaurants,testing}.* print.invoice.* !print.invoice.note
  print.errors.* !print.errors.{bluetoothLookupFailed,connectionError,deviceError,deviceIsPrinting,generic}
  !print.errors.{hostAndPortFieldsRequired,invalidResponse,noPrinterConnected,noRestaurantSelected,printingFailed}
  print.messages.* !print.messages.{checkBluetoothPrinterConnection,checkNetworkPrinterConnection,checkPrinterOn}
  !print.messages.{everythingIsFine,noPaper}
  upgrade.available.notificationTitle views.categoryReport.* !views.categoryReport.{dateFrom,dateTo,title}
  views.delivery.{courierMarket,newOrder}.* views.gusCompanyData.* views.newOrder.errors.* views.servingLocations.*
  views.splitOrder.* !views.splitOrder.total
  views.settings.{fiscalPrinterAddress,invoicesNumberOfCopies} views.settings.{cashDrawer,fiscalization}.*
  views.settings.kds.* !views.settings.kds.kds
  views.settings.printing.* !views.settings.printing.testPrintout.* views.settings.section.cashDrawer
  views.settings.takeawayIntegration.liveOrdersConnectionStatusTitle
  _core_types.order.origin.quillmar _common.generic.errors.*`;

const lacked: { readonly [C in LocaleCode]?: string } = {
  pl: "",
  hr: "",
  ro: lackedByRomanian,
  uk: lackedByUkrainian,
  sl: lackedBySlovenian,
  it: `${lackedByUkrainian} date.*`,
  de: `${lackedBySlovenian} date.* errorReport.problemReadingLogs ${boundChecks}`,
  cs: `${lackedByCzechAndSlovak}
    receipt.* order.{externalCourier,preparation}.* print.tasks.* views.delivery.settlements.*
    views.settings.takeawaySettings.*`,
  sk: `${lackedByCzechAndSlovak}
    receipt.{error,message}.wkf* receipt.progress.sendingToWkf order.{invalidation,item}.*
    order.externalCourier.{cancellationFailedContactProvider,pickupInThePast,rejectedByProvider}
    views.newOrder.cart.coupon.* views.settings.printing.testPrintout.testAddress.*
    views.settings.takeawaySettings.makeSureTConnectTurnedOff`,
};

const owned: { readonly [C in LocaleCode]?: string } = {
  "en-GB": `
    orderPrintout.paymentMethod.prepaid views.settings.authorization.{authorization,sharedAccount}
    views.settings.pinDescription views.settings.printing.printer.operatedMakeLocal`,
  nl: `
    deliveryAddress.{apartmentNumber,city,floor,street,streetNumber} example.* exitDialog.* foregroundNotification.*
    generic.{cancel,close,confirm,no,ok,save,search,yes}
    help.{reportError,supportAdminInfoHtml,supportOfficeInfoHtml,turnOffOrdersHtml}
    networkConnectionSnackbar.{header,retry} order.title order.actions.{accept,reject}
    order.attributes.{acceptedBy,cancelled,customer,customerNote,deliveryAddress,fulfillmentMethod,lastReview}
    order.attributes.{orderedAt,orderId,orderNumber,origin,paymentMethod,rejectReason,requestedFulfillmentTime2}
    order.attributes.{restaurant,status} order.{paymentMethod,paymentMethodShort,rejectReason}.*
    order.requestedFulfillmentTime.asap orderNotification.{newOnlineOrders,show,text}
    orderPrintout.{delivery,phone,tip,total} orderPrintout.fulfillmentMethod.{delivery,dineIn,takeaway}
    orderPrintout.paymentMethod.{card,cash,online,prepaid} print.{choosePrinter,printing,success} print.progress.*
    views.archive.{menuTitle,title} views.archive.tabs.* views.help.title views.incomingOrders.*
    views.incomingOrderDetails.{alreadyCancelled,alreadyConfirmed,archivedMessage,confirmationFailed,map}
    views.incomingOrderDetails.acceptDialog.* views.loadStaffInfo.progressText views.login.{title,wrongCode}
    views.login.{help,info}.title views.login.{authCode,loginButton,phoneButton}.label
    views.newOrder.{orderEmpty,userNote} views.settings.{autoPrint,logoutDialog}.*
    views.settings.{appVersion,logout,numberOfCopies,printer,testPrintout,title}
    _core_types.date.* _core_types.order.fulfillmentMethod.* _core_types.order.attributes.total
    _common.form.errors.{invalid,required}`,
  es: `
    delivery.trips.{name,new,status,title} generic.{cancel,close,save,yes} help.reportError orderNotification.text
    order.title order.actions.{accept,printOrder,reject} order.paymentMethod.{card,cash} order.rejectReason.tooManyOrders
    orderPrintout.{delivery,phone,tip,total} print.{printing,success}
    views.delivery.newDelivery.{deliveryAddress,order,payment,title}
    views.incomingOrderDetails.{alreadyCancelled,alreadyConfirmed,archivedMessage,map} views.login.title
    views.login.loginButton.label views.newOrder.{discard,menuTitle2,orderEmpty,userNote} views.settings.autoPrint.label
    views.settings.filter.today views.settings.logoutDialog.areYouSure views.settings.section.orders
    _core_types.date.* _core_types.order.fulfillmentMethod.delivery _core_types.order.attributes.total
    _common.form.errors.{invalid,required}`,
  "pt-BR": `
    generic.search orderPrintout.tip views.settings.printing.printer.orderFormatSections.{badge,tip}
    views.settings.section.vekcaller
    _core_types.* !_core_types.order.origin.{other_,portal,qr_waiter,quillmar} _core_types_sites.* _common.form.errors.*`,
};

/** Of the program's own texts, then of `_core_types`, `_core_types_sites` and `_common`. */
const counts: { readonly [C in LocaleCode]?: readonly number[] } = {
  pl: [1063, 33, 6, 25],
  "en-GB": [5, 0, 0, 0],
  ro: [1022, 33, 6, 21],
  cs: [622, 32, 6, 12],
  sk: [658, 32, 6, 12],
  hr: [1063, 33, 6, 25],
  de: [979, 32, 6, 12],
  nl: [125, 12, 0, 2],
  es: [41, 9, 0, 2],
  it: [980, 32, 6, 17],
  uk: [987, 32, 6, 17],
  sl: [987, 32, 6, 16],
  "pt-BR": [5, 29, 6, 9],
};

/** Whether a key stands in the list: the last entry that fits it decides. */
function inList(list: string): (key: string) => boolean {
  const entries = list.split(/\s+/).map((entry) => {
    const names = entry.replace("!", "").replaceAll(".", "\\.").replaceAll("*", ".*");
    const anyName = names.replace(/\{(.*)\}/, (_, inside: string) => `(${inside.replaceAll(",", "|")})`);
    return { isListed: !entry.startsWith("!"), form: new RegExp(`^${anyName}$`) };
  });
  return (key) => entries.filter(({ form }) => form.test(key)).at(-1)?.isListed ?? false;
}
const keysOf = (code: LocaleCode): readonly string[] => {
  const isOwned = inList(owned[code] ?? "");
  const isLacked = inList(lacked[code] ?? "*");
  return [...english.keys()].filter((key) => isOwned(key) || !isLacked(key));
};

const codes = Object.keys(furtherTables) as (keyof typeof furtherTables)[];
const tables = await Promise.all(codes.map(async (code) => ({ code, texts: textsOf(await furtherTables[code]()) })));

describe.each([...tables, { code: "en" as const, texts: english }])("texts in $code", ({ code, texts }) => {
  const inOrder = (markers: readonly string[]) => (code === "pl" ? markers : [...markers].sort());
  /** The keys whose text differs from the English one in what `parts` finds. */
  const differing = (parts: (text: string) => readonly string[]) =>
    [...texts].filter(([key, text]) => String(parts(text)) !== String(parts(english.get(key)!))).map(([key]) => key);

  test("have the English placeholders, each as often", () => {
    expect(differing((text) => inOrder(markersIn(text)))).toEqual([]);
  });

  test("have markup only where the English text has it, with the same tags", () => {
    expect(differing(tagsIn)).toEqual([]);
  });

  test("are never empty, nor lose the blank that a value follows", () => {
    expect([...texts].filter(([, text]) => text.trim() === "")).toEqual([]);
    expect(texts.get("views.newOrder.errors.unexpected") ?? ": ").toMatch(/: $/);
  });
});

test("the English table has lost no text", () => {
  expect(english.size).toBeGreaterThanOrEqual(1132);
});

describe.each(tables)("the table of $code", ({ code, texts }) => {
  const keys = keysOf(code);

  test("is listed with as many texts as it should have", () => {
    const counted = keys.filter((key) => !inList(newer)(key));
    const within = (namespace: string) => counted.filter((key) => key.startsWith(`${namespace}.`)).length;
    const shared = ["_core_types", "_core_types_sites", "_common"].map(within);
    expect([counted.length - shared.reduce((sum, count) => sum + count), ...shared]).toEqual(counts[code]);
  });

  test.skipIf(texts.size === 0)("has the listed texts and no others", () => {
    const missing = keys.filter((key) => !texts.has(key));
    const further = [...texts.keys()].filter((key) => !keys.includes(key));
    expect({ missing, further }).toEqual({ missing: [], further: [] });
  });
});
