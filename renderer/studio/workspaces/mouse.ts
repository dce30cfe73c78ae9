import type { Studio } from "../../core/page";
import { PB318_MODEL_KEY, PERIPHERAL_MOUSE, peripheralModel } from "../../registry";
import { reportConnectionFailure } from "../connection/connection-failure";
import { DEVICES_ROUTE } from "../navigation/routes";
import { createProfileOwner } from "./profile-owner";
import { createSleepingMouse } from "./sleeping-mouse";

export interface MouseWorkspace {
  /** Opens the page of any mouse. */
  openTormakMouseWorkspace(modelKey?: string, skin?: string): Promise<boolean>;
  /** Connects the mouse whose page is open, and reconciles it with its profile. */
  connectOpenMouse(options?: { request?: boolean }): Promise<boolean>;
  /** Opens the mouse that the user picked in the chooser. */
  connectSelectedTormakMouse(device: HIDDevice, modelKey?: string): Promise<boolean>;
  /** Tries to connect a mouse again that was asleep. Moving over the window shows that it is awake. */
  retrySleepingMouse(): void;
  /** Keeps the page closed when the mouse wakes up, because the user didn't ask for this connection. */
  forgetSleepingMousePage(): void;
}

export function createMouseWorkspace(studio: Studio): MouseWorkspace {
  const { state, page } = studio;
  const { deviceLibrary } = state;
  const owner = createProfileOwner(studio);
  const sleeping = createSleepingMouse(studio);

  function mouseName(modelKey: string): string {
    const model = peripheralModel(modelKey);
    return model?.family === "tormak-mouse" ? model.displayName : "";
  }

  /** Reconciles the mouse with its profile. Without a mouse, the page shows the profile's settings. */
  async function settleProfile(): Promise<void> {
    const { mouse, profiles } = page;
    if (!mouse || !profiles || !state.auth.localProfilesReady) return;
    const modelKey = mouse.modelKey();
    if (deviceLibrary.profileModelKey !== modelKey) return;
    const isThere = mouse.profileDriver.connected?.() ?? false;
    const profile = await profiles.activateProfileForLayout(modelKey, { apply: !isThere });
    if (isThere && (await mouse.returnToProfileSlot())) {
      const hasProfile = await profiles.reconcileActiveProfileAfterHydration(profile, (profile) => {
        profile.data = mouse.withOwnDpiStage(profile);
      });
      if (hasProfile) mouse.keepProfileSlot();
    }
    profiles.persistProfiles();
  }

  async function connectSelected(device: HIDDevice, modelKey: string): Promise<boolean> {
    const name = mouseName(modelKey);
    if (!name || !(await page.discovery.selectMouseModel(modelKey))) return false;
    const { mouse } = page;
    if (!mouse) return false;
    page.gate.setGateState("connecting", `Opening ${name}`);
    if (!(await mouse.connect({ device, request: false }))) {
      const reason = mouse.connectionError() || `${name} could not be opened`;
      sleeping.openPageWhenAwake(mouse.connectionAsleep());
      page.gate.setGateState("error", reason);
      page.core.log(`${name} connection failed`, reason);
      return false;
    }
    await page.startUp.waitForLocalProfiles();
    await page.workspaces.openTormakMouseWorkspace(modelKey, mouse.skin());
    return true;
  }

  return {
    connectOpenMouse: (options) =>
      page.readIn.whileSettingsAreMixed(async () => {
        const connected = (await page.mouse?.connect(options)) ?? false;
        if (connected) await settleProfile();
        return connected;
      }, PERIPHERAL_MOUSE),

    async openTormakMouseWorkspace(modelKey = PB318_MODEL_KEY, skin = "") {
      await page.workspaces.ensureControllerForModel(modelKey);
      const { mouse } = page;
      const name = mouseName(modelKey);
      if (!mouse || !name || deviceLibrary.switching || !(await mouse.selectModel(modelKey))) return false;
      const opened = await page.navigation.openDevicePage({
        family: "tormak-mouse",
        view: "mouse",
        message: `${name} workspace`,
        onSwap() {
          // The user may have chosen another DPI stage on the mouse.
          owner.handOver(modelKey, true);
          owner.showActive(modelKey);
          deviceLibrary.category = "mouse";
          deviceLibrary.modelKey = modelKey;
          deviceLibrary.previewFeature = "overview";
          page.navigation.writeAppRoute(DEVICES_ROUTE);
        },
      });
      if (!opened) return false;

      await page.readIn.whileSettingsAreMixed(async () => {
        await mouse.open({ modelKey, skin });
        await settleProfile();
      }, PERIPHERAL_MOUSE);
      page.rail.render();
      return true;
    },

    async connectSelectedTormakMouse(device, modelKey = PB318_MODEL_KEY) {
      try {
        return await connectSelected(device, modelKey);
      } catch (error) {
        await reportConnectionFailure(studio, error);
        return false;
      }
    },

    retrySleepingMouse: sleeping.retry,
    forgetSleepingMousePage: () => sleeping.openPageWhenAwake(false),
  };
}
