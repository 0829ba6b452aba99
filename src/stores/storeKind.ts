/** The kinds of data that a push message can ask to renew, by the names that it uses. */
export type StoreKind =
  | "Orders"
  | "DeliveryJobs"
  | "PhoneCalls"
  | "Printers"
  | "PrintJobs"
  | "KdsSettings"
  | "PushLogs";
