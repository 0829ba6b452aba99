import { additiveSum } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import { compareValues } from "../../core/schema.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import { addRatios, compareRatios, zeroRatio } from "../../model/menu/packaging.ts";
import type {
  PackagingContainer,
  PackagingContainersConfig,
  PackagingItemKey,
  Ratio,
} from "../../model/menu/packaging.ts";

/** One unit of a cart line: the products of all its parts, and each of its extras as often as chosen. */
export interface PackagingEntry {
  readonly products: readonly MenuEntityId[];
  readonly modifiers: readonly { readonly modifier: MenuEntityId; readonly modifierItem: MenuEntityId }[];
}

/** A container with what is packed into it. */
export type PackedContainer = readonly [container: MenuEntityId, contents: readonly PackagingItemKey[]];

type Config = PackagingContainersConfig;
/** What holds both: a container that each of them allows, with room for the larger one. */
export function mergePackagingRequirements(a: Config | undefined, b: Config | undefined): Config | undefined {
  if (a === undefined || b === undefined) return a ?? b;
  return {
    allowedContainers: a.allowedContainers.filter((id) => b.allowedContainers.includes(id)).sort(compareValues),
    volume: compareRatios(a.volume, b.volume) < 0 ? b.volume : a.volume,
  };
}

interface Requirement extends Config {
  readonly item: PackagingItemKey;
}
function requirementsOf({ categories, modifiers, products }: Catalogue, entry: PackagingEntry): readonly Requirement[] {
  const ofProducts = entry.products
    .map((id) => {
      const product = products.get(id);
      return (
        product?.packagingContainersConfigOverride ??
        (product && categories.get(product.category)?.packagingContainersConfig)
      );
    })
    .reduce(mergePackagingRequirements, undefined);
  const ofExtras = entry.modifiers.flatMap(({ modifier, modifierItem }): readonly Requirement[] => {
    const items = modifiers.get(modifier)?.sections.flatMap((section) => section.items.index.get(modifierItem) ?? []);
    const config = items?.[0]?.packagingContainersConfig;
    return config ? [{ ...config, item: { tag: "ModifierItemId", contents: [modifier, modifierItem] } }] : [];
  });
  return [
    ...(ofProducts ? [{ ...ofProducts, item: { tag: "ProductId", contents: entry.products } as const }] : []),
    ...ofExtras,
  ];
}

/** Things of one volume that wait to be packed, the next one last. */
interface Pile {
  readonly volume: Ratio;
  readonly items: PackagingItemKey[];
}
/** The largest volume first; within one, the things in their order. */
function pilesOf(requirements: readonly Requirement[]): readonly Pile[] {
  const piles: Pile[] = [];
  const smallestFirst = [...requirements].sort((a, b) => compareRatios(b.volume, a.volume)).reverse();
  for (const { item, volume } of smallestFirst) {
    if (piles[0] && compareRatios(piles[0].volume, volume) === 0) piles[0].items.push(item);
    else piles.unshift({ volume, items: [item] });
  }
  return piles;
}
/** Takes from the piles what still fits; the last thing put in is listed first. */
function fill(capacity: Ratio, piles: readonly Pile[]): readonly PackagingItemKey[] {
  const contents: PackagingItemKey[] = [];
  let load = zeroRatio;
  for (const { volume, items } of piles) {
    let next = addRatios(load, volume);
    while (items.length > 0 && compareRatios(next, capacity) <= 0) {
      contents.push(items.pop()!);
      load = next;
      next = addRatios(load, volume);
    }
  }
  return contents.reverse();
}

/** Aims at few containers: the largest first, and into each the largest things that fit. What fits into none is left. */
function pack(
  containers: ReadonlyMap<MenuEntityId, PackagingContainer>,
  requirements: readonly Requirement[],
): readonly PackedContainer[] {
  const largestFirst = [...containers]
    .filter(([, { enabled }]) => enabled)
    .sort(([a, one], [b, other]) => compareRatios(other.capacity, one.capacity) || compareValues(a, b));
  const packed: PackedContainer[] = [];
  let waiting = requirements;
  for (const [id, { capacity }] of largestFirst) {
    const fits = ({ allowedContainers, volume }: Requirement): boolean =>
      allowedContainers.includes(id) && compareRatios(volume, capacity) <= 0;
    const piles = pilesOf(waiting.filter(fits));
    while (piles.some(({ items }) => items.length > 0)) packed.push([id, fill(capacity, piles)]);
    waiting = waiting.filter((requirement) => !fits(requirement));
  }
  return packed;
}

/** The containers that the entries need, each once for every one used, and what they cost together. */
export function packagingOfCart(
  catalogue: Catalogue,
  entries: readonly PackagingEntry[],
): readonly [containers: readonly PackedContainer[], cost: Money] {
  const { packagingContainers } = catalogue;
  const packed = pack(
    packagingContainers,
    entries.flatMap((entry) => requirementsOf(catalogue, entry)),
  );
  return [packed, additiveSum(packed.map(([id]) => packagingContainers.get(id)!.price))];
}
