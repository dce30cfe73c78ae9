/*
 * Handles the header's menus and the choice of a keyboard model. Opening the finishes or the
 * profiles closes the other menus first, so one at most is open. Choosing a model works without a
 * connected keyboard only, and swaps the profile together with the layout.
 */
import { bindAll } from "../../core/bind";
import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { setSkinSelectOpen } from "../../he-workspace/view/skin-select";
import { modelSupports } from "../../registry";
import { setLayoutSelectOpen } from "../navigation/layout-select";

/** Binds the keyboard's name, finish and profile in the workspace's header. */
export function bindHeader(studio: Studio): void {
  const { state, dom, page } = studio;

  const toggleFinishes = () => {
    setLayoutSelectOpen(dom, false);
    page.profiles?.setProfileSelectOpen(false);
    // Reads the class before the call and asks for the opposite, so a second click closes the
    // menu.
    setSkinSelectOpen(dom, !dom.skinSelect.classList.contains("is-open"));
  };
  const toggleProfiles = () => {
    setLayoutSelectOpen(dom, false);
    setSkinSelectOpen(dom, false);
    page.profiles?.setProfileSelectOpen(!dom.profileSelect.classList.contains("is-open"));
  };
  const openDevices = () => {
    setSkinSelectOpen(dom, false);
    page.profiles?.setProfileSelectOpen(false);
    return page.hub.openDeviceHub();
  };

  const chooseModel = async ({ dataset, disabled }: HTMLButtonElement) => {
    const { value: modelKey = "", label = "This keyboard" } = dataset;
    // Locked models are refused here when nothing is connected. With a keyboard connected, the
    // check further down refuses every choice, with a message of its own.
    if (!state.connected && (disabled || modelSupports(modelKey, "launchLocked"))) {
      page.core.log("Layout unavailable", `${label} is locked until launch.`);
      return;
    }
    setLayoutSelectOpen(dom, false);
    if (state.connected) {
      const name = page.identity.layoutDisplayName(modelKey);
      page.core.log("Keyboard model locked", `${name} cannot be changed while connected.`);
      return;
    }
    // The order matters: the old layout's profile is saved while it is still the active one, then
    // the layout changes, then the new layout's profile is activated. Saving skips persistence
    // because persistProfiles does it once at the end.
    page.profiles?.saveActiveProfile({ persist: false });
    page.modes.syncLocalFirmwareValidationTargetForLayout(modelKey);
    await page.readIn.setLayout(modelKey);
    await page.profiles?.activateProfileForLayout(modelKey);
    page.profiles?.persistProfiles();
  };

  bindAll(studio, [
    [dom.layoutSelectButton, "click", openDevices],
    [dom.skinSelectButton, "click", toggleFinishes],
    [dom.profileSelectButton, "click", toggleProfiles],
    ...$$<HTMLButtonElement>(".select-option", dom.layoutSelectMenu).map(
      (option) => [option, "click", () => chooseModel(option)] as const,
    ),
  ]);
}
