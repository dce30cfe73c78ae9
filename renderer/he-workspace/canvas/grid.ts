import type { Studio } from "../../core/page";
import type { MappedKey } from "../../core/state/keys";
import type { LayoutKey, LayoutRecord } from "../../registry/key-records";
import { keyButton, keyContent, showKey } from "./key-button";
import { type KeyContent, type KeyFacts, keyView } from "./key-view";
import { layKeyboard } from "./keyboard-layer";
import { legendFitter } from "./legend-fit";

export interface KeyGrid {
  /** Updates every key. The buttons are kept until the layout changes, so that they keep focus and pointer. */
  drawKeys(): void;
}

export function createKeyGrid({ state, dom, page }: Studio): KeyGrid {
  const buttons = new Map<number, HTMLButtonElement>();
  /** Content of each button, so that only changed ones are laid out again. */
  const contents = new Map<number, string>();
  /** Created with the first keys, because looking up the font makes the browser style the whole page. */
  let sizeThatFits: ReturnType<typeof legendFitter>;
  let drawn: LayoutRecord | null = null;
  let tabStop: HTMLButtonElement | null = null;

  /** Lets the Tab key stop only at this key. Arrow keys move the focus from there. */
  function setTabStop(wanted: EventTarget | null): void {
    const enabled = [...buttons.values()].filter((button) => !button.disabled);
    const next = enabled.find((button) => button === wanted) ?? enabled[0] ?? null;
    if (next === tabStop) return;
    if (tabStop) tabStop.tabIndex = -1;
    if (next) next.tabIndex = 0;
    tabStop = next;
  }

  function build(layout: LayoutRecord): void {
    const layer = layKeyboard(dom.keyboardCanvas, dom.keyboardWrap, layout);
    sizeThatFits ??= legendFitter(getComputedStyle(dom.keyboardCanvas).fontFamily);
    buttons.clear();
    contents.clear();
    for (const key of layout.keys) {
      const button = keyButton(key);
      buttons.set(key.index, button);
      layer.append(button);
    }
    layer.addEventListener("focusin", ({ target }) => setTabStop(target));
    state.keyButtonCache = new Map(buttons);
    drawn = layout;
  }

  function factsOf(index: number, editedPair: number | null): KeyFacts {
    return {
      editedPair,
      depth: page.live.depthForKey(index),
      fullTravel: page.trigger.getTravelMax(),
      isPressed: page.live.keyState(index) === "active",
      points: page.trigger.triggerPointValues(index),
    };
  }

  function showContent({ index, width }: LayoutKey, button: HTMLElement, content: KeyContent): void {
    const text = JSON.stringify(content);
    if (contents.get(index) === text) return;
    contents.set(index, text);
    const drawGlyph = (control: MappedKey) => page.gamepad?.gamepadGlyphMarkup(control) ?? "";
    button.replaceChildren(...keyContent(content, drawGlyph));
    const { label, remapped } = content;
    button.style.setProperty("--legend-fits", `${sizeThatFits(label, { width, remapped })}px`);
  }

  return {
    drawKeys() {
      const { layout } = state;
      if (!layout) return;
      if (layout !== drawn) build(layout);
      const editedPair = page.socd.editedSocdSlot();
      for (const key of layout.keys) {
        const button = buttons.get(key.index);
        if (!button) continue;
        const view = keyView(state, key, factsOf(key.index, editedPair));
        showContent(key, button, view.content);
        showKey(button, view);
      }
      setTabStop(tabStop);
    },
  };
}
