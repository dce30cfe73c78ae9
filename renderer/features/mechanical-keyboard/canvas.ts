/*
 * Draws the flat view of the keyboard and turns pointer and keyboard input into selections.
 * `renderKeyboard` is the full pass: it builds the caps if the layout has changed, updates their
 * legends and colors, and then refreshes the panels and previews that depend on them. Input
 * doesn't change the caps directly. It goes to the selection functions in `parts`, and
 * `showSelection` draws whatever `runtime.selected` then holds.
 */
import type { MechanicalLegend } from "../../core/controllers";
import { setText } from "../../core/texts";
import { hsvBytesToRgb } from "../../devices/hsv-bytes";
import { keyButton, keyContent, showKeyPaint, shownLegend } from "../../he-workspace/canvas/key-button";
import { layKeyboard } from "../../he-workspace/canvas/keyboard-layer";
import { legendFitter } from "../../he-workspace/canvas/legend-fit";
import { canvasScale } from "../../he-workspace/canvas/scale";
import { countLabel } from "../../he-workspace/canvas/selection-info";
import { followArrows } from "../../he-workspace/keymap/arrow-focus";
import type { LayoutKey, LayoutRecord } from "../../registry/key-records";
import { createKeySelectionGesture, elementKeyBounds, hasSelectionModifier } from "../../ui/key-drag";
import { span } from "../../ui/span";
import type { MechanicalContext } from "./context";
import { isKnob } from "./key-colors";

export interface KeyboardCanvas {
  /** Draws the keys and the controls around them. The keycaps are kept while the same board is on screen. */
  renderKeyboard(): void;
  /** Updates only the marks of the selected keys and their number. */
  showSelection(): void;
  /** Draws the light strip that some boards have at their left edge. */
  renderEdgeLight(): void;
  /** Returns a key's cap in the 2D view. */
  keycap(index: number): HTMLElement | null;
}

const SMALLEST_SCALE = 0.3;
const LAYER_HINT =
  "Choose a layer to preview and edit its saved assignments. This does not change the physical keyboard's active layer.";

