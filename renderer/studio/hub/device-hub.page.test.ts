/*
 * Runs the device library on a test page and checks what reaches the DOM: where the cards sit,
 * what the section's count says and which route is shown. Tests change the state or the discovery
 * record by hand and then redraw, because the cards show only what the last redraw read. Stubs
 * replace the parts that would otherwise handle connections, discovery or profiles.
 */
import { expect, test, vi } from "vitest";
import type { ProfileController } from "../../core/controllers";
import type { DeviceDiscoveryRecord } from "../discovery/discovery";
import { NOTHING_FOUND, openTestPage } from "../test/page";
import { deviceCards } from "./device-cards";
import { connectFromLanding } from "./device-hub";

const names = (grid: ParentNode | null | undefined) =>
  deviceCards(grid ?? document).map((card) => card.querySelector("strong")?.textContent);
const card = (model: string, skin: string) =>
  deviceCards().find(
    ({ dataset }) => dataset.deviceModel === model && dataset.deviceSkin === skin,
  ) as HTMLButtonElement;

test("cards of open devices move to the top and back to their place, with the focus", () => {
  // Drops readonly from the fields, so that the test can change the same object that the page goes
  // on reading.
  const deviceDiscovery: { -readonly [Field in keyof DeviceDiscoveryRecord]: DeviceDiscoveryRecord[Field] } =
    {
      ...NOTHING_FOUND,
    };
  const rememberConnectedDeviceCards = vi.fn();
  const { state, dom, page } = openTestPage({ discovery: { deviceDiscovery, rememberConnectedDeviceCards } });
  // Gives "hidden" or the count text first, then the names of the cards in the connected grid.
  const section = () => [
    dom.deviceConnectedSection.hidden ? "hidden" : dom.deviceConnectedCount.textContent,
    ...names(dom.deviceConnectedGrid),
  ];
  const order = names(document);
  page.hub.renderDeviceHub();
  expect(section()).toEqual(["hidden"]);

  // A search without a known keyboard is enough to show the section, even though it has no card
  // yet.
  deviceDiscovery.keyboardSearching = true;
  page.hub.renderDeviceHub();
  expect(section()).toEqual(["Finding your devices"]);

  const rilo = { family: "he-keyboard", modelKey: "VE75VIRADU", skin: "rilo" };
  deviceDiscovery.keyboardEntry = rilo;
  // No card has the skin "gone", so the first card of that model is taken, which is SELKA Black.
  deviceDiscovery.peripheralEntries = [{ family: "tormak-mouse", modelKey: "SELKA", skin: "gone" }];
  page.hub.renderDeviceHub();
  expect(section()).toEqual(["Connecting", "RI75 RO Rilo", "SELKA Black"]);

  document.body.className = "is-studio-open";
  dom.deviceHub.hidden = false;
  card("VE75VIRADU", "rilo").focus();
  Object.assign(state, { connected: true, riloSkin: "rilo" });
  // With nothing left to discover, only the open keyboard stays at the top and the mouse card goes
  // home.
  Object.assign(deviceDiscovery, NOTHING_FOUND);
  page.hub.renderDeviceHub();
  expect(section()).toEqual(["1 device", "RI75 RO Rilo"]);
  expect(rememberConnectedDeviceCards).toHaveBeenLastCalledWith([card("VE75VIRADU", "rilo")]);

  state.connected = false;
  page.hub.renderDeviceHub();
  expect(section()).toEqual(["hidden"]);
  expect(names(document)).toEqual(order);
  // Going home took the card out of the connected grid, so the focus is here only because
  // placeDeviceCards gave it back.
  expect(document.activeElement).toBe(card("VE75VIRADU", "rilo"));
});

test("a keyboard that looks like the open one on USB can't be opened, and a click says why", async () => {
  // A click on a card waits for earlierConnectionsSettled, so the stub resolves at once.
  const { state, dom, page } = openTestPage({ connection: { earlierConnectionsSettled: async () => {} } });
  page.hub.renderDeviceHub();
  Object.assign(state, { connected: true, layoutName: "DT61USQMHMHEARGB" });
  page.hub.renderDeviceHub();
  const twin = card("DT61USQMHMHEPLRGB", "white");
  // Only aria-disabled is set. The button itself stays enabled because the card has a refusal, so
  // the click below still reaches its handler.
  expect(twin.ariaDisabled).toBe("true");
  twin.click();
  // The handler awaits several promises before it shows the reason, hence the polling.
  await expect.poll(() => dom.gateStatus.textContent).toBe(twin.title);
});

test("another finish of the open keyboard is shown in the device list, at the next start and in the account", () => {
  const rememberConnectedDeviceCards = vi.fn();
  const rememberConnectedPeripheral = vi.fn(async () => true);
  const profiles = { saveActiveProfile: () => true, rememberConnectedPeripheral };
  const { state, dom, page } = openTestPage({
    discovery: { rememberConnectedDeviceCards },
    profiles: profiles as Partial<ProfileController> as ProfileController,
  });
  state.connected = true;
  page.hub.renderDeviceHub();
  // The test doesn't redraw after this, so the change of finish has to bring the redraw about by
  // itself.
  page.view.setRiloSkin("calvane");
  expect(names(dom.deviceConnectedGrid)).toEqual(["RI75 RO Calvane"]);
  expect(rememberConnectedDeviceCards).toHaveBeenLastCalledWith([card("VE75VIRADU", "calvane")]);
  expect(rememberConnectedPeripheral).toHaveBeenCalledOnce();
});

test("the device that the account used last comes first, in the same finish", () => {
  const { state, page } = openTestPage();
  const record = (model_key: string, display_name: string, last_connected_at: string) => ({
    peripheral_type: "keyboard",
    model_key,
    display_name,
    first_connected_at: "2030-01-01T00:00:00Z",
    last_connected_at,
  });
  state.auth.user = { id: "u" };
  // The Embrin card has the key VO61PRO, so the first record reaches it only through
  // sameCatalogModel. The second record has no last use, so its first connection counts, which is
  // earlier.
  state.deviceLibrary.records = [
    record("VO61PROFACTORY", "VO61 Pro Larkhen", "2030-02-03T00:00:00Z"),
    record("OV75PROV2", "", ""),
  ];
  page.hub.renderDeviceHub();
  // Both VO61 Pro finishes share the newer date, and the record's display name puts Larkhen first.
  // The OV75 record names no finish, so Black and White keep their library order.
  expect(names(card("VO61PRO", "embrin").parentElement)).toEqual([
    "VO61 Pro Larkhen",
    "VO61 Pro Embrin",
    "OV75 Pro V2 Black",
    "OV75 Pro V2 White",
  ]);
});

test("without a device or an account the library stays closed, and the gate asks for a device instead", async () => {
  const connectDevice = vi.fn(async () => false);
  const { state, dom, page, route } = openTestPage({ connection: { connectDevice } });
  // Starts on the library's route, so that "/" below shows that the refusal changed it.
  page.navigation.writeAppRoute("/devices");
  expect(await page.hub.openDeviceHub()).toBe(false);
  expect([route(), dom.gateStatus.textContent]).toEqual(["/", "Sign in to view your devices"]);
  expect(await connectFromLanding({ page })).toBe(false);
  // openDeviceHub refused without connecting anything, so the single call comes from
  // connectFromLanding.
  expect(connectDevice).toHaveBeenCalledExactlyOnceWith(false);

  state.connected = true;
  expect(await connectFromLanding({ page })).toBe(true);
  expect([route(), state.deviceLibrary.view]).toEqual(["/devices", "hub"]);
});
