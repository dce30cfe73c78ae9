/*
 * Runs the discovery functions on a test bench page into which devices are plugged, with the
 * remembered devices written to local storage beforehand. What happened is read back from the
 * discovery record, the library's connecting cards, the log, the gate's status or the storage.
 * Connections run in the background, so a test polls for their effects or holds a connection open
 * and ends it itself.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { MouseController } from "../../core/controllers";
import { pause } from "../../devices/hid/pause";
import { bindHidConnect } from "../events/hid-connect";
import { openTestBench } from "../test/bench";
import { CONNECTED_DEVICE_MEMORY_KEY } from "./device-memory";
import { createDiscovery } from "./discovery";

const remembered = () => JSON.parse(localStorage.getItem(CONNECTED_DEVICE_MEMORY_KEY) ?? "null");
const entry = (modelKey: string, skin = "white", family = "tormak-mouse") => ({ family, modelKey, skin });
/**
 * A library card reduced to the family, model and finish in its data attributes, which the memory
 * stores as one entry.
 */
const card = ({ family, modelKey, skin }: ReturnType<typeof entry>) => {
  const element = document.createElement("button");
  Object.assign(element.dataset, { deviceFamily: family, deviceModel: modelKey, deviceSkin: skin });
  return element;
};

// The remembered devices live in local storage, so an entry left by one test would change which
// device the next one picks.
beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

/** A mouse controller that connects when the test says so. */
function fakeMouse() {
  let model = "";
  // Does nothing until connect is called, which puts the resolver of its pending promise here.
  let finish = (_connected: boolean) => {};
  const controller = {
    selectModel: async (modelKey: string) => {
      model = modelKey;
      return true;
    },
    modelKey: () => model,
    connect: vi.fn(
      () =>
        new Promise<boolean>((resolve) => {
          finish = resolve;
        }),
    ),
    connected: () => false,
    // Staying asleep has two effects: a failed connection logs that the mouse is asleep, and a
    // request that waited for it returns its result instead of trying again.
    connectionAsleep: () => true,
    matchesCard: () => false,
    setVisible: () => {},
    skin: () => "",
  } as unknown as MouseController;
  // The wrapper looks up finish when it is called. Handing out the variable itself would fix the
  // initial empty function, and the connection would never end.
  return { controller, finish: (connected: boolean) => finish(connected) };
}

test("the start connects the mouse that was used last, once, and shows this on its card", async () => {
  // SELKA is remembered first but isn't plugged in, and PB318 is plugged in but isn't remembered.
  // TORMAK_V2 is the one that is both, so it must be chosen.
  localStorage.setItem(CONNECTED_DEVICE_MEMORY_KEY, JSON.stringify([entry("SELKA"), entry("TORMAK_V2")]));
  const mouse = fakeMouse();
  const { bench, page, state } = await openTestBench(() => ({ mouse: mouse.controller }));
  await bench.plug("PB318", { granted: true });
  await bench.plug("TORMAK_V2", { granted: true });
  // Both calls wait for the same look at the devices. They end before the mouse has connected,
  // because that connection isn't awaited, hence the poll below.
  await Promise.all([page.discovery.startDeviceDiscovery(), page.discovery.startDeviceDiscovery()]);
  await expect.poll(() => mouse.controller.modelKey()).toBe("TORMAK_V2");
  expect(page.discovery.deviceDiscovery).toMatchObject({ peripheralsFound: true, keyboardSearching: false });
  expect(page.hub.connectingDeviceCards().map(({ dataset }) => dataset.deviceModel)).toEqual(["TORMAK_V2"]);

  // Stays pending while the first connection of the family runs, so it must not be awaited before
  // finish is called. It then gets the first result, false, and PB318 is never tried.
  const second = page.discovery.connectMouseInBackground("PB318");
  mouse.finish(false);
  expect(await second).toBe(false);
  expect(mouse.controller.connect).toHaveBeenCalledOnce();
  expect(page.hub.connectingDeviceCards()).toEqual([]);
  expect(state.log[0]).toMatchObject({ message: "OV TORMAK V2 is asleep" });
});

test("a mouse that the user picks while another one waits to be connected stays connected", async () => {
  const { controller } = fakeMouse();
  let isPicked = false;
  const selectModel = async () => {
    isPicked = true;
    return true;
  };
  // The mouse counts as connected from the moment its model is selected. The request therefore
  // passes the early checks while nothing is connected, and finds the mouse connected just before
  // it would call connect itself.
  Object.assign(controller, { selectModel, connected: () => isPicked });
  const { page } = await openTestBench(() => ({ mouse: controller }));
  expect(await page.discovery.connectMouseInBackground("TORMAK_V2")).toBe(true);
  expect(controller.connect).not.toHaveBeenCalled();
});

