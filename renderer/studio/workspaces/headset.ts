import { OV_CORDA_MODEL_KEY } from "../../peripherals";
import type { Studio } from "../core/page";
import { DEVICES_ROUTE } from "../navigation/routes";
import { createProfileOwner } from "./profile-owner";

export interface HeadsetWorkspace {
  openOvCordaWorkspace(modelKey?: string, skin?: string): Promise<boolean>;
  /** Opens what the person picked in the chooser. */
  connectSelectedOvCorda(device: HIDDevice): Promise<boolean>;
}

export function createHeadsetWorkspace(studio: Studio): HeadsetWorkspace {
  const { state, page } = studio;
  const { deviceLibrary, auth } = state;
  const owner = createProfileOwner(studio);
  /** The account whose profiles the page has waited for: later visits apply what is there. */
  let cloudRefreshedFor = "";

  async function applyProfile(): Promise<void> {
    const { profiles } = page;
    if (!auth.localProfilesReady || !profiles) return;
    if (auth.user && cloudRefreshedFor !== auth.user.id) {
      cloudRefreshedFor = auth.user.id;
      await page.refreshCloudProfilesBeforeDeviceApply();
    }
    const profile = await profiles.activateProfileForLayout(OV_CORDA_MODEL_KEY, { apply: false });
    await profiles.reconcileActiveProfileAfterHydration(profile);
    profiles.persistProfiles();
  }

  /** `clickedSkin` is the finish of a card; without one the headset keeps that of its profile. */
  async function openPage(clickedSkin = ""): Promise<boolean> {
    const { headset } = page;
    if (!headset) return false;
    await page.peripheralConnectSettled("headset");
    const opened = await page.openDevicePage({
      family: "headset",
      view: "headset",
      message: "OV Corda workspace",
      onSwap() {
        owner.handOver(OV_CORDA_MODEL_KEY, deviceLibrary.profileModelKey !== OV_CORDA_MODEL_KEY);
        deviceLibrary.category = "headsets";
        deviceLibrary.modelKey = OV_CORDA_MODEL_KEY;
        deviceLibrary.previewFeature = "overview";
        page.writeAppRoute(DEVICES_ROUTE);
      },
    });
    if (!opened) return false;

    await headset.open({ skin: clickedSkin || headset.skin() });
    if (!headset.connected()) await headset.connect({ request: true });
    await applyProfile();
    if (clickedSkin && headset.skin() !== clickedSkin) {
      headset.setSkin(clickedSkin);
      page.profiles?.saveActiveProfile();
    }
    page.rail.render();
    return true;
  }

  return {
    async openOvCordaWorkspace(modelKey = OV_CORDA_MODEL_KEY, skin = "black") {
      return modelKey === OV_CORDA_MODEL_KEY && openPage(skin);
    },

    async connectSelectedOvCorda(device) {
      const { headset } = page;
      if (!headset) return false;
      await page.peripheralConnectSettled("headset");
      page.setGateState("connecting", "Opening OV Corda");
      if (!(await headset.connect({ device, request: false }))) {
        page.setGateState("error", "OV Corda could not be opened");
        return false;
      }
      await page.waitForLocalProfiles();
      await openPage();
      return true;
    },
  };
}
