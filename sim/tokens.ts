import type { IncomingHttpHeaders } from "node:http";
import { TerminalId } from "../src/model/ids.ts";
import type { Caller } from "./subject.ts";
import type { StaffMember, World } from "./world.ts";

// A token names its person, when it was made and for which terminal, and so outlives a restart of the simulator.

const numberStep = 100;
/**
 * Each login is a terminal of its own. The first one of a person is that which the world's printers stand at, as is the next
 * one when that is closed for good.
 */
function freeTerminal({ terminals }: World, { info }: StaffMember): TerminalId {
  let id: number = info.terminalId;
  while (terminals.has(TerminalId(id))) id += numberStep;
  return TerminalId(id);
}
/** Whether one person has logged in at both. */
export const haveSamePerson = (a: TerminalId, b: TerminalId): boolean => (a - b) % numberStep === 0;

export function newToken(world: World, member: StaffMember): string {
  const terminal = freeTerminal(world, member);
  world.terminals.add(terminal);
  return `${member.name}.${world.now()}.${terminal}.${Math.random().toString(36).slice(2)}`;
}

export function leaveTerminal({ terminals }: World, caller: Caller | undefined): void {
  if (caller) terminals.delete(caller.staff.info.terminalId);
}
export function endSessions(world: World, { name, info }: StaffMember): void {
  world.endedSessions.set(name, world.now());
  for (const terminal of world.terminals)
    if (haveSamePerson(terminal, info.terminalId)) world.terminals.delete(terminal);
}

/** Whose token this is, unless it has ended. */
export function callerOfToken(world: World, token: string): Caller | undefined {
  const [name = "", made = "", terminal = ""] = token.split(".");
  const terminalId = TerminalId(Number(terminal));
  const member = world.staff.all().find((one) => one.name === name);
  const hasEnded = world.endedTokens.has(token) || Number(made) <= (world.endedSessions.get(name) ?? -1);
  if (!member || hasEnded || Number.isNaN(terminalId)) return undefined;
  return { world, staff: { ...member, info: { ...member.info, terminalId } }, token };
}

/** Who shows this Authorization header. */
export const callerOfHeader = (world: World, authorization: string | undefined): Caller | undefined =>
  callerOfToken(world, /^Token token="([^"]*)"$/.exec(authorization ?? "")?.[1] ?? "");
export const callerOf = (world: World, { authorization }: IncomingHttpHeaders): Caller | undefined =>
  callerOfHeader(world, authorization);
