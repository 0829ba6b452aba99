import { manualReceiptPage } from "../../features/fiscal/manualReceiptPage.ts";
import { comingLater, screens } from "./screenRows.ts";

export const rows = screens({
  ServingLocations: comingLater,
  NewOrder: comingLater,
  NewPhoneOrder: comingLater,
  NewDineInOrder: comingLater,
  EditDineInOrder: comingLater,
  EditOrder: comingLater,
  SplitOrder: comingLater,
  ManualReceipt: (_, main) => manualReceiptPage(main),
});
