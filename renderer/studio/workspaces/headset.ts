import type { Studio } from "../../core/page";
import { touchProfile } from "../../features/profiles/records";
import { OV_CORDA_MODEL_KEY, PERIPHERAL_HEADSET } from "../../registry";
import { reportConnectionFailure } from "../connection/connection-failure";
import { DEVICES_ROUTE } from "../navigation/routes";
import { createProfileOwner } from "./profile-owner";

export interface HeadsetWorkspace {
  openOvCordaWorkspace(modelKey?: string, skin?: string): Promise<boolean>;
  /** Call this when the headset has come back while its page is open. */
  reconnectHeadset(): Promise<boolean>;
  /** Opens the device chooser for the headset, whose page is open without it. */
  chooseHeadset(): Promise<void>;
  /** Opens the headset that the user picked in the chooser. */
  connectSelectedOvCorda(device: HIDDevice): Promise<boolean>;
}

export function createHeadsetWorkspace(studio: Studio): HeadsetWorkspace {
  const { state, page } = studio;
  const { deviceLibrary, auth } = state;
  const owner = createProfileOwner(studio);
  /**
   * The user whose profiles the page has already waited for. Later visits apply the profiles without waiting.
   */
  let cloudRefreshedFor = "";

  /**
   * Reads the headset and reconciles it with its profile. During this time nothing is saved from the page.
   */
  function settleProfile(connect: () => Promise<unknown>): Promise<void> {
    return page.readIn.whileSettingsAreMixed(async () => {
      await connect();
      const { headset, profiles } = page;
      if (!auth.localProfilesReady || !headset || !profiles) return;
      // The headset's sound settings come from Windows, which takes longer than the headset.
      await headset.profileDriver.settled?.();
      if (auth.user && cloudRefreshedFor !== auth.user.id) {
        cloudRefreshedFor = auth.user.id;
        await page.workspaces.refreshCloudProfilesBeforeDeviceApply();
      }
      // The user may have opened another device.
      if (deviceLibrary.profileModelKey !== OV_CORDA_MODEL_KEY) return;
      const profile = await profiles.activateProfileForLayout(OV_CORDA_MODEL_KEY, { apply: false });
      await headset.profileDriver.settled?.();
      await profiles.reconcileActiveProfileAfterHydration(profile, (profile) => {
        const data = headset.withUnsavedChanges(profile.data);
        if (data === profile.data) return;
        profile.data = data;
        touchProfile(profile);
      });
      profiles.persistProfiles();
    }, PERIPHERAL_HEADSET);
  }

  /**
   * Opens the page. `clickedSkin` is the finish of the clicked card. Without one, the headset keeps its
   * profile's finish.
   */
  async function openPage(clickedSkin = ""): Promise<boolean> {
    await page.discovery.peripheralConnectSettled("headset");
    await page.workspaces.ensureControllerForModel(OV_CORDA_MODEL_KEY);
    const { headset } = page;
    if (!headset) return false;
    const opened = await page.navigation.openDevicePage({
      family: "headset",
      view: "headset",
      message: "OV Corda workspace",
      onSwap() {
        owner.handOver(OV_CORDA_MODEL_KEY, deviceLibrary.profileModelKey !== OV_CORDA_MODEL_KEY);
        owner.showActive(OV_CORDA_MODEL_KEY);
        deviceLibrary.category = "headsets";
        deviceLibrary.modelKey = OV_CORDA_MODEL_KEY;
        deviceLibrary.previewFeature = "overview";
        page.navigation.writeAppRoute(DEVICES_ROUTE);
      },
    });
    if (!opened) return false;

    const changes = headset.watchChanges();
    await settleProfile(async () => {
      await headset.open({ skin: clickedSkin || headset.skin() });
      if (!headset.connected()) await headset.connect({ request: true });
    });
    if (clickedSkin && headset.skin() !== clickedSkin && !changes().some(({ part }) => part === "skin")) {
      headset.setSkin(clickedSkin);
      page.profiles?.saveActiveProfile();
    }
    page.rail.render();
    return true;
  }

  async function connectSelected(device: HIDDevice): Promise<boolean> {
    await page.discovery.peripheralConnectSettled("headset");
    await page.workspaces.ensureControllerForModel(OV_CORDA_MODEL_KEY);
    const { headset } = page;
    if (!headset) return false;
    page.gate.setGateState("connecting", "Opening OV Corda");
    if (!(await headset.connect({ device, request: false }))) {
      page.gate.setGateState("error", "OV Corda could not be opened");
      return false;
    }
    await page.startUp.waitForLocalProfiles();
    await openPage();
    return true;
  }

  return {
    async reconnectHeadset() {
      await settleProfile(async () => page.headset?.reconnect());
      return page.headset?.connected() ?? false;
    },

    chooseHeadset: () => settleProfile(async () => page.headset?.connect({ request: true })),

    async openOvCordaWorkspace(modelKey = OV_CORDA_MODEL_KEY, skin = "black") {
      return modelKey === OV_CORDA_MODEL_KEY && openPage(skin);
    },

    async connectSelectedOvCorda(device) {
      try {
        return await connectSelected(device);
      } catch (error) {
        await reportConnectionFailure(studio, error);
        return false;
      }
    },
  };
}
