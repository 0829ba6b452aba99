import "../till.css";
import { utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { newCall } from "../../../fennic/call.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../../fennic/dom/keyedList.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, onDynChange } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import { currentLocale } from "../../../i18n/locale.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { isChanging } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderWithDraft } from "../../../model/checkout/outgoingOrder.ts";
import type { ServingAreaId } from "../../../model/ids.ts";
import { menuOrderOriginOf, splitFulfillmentMethodOf } from "../../../model/orders/menuClasses.ts";
import type { OrderCompoundId, OrderInfo } from "../../../model/orders/orderInfo.ts";
import { soldTotal } from "../../../model/orders/orderQuestions.ts";
import type { MenuStore } from "../../../stores/menuStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { disabledWhen } from "../../../ui/attributes.ts";
import { leadingIcon, mdcButton, mdcTextButton } from "../../../ui/buttons.ts";
import { container, mainContent, plainDiv } from "../../../ui/elements.ts";
import { emptyState } from "../../../ui/emptyState.ts";
import { alwaysTrue, fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconAdd, iconCheck } from "../../../ui/icons.ts";
import { loadPageData, whenLoaded } from "../../../ui/loading.ts";
import type { Loading } from "../../../ui/loading.ts";
import { confirmDialog } from "../../../ui/messageBox.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { toolbarIconButton } from "../../../ui/toolbar.ts";
import type { CartContext } from "../../cart/cart.ts";
import { isOffMenu } from "../../cart/cartActions.ts";
import { menuEnvAt } from "../../cart/menuEnv.ts";
import type { Session } from "../../session.ts";
import { withDishesAsOrdered } from "../drafts/dishesOffMenu.ts";
import { obstacleTo } from "../obstacle.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";
import { receiptCardClasses, splitReceiptCard, sumOfDishes } from "./receiptCard.ts";
import type { SplitCards } from "./receiptCard.ts";
import { addReceipt, replaceLines, splitReceipts } from "./receipts.ts";
import type { SplitReceipts } from "./receipts.ts";
import { keptOrder, splitOrder } from "./splitRequest.ts";
import type { KeptOrder, SplitFailure } from "./splitRequest.ts";

interface SplitOrderPageEnv extends Pick<
  Session,
  | "backend"
  | "deliveryStore"
  | "globalInfo"
  | "logAnalytics"
  | "networkError"
  | "openMessageBox"
  | "orderStore"
  | "owedWork"
  | "showMessage"
  | "staffInfo"
> {
  readonly menuStore: Pick<MenuStore, "menusFull">;
  readonly orderCompoundId: OrderCompoundId;
  /** Gets the room where the guests sit, once the order is split. */
  readonly exit: (area: ServingAreaId | undefined) => void;
  readonly cancel: () => void;
}

interface SplitState {
  /** Puts all dishes onto the order's own receipt. */
  readonly begin: (order: OrderWithDraft) => void;
  readonly loading: Loading<OrderWithDraft>;
  readonly order: Dynamic<OrderInfo | undefined>;
  readonly kept: Ref<KeptOrder | undefined>;
  readonly context: Dynamic<CartContext | undefined>;
  readonly receipts: Ref<SplitReceipts>;
}

/** The menu as it was for the order. */
function orderContext(order: OrderInfo, menu: CartContext["menu"]): CartContext {
  const menuEnv = menuEnvAt(menu.catalogue, {
    locale: currentLocale(),
    time: utcToLocalDateTime(order.updatedAt, menu.timeZone),
    origin: menuOrderOriginOf(order.originV2),
    fulfillmentMethod: splitFulfillmentMethodOf(order.fulfillmentMethod),
  });
  return { menu, menuEnv };
}

function splitOrderState({ backend, menuStore, orderCompoundId: ids }: SplitOrderPageEnv): SplitState {
  const order = newRef<OrderInfo | undefined>(undefined);
  const kept = newRef<KeptOrder | undefined>(undefined);
  const receipts = newRef(splitReceipts([]));
  const menu = menuStore.menusFull.map((menus) => menus.get(ids.restaurantId));
  const context = combine(order.dynamic, menu, (shown, full) => shown && full && orderContext(shown, full));
  /** A dish that leaves the menu stays on its receipt. */
  function withOffMenuAsOrdered(all: SplitReceipts): SplitReceipts {
    const [orderInfo, held, now] = [order.read(), kept.read(), context.read()];
    if (!orderInfo || !held || !now) return all;
    const placed = { draft: held.draft, orderInfo };
    return replaceLines(
      all,
      (line) => withDishesAsOrdered(placed, { ...held.cart, items: [line] }, isOffMenu(now)).items,
    );
  }
  subscribeEvent(() => receipts.modify(withOffMenuAsOrdered), onDynChange(menu));
  function begin(placed: OrderWithDraft): void {
    order.write(placed.orderInfo);
    const found = keptOrder(placed.draft);
    if (!found) return;
    kept.write(found);
    receipts.write(withOffMenuAsOrdered(splitReceipts(found.cart.items)));
  }
  const loading = loadPageData(async (signal) => {
    const loaded = await loadOrderWithDraft({ backend }, ids, signal);
    if (!loaded.ok) return loaded;
    await untilJust(menu, signal); // it names and prices the dishes
    begin(loaded.value);
    return loaded;
  });
  return { begin, loading, order: order.dynamic, kept, context, receipts };
}

