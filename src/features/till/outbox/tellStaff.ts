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
import type { Session } from "../../session.ts";
import { isSameDraft } from "../drafts/sameDraft.ts";
import { obstacleTo } from "../obstacle.ts";
import type { Outbox } from "../outbox.ts";
import { reasonText, wantedDraft } from "./outgoingSteps.ts";

type OfSession = "deliveryStore" | "now" | "openMessageBox" | "orderStore" | "showMessage" | "staffInfo" | "timer";
export interface TellEnv extends Pick<Session, OfSession> {
  /** Opens the till where the order was entered. */
  readonly openTill: (order: OutgoingOrder) => void;
}

interface Told extends Pick<Outbox, "opened" | "orders"> {
  /** What has come of an order, perhaps in another window that has shown the same box. */
  readonly look: (id: string, signal: AbortSignal) => Promise<OutgoingOrder | undefined>;
  readonly reject: (id: string) => void;
  readonly sendAgain: (id: string, order: OutgoingOrder) => void;
}

/** Milliseconds for which staff may leave an order that has come back, before a box tells of it again. */
const respite = 60_000;

/** Milliseconds in which an order is usually placed: nobody need read of that. */
const aBlink = 1000;

/** Whoever leaves an order reads how it is; boxes tell of those that have come back, while staff are at none of them. */
export function tellStaff(env: TellEnv, { look, opened, orders, reject, sendAgain }: Told): void {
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
      const now = orders.read().get(id);
      if (now && isUnderWay(now)) say("views.newOrder.beingSent");
    }
  }
  subscribeEvent(
    ({ current, previous: id }) => {
      const left = id !== undefined && id !== current ? orders.read().get(id) : undefined;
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
    const order = orders.read().get(id)!;
    if (order.state.tag !== "Returned") return;
    const { why } = order.state;
    const isLocked = why.tag === "OrderChanged" && why.isLocked;
    const obstacle = isLocked ? why.text : order.edited && obstacleTo("edit", env, order.edited.orderInfo);
    const unlessAnswered = (then: (id: string, now: OutgoingOrder) => void) => (): void =>
      startInBackground(async (signal) => {
        const now = await look(id, signal);
        if (now?.state.tag === "Returned") then(id, now);
      });
    const { draft = null, requestedFulfillmentTime: promised = Infinity } = order.request.checkoutRequest;
    /** An order whose time has passed isn't sent: staff choose another one at the till. */
    const tryAgain: typeof sendAgain = (...all) => (env.now() < promised ? sendAgain : goBack)(...all);
    const isAsAccepted = isSameDraft(wantedDraft(order), draft);
    const again = { label: translateText("generic.tryAgain"), action: unlessAnswered(tryAgain) };
    const texts = obstacle ? ([obstacle, "views.newOrder.notSent"] as const) : [reasonText(order, why)];
    env.openMessageBox({
      title: order.label,
      message: texts.map((key) => translateText(key)).join("\n"),
      closeLabel: translateText(obstacle ? "generic.close" : "views.newOrder.backToIt"),
      closed: obstacle ? () => reject(id) : unlessAnswered(goBack),
      isOpen: toTell.map((ids) => ids.includes(id)),
      mAction: why.tag === "NotSent" && isAsAccepted && !obstacle ? again : undefined,
    });
  }
  let told: readonly string[] = [];
  forEachDyn((ids) => {
    const news = ids.filter((id) => !told.includes(id));
    told = ids;
    for (const id of news) openBox(id);
  }, toTell);
}
