import { $$ } from "../../core/dom";
import type { Studio } from "../../core/page";
import { errorMessage, setText } from "../../core/texts";
import { isMechanicalFamily } from "../../registry";
import { modelHas3dView } from "./available";
import {
  type LoadViewerModule,
  loadViewer,
  riloViewerStatus,
  syncViewer,
  syncViewerLighting,
} from "./viewer";
import { viewerOptions } from "./viewer-options";

export interface KeyboardView {
  /** Returns whether the 3D view is on screen. */
  isRilo3dActive(): boolean;
  /** Returns the view on screen. `state.keyboardView` is the one that the user chose. */
  effectiveKeyboardView(): "2d" | "3d";
  setKeyboardView(view: "2d" | "3d", options?: { persistProfile?: boolean; persistAccount?: boolean }): void;
  /** Shows the chosen view if possible, and updates it. */
  syncKeyboardView(): void;
  /** Shows or hides the legends in the 3D view, as the user chose. */
  syncRiloLegends(): void;
  /** Passes the page's lighting to the 3D view. */
  syncRiloLighting(): void;
}

interface ViewParts {
  /** Null if keyboards are only shown in 2D. */
  readonly loadModule: LoadViewerModule | null;
  /** Returns whether this computer can show the current model in 3D. */
  readonly canShowRilo3dView: () => boolean;
  readonly syncSkinSelect: () => void;
}

const UNAVAILABLE = "3D preview isn't available on this computer";

/** Creates the 2D and 3D view of the keyboard, for Hall-effect and mechanical keyboards. */
export function createKeyboardView(
  studio: Studio,
  { loadModule, canShowRilo3dView, syncSkinSelect }: ViewParts,
): KeyboardView {
  const { state, dom, page } = studio;

  /** Returns whether to load the 3D model. It is large, so it isn't loaded before there is a keyboard to show. */
  function canLoadRilo3dView(): boolean {
    const seen =
      state.connected || page.modes.hasLocalRilo3dTestUnlock() || Boolean(state.manager?.isPreview);
    return seen && canShowRilo3dView();
  }

  function isRilo3dActive(): boolean {
    return state.keyboardView === "3d" && canLoadRilo3dView() && state.activeTab !== "typing";
  }

  /** Moves the 3D view, the finish select and the legend switch to this workspace. Both workspaces share them. */
  function placeIn(surface: Surface): void {
    if (surface.canvas.nextElementSibling !== dom.keyboardRilo3d) surface.canvas.after(dom.keyboardRilo3d);
    if (dom.skinSelect.parentElement !== surface.toolbar) surface.toolbar.append(dom.skinSelect);
    if (dom.riloLegendToggle.parentElement !== surface.toggles) surface.toggles.append(dom.riloLegendToggle);
  }

  function syncSegments(toolbar: HTMLElement, shown: "2d" | "3d", available: boolean): void {
    for (const segment of $$<HTMLButtonElement>(".view-segment", toolbar)) {
      const { keyboardView } = segment.dataset;
      segment.classList.toggle("is-active", keyboardView === shown);
      segment.ariaPressed = String(keyboardView === shown);
      if (keyboardView !== "3d") continue;
      segment.disabled = !available;
      segment.title = state.riloViewerUnavailable ? UNAVAILABLE : "";
    }
  }

  function startViewer(): void {
    if (!loadModule || state.riloViewerLoadPromise || state.riloViewerLoadFailed) return;
    const options = viewerOptions(studio, handleUnavailable);
    state.riloViewerLoadPromise = loadViewer(studio, loadModule, options).finally(() => {
      state.riloViewerLoadPromise = null;
      syncKeyboardView();
    });
  }

  function handleUnavailable(): void {
    if (state.riloViewerUnavailable) return;
    state.riloViewerUnavailable = true;
    page.core.log("3D view unavailable", `${UNAVAILABLE}, so the 2D keyboard is shown.`);
    // The viewer is still running the call that found this out.
    queueMicrotask(() => {
      syncKeyboardView();
      page.mechanical?.syncLightingPreview();
      page.canvas.schedulePalettePosition();
    });
  }

  function syncKeyboardView(): void {
    const available = canShowRilo3dView();
    const active = isRilo3dActive();
    const surfaces = surfacesOf(studio);
    const current = isMechanicalFamily(state.deviceLibrary.family) ? surfaces.mechanical : surfaces.he;
    placeIn(current);
    syncSkinSelect();
    for (const surface of Object.values(surfaces)) {
      const in3d = active && surface === current;
      syncSegments(surface.toolbar, available ? state.keyboardView : "2d", available);
      surface.wrap.dataset.view = in3d ? "3d" : "2d";
      surface.canvas.ariaHidden = String(in3d);
    }
    dom.keyboardRilo3d.hidden = !active;
    dom.riloLegendToggle.hidden = !active;

    const { riloViewer } = state;
    if (!riloViewer) {
      if (active) startViewer();
      return;
    }
    try {
      syncViewer(studio, riloViewer, active);
      syncRiloLegends();
    } catch (error) {
      riloViewerStatus(studio, `3D view failed: ${errorMessage(error)}`);
      page.core.log("3D view failed", errorMessage(error));
    }
  }

  function syncRiloLegends(): void {
    const { riloLegendsVisible: visible } = state;
    const toggle = dom.riloLegendToggle;
    state.riloViewer?.setLegendsVisible(visible);
    toggle.classList.toggle("is-active", visible);
    toggle.ariaPressed = String(visible);
    toggle.title = visible ? "Hide key legends" : "Show key legends";
    toggle.ariaLabel = toggle.title;
    setText(toggle.querySelector(".keyboard-3d-toggle-state"), visible ? "On" : "Off");
  }

  return {
    isRilo3dActive,
    effectiveKeyboardView: () => (canShowRilo3dView() ? state.keyboardView : "2d"),
    syncKeyboardView,
    syncRiloLegends,
    syncRiloLighting: () => state.riloViewer && syncViewerLighting(studio, state.riloViewer),

    setKeyboardView(view, { persistProfile = true, persistAccount = true } = {}) {
      if (view === "3d" && !modelHas3dView(state)) {
        page.core.log("3D view unavailable", "Use a supported 3D layout.");
        return;
      }
      state.keyboardView = view;
      syncKeyboardView();
      page.mechanical?.syncLightingPreview();
      page.canvas.schedulePalettePosition();
      if (persistProfile) page.profiles?.saveActiveProfile();
      if (persistAccount) page.profiles?.scheduleAccountSettingsSave();
    },
  };
}

interface Surface {
  readonly wrap: HTMLElement;
  readonly canvas: HTMLElement;
  readonly toolbar: HTMLElement;
  readonly toggles: HTMLElement;
}

function surfacesOf({ dom }: Studio): Readonly<Record<"he" | "mechanical", Surface>> {
  return {
    he: {
      wrap: dom.keyboardWrap,
      canvas: dom.keyboardCanvas,
      toolbar: dom.heToolbarLeft,
      toggles: dom.heKeyboardUtilityToggles,
    },
    mechanical: {
      wrap: dom.mechanicalKeyboardWrap,
      canvas: dom.mechanicalKeyboardCanvas,
      toolbar: dom.mechanicalToolbarLeft,
      toggles: dom.mechanicalKeyboardUtilityToggles,
    },
  };
}
