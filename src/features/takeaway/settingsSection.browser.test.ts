/*
 * Runs the takeaway settings in a real page, from the writable refs behind the integration to the
 * rows and dialogs a person sees. Each test calls open, which builds the section once, and then
 * either writes to a ref and reads the rows, or works the form and reads the ref. Dialogs open and
 * close in their own time, so the tests wait for dialogOpened before they touch a field, and press
 * waits for the closing.
 */
import { expect, test, vi } from "vitest";
import { combine, constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { RestaurantId } from "../../model/ids.ts";
import type { LiveOrdersConfiguration, TakeawayConnectionSettings } from "../../model/takeaway/takeawayRecords.ts";
import { build, byId, dialogOpened, enter, find, lines, texts } from "../../ui/testPage.fixture.ts";
import { connectionStatusKind } from "./connectionState.ts";
import type { ConnectionStates } from "./connectionState.ts";
import { takeawayAttention } from "./integrationRecord.ts";
import type { TakeawayIntegration, TakeawayIntegrationState } from "./integrationRecord.ts";
import { liveOrdersStatusKind } from "./liveOrdersStatus.ts";
import type { LiveOrdersConnectionState, LiveOrdersStatus } from "./liveOrdersStatus.ts";
import { takeawaySettings } from "./settingsSection.ts";

/**
 * The first two are the restaurants of this person; the third occurs only in the stored live
 * orders configuration.
 */
const [pizza, bistro, closed] = [RestaurantId(5), RestaurantId(9), RestaurantId(7)];
const healthy = { tag: "Healthy" } as const;
const stored: TakeawayConnectionSettings = {
  tconnectHost: "10.0.0.1",
  tconnectPort: 5,
  moraineAddress: "ws://relay",
  takeawayAddress: "ws://gateway",
};

/**
 * Gives back the refs as well as the record, because the record shows some of them only through
 * their readable side. A change replaces whole fields of the record, such as the platform, and
 * leaves the refs as they are.
 */
function open(change: Partial<TakeawayIntegration> = {}) {
  const enabled = newRef<TakeawayIntegrationState>("Enabled");
  const configuration = newRef<TakeawayConnectionSettings | undefined>(undefined);
  // Differs from the restaurants below on purpose: one has an outdated name, one is not among
  // them, and bistro is missing.
  const liveOrdersConfiguration = newRef<LiveOrdersConfiguration>({
    enabled: new Map([
      [pizza, { name: "Old name", enabled: true }],
      [closed, { name: "Closed", enabled: true }],
    ]),
  });
  const states = newRef<ConnectionStates | undefined>(undefined);
  const live = newRef<LiveOrdersConnectionState>(new Map());
  const forceReconnect = newRef(0);
  const logIn = vi.fn<TakeawayIntegration["logIn"]>();
  const takeaway: TakeawayIntegration = {
    environment: "production",
    platform: "Windows",
    restaurants: [
      { id: pizza, name: "Pizza", vekTakeawayViaLiveOrdersEnabled: true },
      { id: bistro, name: "Bistro", vekTakeawayViaLiveOrdersEnabled: false },
    ],
    enabled: enabled.dynamic,
    configuration,
    connectionStatus: { current: states.dynamic, failure: constDyn(undefined), forceReconnect },
    statusIndicator: combine(configuration.dynamic, states.dynamic, connectionStatusKind),
    // The spaces inside and at the end of the identifier are there to be seen: the form shows each
    // of them as @.
    readTConnectRestaurants: () => Promise.resolve([{ name: "Bar", uuid: "b b " }]),
    liveOrdersConfiguration,
    liveOrdersConnectionState: live.dynamic,
    liveOrdersStatusIndicator: live.dynamic.map((all) => [...all.values()].map(liveOrdersStatusKind)),
    logIn,
    ...change,
  };
  build(() => takeawaySettings(takeaway));
  // Each report replaces the whole map, so bistro never has a status here. The portal's name for
  // the restaurant stays undefined, which is why the row says N/A.
  const report = (status: LiveOrdersStatus, id?: string): void =>
    live.write(new Map([[pizza, { status, takeawayRestaurantId: id, takeawayRestaurantName: undefined }]]));
  return { takeaway, enabled, configuration, liveOrdersConfiguration, states, forceReconnect, logIn, report };
}
const field = (name: string): HTMLElement => byId(`Settings.${name}`);
const input = (name: string): HTMLInputElement => field(`Takeaway.${name}`).querySelector("input")!;
const type = (name: string, text: string): void => enter(input(name), text);
/**
 * For buttons that close the dialog. It polls until no open dialog is left, so that what follows
 * doesn't find the old form.
 */
async function press(button: string): Promise<void> {
  field(`Takeaway.${button}`).click();
  await expect.poll(() => document.querySelector("[role=dialog].mdc-dialog--open")).toBeNull();
}
const rows = (): readonly string[] => lines(".mdc-list-item");

test("the relay's settings are stored, kept when the new ones can't be read, and removed", async () => {
  const { enabled, configuration, states, forceReconnect } = open();
  expect(rows()[0]).toBe("Configuration (T-Connect)");
  field("Takeaway.edit").click();
  await dialogOpened();
  // Nothing is stored yet, so these are the values the form itself starts with.
  expect([input("tconnectPort").value, input("takeawayAddress").value]).toEqual(["12345", "wss://gateway.example.com"]);
  await expect.poll(() => texts(".relay-form__ids")).toEqual(["Bar:'b@b@'"]);
  // The letter makes the port unreadable. Submitting still closes the dialog, but nothing is
  // written, so the configuration stays undefined.
  type("tconnectPort", "12a45");
  await press("submit");
  expect(configuration.read()).toBeUndefined();

  configuration.write(stored);
  // One connection of each kind: a single error among the three is enough to give the whole status
  // the error class.
  states.write({ moraine: healthy, tconnect: { tag: "Error", contents: "7" }, takeaway: { tag: "Connecting" } });
  expect(rows()[1]).toBe('Status Korvane: Healthy T-Connect: (Error "7") Takeaway: Connecting');
  expect(find(".status").className).toContain("status--error");
  field("Takeaway.restart").click();
  // The ref is a counter that starts at 0, so one click makes it 1.
  expect(forceReconnect.read()).toBe(1);
  field("Takeaway.edit").click();
  await dialogOpened();
  type("moraineAddress", "ws://other");
  await press("submit");
  // Only the edited address differs; the other three fields come back from the form as they were
  // stored.
  expect(configuration.read()).toEqual({ ...stored, moraineAddress: "ws://other" });
  field("Takeaway.edit").click();
  await dialogOpened();
  await press("disconnect");
  // The status row goes with the configuration, although states still holds its last report. What
  // remains is the configuration row and one row for each of the two restaurants.
  expect([configuration.read(), rows().length]).toEqual([undefined, 3]);

  // The section was built while the state was Enabled, so this checks that it also disappears
  // later.
  enabled.write("Disabled");
  expect(rows()).toEqual([]);
});

test("live orders show this person's restaurants alone; one that waits for its login offers it", () => {
  const { takeaway, liveOrdersConfiguration, logIn, report } = open();
  // Spreads the map into pairs, so the comparisons cover the order of the restaurants too.
  const kept = () => [...liveOrdersConfiguration.read().enabled];
  // Building the section was enough to bring the stored map in line: Pizza has its present name,
  // the closed one is gone, and Bistro is added with the flag from its own record, false.
  expect(kept()).toEqual([
    [pizza, { name: "Pizza", enabled: true }],
    [bistro, { name: "Bistro", enabled: false }],
  ]);
  // The 9 in the field's name is bistro's id.
  field("TakeawayLiveOrders.enabled.9.enabled").querySelector("input")!.click();
  expect(kept()[1]).toEqual([bistro, { name: "Bistro", enabled: true }]);

  const attention = takeawayAttention(takeaway);
  report("Stopped");
  // A stopped connection needs nobody's attention; only the wait for a login below turns the
  // indicator to an error.
  expect([attention.read(), rows()[1]]).toEqual(["StatusSuccess", "Pizza Stopped"]);
  report("LoginWaiting", "R5");
  expect([attention.read(), rows()[1]]).toEqual(["StatusError", "Pizza LoginWaiting Zaloguj (R5 - N/A)"]);
  field("TakeawayLiveOrders.5.login").click();
  // The login is asked for with the restaurant's own id, 5, and not with the portal's R5 that the
  // row shows.
  expect(logIn.mock.calls).toEqual([[pizza]]);
});

test("elsewhere than on the desktop the dialog says that it can't be set up here", async () => {
  open({ platform: "Android" });
  // The live orders rows are missing as well, although the integration is enabled and has two
  // restaurants.
  expect(rows()).toEqual(["Configuration (T-Connect)"]);
  field("Takeaway.edit").click();
  const dialog = await dialogOpened();
  expect(dialog.innerText).toContain("Functionality available only with Ventarro Desktop");
  dialog.querySelector("button")!.click();
  await expect.poll(() => document.querySelector("[role=dialog].mdc-dialog--open")).toBeNull();
});
