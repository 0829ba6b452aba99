import { string as textSchema } from "../../src/core/schema.ts";
import { constDyn } from "../../src/fennic/dynamic.ts";
import { newRef } from "../../src/fennic/ref.ts";
import { listDivider } from "../../src/ui/elements.ts";
import { iconAdd } from "../../src/ui/icons.ts";
import { settingsChoiceItem } from "../../src/ui/settingsChoiceItem.ts";
import {
  settingsListItem,
  settingsNavigationItem,
  settingsSection,
  settingsStatusItem,
  settingsSwitchItem,
} from "../../src/ui/settingsItems.ts";
import type { Demos } from "./page.ts";

export const demos: Demos = {
  Settings: () => {
    const sounds = newRef(true);
    const volume = newRef("Medium");
    settingsSection("Account", () => {
      settingsListItem({ title: "Anna Kowalska", secondary: "anna@restaurant.example, +48 123 456 789" });
      listDivider();
      settingsNavigationItem({
        id: "logout",
        title: "Log out",
        secondary: "Orders no longer arrive here",
        run: () => {},
      });
    });
    settingsSection("Notifications", () => {
      settingsSwitchItem({ title: "Sounds", secondary: "Ring when an order comes in", value: sounds });
      settingsNavigationItem({
        id: "Printer.add",
        icon: iconAdd,
        title: sounds.dynamic.map((on) => (on ? "Add new printer" : "Add a silent printer")),
        run: () => {},
      });
      settingsChoiceItem({
        id: "volume",
        title: "Volume",
        value: volume,
        keys: textSchema,
        options: ["Low", "Medium", "High"],
        display: (value) => value,
        dialogId: "Kit.volume",
      });
      settingsStatusItem({ title: "Relay", secondary: "No connection", status: constDyn("StatusError") });
    });
  },
};