function areaOf({ fulfillmentMethod: method }: OrderInfo): ServingAreaId | undefined {
  const location = method.tag === "DineIn" ? method.location : undefined;
  return location?.tag === "ServingLocation" ? location.areaId : undefined;
}

function splitCall(env: SplitOrderPageEnv, { begin, context, kept, order, receipts }: SplitState) {
  const { exit, logAnalytics, networkError, orderCompoundId: ids, showMessage } = env;
  const canSubmit = newRef(true);
  const tell = (failure: SplitFailure): void => {
    if (failure.tag === "Refused") networkError(failure.text);
    else showMessage(translateText("views.splitOrder.orderChanged"));
  };
  const call = newCall(splitOrder, {
    tell,
    failed(failure) {
      tell(failure);
      canSubmit.write(true);
      if (failure.tag === "Changed") begin(failure.order);
    },
    done: () => exit(areaOf(order.read()!)),
  });
  const ask = confirmDialog();
  function split(isSumKnown: boolean): void {
    const [shown, held, divided] = [order.read(), kept.read(), receipts.read()];
    if (!shown || !held) return canSubmit.write(false);
    const isOnItsWay = env.owedWork.orders.all().some(({ work }) => isChanging(ids.orderId, work));
    const obstacle = obstacleTo("split", env, shown) ?? (isOnItsWay ? "views.newOrder.notSentYet" : undefined);
    if (obstacle) return showMessage(translateText(obstacle));
    // The request has no place for discounts, and the dishes get today's prices.
    const whole = soldTotal(shown);
    const items = [divided.source, ...divided.destinations].flatMap((receipt) => receipt.items);
    const parts = sumOfDishes(context.read(), items);
    if (parts !== whole && !isSumKnown) {
      const sums = { parts: formatMoney(shown.currency, parts), whole: formatMoney(shown.currency, whole) };
      const header = translateWith("views.splitOrder.otherSum", sums);
      const accept = translateText("order.actions.split");
      return ask({ header, accept, testId: "Order.splitOtherSum", yes: () => split(true) });
    }
    canSubmit.write(false);
    call.run({ env, ids, currency: shown.currency, kept: held, receipts: divided });
  }
  function submit(): void {
    logAnalytics("splitorder_submit");
    split(false);
  }
  return { submit, canSubmit: canSubmit.dynamic, isRunning: call.isRunning };
}

/** The order's own receipt, and beside it or below it the others. */
const receiptColumns = (cards: SplitCards): void =>
  container([withClass("split-order")], () => {
    plainDiv(() => plainDiv([receiptCardClasses], () => splitReceiptCard(cards, "SourceOrder")));
    keyedList({
      tag: "div",
      props: [],
      items: cards.receipts.dynamic.map(({ destinations }) => destinations),
      keyOf: ({ id }) => id,
      render: (_, { id }) => ({ tag: "div", props: [receiptCardClasses], body: () => splitReceiptCard(cards, id) }),
    });
  });

/** Divides the order of a table among its guests. */
export function splitOrderPage(env: SplitOrderPageEnv): PageLayout {
  const { cancel, globalInfo, logAnalytics } = env;
  const state = splitOrderState(env);
  const { context, kept, loading, order, receipts } = state;
  const { canSubmit, isRunning, submit } = splitCall(env, state);
  const addSubOrder = (): void => {
    logAnalytics("splitorder_addsuborder");
    receipts.modify(addReceipt);
  };
  const isLoaded = kept.dynamic.map((held) => held !== undefined);
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: constDyn(translateText("order.titleSplit")),
      extraButtons: () =>
        whenDyn(isLoaded, () =>
          toolbarIconButton({
            title: translateText("views.splitOrder.addReceipt"),
            icon: iconAdd,
            testId: "Order.addSubOrder",
            action: addSubOrder,
          }),
        ),
    },
    body() {
      mainContent(() =>
        whenLoaded(loading, ({ orderInfo }) => {
          const obstacle = obstacleTo("split", env, orderInfo);
          if (obstacle) emptyState(undefined, () => text(translateText(obstacle)));
          else receiptColumns({ receipts, context, currency: orderInfo.currency });
        }),
      );
      fixedFooter(alwaysTrue, "SpaceBetween", () => {
        mdcTextButton(withFieldId("Order.splitCancel", cancel), [], () => text(translateText("generic.cancel")));
        whenDyn(isRunning, mdcIndeterminateProgress);
        const isBlocked = combine(order, canSubmit, (shown, can) => shown === undefined || !can);
        const props = [withClass("mdc-button--raised"), disabledWhen(isBlocked)];
        mdcButton(withFieldId("Order.splitOrder", submit), { icons: leadingIcon(iconCheck), props }, () =>
          text(translateText("order.actions.split")),
        );
      });
    },
  });
}
