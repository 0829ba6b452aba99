/** A character of the icon font, a drawing of our own, or a short text in an icon's place. */
export interface Icon {
  readonly kind: "CodePoint" | "RawSvg" | "TextIcon";
  readonly value: string;
}
export const codePointIcon = (character: string): Icon => ({ kind: "CodePoint", value: character });
const glyph = (code: number): Icon => codePointIcon(String.fromCodePoint(code));

// The build cuts the icon font down to those that stand here.

export const iconAccessTime = glyph(0xe192);
export const iconAccountBalance = glyph(0xe84f);
export const iconAdd = glyph(0xe145);
export const iconApps = glyph(0xe5c3);
export const iconArchive = glyph(0xe149);
export const iconArrowBack = glyph(0xe5c4);
export const iconArrowForward = glyph(0xe5c8);
export const iconAssignment = glyph(0xe85d);
export const iconAssignmentInd = glyph(0xe85e);
export const iconAssignmentTurnedIn = glyph(0xe862);
export const iconAttachMoney = glyph(0xe227);
export const iconAutorenew = glyph(0xe863);
export const iconBlock = glyph(0xe14b);
export const iconBluetooth = glyph(0xe1a7);
export const iconCallSplit = glyph(0xe0b6);
export const iconCancel = glyph(0xe5c9);
export const iconCardGiftcard = glyph(0xe8f6);
export const iconCheck = glyph(0xe5ca);
export const iconCheckCircle = glyph(0xe86c);
export const iconChevronRight = glyph(0xe5cc);
export const iconClear = glyph(0xe14c);
export const iconClose = glyph(0xe5cd);
export const iconCreditCard = glyph(0xe870);
export const iconDashboard = glyph(0xe871);
export const iconDelete = glyph(0xe872);
export const iconDeliveryDining = glyph(0xea72);
export const iconDescription = glyph(0xe873);
export const iconDineIn = glyph(0xead2);
export const iconDirectionsCar = glyph(0xe531);
export const iconDone = glyph(0xe876);
export const iconDriveFileMove = glyph(0xe675);
export const iconEdit = glyph(0xe3c9);
export const iconError = glyph(0xe000);
export const iconEventNote = glyph(0xe616);
export const iconExitToApp = glyph(0xe879);
export const iconExpandLess = glyph(0xe5ce);
export const iconExpandMore = glyph(0xe5cf);
export const iconExternalCourier = glyph(0xea5b);
export const iconFeedback = glyph(0xe87f);
export const iconFileDownload = glyph(0xe2c4);
export const iconFunctions = glyph(0xe24a);
export const iconHelp = glyph(0xe887);
export const iconKitchenDisplay = glyph(0xe6b1);
export const iconList = glyph(0xe896);
export const iconLocalAtm = glyph(0xe53e);
export const iconLocalPizza = glyph(0xe552);
export const iconLocalShipping = glyph(0xe558);
export const iconLocalShippingOutline: Icon = {
  kind: "RawSvg",
  value:
    '<svg viewBox="0 0 24 24" width="100%" height="100%" fill="currentColor"><path d="M20 8h-3V4H3c-1.1 0-2 .9-2 2v11h2' +
    "c0 1.66 1.34 3 3 3s3-1.34 3-3h6c0 1.66 1.34 3 3 3s3-1.34 3-3h2v-5l-3-4zm-.5 1.5 1.96 2.5H17V9.5h2.5zM6 18c-.55 0-1-" +
    ".45-1-1s.45-1 1-1 1 .45 1 1-.45 1-1 1zm2.22-3c-.55-.61-1.33-1-2.22-1s-1.67.39-2.22 1H3V6h12v9H8.22zM18 18c-.55 0-1-" +
    '.45-1-1s.45-1 1-1 1 .45 1 1-.45 1-1 1z"/></svg>',
};
export const iconLocationOff = glyph(0xe0c7);
export const iconLocationOn = glyph(0xe0c8);
export const iconLooks = glyph(0xe3fc);
export const iconMail = glyph(0xe158);
export const iconMenu = glyph(0xe5d2);
export const iconMenuOpen = glyph(0xe9bd);
export const iconMonetizationOn = glyph(0xe263);
export const iconMoreVert = glyph(0xe5d4);
export const iconNavigation = glyph(0xe55d);
export const iconNote = glyph(0xe06f);
export const iconNoteAdd = glyph(0xe89c);
export const iconNotes = glyph(0xe26c);
export const iconNotificationsActive = glyph(0xe7f7);
export const iconPause = glyph(0xe034);
export const iconPercent: Icon = { kind: "TextIcon", value: "%" };
export const iconPerson = glyph(0xe7fd);
export const iconPhone = glyph(0xe0cd);
export const iconPhoneInTalk = glyph(0xe61d);
export const iconPlayArrow = glyph(0xe037);
export const iconPolicy = glyph(0xea17);
export const iconPrint = glyph(0xe8ad);
export const iconPrintOrder = glyph(0xf1fc);
export const iconPrintingBanner = glyph(0xea65);
export const iconRateReview = glyph(0xe560);
export const iconReceiptLong = glyph(0xef6e);
export const iconRemove = glyph(0xe15b);
export const iconRestaurant = glyph(0xe56c);
export const iconRestaurantMenu = glyph(0xe561);
export const iconSaveAlt = glyph(0xe171);
export const iconSearch = glyph(0xe8b6);
export const iconSettings = glyph(0xe8b8);
export const iconShoppingBag = glyph(0xf1cc);
export const iconShoppingCart = glyph(0xe8cc);
export const iconSoupKitchen = glyph(0xe7d3);
export const iconSort = glyph(0xe164);
export const iconStop = glyph(0xe047);
export const iconSystemUpdateAlt = glyph(0xe8d7);
export const iconUndo = glyph(0xe166);
export const iconUsb = glyph(0xe1e0);
export const iconViewList = glyph(0xe8ef);
export const iconViewModule = glyph(0xe8f0);
export const iconVoucherPrinter = glyph(0xeb2f);
export const iconWaiterReports = glyph(0xf22c);
export const iconWarning = glyph(0xe002);
export const iconWifi = glyph(0xe63e);
export const iconWifiOff = glyph(0xe648);
export const iconZoomIn = glyph(0xe8ff);
export const iconZoomOut = glyph(0xe900);
