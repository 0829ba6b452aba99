import type { IncomingHttpHeaders } from "node:http";
import type { Caller } from "./subject.ts";
import type { StaffMember, World } from "./world.ts";

// A token names its person and when it was made, and so outlives a restart of the simulator.

export const newToken = (world: World, { name }: StaffMember): string =>
  `${name}.${world.now()}.${Math.random().toString(36).slice(2)}`;

/** Whose token this is, unless it has ended. */
export function callerOfToken(world: World, token: string): Caller | undefined {
  const [name = "", made = ""] = token.split(".");
  const staff = world.staff.all().find((member) => member.name === name);
  const hasEnded = world.endedTokens.has(token) || Number(made) <= (world.endedSessions.get(name) ?? -1);
  return staff && !hasEnded ? { world, staff, token } : undefined;
}

/** Who shows this Authorization header. */
export const callerOfHeader = (world: World, authorization: string | undefined): Caller | undefined =>
  callerOfToken(world, /^Token token="([^"]*)"$/.exec(authorization ?? "")?.[1] ?? "");
export const callerOf = (world: World, { authorization }: IncomingHttpHeaders): Caller | undefined =>
  callerOfHeader(world, authorization);
