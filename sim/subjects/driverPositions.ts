import { json } from "../../src/core/containers.ts";
import { decodeJsonText, decodeJsonValue } from "../../src/core/jsonText.ts";
import { DriverPosition } from "../../src/model/delivery/deliveryJob.ts";
import { StaffId } from "../../src/model/ids.ts";
import { choiceField, command, numberField, refuse } from "../command.ts";
import type { Reply, Subject, Visit } from "../subject.ts";
import { callerOf } from "../tokens.ts";
import type { World } from "../world.ts";

/** Takes one position or several; the last one counts. */
function takePositions({ headers, body }: Visit, world: World): Reply {
  const caller = callerOf(world, headers);
  if (caller === undefined) return { status: 401, json: { message: "Unknown or ended token" } };
  const { staffId } = caller.staff.info;
  if (world.drivers.get(staffId)?.onDuty !== true) return { status: 285 };
  const sent = decodeJsonText(json, String(body));
  if (!sent.ok) return { status: 400, json: { message: sent.error } };
  const last = Array.isArray(sent.value) ? sent.value.at(-1) : sent.value;
  const position = decodeJsonValue(DriverPosition, last ?? null);
  if (!position.ok) return { status: 400, json: { message: position.error } };
  world.driverPositions.set(staffId, position.value);
  return {};
}

/** A map without streets: positions are all that there is to see. */
const mapStyle = {
  version: 8,
  sources: {},
  layers: [{ id: "ground", type: "background", paint: { "background-color": "#e6e9ee" } }],
};

export const driverPositions: Subject = {
  routes: {
    "/api/v1/vek/location": takePositions,
    "/simulator/map-style.json": () => ({ json: mapStyle }),
  },

  live: {
    DriverLocations({ world }, since) {
      const driverLocations = world.driverPositions
        .entriesSince(since)
        .map(([driverId, location]) => ({ driverId, location }));
      return since === undefined || driverLocations.length > 0 ? { driverLocations } : undefined;
    },
  },

  commands: {
    moveDriver: command(
      "A driver moves",
      {
        driver: choiceField(StaffId, "the first", (world) =>
          world.drivers.all().map(({ staffId, name }) => [staffId, name]),
        ),
        metresNorth: numberField(300),
        metresEast: numberField(300),
      },
      (world, { driver, metresNorth, metresEast }) => {
        const staffId = driver ?? world.drivers.entries()[0]?.[0];
        const position = staffId === undefined ? undefined : world.driverPositions.get(staffId);
        if (staffId === undefined || position === undefined) refuse("This driver has no position");
        const { lat, lon } = position.coordinates;
        const coordinates = { lat: lat + metresNorth / 111_320, lon: lon + metresEast / 71_500 };
        world.driverPositions.set(staffId, { ...position, coordinates, time: world.now() });
        return `${world.drivers.get(staffId)?.name ?? staffId} moved`;
      },
    ),
  },
};
