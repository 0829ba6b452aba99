import { isConnectionFailure } from "../../backend/jsonRpc.ts";
import { forEachDyn, holdUniqDyn, withPrevious } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import type { SnackbarAction } from "../../ui/snackbar.ts";

interface ConnectionSnackbarsEnv {
  /** Whether some store can't get its data. */
  readonly hasError: Dynamic<boolean>;
  /** Has the alert store look whether the backend can be reached at all; then its banner speaks instead of us. */
  readonly checkConnection: () => void;
  readonly noInternet: Dynamic<boolean>;
  readonly showMessage: (text: string, action?: SnackbarAction) => void;
  readonly closeMessage: () => void;
  readonly syncAll: () => void;
}

/** Says when data stop coming, and when they come again. */
export function connectionSnackbars(env: ConnectionSnackbarsEnv): void {
  const { hasError, checkConnection, noInternet, showMessage, closeMessage, syncAll } = env;
  forEachDyn(
    ({ previous, current }) => {
      if (current) {
        checkConnection();
        if (noInternet.read()) return;
        const retry = { actionText: translateText("networkConnectionSnackbar.retry"), actionHandler: syncAll };
        showMessage(translateText("networkConnectionSnackbar.header"), retry);
      } else if (previous) {
        closeMessage();
        showMessage(translateText("networkConnectionSnackbar.connectionRestored"));
      }
    },
    withPrevious(holdUniqDyn(hasError)),
  );
}

/** What staff read of a failure: only one of the connection is laid to that. */
export const networkErrorText = (error: string): string =>
  isConnectionFailure(error) ? `${translateText("networkConnectionSnackbar.header")}: ${error}` : error;
