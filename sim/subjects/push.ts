import { array, string } from "../../src/core/schema.ts";
import { command, jsonField, optionField, refuse, switchField, textField } from "../command.ts";
import { changeHosts, newPush, tellPages } from "../hosts/hostPages.ts";
import type { Subject } from "../subject.ts";
import { decodeJsonValue } from "../../src/core/jsonText.ts";

const registrations = ["works", "is refused", "never answers"] as const;

/** The service that brings push messages. */
export const push: Subject = {
  commands: {
    sendPush: command(
      "A push message reaches every open terminal",
      { sync: jsonField, title: textField(), text: textField(), unreadable: switchField(false) },
      (world, { sync, title, text: body, unreadable }) => {
        const kinds = decodeJsonValue(array(string), sync?.json ?? ["Orders"]);
        if (!kinds.ok) refuse('sync: a list such as ["Orders", "PrintJobs"]');
        const data = { sync: JSON.stringify(kinds.value), ...(title && { "web.title": title }) };
        const message = newPush(data, title ? { title, body } : null);
        const count = tellPages(world, { tag: "Push", push: unreadable ? { ...message, id: 5 } : message });
        return `Sent to ${count} open terminal${count === 1 ? "" : "s"}`;
      },
    ),
    renewPushTokens: command("The push service renews all tokens", {}, (world) => {
      for (const page of world.hardware.pages) {
        page.token = `renewed-${Math.random().toString(36).slice(2)}`;
        tellPages(world, { tag: "NewPushToken", token: page.token }, (other) => other === page);
      }
      return "Terminals register the new ones";
    }),
    pushRegistration: command(
      "Terminals can't register for push messages",
      { registration: optionField("is refused", registrations) },
      (world, { registration = "is refused" }) => {
        changeHosts(world, { pushRegistration: registration });
        return `From the next start of a terminal on, the registration ${registration}`;
      },
    ),
  },
};
