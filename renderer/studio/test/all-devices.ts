import { vi } from "vitest";
import type { HeadsetController, MouseController } from "../../core/controllers";
import { nextTask } from "../../devices/hid/next-task";
import { pause } from "../../devices/hid/pause";
import { createGamepadController } from "../../features/gamepad";
import { createOvCordaController } from "../../features/headset";
import { createMechanicalKeyboardController } from "../../features/mechanical-keyboard";
import { createTormakMouseController } from "../../features/mouse";
import { createProfileController } from "../../features/profiles";
import type { ProfileParts } from "../../features/profiles/context";
import { PERIPHERAL_HEADSET, PERIPHERAL_KEYBOARD, PERIPHERAL_MOUSE } from "../../registry";
import { bindHidConnect } from "../events/hid-connect";
import { bindProfiles } from "../events/profiles";
import { deviceCards } from "../hub/device-cards";
import { wireMechanicalKeyboard } from "../wiring/mechanical-keyboard";
import { wireHeadset, wireMouse } from "../wiring/peripherals";
import { createLateControllers } from "../workspaces/late-controllers";
import { openTestBench } from "./bench";

/** Real time, because parts of the page still have to be loaded. */
const PATIENCE_MS = 60_000;
const SCREENS = [PERIPHERAL_KEYBOARD, PERIPHERAL_MOUSE, PERIPHERAL_HEADSET] as const;

/** Pauses the device's 3D model. Drawing it would take most of the test's time. */
function withoutModel<Controller extends HeadsetController | MouseController>(
  controller: Controller,
): Controller {
  controller.setBackgrounded(true);
  return controller;
}

/**
 * Opens a page with the controllers of all device families and with the stored profiles, for page tests that use
 * several devices. The user is signed in.
 */
export async function openWithAllDevices() {
  const studio = await openTestBench((studio) => {
    const { controllers, ensureControllerForModel } = createLateControllers({
      gamepad: async () => createGamepadController(studio),
      headset: async () => withoutModel(createOvCordaController(wireHeadset(studio))),
      mechanical: async () => createMechanicalKeyboardController(wireMechanicalKeyboard(studio)),
      mouse: async () => withoutModel(createTormakMouseController(wireMouse(studio))),
    });
    return {
      workspaces: { ensureControllerForModel },
      profiles: createProfileController(studio),
      get gamepad() {
        return controllers.gamepad;
      },
      get headset() {
        return controllers.headset;
      },
      get mechanical() {
        return controllers.mechanical;
      },
      get mouse() {
        return controllers.mouse;
      },
    };
  });
  const { state, page, bench } = studio;
  const profiles = page.profiles as unknown as ProfileParts;
  state.auth.user = { id: "mara" } as never;
  await profiles.loadStoredProfiles();
  bindHidConnect(studio);
  bindProfiles(studio);
  const profile = (id: string) => state.profiles.find((each) => each.id === id);

  /** Clicks the device's card in the device library. */
  function click(modelKey: string): void {
    deviceCards()
      .find(({ dataset }) => dataset.deviceModel === modelKey)
      ?.click();
  }

  /** Waits until no device is being opened or written. */
  async function rests(): Promise<void> {
    const busy = () =>
      Object.entries({
        "a profile is written": state.profileBusy,
        "a card is opened": state.deviceLibrary.opening !== null,
        "the page changes": state.deviceLibrary.switching,
        "a device is read": SCREENS.some((screens) => page.readIn.settingsAreMixed(screens)),
        "a device connects": page.discovery.deviceDiscovery.peripheralEntries.length > 0,
        "a keyboard connects": page.connection.keyboardConnectionsInFlight() > 0,
      }).flatMap(([what, isSo]) => (isSo ? [what] : []));
    const end = vi.getRealSystemTime() + PATIENCE_MS;
    for (let quiet = 0; quiet < 50; quiet += 1) {
      await pause(20);
      await nextTask();
      if (busy().length > 0) quiet = 0;
      if (vi.getRealSystemTime() > end) throw new Error(`The page is still busy: ${busy()}`);
    }
  }

  return {
    ...studio,
    profiles,
    profile,
    click,
    rests,
    /** Opens a device's page from the device library. */
    async openPageOf(modelKey: string): Promise<void> {
      await page.hub.openDeviceHub();
      click(modelKey);
      await rests();
    },
    /** Adds a profile with the settings on the page, and a change. */
    addProfile(id: string, change: (data: Record<string, never>) => void = () => {}) {
      const data = structuredClone(profiles.snapshotProfileState());
      change(data as never);
      const added = { id, name: id, data, updatedAt: new Date().toISOString() };
      state.profiles.push(added);
      return added;
    },
    unplug(modelKey: string): void {
      for (const device of bench.devices()) if (device.modelKey === modelKey) device.unplug();
    },
  };
}
