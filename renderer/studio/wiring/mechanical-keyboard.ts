import { riloLegendLabels } from "../../he-workspace/view/legends";
import type { Studio } from "../core/page";
import type { StudioState } from "../core/state";
import { errorMessage } from "../core/texts";
import { keyboardPageIsOpen } from "../navigation/surfaces";

interface LightingPreview {
  lighting: object;
  keyColors: ReadonlyMap<number, unknown>;
  knobLighting: object | null;
}

/** The parts of the state that the mechanical keyboards' pages use. */
type MechanicalState = Pick<StudioState, "activeTab" | "layout" | "layoutName" | "profileBusy" | "riloSkin">;

/** Returns the parts of the page that the mechanical keyboards' controller uses. */
export function wireMechanicalKeyboard(studio: Studio) {
  const { state, dom, page } = studio;
  return {
    dom,
    state: state as MechanicalState,
    ports: {
      log: (title: string, detail?: string) => page.core.log(title, detail),
      isPageOpen: () => keyboardPageIsOpen(state),
      /** The view on screen. It is flat if 3D is unavailable, whatever the user has chosen. */
      viewOnScreen: () => page.view.effectiveKeyboardView(),
      /** Call this after filling or setting a list. */
      selectChanged: (select: HTMLSelectElement) => page.selects.refresh(select),
      get ranges() {
        return page.ranges;
      },
      factoryReset: () => page.profiles?.factoryResetKeyboard(),
      saveActiveProfile: () => page.profiles?.saveActiveProfile(),
      setSkin: (skin: string) => page.view.setRiloSkin(skin, { persist: false }),

      onLightingChange: ({ lighting, keyColors, knobLighting }: LightingPreview) =>
        state.riloViewer?.setLightingState(lighting, keyColors, knobLighting),
      onSelectionChange: (selected: Iterable<number>) => state.riloViewer?.setSelected(selected),
      onKeyLegendsChange: () => state.riloViewer?.setKeyLabels(riloLegendLabels(studio)),
      getKeyScreenBounds: (indices: Iterable<number>) =>
        state.riloViewer?.getKeyScreenBounds(indices, { padding: 0 }),

      /** Disables the control while the task runs. Returns false if it failed, after showing the user why. */
      async runAction<Result>(
        control: { disabled: boolean } | null,
        task: () => Result | Promise<Result>,
      ): Promise<Result | false> {
        const focused = control && globalThis.document?.activeElement;
        if (control) control.disabled = true;
        try {
          return await task();
        } catch (error) {
          page.core.log(`${page.identity.layoutDisplayName()} action failed`, errorMessage(error));
          return false;
        } finally {
          if (control) control.disabled = false;
          // A disabled control loses the focus. The button that replaces a list is enabled again a moment
          // later.
          if (focused) queueMicrotask(() => giveBackFocus(focused));
        }
      },
    },
  };
}

function giveBackFocus(element: Element): void {
  const { activeElement } = document;
  const isFree = activeElement === document.body || activeElement === element;
  if (isFree && element instanceof HTMLElement) element.focus();
}
