import { onCleanup, runCleanupScope } from "../core/environment.ts";
import type { Json } from "../core/schema.ts";
import { combineAll, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { emptyContext, joinContexts } from "./context.ts";
import type { FormContext } from "./context.ts";
import { addContext, dumpState } from "./form.ts";
import type { Form, FormKind } from "./form.ts";
import { mapResult, pureResult } from "./result.ts";
import type { ResultDyn } from "./result.ts";
import type { FieldPath } from "./value.ts";

/** One of the subforms that a list or mapping holds. */
export interface FormItem<K, F> {
  readonly name: FieldPath;
  readonly key: K;
  readonly subform: F;
  /** Whether the item counts in the value of the whole. */
  readonly present: Dynamic<boolean>;
  /** Ends what the item has begun; it stays where it is. */
  readonly cleanup: () => void;
}

export interface ItemOptions<Item, Options> {
  /** The options of every item. */
  readonly item?: Options;
  /** Where they differ from item to item: takes the place of `item` and calls the kind's `init` itself. */
  readonly initItem?: (item: Item) => void;
  readonly presentWhen?: (item: Item) => Dynamic<boolean>;
}

/** What makes the items of one list or mapping. */
export class ItemSource<K, F extends Form<unknown>, Own, O> {
  private readonly kind: FormKind<F, O>;
  private readonly name: FieldPath;
  private readonly notReady: string;
  private options: ItemOptions<FormItem<K, F> & Own, O> | undefined;
  private isOver = false;
  private context: FormContext = emptyContext;
  private readonly ends: (() => void)[] = [];

  constructor(kind: FormKind<F, O>, name: FieldPath, notReady: string) {
    this.kind = kind;
    this.name = name;
    this.notReady = notReady;
  }

  /** From now on items can be made; those that are held when the scope ends, and later ones, end with it. */
  init(options: ItemOptions<FormItem<K, F> & Own, O>, held: () => Iterable<FormItem<K, F>>): void {
    this.options = options;
    onCleanup(() => {
      this.isOver = true;
      for (const item of held()) item.cleanup();
      for (const end of this.ends) end();
    });
  }

  /** Has this action run for each item, those held now and those made later, after its options. */
  addAction(action: (item: FormItem<K, F> & Own) => void, held: Iterable<FormItem<K, F> & Own>): void {
    const { initItem, item: options, ...others } = this.options ?? {};
    const before = initItem ?? ((item) => this.kind.init(item.subform, options));
    this.options = {
      ...others,
      initItem(item) {
        before(item);
        action(item);
      },
    };
    for (const item of held) this.ends.push(runCleanupScope(() => action(item))[1]);
  }

  addContext(added: FormContext, items: Iterable<FormItem<K, F>>): void {
    this.context = joinContexts(added, this.context);
    for (const { subform } of items) addContext(added, subform);
  }

  create(key: K, keyText: string, own: Own): FormItem<K, F> & Own {
    const { options } = this;
    if (options === undefined) throw new Error(this.notReady);
    const name = [...this.name, keyText];
    let end = (): void => {};
    const [item, cleanup] = runCleanupScope(() => {
      const subform = this.kind.make(name);
      const bare = { ...own, name, key, subform, present: constDyn(true), cleanup: () => end() };
      const made = options.presentWhen ? { ...bare, present: options.presentWhen(bare) } : bare;
      if (options.initItem) options.initItem(made);
      else this.kind.init(subform, options.item);
      return made;
    });
    end = cleanup;
    addContext(this.context, item.subform);
    if (this.isOver) end();
    return item;
  }
}

/** An item's answer, none while it doesn't count. It is made once and followed however often other items come and go. */
export function itemQuery<Item extends { readonly present: Dynamic<boolean> }, V>(
  query: (item: Item) => ResultDyn<V>,
): (item: Item) => ResultDyn<readonly V[]> {
  const made = new WeakMap<Item, ResultDyn<readonly V[]>>();
  const absent = constDyn(pureResult<readonly V[]>([]));
  return (item) => {
    const known = made.get(item);
    if (known) return known;
    const counted = query(item).map((result) => mapResult((value): readonly V[] => [value], result));
    const answer = item.present.bind((isPresent) => (isPresent ? counted : absent));
    made.set(item, answer);
    return answer;
  };
}

export const dumpItems = <K, F extends Form<unknown>>(
  items: Dynamic<readonly FormItem<K, F>[]>,
  encodeKey: (key: K) => Json,
): Dynamic<Json> =>
  items
    .bind((current) =>
      combineAll(
        current.map(({ key, subform }) => dumpState(subform).map((json) => ({ key: encodeKey(key), subform: json }))),
      ),
    )
    .map((dumps) => ({ items: dumps }));