test("when a mouse's cable is unplugged, its receiver is connected, if there is one", async () => {
  const connected: string[] = [];
  const studio = await openTestBench((studio) => ({
    discovery: {
      ...createDiscovery(studio),
      // Records the model instead of connecting. The new length that push returns is above 0, so
      // it reports success.
      connectMouseInBackground: async (modelKey) => connected.push(modelKey) > 0,
    },
  }));
  const receiver = await studio.bench.plug("PB318", { granted: true, link: "receiver" });
  const cable = await studio.bench.plug("PB318", { granted: true });
  const other = await studio.bench.plug("SELKA", { granted: true });
  bindHidConnect(studio);
  // No other SELKA is plugged in, so this must start nothing. The exact list expected below would
  // show it if it did.
  other.unplug();
  cable.unplug();
  await expect.poll(() => connected).toEqual(["PB318"]);
  receiver.unplug();
  // A call that must not happen can't be polled for, so the test gives it time to show up.
  await pause(20);
  expect(connected).toEqual(["PB318"]);
});

test("the library shows a search for the keyboard until it can connect", async () => {
  localStorage.setItem(
    CONNECTED_DEVICE_MEMORY_KEY,
    JSON.stringify([
      entry("OVR87", "black", "mechanical-keyboard"),
      entry("VE75VIRADU", "calvane", "he-keyboard"),
    ]),
  );
  // Of the two remembered keyboards, the one plugged in is second in the list, so its finish shows
  // that the entry was matched to the device and not just taken from the top.
  const { bench, page, status } = await openTestBench();
  await bench.plug("VE75VIRADU", { granted: true });
  await page.discovery.startDeviceDiscovery();
  expect(page.discovery.deviceDiscovery).toMatchObject({
    keyboardSearching: true,
    keyboardEntry: { skin: "calvane" },
  });
  expect(status()).toBe("Finding your devices");
  page.discovery.finishLaunchKeyboardDiscovery();
  expect(page.discovery.deviceDiscovery).toMatchObject({ keyboardSearching: false, keyboardEntry: null });
});

test("a failed connection in the background is reported once and doesn't block the next", async () => {
  const { page, state } = await openTestBench();
  // The rejection must come out as false and a log entry, not as an error to the caller. The
  // second call uses the same family, so it would get the old result if the failed run were still
  // registered.
  const fail = () => Promise.reject(new Error("unplugged"));
  expect(await page.discovery.connectPeripheralInBackground(entry("SELKA"), fail)).toBe(false);
  expect(state.log[0]).toMatchObject({ message: "Automatic reconnect paused", detail: "unplugged" });
  expect(await page.discovery.connectPeripheralInBackground(entry("SELKA"), () => "connected")).toBe(true);
});

test("the gate clears a device's error when the device connects after all", async () => {
  const { page, status } = await openTestBench();
  page.gate.setGateState("error", "The mouse could not be opened.");
  // A failed connection leaves the error on the gate; a successful one replaces it.
  await page.discovery.connectPeripheralInBackground(entry("SELKA"), () => false);
  expect(status()).toBe("The mouse could not be opened.");
  await page.discovery.connectPeripheralInBackground(entry("SELKA"), () => true);
  expect(status()).toBe("OV SELKA connected");
});

test("eight devices are remembered, the latest first, each once", async () => {
  const { page } = await openTestBench();
  const models = ["a", "b", "c", "d", "e", "f", "g", "h"];
  localStorage.setItem(CONNECTED_DEVICE_MEMORY_KEY, JSON.stringify(models.map((model) => entry(model))));
  // The finish is ignored when devices are compared, so the black c replaces the white one. That
  // makes 2 connected and 7 other devices, 9 in all, and the limit of 8 drops h, the oldest.
  page.discovery.rememberConnectedDeviceCards([card(entry("new")), card(entry("c", "black"))]);
  // No cards means that nothing is connected now, which must not empty the memory.
  page.discovery.rememberConnectedDeviceCards([]);
  expect(remembered()).toEqual([
    entry("new"),
    entry("c", "black"),
    ...["a", "b", "d", "e", "f", "g"].map((model) => entry(model)),
  ]);
});

test.each([
  ["{}", []],
  ["not JSON", []],
  [
    '[{"family":"headset"},null,{"family":"headset","modelKey":"OVCORDA","skin":4}]',
    [entry("OVCORDA", "", "headset")],
  ],
])("invalid entries in the stored devices %s are ignored", async (stored, entries) => {
  // An object instead of a list and malformed text both give an empty list. In the third case, the
  // entry without a model and the null are dropped, while the finish 4 isn't text and becomes "".
  localStorage.setItem(CONNECTED_DEVICE_MEMORY_KEY, stored);
  const { page } = await openTestBench();
  expect(page.discovery.readConnectedDeviceMemory()).toEqual(entries);
});
