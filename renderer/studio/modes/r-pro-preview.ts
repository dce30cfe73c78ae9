/*
 * Puts a model of the r-pro-keyboard family on screen without hardware, by placing a preview
 * manager in the shared state. The order matters: the old manager is detached first, then the
 * model's layout and profile are set, and only then is the new manager created, attached and
 * hydrated. The view, the address and the status follow at the end.
 */
import type { Studio } from "../../core/page";
import type { KeyboardManager } from "../../devices/keyboard-manager";
import type { ImportModule } from "../../devices/sdk-loader";
import { familyForModel, OV87_R_PRO_LAYOUT } from "../../registry";
import { ROOT_ROUTE } from "../navigation/routes";

export interface RProPreview {
  /** Opens a workspace without a keyboard. Returns false if the mode is off or a keyboard is connected. */
  openRProPreview(modelKey?: string, skin?: string): Promise<boolean>;
}

/** Creates a keyboard that exists only in memory. */
interface PreviewModule {
  createRProPreview(layout: object): KeyboardManager;
}

export function createRProPreviewMode({ state, page }: Studio, importModule: ImportModule): RProPreview {
  return {
    async openRProPreview(modelKey = OV87_R_PRO_LAYOUT, skin = "black") {
      if (!page.modes.rProPreviewEnabled() || state.connected) return false;
      if (familyForModel(modelKey) !== "r-pro-keyboard") return false;
      await page.workspaces.ensureControllerForModel(modelKey);
      // Read after the await, so that a controller which ensureControllerForModel has put on the
      // page is seen. Up to here the manager in use is still attached.
      const { mechanical, profiles } = page;
      if (!mechanical) return false;

      // Runs while the state still holds the earlier preview's manager, layout and model key, all
      // of which are replaced below.
      if (state.manager?.isPreview) profiles?.saveActiveProfile({ persist: false });
      mechanical.detachManager();
      state.manager = null;
      await page.readIn.setLayout(modelKey);
      state.deviceLibrary.profileModelKey = modelKey;
      await profiles?.activateProfileForLayout(modelKey, { apply: false });

      const module = (await importModule("./devices/r-pro-keyboard/r-pro-preview")) as PreviewModule;
      state.manager = module.createRProPreview(page.core.makeSdkLayout());
      mechanical.attachManager(state.manager);
      await mechanical.hydrate();

      page.view.setRiloSkin(skin, { persist: false });
      state.riloLegendsVisible = false;
      page.view.setKeyboardView("3d", { persistProfile: false, persistAccount: false });
      profiles?.saveActiveProfile();
      page.navigation.writeAppRoute(ROOT_ROUTE, { replace: true });
      page.gate.updateConnectionStatus();
      await page.workspaces.showStudioWorkspace("Local preview");
      page.core.log("Local preview", `${page.identity.layoutDisplayName()} · No keyboard required.`);
      return true;
    },
  };
}
