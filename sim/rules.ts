import { isObject } from "../src/core/schema.ts";
import type { Json } from "../src/core/schema.ts";

/** "unreachable" breaks the connection before, "answerLost" after the call took effect; else an HTTP status or RPC error. */
type Fault = "unreachable" | "answerLost" | number | { readonly code: number; readonly message: string };

/** Makes calls of the backend, or the updates of a live query, late or fail. */
export interface Rule {
  readonly number: number;
  /** An operation, its wire name, a live query, the last part of a path, or "*". */
  readonly on: string;
  readonly delay: number;
  readonly fail: Fault | undefined;
  /** In place of the true answer; nothing changes. */
  readonly answer: { readonly json: Json } | undefined;
  /** The one-word name of the only person it concerns. */
  readonly staff: string | undefined;
  /** How many uses are left; absent: no end. */
  times: number | undefined;
}

type Treatment = Pick<Rule, "delay" | "fail" | "answer">;
interface Ruled {
  readonly rules: Rule[];
}

/** Uses up and joins the rules for a call: all their delays, and the first fault or answer. */
export function takeRules(world: Ruled, names: readonly string[], staff: string | undefined): Treatment {
  const treatment: { -readonly [K in keyof Treatment]: Treatment[K] } = {
    delay: 0,
    fail: undefined,
    answer: undefined,
  };
  const holds = (rule: Rule): boolean =>
    (rule.on === "*" || names.includes(rule.on)) && (rule.staff === undefined || rule.staff === staff);
  for (const rule of world.rules.filter(holds)) {
    const decides = rule.fail !== undefined || rule.answer !== undefined;
    if (decides && (treatment.fail !== undefined || treatment.answer !== undefined)) continue;
    treatment.delay += rule.delay;
    if (decides) [treatment.fail, treatment.answer] = [rule.fail, rule.answer];
    if (rule.times !== undefined && --rule.times <= 0) removeRule(world, rule.number);
  }
  return treatment;
}

export function addRule(world: Ruled, rule: Partial<Omit<Rule, "number">> & Pick<Rule, "on">): Rule {
  const number = (world.rules.at(-1)?.number ?? 0) + 1;
  const whole = { delay: 0, fail: undefined, answer: undefined, staff: undefined, times: undefined, ...rule, number };
  world.rules.push(whole);
  return whole;
}

export function removeRule(world: Ruled, number: number): void {
  const at = world.rules.findIndex((rule) => rule.number === number);
  if (at >= 0) world.rules.splice(at, 1);
}

export function parseFault(json: Json): Fault | undefined {
  if (json === "unreachable" || json === "answerLost") return json;
  if (typeof json === "number" && json >= 200 && json <= 599) return json;
  if (!isObject(json)) return undefined;
  const { code, message } = json;
  return typeof code === "number" && typeof message === "string" ? { code, message } : undefined;
}

export function ruleText({ on, delay, fail, answer, staff, times }: Rule): string {
  const parts = [
    delay > 0 && `${delay} ms later`,
    fail !== undefined && `fails: ${typeof fail === "object" ? `RPC error ${fail.code} ${fail.message}` : fail}`,
    answer && `answers ${JSON.stringify(answer.json)}`,
    staff !== undefined && `only for ${staff}`,
    times !== undefined && `${times} more time${times === 1 ? "" : "s"}`,
  ];
  return `${on === "*" ? "everything" : on}: ${parts.filter(Boolean).join(", ")}`;
}
