import type { KeyboardManager } from "../../devices/keyboard-manager";
import type { ImportModule } from "../../devices/sdk-loader";
import { familyForModel, OV87_R_PRO_LAYOUT } from "../../registry";
import type { Studio } from "../core/page";
import { ROOT_ROUTE } from "../navigation/routes";

export interface RProPreview {
  /** A workspace without a keyboard; false when the mode is off or a keyboard is connected. */
  openRProPreview(modelKey?: string, skin?: string): Promise<boolean>;
}

/** A keyboard that lives in memory. */
interface PreviewModule {
  createRProPreview(layout: object): KeyboardManager;
}

export function createRProPreviewMode({ state, page }: Studio, importModule: ImportModule): RProPreview {
  return {
    async openRProPreview(modelKey = OV87_R_PRO_LAYOUT, skin = "black") {
      if (!page.rProPreviewEnabled() || state.connected) return false;
      if (familyForModel(modelKey) !== "r-pro-keyboard") return false;
      await page.ensureControllerForModel(modelKey);
      const { mechanical, profiles } = page;
      if (!mechanical) return false;

      if (state.manager?.isPreview) profiles?.saveActiveProfile({ persist: false });
      mechanical.detachManager();
      state.manager = null;
      await page.setLayout(modelKey);
      state.deviceLibrary.profileModelKey = modelKey;
      await profiles?.activateProfileForLayout(modelKey, { apply: false });

      const module = (await importModule("./devices/r-pro-keyboard/r-pro-preview")) as PreviewModule;
      state.manager = module.createRProPreview(page.makeSdkLayout());
      mechanical.attachManager(state.manager);
      await mechanical.hydrate();

      page.setRiloSkin(skin, { persist: false });
      state.riloLegendsVisible = false;
      page.setKeyboardView("3d", { persistProfile: false, persistAccount: false });
      profiles?.saveActiveProfile();
      page.writeAppRoute(ROOT_ROUTE, { replace: true });
      page.updateConnectionStatus();
      await page.showStudioWorkspace("Local preview");
      page.log("Local preview", `${page.layoutDisplayName()} · No keyboard required.`);
      return true;
    },
  };
}
