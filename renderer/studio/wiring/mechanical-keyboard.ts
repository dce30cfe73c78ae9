import { followArrows } from "../../he-workspace/keymap/arrow-focus";
import { riloLegendLabels } from "../../he-workspace/view/legends";
import { createStatePort } from "../../shell/state-port";
import type { Studio } from "../core/page";
import type { StudioState } from "../core/state";
import { errorMessage, escapeHtml, setText } from "../core/texts";
import { keyboardPageIsOpen } from "../navigation/surfaces";

interface LightingPreview {
  lighting: object;
  keyColors: ReadonlyMap<number, unknown>;
  knobLighting: object | null;
}

/** What the mechanical keyboards' controller is given of the page. */
export function wireMechanicalKeyboard(studio: Studio) {
  const { state, dom, page } = studio;
  return {
    dom,
    state: createStatePort(viewOnScreen(studio), [
      "activeTab",
      "connected",
      "keyboardView",
      "layout",
      "layoutName",
      "riloSkin",
    ]),
    texts: { errorMessage, escapeHtml, setText },
    /** To be told when the page has set a control. */
    controls: {
      selectChanged: (select: HTMLSelectElement) => page.selects.refresh(select),
      /** Makes a group of buttons one stop of the Tab key. Gives what is to be called when they were drawn anew. */
      followArrows,
    },
    ports: {
      log: (title: string, detail?: string) => page.core.log(title, detail),
      isPageOpen: () => keyboardPageIsOpen(state),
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

      /** The control waits for the keyboard. False when it failed, which the person is told. */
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
          // A control that is off loses the focus. The button that stands in for a list is on again in a moment.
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

/** Where 3D isn't to be had the keyboard is shown flat, while the person's choice stays as it is. */
function viewOnScreen({ state, page }: Studio): StudioState {
  return new Proxy(state, {
    get: (target, key) =>
      key === "keyboardView" ? page.view.effectiveKeyboardView() : target[key as keyof StudioState],
  });
}
