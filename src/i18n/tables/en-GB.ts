import type { Table } from "../keys.ts";

/** Only what British English writes otherwise. */
export const enGB: Table = {
  orderPrintout: {
    paymentMethod: {
      prepaid: "PREPAID",
    },
  },
  views: {
    settings: {
      pinDescription: "Used for authorization for some operations while using shared account",
      authorization: {
        authorization: "Authorisation",
        sharedAccount:
          "Shared account - some of the operations may require additional authorisation with personal account's PIN",
      },
      printing: {
        printer: {
          operatedMakeLocal: "Click to connect to it through this device",
        },
      },
    },
  },
};
