import { tuple } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { array, bool, int, make, optional, record, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import { LocalizedText } from "./localizedText.ts";
import { VatRate } from "./vocabulary.ts";

/** An exact fraction in lowest terms; the sign stands in the numerator. */
export interface Ratio {
  readonly numerator: bigint;
  readonly denominator: bigint;
}

function greatestCommonDivisor(a: bigint, b: bigint): bigint {
  while (b !== 0n) [a, b] = [b, a % b];
  return a < 0n ? -a : a;
}
/** A fraction over zero counts as zero. */
export function ratio(numerator: number | bigint, denominator: number | bigint): Ratio {
  const [n, d] = [BigInt(numerator), BigInt(denominator)];
  if (d === 0n) return zeroRatio;
  const divisor = greatestCommonDivisor(n, d) * (d < 0n ? -1n : 1n);
  return { numerator: n / divisor, denominator: d / divisor };
}
export const zeroRatio: Ratio = { numerator: 0n, denominator: 1n };

export const addRatios = (a: Ratio, b: Ratio): Ratio =>
  ratio(a.numerator * b.denominator + b.numerator * a.denominator, a.denominator * b.denominator);
export function compareRatios(a: Ratio, b: Ratio): number {
  const [left, right] = [a.numerator * b.denominator, b.numerator * a.denominator];
  return left < right ? -1 : left > right ? 1 : 0;
}

const written = record({ numerator: int, denominator: int });
export const Ratio: Schema<Ratio> = make<Ratio>({
  encode: ({ numerator, denominator }) =>
    written.encode({ numerator: Number(numerator), denominator: Number(denominator) }),
  read(json, form) {
    const { numerator, denominator } = written.read(json, form);
    return ratio(numerator, denominator);
  },
  compare: compareRatios,
  show: ({ numerator, denominator }) => `${numerator} % ${denominator}`,
});

const packagingContainer = record({
  capacity: Ratio,
  enabled: bool,
  name: LocalizedText,
  price: Money,
  vatRate: optional(VatRate),
});
export interface PackagingContainer extends TypeOf<typeof packagingContainer> {}
export const PackagingContainer: Schema<PackagingContainer> = packagingContainer;

const packagingContainersConfig = record({ allowedContainers: array(MenuEntityId), volume: Ratio });
/** The room that an item takes and the containers that may hold it. */
export interface PackagingContainersConfig extends TypeOf<typeof packagingContainersConfig> {}
export const PackagingContainersConfig: Schema<PackagingContainersConfig> = packagingContainersConfig;

const packagingItemKey = sum({ ProductId: [array(MenuEntityId)], ModifierItemId: [tuple(MenuEntityId, MenuEntityId)] });
/** What is packed: a line's product, by the ids of all its parts, or an extra, by its group and its own id. */
export type PackagingItemKey = SumOf<typeof packagingItemKey>;
export const PackagingItemKey: Schema<PackagingItemKey> = packagingItemKey;
