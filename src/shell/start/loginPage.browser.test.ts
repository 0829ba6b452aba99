import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { UnauthBackend } from "../../backend/backend.ts";
import { standIn } from "../../core/standIn.fixture.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import { build } from "../../ui/testPage.fixture.ts";
import { loginPage } from "./loginPage.ts";

/** The page with a backend that knows the code 123456; its answers come when they are let through. */
function open(hash = "") {
  // Has to come before the page is built, since the page takes the code out of the address while
  // it is being made.
  window.history.replaceState(null, "", `${window.location.pathname}${window.location.search}${hash}`);
  const sent: string[] = [];
  const tokens: string[] = [];
  // Holds the way on for the latest request; a further one would replace it, so a test answers one
  // before it sends the next.
  let letThrough = (): void => {};
  let isOnline = true;
  const answered = async <T>(request: string, answer: T) => {
    sent.push(request);
    await new Promise<void>((resolve) => (letThrough = resolve));
    // Read after the wait: answer(false) lets a request fail that is already on its way.
    return isOnline ? ({ ok: true, value: answer } as const) : ({ ok: false, error: "NetworkError" } as const);
  };
  const backend = standIn<UnauthBackend>("backend", {
    loginWithPhoneNumber: ({ phoneNumber }) =>
      answered(phoneNumber, { tag: "LoginWithPhoneNumberSuccess", phoneNumber: `+48 ${phoneNumber}` }),
    loginWithAuthCode: ({ code }) =>
      code === "123456"
        ? answered(code, { tag: "LoginWithAuthCodeSuccess", authToken: "token" })
        : answered(code, { tag: "LoginWithAuthCodeFailure" }),
  });
  const url = "https://backend.example.com";
  const env = {
    backend,
    device: idleDevice,
    defaultBackendUrl: url,
    alternativeBackendUrls: ["https://other.example.com"],
    currentBackendUrl: url,
    securityPolicy: "play",
    appVersion: "7",
  } as const;
  build(() => subscribeEvent((token) => tokens.push(token), loginPage(env)()));
  const answer = async (online = true): Promise<void> => {
    isOnline = online;
    letThrough();
    // A timeout runs after the pending promise callbacks, so the page has dealt with the answer by
    // then.
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { sent, tokens, answer };
}
const messages = () => [...document.querySelectorAll(".mdc-text-field-helper-text")].map((line) => line.textContent);
const enter = (label: string, text: string): Promise<void> =>
  userEvent.fill(page.getByLabelText(label), text).then(() => userEvent.keyboard("{Enter}"));

test("a phone number is sent as it is written, whatever the browser thinks of it", async () => {
  const { sent, answer } = open();
  await enter("Phone", "501-502-50x");
  // The "x" is refused by the field itself, so no request is made.
  expect([sent, messages()]).toEqual([[], ["Invalid phone number"]]);
  // Blanks around the number are dropped, while its hyphens reach the backend.
  await enter("Phone", " 501-502-503 ");
  await answer(false);
  expect([sent, messages()]).toEqual([["501-502-503"], ["Data loading failed."]]);
  // With 7 characters this is shorter than the field's minlength of 9, yet it is sent, as the form
  // has novalidate.
  await enter("Phone", "123 456");
  // The new request is still open, so the failure of the last one must be gone without any answer.
  expect(messages()).toEqual([]);
  await answer();
  expect(sent).toEqual(["501-502-503", "123 456"]);
  await expect.element(page.getByText("The code has been sent +48 123 456")).toBeVisible();

  // The outcome belongs to the entry and not to the drawn form, so it is there again on the way
  // back, and isn't marked as an error.
  await userEvent.click(page.getByText("I don't have a code"));
  expect(messages()).toEqual(["Code sent"]);
  expect(document.querySelector(".mdc-text-field--invalid")).toBeNull();
  await userEvent.fill(page.getByLabelText("Phone"), "1");
  expect(messages()).toEqual([]);
});

test("a wrong code is told until it is edited; the right one is sent once", async () => {
  const { sent, tokens, answer } = open();
  await userEvent.click(page.getByText("I have a code"));
  await enter("Authentication code", "111");
  await answer();
  expect(messages()).toEqual(["Invalid authentication code."]);
  await userEvent.fill(page.getByLabelText("Authentication code"), "123 456");
  expect(messages()).toEqual([]);
  const form = document.querySelector("form")!;
  // The second submit meets a running request and the third, below, comes after the success;
  // neither is sent. The blank in "123 456" is gone from what the backend gets.
  form.requestSubmit();
  form.requestSubmit();
  await answer();
  form.requestSubmit();
  expect([sent, tokens]).toEqual([["111", "123456"], ["token"]]);
});

test("a login link logs in by itself and leaves no code in the address", async () => {
  const { sent, tokens, answer } = open("#Login?authCode=123456");
  expect([sent, window.location.hash]).toEqual([["123456"], ""]);
  await answer();
  expect(tokens).toEqual(["token"]);
});

// An empty code is still a code from the address: it is submitted at once, and the field refuses
// it before a request is made.
test("a login link without a code leaves the code to be filled in", () => {
  const { sent } = open("#Login?authCode=");
  expect([sent, messages()]).toEqual([[], ["Fill in"]]);
});

test("every fifth tap on the version offers the backends", async () => {
  open();
  const version = page.getByText("App version");
  // The dialog must be missing before each of the five clicks, which rules out that four are
  // enough.
  for (let tap = 0; tap < 5; tap++) {
    expect(document.querySelector(".mdc-dialog")).toBeNull();
    await userEvent.click(version);
  }
  await expect.element(page.getByLabelText("https://backend.example.com (default)")).toBeChecked();
});
