import { command, jsonField, numberField, optionalNumberField, refuse, textField } from "../command.ts";
import { changeHosts } from "../hosts/hostPages.ts";
import { correctPorts } from "../printers/escPosPrinters.ts";
import { refreshPaper } from "../printers/paper.ts";
import { addRule, parseFault, removeRule, ruleText } from "../rules.ts";
import { createWorld } from "../seed.ts";
import type { Subject } from "../subject.ts";
import { endSessions } from "../tokens.ts";
import { staffNamed, staffField } from "./staff.ts";

export const faults: Subject = {
  commands: {
    endSession: command("Somebody is logged out", { staff: staffField }, (world, { staff }) => {
      const member = staffNamed(world, staff);
      endSessions(world, member);
      return `The tokens of ${member.name} are no longer taken`;
    }),
    cutConnections: command("The live connections drop", { seconds: numberField(20) }, (world, { seconds }) => {
      world.offlineUntil = world.now() + seconds * 1000;
      for (const { socket } of world.connections) socket.terminate();
      return `No new one for ${seconds} s`;
    }),
    rule: command(
      "Calls become slow, fail, or get a given answer",
      {
        on: textField("*"),
        delay: optionalNumberField,
        answerDelay: optionalNumberField,
        fail: jsonField,
        answer: jsonField,
        times: optionalNumberField,
        staff: textField(),
      },
      (world, { on, delay, answerDelay, fail, answer, times, staff }) => {
        const fault = fail && parseFault(fail.json);
        if (fail && fault === undefined)
          refuse('fail: "unreachable", "answerLost", "repeated", a status, or { "code", "message" }');
        // A rule that says nothing makes calls slow.
        const saysNothing = [fault, answer, answerDelay].every((one) => one === undefined);
        const waits = {
          delay: delay ?? (saysNothing ? 2000 : 0),
          answerDelay: answerDelay === undefined ? undefined : () => answerDelay,
        };
        return ruleText(addRule(world, { on, ...waits, fail: fault, answer, times, staff: staff || undefined }));
      },
    ),
    reset: command("The world starts anew", {}, (world) => {
      const { connections, hardware, changes } = world;
      Object.assign(world, { ...createWorld(world.options), connections, hardware });
      for (const { subscriptions } of connections) {
        for (const subscription of subscriptions.values()) subscription.since = undefined;
      }
      world.changes.listener = changes.listener;
      correctPorts(world);
      refreshPaper(world);
      world.changes.next();
      changeHosts(world, {});
      return "Reload the terminals: they keep the orders of before";
    }),
    removeRule: command(
      "All calls are answered as usual again",
      { number: optionalNumberField },
      (world, { number }) => {
        for (const rule of world.rules.filter((one) => number === undefined || one.number === number)) {
          removeRule(world, rule.number);
        }
        return `${world.rules.length} rules are left`;
      },
    ),
  },
};
