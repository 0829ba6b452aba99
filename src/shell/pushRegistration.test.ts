/*
 * Drives registerPushMessages with a made-up device whose answers the tests control, and reads the
 * token after each step. It starts as NoToken and turns to Token once the device answers, even
 * when the answer is undefined.
 */
import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { idleDevice } from "../device/mobileDevice.ts";
import { registerPushMessages } from "./pushRegistration.ts";

test("the token is unknown until the device answers; a renewed one takes its place", async () => {
  let renew: (token: string) => void = () => {};
  let answer: (token: string | undefined) => void = () => {};
  const device = {
    ...idleDevice,
    onTokenRefresh: (handler: typeof renew) => void (renew = handler),
    registerPushToken: () => new Promise<string | undefined>((resolve) => (answer = resolve)),
  };
  const [{ token }, end] = runCleanupScope(() => registerPushMessages(device));
  expect(token.read()).toEqual({ tag: "NoToken" });
  answer(undefined);
  // The token is fired only after an await, so a few microtasks have to pass first.
  await Promise.resolve().then(() => Promise.resolve());
  expect(token.read()).toEqual({ tag: "Token", contents: undefined });
  renew("second");
  expect(token.read()).toEqual({ tag: "Token", contents: "second" });
  end();
});

test("who refuses push messages and allows them later in the phone's settings gets them without a restart", async () => {
  let resume = (): void => {};
  // One answer per request: the first is a refusal, the second brings the token.
  const answers = [Promise.reject(new Error("denied")), Promise.resolve("token")];
  const registerPushToken = vi.fn<() => Promise<string | undefined>>(() => answers.shift()!);
  const onResume = (handler: () => void) => {
    resume = handler;
    return () => {};
  };
  vi.spyOn(console, "error").mockReturnValue();
  const [{ token }, end] = runCleanupScope(() => registerPushMessages({ ...idleDevice, onResume, registerPushToken }));
  // A timer runs after the pending microtasks, so the refusal has been dealt with by then.
  await new Promise((resolve) => setTimeout(resolve));
  expect(token.read()).toEqual({ tag: "NoToken" });
  resume();
  await expect.poll(() => token.read()).toEqual({ tag: "Token", contents: "token" });
  // With a token held, coming back must not ask again.
  resume();
  expect(registerPushToken).toHaveBeenCalledTimes(2);
  end();
});
