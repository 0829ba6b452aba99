import "./delivery.css";
import type { UTCTime } from "../../core/utcTime.ts";
import { dynText, text } from "../../fennic/dom/builder.ts";
import { refreshDynOn, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { keyedList } from "../../fennic/dom/keyedList.ts";
import { attachMdcComponent, material } from "../../fennic/dom/materialComponent.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { combine, constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { tickEvery } from "../../fennic/tickEvery.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { StaffId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { minutesText } from "../../model/orders/orderTexts.ts";
import { watchStaleDeliveries } from "../../stores/deliveryStore.ts";
import {
  card,
  cardHeader,
  cardHeaderStatusIcon,
  cardTitle,
  container,
  listCol,
  listDivider,
  listItemDiv,
  mainContent,
  mdcListDiv,
  plainDiv,
  listColMain,
} from "../../ui/elements.ts";
import { icon } from "../../ui/icon.ts";
import { iconAssignment, iconError, iconList } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { actionLink, linkElement } from "../../ui/link.ts";
import { listItemLink } from "../../ui/listItems.ts";
import { defaultToolbar, pageWithToolbarAndMap } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Session } from "../session.ts";
import { deliverySummary } from "./deliverySummary.ts";
import type { DeliverySummary } from "./deliverySummary.ts";
import { driverCells, driverOfRow, unlocatedDeliveries } from "./drivers/driverRow.ts";
import { latenessLimits, minutesUntil } from "./lateness.ts";
import type { DeliveryJobsMode, TripsMode } from "./routeModes.ts";

type OfSession =
  | "deliveryJobFilter"
  | "deliveryStore"
  | "globalInfo"
  | "isDispatcher"
  | "isOrderManager"
  | "notifyStaleDelivery"
  | "now"
  | "restaurants"
  | "timer"
  | "tz";
interface DashboardEnv extends Pick<Session, OfSession> {
  readonly openDeliveryJobs: (mode: DeliveryJobsMode) => void;
  readonly openTrips: (mode: TripsMode) => void;
  readonly openDrivers: () => void;
}
type Count = Dynamic<number>;
type Colour = "u-color-error" | "u-color-warning";

const countColumn = (count: Count): void =>
  listCol([withClass("dashboard__count")], () => dynText(count.map((now) => `${now}`)));

/** Stands below a label while there is something to tell. */
const alertLine = (colour: Colour, count: Count, message: (numberOfOrders: string) => string): void =>
  whenDyn(
    count.map((now) => now > 0),
    () =>
      plainDiv([withClass(`dashboard__alert ${colour}`)], () =>
        dynText(count.map((numberOfOrders) => message(`${numberOfOrders}`))),
      ),
  );

function header(shown: Icon, title: PlainKey, mark = (): void => {}): void {
  cardHeader(() => {
    icon(shown);
    cardTitle(() => text(translateText(title)));
    mark();
  });
}

/** So many minutes an order may wait for an answer. */
const patience = 3;
const isOverdue = ({ orderedAt }: OrderInfo, now: UTCTime): boolean =>
  orderedAt !== undefined && -minutesUntil(orderedAt, now) > patience;

function incomingOrdersCard({ globalInfo }: DashboardEnv, clock: Dynamic<UTCTime>): void {
  const { goToIncomingOrders, incomingOrders } = globalInfo;
  const overdue = combine(incomingOrders, clock, (all, now) => all.filter((order) => isOverdue(order, now)).length);
  const action = [withClass("mdc-card__primary-action"), attachMdcComponent(material.MDCRipple)];
  card([withClass("card--mobile-section")], () =>
    linkElement(actionLink(goToIncomingOrders), action, () => {
      header(iconList, "views.delivery.dashboard.incomingOrders", () =>
        whenDyn(
          overdue.map((count) => count > 0),
          () => cardHeaderStatusIcon([withClass("u-color-error")], () => icon(iconError)),
        ),
      );
      plainDiv([withClass("list")], () =>
        plainDiv([withClass("list__item list__row")], () => {
          listColMain(() => {
            text(translateText("views.delivery.dashboard.pendingIncomingOrders"));
            alertLine("u-color-error", overdue, (numberOfOrders) =>
              translateWith("views.delivery.dashboard.incomingOrdersWarning", {
                numberOfOrders,
                time: minutesText(patience),
              }),
            );
          });
          countColumn(incomingOrders.map(({ length }) => length));
        }),
      );
    }),
  );
}

interface JobsRow {
  readonly label: PlainKey;
  readonly counter: "unassigned" | "awaiting" | "inDelivery";
  readonly limits: (typeof latenessLimits)[keyof typeof latenessLimits];
  readonly mode: DeliveryJobsMode;
}
const jobsRows: readonly JobsRow[] = [
  {
    label: "delivery.navigation.menu.unassignedDeliveryJobList",
    counter: "unassigned",
    limits: latenessLimits.Awaiting,
    mode: "UnassignedJobs",
  },
  {
    label: "delivery.navigation.menu.awaitingDeliveryJobList",
    counter: "awaiting",
    limits: latenessLimits.Awaiting,
    mode: "AwaitingJobs",
  },
  {
    label: "delivery.navigation.menu.inDeliveryDeliveryJobList",
    counter: "inDelivery",
    limits: latenessLimits.InDelivery,
    mode: "InDeliveryJobs",
  },
];

function jobsCard({ openDeliveryJobs }: DashboardEnv, summary: Dynamic<DeliverySummary>): void {
  const timeoutWarning = (limit: number) => (numberOfOrders: string) =>
    translateWith("views.delivery.dashboard.timeoutWarning", { numberOfOrders, time: minutesText(limit) });
  const row = ({ label, counter, limits, mode }: JobsRow): void => {
    const jobs = summary.map(({ deliveryJobs }) => deliveryJobs[counter]);
    listItemLink(
      actionLink(() => openDeliveryJobs(mode)),
      () => {
        listColMain(() => {
          text(translateText(label));
          alertLine(
            "u-color-error",
            jobs.map(({ withAlert }) => withAlert),
            timeoutWarning(limits.alert),
          );
          alertLine(
            "u-color-warning",
            jobs.map(({ withWarning }) => withWarning),
            timeoutWarning(limits.warning),
          );
        });
        countColumn(jobs.map(({ all }) => all));
      },
    );
  };
  const failed = summary.map(({ deliveryJobs }) => deliveryJobs.failed);
  card([withClass("card--mobile-section")], () => {
    header(iconAssignment, "delivery.navigation.section.deliveryJobList");
    mdcListDiv(() => {
      jobsRows.forEach(row);
      whenDyn(
        failed.map((count) => count > 0),
        () =>
          listItemDiv([withClass("u-color-error")], () => {
            listColMain(() => text(translateText("views.delivery.dashboard.notDeliveredDeliveryJobs")));
            countColumn(failed);
          }),
      );
    });
  });
}

interface TripsRow {
  readonly label: PlainKey;
  readonly count: keyof DeliverySummary["trips"];
  readonly mode: TripsMode;
}
const tripsRows: readonly TripsRow[] = [
  { label: "delivery.navigation.menu.unassignedTrips", count: "unassigned", mode: "UnassignedTrips" },
  { label: "delivery.navigation.menu.awaitingTrips", count: "awaiting", mode: "AssignedTrips" },
  { label: "delivery.navigation.menu.inProgressTrips", count: "inProgress", mode: "AssignedTrips" },
];

function tripsCard({ openDrivers, openTrips }: DashboardEnv, summary: Dynamic<DeliverySummary>): void {
  const drivers = summary.map(
    ({ drivers: { onDuty } }) => new Map(onDuty.map((driver) => [driver.driverInfo.staffId, driver])),
  );
  card([withClass("card--mobile-section")], () => {
    header(iconAssignment, "delivery.navigation.section.trips");
    mdcListDiv(() =>
      tripsRows.forEach(({ label, count, mode }) =>
        listItemLink(
          actionLink(() => openTrips(mode)),
          () => {
            listColMain(() => text(translateText(label)));
            countColumn(summary.map(({ trips }) => trips[count]));
          },
        ),
      ),
    );
    listDivider();
    keyedList<StaffId>({
      tag: "div",
      props: [withClass("mdc-list list")],
      items: drivers.map((all) => [...all.keys()]),
      keyOf: (id) => id,
      render: (_, id) => ({
        tag: "a",
        props: [
          actionLink(openDrivers),
          withClass("mdc-list-item list__item driver-row"),
          attachMdcComponent(material.MDCRipple),
        ],
        body: () => driverCells(driverOfRow(drivers, id)),
      }),
    });
  });
}

/** What waits, how late it is and who is there to bring it; each row leads to its list. */
export function dashboardPage(env: DashboardEnv): PageLayout {
  const { deliveryJobFilter, deliveryStore, globalInfo, isDispatcher, isOrderManager, restaurants } = env;
  const clock = refreshDynOn(env.now, tickEvery(env.timer, 60_000));
  const summary = combine(
    unlocatedDeliveries(deliveryStore),
    deliveryJobFilter.dynamic,
    clock,
    (deliveries, filter, now) => deliverySummary({ now, timezone: env.tz, filter }, deliveries),
  );
  watchStaleDeliveries(deliveryStore, env.notifyStaleDelivery);
  return pageWithToolbarAndMap({
    toolbar: { ...defaultToolbar(globalInfo), title: constDyn(translateText("delivery.navigation.dashboard")) },
    body: () =>
      mainContent([withClass("background")], () =>
        container([withClass("delivery-page")], () =>
          plainDiv([withClass("dashboard")], () => {
            if (isOrderManager) incomingOrdersCard(env, clock);
            if (!isDispatcher || !restaurants.some(({ vekDeliveryEnabled }) => vekDeliveryEnabled)) return;
            jobsCard(env, summary);
            tripsCard(env, summary);
          }),
        ),
      ),
  });
}
