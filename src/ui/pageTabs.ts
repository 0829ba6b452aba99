import type { Schema } from "../core/schema.ts";
import type { ChoiceRef } from "../fennic/choiceRef.ts";
import { text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { mdcTabBarRadio } from "../form/mdcTabs.ts";

/** Tabs at the head of a page, which stay in sight. */
export const pageTabs = <K>(field: ChoiceRef<K>, keys: Schema<K>, label: (tab: K) => string): void =>
  mdcTabBarRadio({ field, keys, display: (tab) => text(label(tab)), modifiers: [withClass("page-tabs")] });
