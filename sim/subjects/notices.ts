import type { Json } from "../../src/core/schema.ts";
import { command, switchField, textField } from "../command.ts";
import type { Reply, Subject } from "../subject.ts";
import type { Notice, World } from "../world.ts";

/** The notices as entries of the headless CMS. */
const asEntries = (world: World): Json =>
  world.notices.all().map(({ message, action, alarm }: Notice) => ({
    alert: message,
    action: action ?? null,
    affectedVentarroTerminals: [],
    alarm,
    iconCodepoint: null,
  }));

/** The feed knows one notice for everybody: the latest. */
function asFeed(world: World): Reply {
  const notice = world.notices.all().at(-1);
  if (notice === undefined) return { json: {} };
  const { message, action, alarm } = notice;
  return { json: { "html-en": message, alarm, ...(action && { "action-en": action.caption, actionUrl: action.url }) } };
}

export const notices: Subject = {
  routes: {
    "/cms/api/system-failures": (_, world) => ({ json: { data: asEntries(world) } }),
    "/alert": (_, world) => asFeed(world),
  },

  commands: {
    publishNotice: command(
      "The operators publish a notice",
      {
        message: textField("<b>Online payments</b> are down. We are working on it."),
        button: textField("Details"),
        url: textField("https://status.example.com"),
        alarm: switchField(false),
      },
      (world, { message, button, url, alarm }) => {
        const number = 1 + Math.max(0, ...world.notices.entries().map(([key]) => key));
        const action = button && url ? { caption: button, url } : undefined;
        world.notices.set(number, { message, action, alarm });
        return "Terminals show it within a minute";
      },
    ),
    withdrawNotices: command("The operators withdraw all notices", {}, (world) => {
      for (const [number] of world.notices.entries()) world.notices.delete(number);
      return "Terminals notice within a minute";
    }),
  },
};
