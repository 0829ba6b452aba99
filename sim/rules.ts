import { isObject } from "../src/core/schema.ts";
import type { Json } from "../src/core/schema.ts";

/**
 * "unreachable" breaks the connection before, "answerLost" after the call took effect; "repeated" comes twice, as a browser may
 * send it; else an HTTP status or RPC error.
 */
type Fault = "unreachable" | "answerLost" | "repeated" | number | { readonly code: number; readonly message: string };

/** Makes calls of the backend, or the updates of a live query, late or fail. */
export interface Rule {
  readonly number: number;
  /** An operation, its wire name, a live query, the last part of a path, or "*". */
  readonly on: string;
  readonly delay: number;
  /** How many milliseconds late the answer comes after what the call does; asked anew for each call. */
  readonly answerDelay: (() => number) | undefined;
  /** Holds it back first, however long that takes. */
  readonly until: Promise<unknown> | undefined;
  readonly fail: Fault | undefined;
  /** In place of the true answer; nothing changes. */
  readonly answer: { readonly json: Json } | undefined;
  /** The one-word name of the only person it concerns. */
  readonly staff: string | undefined;
  /** How many uses are left; absent: no end. */
  times: number | undefined;
}

interface Treatment extends Pick<Rule, "fail" | "answer"> {
  readonly answerDelay: number;
}
interface Ruled {
  readonly rules: Rule[];
}

export const pause = (milliseconds: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Uses up the rules for a call and waits as long as they all say; gives the first fault or answer, and how late that is. */
export async function takeRules(world: Ruled, names: readonly string[], staff: string | undefined): Promise<Treatment> {
  const holds = (rule: Rule): boolean =>
    (rule.on === "*" || names.includes(rule.on)) && (rule.staff === undefined || rule.staff === staff);
  const waits: Rule[] = [];
  let treatment: Rule | undefined;
  for (const rule of world.rules.filter(holds)) {
    const decides = rule.fail !== undefined || rule.answer !== undefined;
    if (decides && treatment) continue;
    if (decides) treatment = rule;
    waits.push(rule);
    if (rule.times !== undefined && --rule.times <= 0) removeRule(world, rule.number);
  }
  for (const { until, delay } of waits) {
    await until;
    if (delay > 0) await pause(delay);
  }
  const answerDelay = waits.reduce((sum, rule) => sum + (rule.answerDelay?.() ?? 0), 0);
  return { fail: treatment?.fail, answer: treatment?.answer, answerDelay };
}

type NewRule = Partial<Omit<Rule, "number">> & Pick<Rule, "on">;
export function addRule(world: Ruled, rule: NewRule): Rule {
  const number = (world.rules.at(-1)?.number ?? 0) + 1;
  const nothing = {
    delay: 0,
    answerDelay: undefined,
    until: undefined,
    fail: undefined,
    answer: undefined,
    staff: undefined,
    times: undefined,
  };
  const whole = { ...nothing, ...rule, number };
  world.rules.push(whole);
  return whole;
}

/** Adds the rule; what it is for waits until the returned function lets it go. */
export function hold(world: Ruled, rule: NewRule): () => void {
  let letGo = (): void => {};
  addRule(world, { ...rule, until: new Promise<void>((resolve) => (letGo = resolve)) });
  return letGo;
}

export function removeRule(world: Ruled, number: number): void {
  const at = world.rules.findIndex((rule) => rule.number === number);
  if (at >= 0) world.rules.splice(at, 1);
}

export function parseFault(json: Json): Fault | undefined {
  if (json === "unreachable" || json === "answerLost" || json === "repeated") return json;
  if (typeof json === "number" && json >= 200 && json <= 599) return json;
  if (!isObject(json)) return undefined;
  const { code, message } = json;
  return typeof code === "number" && typeof message === "string" ? { code, message } : undefined;
}

export function ruleText({ on, delay, answerDelay, until, fail, answer, staff, times }: Rule): string {
  const parts = [
    until && "held back",
    delay > 0 && `${delay} ms later`,
    answerDelay && "answers come late",
    fail !== undefined && `fails: ${typeof fail === "object" ? `RPC error ${fail.code} ${fail.message}` : fail}`,
    answer && `answers ${JSON.stringify(answer.json)}`,
    staff !== undefined && `only for ${staff}`,
    times !== undefined && `${times} more time${times === 1 ? "" : "s"}`,
  ];
  return `${on === "*" ? "everything" : on}: ${parts.filter(Boolean).join(", ")}`;
}
