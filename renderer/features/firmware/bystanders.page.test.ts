/*
 * Checks that an update deals only with its own keyboard when another one that looks the same on
 * USB is plugged in at a bad moment. `openRestarted` brings the first keyboard into its
 * bootloader, and each test then adds a second one before, during or after the transfer. The
 * polling rate tells them apart at the end: the updated keyboard must have its own rate back, and
 * an untouched one keeps the factory rate.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { passing, until } from "../../studio/test/time";
import { ALUMINIUM, memoryOf, OLD, OV75, openFirmwareDesk, PLASTIC } from "./test/firmware-desk";

/** Two keyboards are plugged in, and look alike. */

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const FACTORY_RATE = 1;
const OWN_RATE = 8;

/** Opens an update whose keyboard is in its bootloader, with a polling rate of its own. */
async function openRestarted(modelKey = OV75) {
  const desk = await openFirmwareDesk();
  const { dom, page, bench, phase, stage, state } = desk;
  const keyboard = await desk.connect(modelKey, { firmware: OLD });
  // Set before the update starts, so that it belongs to the settings that the update has to bring
  // back.
  await passing(page.performance.setPollRate(OWN_RATE));
  dom.firmwareUpdateButton.click();
  await until(() => phase() === "confirm");
  await desk.press();
  await until(() => stage() === "awaiting-bootloader");
  // Fake timers don't advance by themselves, so the restart and the searches get three seconds
  // here.
  await vi.advanceTimersByTimeAsync(3000);
  return {
    ...desk,
    keyboard,
    // Access is already granted, so Studio's searches can find this keyboard without the browser's
    // list.
    plugSecond: (firmware = "") => passing(bench.plug(OV75, { granted: true, firmware })),
    async choose() {
      // The choice must be ready before the button is pressed, because the press opens the
      // browser's list.
      bench.choose(OV75);
      await desk.press();
      // Returns while the transfer is still running, so a test can interfere with it.
      await until(() => state.firmwareUpdate.progress > 1);
    },
  };
}

test("a second keyboard that is plugged in during the transfer isn't touched", async () => {
  const { choose, plugSecond, keyboard, phase } = await openRestarted();
  await choose();
  const second = await plugSecond();
  await until(() => phase() === "done");
  // The exchange count proves more than the unchanged rate: Studio didn't even read from the
  // second keyboard.
  expect([memoryOf(keyboard).pollRate, memoryOf(second).pollRate, second.exchanges]).toEqual([
    OWN_RATE,
    FACTORY_RATE,
    0,
  ]);
});

test("if two keyboards appear after the transfer, the user unplugs the other one", async () => {
  const { choose, plugSecond, keyboard, phase, dom, state } = await openRestarted();
  await choose();
  // From here on the update waits for the restarted keyboard, so the second one competes with it
  // in that search.
  await until(() => state.firmwareUpdate.message.startsWith("Final packet sent"));
  const second = await plugSecond();
  await until(() => dom.firmwareUpdateDetail.textContent?.startsWith("Two keyboards of this model"));
  expect(second.exchanges).toBe(0);
  // The search has no time limit while two keyboards are present, so it can still find the
  // remaining one.
  second.unplug();
  await until(() => phase() === "done");
  expect(memoryOf(keyboard).pollRate).toBe(OWN_RATE);
});

test("a second keyboard doesn't replace the saved settings while the first is in its bootloader", async () => {
  const { choose, plugSecond, keyboard, phase, state, dom, press, stage } = await openRestarted();
  const saved = state.firmwareUpdate.session?.localProfileSnapshot;
  const second = await plugSecond(OLD);
  await until(() => phase() === "bootloader-entry-error");
  expect(dom.firmwareUpdateDetail.textContent).toMatch(/If you are updating another one, unplug this one/);
  // Makes the page's settings differ from the saved ones. If the next press took a new snapshot,
  // the comparison below would fail.
  state.winLock = { ...state.winLock, lockAltF4: true };
  await press();
  // The stage had this value before the press too, so it is the phase that shows the change.
  await until(() => stage() === "awaiting-bootloader" && phase() === "awaiting-bootloader");
  expect(state.firmwareUpdate.session?.localProfileSnapshot).toEqual(saved);
  second.unplug();
  await choose();
  await until(() => phase() === "done");
  expect(memoryOf(keyboard).pollRate).toBe(OWN_RATE);
});

test("a keyboard that is plugged in again before anything was sent to it works as before", async () => {
  const { dom, keyboard, plugSecond, phase } = await openRestarted();
  dom.firmwareUpdateCloseButton.click();
  keyboard.unplug();
  // Plays the same keyboard coming back, with its old firmware. The browser also treats a keyboard
  // that was plugged in again as a new device.
  await plugSecond(OLD);
  await until(() => phase() === "bootloader-entry-error");
  expect(dom.firmwareUpdateDetail.textContent).toMatch(
    /^Your keyboard works as before\. No firmware was written\./,
  );
});

test("a 61-size board of the other model keeps its settings when the user restarts it by mistake", async () => {
  const { bench, page, phase, dom, press, stage } = await openRestarted(ALUMINIUM);
  const other = await passing(bench.plug(PLASTIC, { granted: true }));
  const own = memoryOf(other);
  // The search goes by what USB shows, so it takes the other model for the awaited keyboard.
  await until(() => phase() === "bootloader-entry-error");
  await press();
  await until(() => dom.firmwareUpdateDetail.textContent?.includes("from VO61HE-AL to VO61HE-PL"));
  // The other keyboard must be unchanged, and must not stay connected, because the update still
  // needs its own.
  expect([memoryOf(other), page.core.hasDevice()]).toEqual([own, false]);

  // The next attempt is for the keyboard that is in its bootloader.
  bench.choose(ALUMINIUM);
  await press();
  await until(() => stage() === "flashing");
});
