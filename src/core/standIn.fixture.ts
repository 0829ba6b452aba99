// What promises and the test runner ask of any object.
const isProbe = (key: string | symbol): boolean => typeof key === "symbol" || key === "then" || key === "toJSON";

/** For tests: something that shouldn't be needed. Whatever is done with it fails by its name. */
export function unexpected<T>(name: string): T {
  const fail = (what: string): never => {
    throw new Error(`${name} was ${what}`);
  };
  return new Proxy(() => {}, {
    apply: () => fail("called"),
    get: (_, key) => (isProbe(key) ? undefined : fail("used")),
  }) as T;
}

/** For tests: a record of which only the given part should be needed. */
export const standIn = <T extends object>(name: string, given: Partial<T>): T =>
  new Proxy(given, {
    get: (_, key) => (key in given || isProbe(key) ? Reflect.get(given, key) : unexpected(`${name}.${String(key)}`)),
  }) as T;
