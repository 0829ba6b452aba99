import { scopedTasks, startInBackground } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { combine, dynChanges, forEachDyn, withPrevious } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { isUnderWay } from "../../../model/checkout/outgoingOrder.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import type { SnackbarAction } from "../../../ui/snackbar.ts";
import { isSameDraft } from "../drafts/sameDraft.ts";
import { obstacleTo } from "../obstacle.ts";
import type { Outbox } from "../outbox.ts";
import type { PlacingEnv } from "./afterPlacing.ts";
import type { KnownOrders } from "./knownOrders.ts";
import { reasonText, wantedDraft } from "./outgoingSteps.ts";

export interface TellEnv extends PlacingEnv {
  /** Opens the till where the order was entered. */
  readonly openTill: (order: OutgoingOrder) => void;
}

/** Milliseconds for which staff may leave an order that has come back, before a box tells of it again. */
const respite = 60_000;

/** Milliseconds in which an order is usually placed: nobody need read of that. */
const aBlink = 1000;

/** Whoever leaves an order reads how it is; boxes tell of those that have come back, while staff are at none of them. */
export function tellStaff(
  env: TellEnv,
  { find, keepDraft, look, opened, orders }: KnownOrders,
  accept: Outbox["accept"],
): void {
  const start = scopedTasks();
  const postponed = newRef<readonly string[]>([]);
  function goBack(id: string, order: OutgoingOrder): void {
    opened.write(id);
    env.openTill(order);
  }
  async function tellLeft(id: string, left: OutgoingOrder, signal: AbortSignal): Promise<void> {
    const say = (key: PlainKey, action?: SnackbarAction): void =>
      env.showMessage(`${left.label}: ${translateText(key)}`, action);
    if (left.state.tag === "Returned") {
      const actionHandler = (): void => goBack(id, left);
      say(reasonText(left, left.state.why), { actionText: translateText("views.newOrder.backToIt"), actionHandler });
      postponed.modify((all) => [...all, id]);
      await delay(env.timer, respite, signal);
      postponed.modify((all) => all.filter((other) => other !== id));
    } else if (isUnderWay(left)) {
      await delay(env.timer, aBlink, signal);
      const now = find(id);
      if (now && isUnderWay(now)) say("views.newOrder.beingSent");
    }
  }
  subscribeEvent(
    ({ current, previous: id }) => {
      const left = id !== undefined && id !== current ? find(id) : undefined;
      if (id !== undefined && left) start((signal) => tellLeft(id, left, signal));
    },
    dynChanges(withPrevious(opened.dynamic)),
  );

  const toTell: Dynamic<readonly string[]> = combine(orders, opened.dynamic, postponed.dynamic, (all, shown, later) =>
    shown === undefined
      ? [...all].flatMap(([id, { state }]) => (state.tag === "Returned" && !later.includes(id) ? id : []))
      : [],
  );
  function openBox(id: string): void {
    const order = find(id)!;
    if (order.state.tag !== "Returned") return;
    const { why } = order.state;
    const isLocked = why.tag === "OrderChanged" && why.isLocked;
    const obstacle = isLocked ? why.text : order.edited && obstacleTo("edit", env, order.edited.orderInfo);
    /** Another window may have shown the same box. */
    const unlessAnswered = (then: (now: OutgoingOrder) => void) => (): void =>
      startInBackground(async (signal) => {
        const now = await look(id, signal);
        if (now?.state.tag === "Returned") then(now);
      });
    const backToIt = unlessAnswered((now) => goBack(id, now));
    const { draft, requestedFulfillmentTime: promised = Infinity } = order.request.checkoutRequest;
    const sendAgain = unlessAnswered((now) => {
      if (env.now() >= promised) return goBack(id, now); // staff choose another time at the till
      void accept(id, { ...now, acceptedAt: env.now(), state: { tag: "Accepted", isChecked: true } });
    });
    const canBeSent = why.tag === "NotSent" && !obstacle && isSameDraft(wantedDraft(order), draft);
    const texts = obstacle ? ([obstacle, "views.newOrder.notSent"] as const) : [reasonText(order, why)];
    env.openMessageBox({
      title: order.label,
      message: texts.map((key) => translateText(key)).join("\n"),
      closeLabel: translateText(obstacle ? "generic.close" : "views.newOrder.backToIt"),
      closed: obstacle ? () => keepDraft(id, null) : backToIt,
      isOpen: toTell.map((ids) => ids.includes(id)),
      mAction: canBeSent ? { label: translateText("generic.tryAgain"), action: sendAgain } : undefined,
    });
  }
  let told: readonly string[] = [];
  forEachDyn((ids) => {
    const news = ids.filter((id) => !told.includes(id));
    told = ids;
    for (const id of news) openBox(id);
  }, toTell);
}