export function createKeyboardCanvas(context: MechanicalContext): KeyboardCanvas {
  const { state, dom, ports, model, runtime, parts } = context;
  const { mechanicalKeyboardCanvas: canvas, mechanicalKeyboardWrap: wrap } = dom;
  // Caps by key index. It is empty until the first build, so `keycap` returns null before that.
  const caps = new Map<number, HTMLButtonElement>();
  const edgeLight = span("edge-light");
  const settleTabStop = followArrows(canvas);
  const sizeThatFits = legendFitter(getComputedStyle(canvas).fontFamily);
  // Compared by identity: a new layout object leads to new caps, even if its keys are the same.
  let drawn: LayoutRecord | null = null;

  function build(layout: LayoutRecord): void {
    const layer = layKeyboard(canvas, wrap, layout);
    caps.clear();
    for (const key of layout.keys) caps.set(key.index, keyButton(key));
    // The strip is a single element. Appending it moves it to the new layer along with its classes
    // and color.
    layer.append(edgeLight, ...caps.values());
    drawn = layout;
  }

  function showCap(
    cap: HTMLButtonElement,
    key: LayoutKey,
    { text, title, isInherited }: MechanicalLegend,
    enabled: boolean,
  ): void {
    const layer = parts.shownLayer();
    const mapping = runtime.keyMaps[layer]?.get(key.index);
    // A key whose mapping hasn't been read yet isn't marked as remapped.
    const remapped = mapping !== undefined && !parts.hasDefaultMapping(key, layer);
    const isNew = shownLegend(cap) !== text;
    // The fitting size depends on the text and on the remapped mark, so it is measured only if one
    // of them changes. This must come before the classes are toggled and the label is replaced,
    // because it compares against what the cap still shows.
    if (isNew || remapped !== cap.classList.contains("is-remapped")) {
      cap.style.setProperty("--legend-fits", `${sizeThatFits(text, { width: key.width, remapped })}px`);
    }
    const marks = {
      keycap: true,
      "is-knob": isKnob(key),
      "is-compact-label": text.length > 5 || key.width <= 35,
      "is-remapped": remapped,
      "is-inherited": isInherited,
    };
    for (const [name, on] of Object.entries(marks)) cap.classList.toggle(name, on);
    if (isNew) {
      // Replaces only the label, so the cap keeps its other content, its focus and its place in
      // `caps`.
      cap.querySelector(".keycap-label")?.remove();
      cap.prepend(
        ...keyContent({ label: text, points: null, control: null, pair: null, remapped: false }, () => ""),
      );
    }
    if (cap.title !== title) {
      cap.title = title;
      cap.ariaLabel = title;
    }
    cap.disabled = !enabled;
    showKeyPaint(cap, parts.keyPaint(key));
  }

  function showSelection(): void {
    const { selected } = runtime;
    for (const [index, cap] of caps) {
      cap.classList.toggle("is-selected", selected.has(index));
      cap.ariaPressed = String(selected.has(index));
    }
    setText(dom.mechanicalSelectedCount, countLabel(selected.size));
    dom.mechanicalSelectAll.disabled = selected.size === caps.size;
    dom.mechanicalDeselect.disabled = selected.size === 0;
  }

  function renderEdgeLight(): void {
    const { enabled, colorMode, hue, saturation, value } = runtime.knobLighting;
    canvas.classList.toggle("has-rainbow-accent", colorMode === model.rainbow());
    edgeLight.hidden = model.can("accentLightLocation") !== "left-edge";
    edgeLight.classList.toggle("is-off", !enabled);
    edgeLight.style.setProperty("background-color", `rgb(${hsvBytesToRgb({ hue, saturation, value })})`);
  }

  function showSeries(): void {
    const { series } = model.firmware();
    const layer = model.layers().find((option) => option.layer === runtime.layer);
    const name = layer?.label ?? `Layer ${runtime.layer}`;
    const inKeymap = state.activeTab === "keymap";
    const label = dom.mechanicalSeriesLabel;
    setText(label, `${series} · ${inKeymap ? `${name.toUpperCase()} LAYER` : "MECHANICAL"}`);
    label.title = inKeymap ? LAYER_HINT : "";
  }

  function scaleKeys(): void {
    const scale = state.layout && canvasScale(canvas.getBoundingClientRect(), state.layout);
    if (!scale) return;
    // Keys don't shrink below the smallest scale, but legends keep the size that was worked out
    // for them. With a key scale of 0.2 and a legend scale of 1.5, keys get 0.3 and legends 1.5 ×
    // 0.2 / 0.3 = 1, so the product stays 0.3. Above the limit, the legend scale is unchanged.
    const keys = Math.max(SMALLEST_SCALE, scale.keys);
    canvas.style.setProperty("--keyboard-scale", String(keys));
    canvas.style.setProperty("--key-label-scale", String((scale.legends * scale.keys) / keys));
  }

  let frame = 0;
  function fitInNextFrame(): void {
    // Several requests before the next frame lead to one pass. The palette is positioned after
    // scaling, since the keys may have moved.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      scaleKeys();
      parts.positionLightingPalette();
    });
  }

  function keyFromEvent({ target, clientX, clientY }: MouseEvent): string | undefined {
    // While the pointer is captured, the event's target is the canvas.
    for (const element of [target, document.elementFromPoint(clientX, clientY)]) {
      // Disabled caps don't match, so keys that the model doesn't offer can't be selected with the
      // pointer.
      const key = element instanceof Element && element.closest<HTMLElement>(".keycap:not(:disabled)");
      if (key && canvas.contains(key)) return key.dataset.index;
    }
    return undefined;
  }

  createKeySelectionGesture({
    surface: canvas,
    overlayHost: wrap,
    keyIndexFromEvent: keyFromEvent,
    getKeyBounds: () => elementKeyBounds(canvas),
    // Read at the time of the gesture, so it also works if `runtime.selected` has been replaced by
    // another set.
    getSelected: () => runtime.selected,
    isAdditiveSelection: (event) => hasSelectionModifier(event) || parts.keepsOtherKeys(),
    onSelectionPreview: (indices, { anchorIndex }) =>
      parts.setSelection(indices, { anchorIndex, preview: true }),
    onSelectionCommit: (indices, { anchorIndex }) => parts.setSelection(indices, { anchorIndex }),
    // Pointer presses are registered here. A click from the keyboard has a `detail` of 0 and no
    // press before it, so `onKeyClick` registers that one. Doing so for all clicks would count
    // pointer presses twice.
    onKeyPress: (index) => parts.registerRSeriesPreviewPress(index),
    onKeyClick(index, { detail, shiftKey }) {
      // Enter and Space also click a key.
      if (detail === 0) parts.registerRSeriesPreviewPress(index);
      parts.selectKey(index, shiftKey || parts.keepsOtherKeys());
    },
    onEmptyClick: () => parts.clearSelection(),
  });
  // The observer also reports once when it starts, which gives the first scale without a resize.
  new ResizeObserver(fitInNextFrame).observe(canvas);

  return {
    showSelection,
    renderEdgeLight,
    keycap: (index) => caps.get(index) ?? null,

    renderKeyboard() {
      const { layout } = state;
      // The old caps stay in place here, but the lighting preview must not go on running for a
      // board that isn't shown.
      if (!layout || !model.isActive()) {
        parts.stopRSeriesLightingPreview();
        return;
      }
      if (layout !== drawn) build(layout);
      const legends = new Map(parts.keyLegends());
      // Holds key objects, not indexes. `model.keys()` has to return the same objects as the
      // layout, or all caps would be disabled.
      const selectable = new Set(model.keys());
      for (const key of layout.keys) {
        const cap = caps.get(key.index);
        const legend = legends.get(key.index);
        if (cap && legend) showCap(cap, key, legend, selectable.has(key));
      }
      // Comes after the loop, when it is settled which caps exist and which are disabled.
      settleTabStop();
      renderEdgeLight();
      showSeries();
      ports.onKeyLegendsChange();
      parts.syncRSeriesLightingPreview();
      showSelection();
      fitInNextFrame();
      parts.renderRemapPanel();
      parts.renderRemapPalette();
      parts.renderLightingPalette();
    },
  };
}
