import { int, sum } from "../../core/schema.ts";
import type { Schema, SumOf } from "../../core/schema.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { CartLineId } from "../../model/menu/cartKeys.ts";
import { alertBox } from "../../ui/alertBox.ts";
import { iconWith } from "../../ui/icon.ts";
import { iconError, iconWarning } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";

export type DiagnosticSeverity = "Warning" | "Error";

/** Something that staff should know about the order that they are taking. */
export interface Diagnostic {
  readonly severity: DiagnosticSeverity;
  /** Stands beside what it is about. */
  readonly message: string;
  /** Stands in the dialog that lists them all. */
  readonly summaryMessage: string;
  /** Whether the order waits for it; what isn't relevant is only shown in its place. */
  readonly relevant: boolean;
}

const diagnosticKey = sum({
  OrderKey: [],
  DeliveryAddressKey: [],
  CartLineKey: [CartLineId],
  /** By the item's `promotionalItemId`. */
  PromotionalItemKey: [int],
});
/** What a message is about, in the order in which the dialog lists them. */
type DiagnosticKey = SumOf<typeof diagnosticKey>;
const DiagnosticKey: Schema<DiagnosticKey> = diagnosticKey;

/** A key without messages counts as missing. */
export type Diagnostics = ReadonlyMap<DiagnosticKey, readonly Diagnostic[]>;

export const orderKey: DiagnosticKey = { tag: "OrderKey" };
export const deliveryAddressKey: DiagnosticKey = { tag: "DeliveryAddressKey" };

export const simpleDiagnostic = (severity: DiagnosticSeverity, message: string): Diagnostic => ({
  severity,
  message,
  summaryMessage: message,
  relevant: true,
});

export const diagnosticsFor = (key: DiagnosticKey, list: readonly Diagnostic[]): Diagnostics =>
  mergeDiagnostics([new Map([[key, list]])]);

/** What all maps say about a key, in the order of the maps. */
export function mergeDiagnostics(maps: readonly Diagnostics[]): Diagnostics {
  const entries = maps.flatMap((map) => [...map]).filter(([, list]) => list.length > 0);
  const keys = new SortedMap(
    DiagnosticKey,
    entries.map(([key]) => [key, [] as Diagnostic[]]),
  );
  for (const [key, list] of entries) keys.get(key)!.push(...list);
  return keys;
}

export const diagnosticsForKey = (key: DiagnosticKey, map: Diagnostics): readonly Diagnostic[] => map.get(key) ?? [];

export const errorsOnly = (map: Diagnostics): Diagnostics =>
  mergeDiagnostics(
    [...map].map(([key, list]) => new Map([[key, list.filter(({ severity }) => severity === "Error")]])),
  );

/** The messages that the order waits for, in the order of the dialog. */
export const relevantDiagnostics = (map: Diagnostics): readonly Diagnostic[] =>
  [...map.values()].flat().filter(({ relevant }) => relevant);
export const hasNoRelevantDiagnostic = (map: Diagnostics): boolean => relevantDiagnostics(map).length === 0;

const looks: { readonly [S in DiagnosticSeverity]: { readonly colour: string; readonly sign: Icon } } = {
  Error: { colour: "u-color-error", sign: iconError },
  Warning: { colour: "u-color-warning", sign: iconWarning },
};
export const diagnosticIcon = (severity: DiagnosticSeverity): void =>
  iconWith([withClass(looks[severity].colour)], looks[severity].sign);

export const diagnosticLine = ({ severity, message }: Diagnostic): void =>
  el("div", [withClass(`mdc-typography--body2 ${looks[severity].colour}`)], () => {
    iconWith([withClass("md-18 u-va-middle")], looks[severity].sign);
    text(`\u00a0${message}`);
  });

export const diagnosticAlert = ({ severity, message }: Diagnostic): void =>
  alertBox(severity === "Error" ? "error" : "warning", message);
