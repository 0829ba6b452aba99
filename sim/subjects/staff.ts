import { string } from "../../src/core/schema.ts";
import { SortedSet } from "../../src/core/sortedMap.ts";
import type { StaffId } from "../../src/model/ids.ts";
import { allDevelopmentFeatures, allPermissions } from "../../src/model/staff/permissions.ts";
import { choiceField, command, optionField, refuse, switchField } from "../command.ts";
import type { Subject } from "../subject.ts";
import { RpcRefusal } from "../subject.ts";
import type { StaffMember, World } from "../world.ts";
import { restaurantField } from "./placeOrder.ts";

function newPin(world: World, staffId: StaffId): number {
  const pin = 100 + Math.floor(world.random() * 900); // the dialogs take three digits
  world.staff.update(staffId, () => ({ pin }));
  return pin;
}
function memberOf(world: World, { staffId }: { readonly staffId: StaffId }): StaffMember {
  const member = world.staff.get(staffId);
  if (member === undefined) throw new RpcRefusal(3, "Staff not found");
  return member;
}

const roles = [
  "isAdmin",
  "isOrderManager",
  "isDispatcher",
  "isDriver",
  "isDeliveryBillingAgent",
  "isDeliveryBillingManager",
  "isSharedAccount",
] as const;
const rights = [...roles, ...allPermissions, ...allDevelopmentFeatures];

/** Gives somebody a role, permission or development feature, or takes it away. */
export function changeRight(world: World, staffId: StaffId, right: string, on: boolean): void {
  const { info } = memberOf(world, { staffId });
  const changed = (set: ReadonlySet<string>): ReadonlySet<string> =>
    new SortedSet(string, on ? [...set, right] : [...set].filter((other) => other !== right));
  const role = roles.find((name) => name === right);
  const change = role
    ? { [role]: on }
    : allPermissions.some((name) => name === right)
      ? { permissions: changed(info.permissions) }
      : { developmentFeatures: changed(info.developmentFeatures) };
  world.staff.update(staffId, () => ({ info: { ...info, ...change } }));
}

export const staffField = choiceField(string, "manager", (world) =>
  world.staff.all().map(({ name, info }) => [name, `${name}: ${info.fullName}`]),
);
export const staffNamed = (world: World, wanted = "manager"): StaffMember =>
  world.staff.all().find(({ name }) => name === wanted) ?? refuse(`There is no ${wanted}`);

const switches = [
  "enableCoupons",
  "fiscalizationEnabled",
  "posEnabled",
  "vekAutomaticCrossSellingEnabled",
  "vekCallerEnabled",
  "vekCourierMarketEnabled",
  "vekCrossSellingEnabled",
  "vekDeliveryEnabled",
  "vekInvoicingEnabled",
  "vekKdsEnabled",
  "vekManualCrossSellingEnabled",
  "vekServingLocationsEnabled",
  "vekTakeawayViaLiveOrdersEnabled",
] as const;

export const staff: Subject = {
  answers: {
    getMyPIN: (_, { staff }) => staff.pin,
    generateMyPIN: (_, { world, staff }) => newPin(world, staff.info.staffId),
    getStaffPIN: (request, { world }) => memberOf(world, request).pin,
    generateStaffPIN: ({ staffId }, { world }) => newPin(world, staffId),
    getStaffList: (_, { world }) => ({
      accounts: world.staff.all().map(({ info }) => ({
        id: info.staffId,
        name: info.fullName,
        authorizationType: info.isSharedAccount ? "SharedStaff" : "PersonalStaff",
      })),
    }),
    setStaffType({ staffId, authorizationType }, { world }) {
      changeRight(world, staffId, "isSharedAccount", authorizationType === "SharedStaff");
    },
  },

  commands: {
    changeStaff: command(
      "Somebody gains or loses a right",
      { staff: staffField, right: optionField("isOrderManager", rights), on: switchField(true) },
      (world, { staff, right = "isOrderManager", on }) => {
        const { info, name } = staffNamed(world, staff);
        changeRight(world, info.staffId, right, on);
        return `${name} ${on ? "has" : "lacks"} ${right}: reload to see it`;
      },
    ),
    changeRestaurant: command(
      "A restaurant's feature is switched on or off",
      {
        restaurant: restaurantField,
        feature: optionField("posEnabled", switches),
        on: switchField(false),
      },
      (world, { restaurant, feature = "posEnabled", on }) => {
        const id = restaurant ?? world.restaurants.entries()[0]![0];
        const { name } =
          world.restaurants.update(id, () => ({ [feature]: on })) ?? refuse("There is no such restaurant");
        return `${name}: ${feature} is ${on ? "on" : "off"}: reload to see it`;
      },
    ),
  },
};
