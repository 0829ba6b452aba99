import { SortedMap } from "../../src/core/sortedMap.ts";
import { RestaurantId, ServingAreaId } from "../../src/model/ids.ts";
import type { ServingArea, ServingPoint } from "../../src/model/orders/servingArea.ts";
import { command, refuse, textField } from "../command.ts";
import type { Subject } from "../subject.ts";
import type { World } from "../world.ts";

/** Square tables in rows of four. */
const tables = (count: number): readonly ServingPoint[] =>
  Array.from({ length: count }, (_, i) => ({
    name: String(i + 1),
    description: "",
    position: { x: 40 + (i % 4) * 140, y: 40 + Math.floor(i / 4) * 140 },
    shape: { tag: "Rectangle", width: 80, height: 80 },
  }));

export const servingArea = (
  { now }: World,
  restaurantId: RestaurantId,
  index: number,
  name: string,
  points: readonly ServingPoint[],
): ServingArea => ({
  id: ServingAreaId(restaurantId * 10 + index),
  restaurantId,
  index,
  name,
  points,
  createdAt: now(),
  updatedAt: now(),
});

export const servingAreas: Subject = {
  answers: {
    generateServingAreasFirstTime({ restaurantId }, { world }) {
      const count = world.restaurants.get(restaurantId)?.tablesCount;
      if (count === undefined || world.servingAreas.get(restaurantId) !== undefined) return;
      world.servingAreas.set(restaurantId, [servingArea(world, restaurantId, 1, "Sala", tables(count))]);
    },
  },

  live: {
    ServingLocations({ world, staff }, since) {
      const changed = world.servingAreas.entriesSince(since).filter(([id]) => staff.restaurantIds.includes(id));
      if (since !== undefined && changed.length === 0) return undefined;
      return { servingLocations: new SortedMap(RestaurantId, changed) };
    },
  },

  commands: {
    changeArea: command(
      "A restaurant adds a table to an area, or takes it away again",
      { area: textField("Sala"), table: textField("Nowy") },
      (world, { area: name, table }) => {
        const isMeant = (area: ServingArea): boolean => area.name === name;
        const found = world.servingAreas.entries().find(([, areas]) => areas.some(isMeant));
        const [restaurantId, areas] = found ?? refuse("There is no such area");
        const changed = (area: ServingArea): ServingArea => {
          const others = area.points.filter((point) => point.name !== table);
          const lowest = Math.max(0, ...area.points.map(({ position }) => position.y));
          const added = { ...tables(1)[0]!, name: table, position: { x: 40, y: lowest + 140 } };
          const points = others.length < area.points.length ? others : [...others, added];
          return { ...area, points, updatedAt: world.now() };
        };
        world.servingAreas.set(
          restaurantId,
          areas.map((area) => (isMeant(area) ? changed(area) : area)),
        );
        return `Changed ${name}`;
      },
    ),
  },
};
