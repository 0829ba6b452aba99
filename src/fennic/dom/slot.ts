import { onCleanup } from "../../core/environment.ts";
import { withProfileFrame } from "../profile.ts";
import { getParentNode, runBuilder } from "./builder.ts";

/** Removes what stands between two marks, as long as that is wanted: the blur of what has the focus may fill the place. */
function removeNodesBetween(start: Node, end: Node, isWanted = (): boolean => true): void {
  for (let node = start.nextSibling; node && node !== end && isWanted(); node = start.nextSibling) {
    try {
      node.remove();
    } catch {
      // The blur has taken it out already.
    }
  }
}

/** A place in the page whose content is replaced as a whole, also when nothing is being built. */
export class Slot {
  private readonly start = document.createTextNode("");
  private readonly end = document.createTextNode("");
  private readonly owner: Slot | undefined;
  /** The slots appended to this one; they end after its own content, in their order. */
  private appended: Set<Slot> | undefined;
  private stored: (() => void) | undefined;
  /** Each replacement takes a number: one that starts during another one wins over it. */
  private turn = 0;
  private over = false;

  constructor(owner?: Slot) {
    this.owner = owner;
  }

  /** Puts the marks in front of a node, or at the end. */
  place(parent: Node, before: Node | null): void {
    parent.insertBefore(this.start, before);
    parent.insertBefore(this.end, before);
  }

  /**
   * Old nodes out, new content built, old cleanup run, new content in. Each of these steps may fill or end this slot: the
   * newest content stays, and one that comes too late is built and released at once.
   */
  replace<T>(content: () => T): T {
    return withProfileFrame("slot replace", () => {
      const mine = ++this.turn;
      withProfileFrame("slot remove DOM", () => removeNodesBetween(this.start, this.end, () => mine === this.turn));
      const fragment = document.createDocumentFragment();
      const [result, cleanup] = withProfileFrame("slot init", () => runBuilder(fragment, content));
      if (mine === this.turn) this.endContent();
      if (mine !== this.turn || this.over) cleanup();
      else {
        this.stored = cleanup;
        this.end.parentNode?.insertBefore(fragment, this.end);
      }
      return result;
    });
  }

  /** A new slot behind everything in this one. It goes with the next replacement, if it isn't destroyed before. */
  append(): Slot {
    const slot = new Slot(this);
    if (this.over) slot.release();
    else (this.appended ??= new Set()).add(slot);
    if (this.end.parentNode) slot.place(this.end.parentNode, this.end);
    return slot;
  }

  /** Takes the slot out of the page and ends its content. */
  destroy(): void {
    removeNodesBetween(this.start, this.end);
    this.start.remove();
    this.end.remove();
    this.owner?.appended?.delete(this);
    this.release();
  }

  /** Ends the content and leaves its nodes, which go with the part of the page around them. */
  release(): void {
    this.turn++;
    this.over = true;
    this.endContent();
  }

  private endContent(): void {
    const { stored, appended } = this;
    this.stored = undefined;
    this.appended = undefined;
    if (stored) withProfileFrame("slot cleanup", stored);
    if (appended) for (const slot of appended) slot.release();
  }
}

/** An empty slot at the current place; it ends with the scope. */
export function newSlot(): Slot {
  const slot = new Slot();
  slot.place(getParentNode(), null);
  onCleanup(() => slot.release());
  return slot;
}
