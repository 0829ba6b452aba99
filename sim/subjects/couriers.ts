import { moneyFromNumber } from "../../src/core/money.ts";
import { int } from "../../src/core/schema.ts";
import { addMilliseconds } from "../../src/core/utcTime.ts";
import { services } from "../../src/backend/methods.ts";
import { courierProvider, ExternalDeliveryId, hasGivenUp } from "../../src/model/delivery/externalCourier.ts";
import type {
  ExternalCourier,
  ExternalCourierInfo,
  ExternalCourierState,
} from "../../src/model/delivery/externalCourier.ts";
import { choiceField, command, optionField, refuse } from "../command.ts";
import { changeJob, nextId } from "../deliveryJobs.ts";
import { serviceRefusal } from "../subject.ts";
import type { Subject } from "../subject.ts";
import type { World } from "../world.ts";

/** What each provider would do now; one doesn't tell its price. */
function offers({ now }: World): readonly ExternalCourier[] {
  const info = (providerName: string, eta: number, price?: number): ExternalCourierInfo => ({
    cancellable: "Cancellable",
    currency: price === undefined ? undefined : "PLN",
    eta,
    etaUTC: addMilliseconds(now(), eta * 60_000),
    externalId: undefined,
    price: price === undefined ? undefined : moneyFromNumber(price),
    providerName,
    state: { tag: "Estimate", validUntil: addMilliseconds(now(), 600_000) },
  });
  return [
    {
      tag: "WoltDrive",
      coordinates: { lat: 50.06, lon: 19.94 },
      id: ExternalDeliveryId(`w-${now()}`),
      info: info("Wolt", 25, 18.9),
      isAsap: true,
    },
    { tag: "GlovoOnDemand", info: info("Glovo On-Demand", 75, 21.5), quoteId: ExternalDeliveryId(`g-${now()}`) },
    { tag: "Unknown", info: info("Stava", 40) },
  ];
}
const withState = (courier: ExternalCourier, state: ExternalCourierState): ExternalCourier => ({
  ...courier,
  info: { ...courier.info, state },
});

const stateNames = [
  "Accepted",
  "PickupStarted",
  "InDelivery",
  "Delivered",
  "Rejected",
  "Failed",
  "Cancelled",
  "CancellationFailed",
] as const;

export const couriers: Subject = {
  services: {
    getExternalCouriers: (_, { world }) => offers(world),
    updateExternalCourier({ deliveryJobId, orderId, provider, restaurantId }, { world }) {
      const { updateExternalCourier: service } = services;
      const job = world.deliveryJobs.get(deliveryJobId)?.deliveryJob;
      const booked = world.courierJobs.all().find((one) => one.orderId === orderId && one.isAccepted);
      if (booked) {
        const courier = withState(booked.courier, { tag: "Cancelled" });
        world.courierJobs.update(booked.id, () => ({ courier, isAccepted: false }));
        changeJob(world, deliveryJobId, { tripRef: undefined });
      }
      const offer = offers(world).find((one) => courierProvider(one) === provider);
      if (offer === undefined) return booked?.id ?? 0;
      const { providerName: courierProviderName } = offer.info;
      if (job === undefined || job.status.tag !== "Awaiting" || job.tripRef?.tag === "TripIdRef") {
        const error = { tag: "ProviderError", message: "The delivery is on its way already" } as const;
        throw serviceRefusal(
          service,
          "UpdateExternalCourierClientError",
          { courierProviderName, error },
          error.message,
        );
      }
      if (provider === "GlovoOnDemand" && job.paymentDue > 0) {
        const message = `${courierProviderName} takes no money from customers`;
        throw serviceRefusal(service, "CourierCannotHandlePaymentError", { message }, message);
      }
      const id = nextId(world.courierJobs, 600);
      const scheduledTime = job.deliveryTime ?? world.now();
      const courier = withState(offer, { tag: "Accepted" });
      world.courierJobs.set(id, { courier, id, isAccepted: true, orderId, restaurantId, scheduledTime });
      changeJob(world, deliveryJobId, { tripRef: { tag: "ExternalCourierJobRef", contents: id } });
      return id;
    },
  },

  live: {
    ExternalCourierJobs({ world }, since) {
      const jobs = world.courierJobs.since(since);
      return since === undefined || jobs.length > 0 ? { jobs } : undefined;
    },
  },

  commands: {
    moveCourier: command(
      "An outside courier's job changes its state",
      {
        job: choiceField(int, "the last one booked", (world) =>
          world.courierJobs
            .all()
            .map(({ id, courier: { info }, orderId }) => [
              id,
              `${info.providerName}, order ${orderId}, ${info.state.tag}`,
            ]),
        ),
        state: optionField("the next one", stateNames),
      },
      (world, { job: id, state }) => {
        const booked = id === undefined ? world.courierJobs.all().at(-1) : world.courierJobs.get(id);
        if (booked === undefined) refuse("No courier has been booked");
        const { tag } = booked.courier.info.state;
        const next = state ?? stateNames[Math.min(3, stateNames.findIndex((name) => name === tag) + 1)]!;
        const courier = withState(booked.courier, { tag: next });
        world.courierJobs.update(booked.id, () => ({ courier, isAccepted: !hasGivenUp({ courier }) }));
        return `${booked.courier.info.providerName}: ${next}`;
      },
    ),
  },
};
