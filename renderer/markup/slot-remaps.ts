/*
 * Turns a small table of remap modes into collapsible drawers with key selects, number fields,
 * sliders and action buttons. `slotRemaps` maps each entry of `SLOT_REMAPS` through `drawer`,
 * which takes the texts from `advancedRemapForMode` and leaves the single fields to `keyField`,
 * `numberField` and `rangeField`. The result is plain HTML; the key selects are empty and have to
 * be filled later.
 */
import { advancedRemapForMode } from "../devices/he-keyboard/advanced-remaps";

/**
 * `name` becomes the slider's `data-advanced-field`, and `value` is its start position.
 */
type Range = readonly [name: string, caption: string, value: number, icon: string];

interface SlotRemap {
  readonly mode: string;
  /**
   * Captions of the key selects, at most two: `drawer` names the first `keyA` and any later one
   * `keyB`.
   */
  readonly keys: readonly string[];
  readonly ranges?: readonly Range[];
  readonly duration?: string;
}

const SLOT_REMAPS: readonly SlotRemap[] = [
  {
    mode: "DKS",
    keys: ["Key A", "Key B"],
    ranges: [
      ["pressStart", "Press start", 10, "press"],
      ["pressEnd", "Press end", 20, "press"],
      ["releaseStart", "Release start", 15, "release"],
      ["releaseEnd", "Release end", 5, "release"],
    ],
  },
  {
    mode: "MT",
    keys: ["Tap", "Hold"],
    duration: "Hold x10ms",
  },
  { mode: "TGL", keys: ["Key"] },
  { mode: "RS", keys: ["Key A", "Key B"] },
];

/**
 * Returns the drawers of the remaps that share the keyboard's pool of slots. Their controls have `data-advanced-field`.
 */
export function slotRemaps(): string {
  return SLOT_REMAPS.map(drawer).join("\n");
}

/**
 * An unknown mode doesn't fail: the lookup falls back to an empty object and the texts become "".
 * For MT the fields are Tap as `keyA`, Hold as `keyB`, the duration and the slot. The duration
 * starts at 20, which its caption counts in steps of 10 ms, so 200 ms. The slot has no value, only
 * the placeholder "Auto", so it reads as empty until the user enters 0 to 39.
 */
function drawer({ mode, keys, ranges = [], duration }: SlotRemap): string {
  const { id = "", label = "", summary = "" } = advancedRemapForMode(mode) ?? {};
  return `<details class="advanced-drawer" data-advanced-remap="${id}" data-advanced-mode="${mode}">
  <summary class="drawer-summary"><span>${label}</span> <b>${summary}</b></summary>
  <div class="drawer-body">
    <p class="drawer-note" data-advanced-remap-note hidden></p>
    <div class="field-grid">
${[
  ...keys.map((caption, position) => keyField(caption, position === 0 ? "keyA" : "keyB")),
  ...(duration ? [numberField(duration, 'data-advanced-field="duration" min="1" max="200" value="20"')] : []),
  numberField("Slot", 'data-advanced-field="slot" min="0" max="39" placeholder="Auto"'),
].join("\n")}
    </div>
${ranges.map(rangeField).join("\n")}
    <div class="button-row">
      <button type="button" class="button" data-advanced-action="bind">Bind ${label}</button>
      <button type="button" class="button" data-advanced-action="read">Read</button>
      <button type="button" class="button" data-advanced-action="delete">Delete</button>
    </div>
    <div class="slot-list" data-advanced-summary>No ${label} keys read</div>
  </div>
</details>`;
}

function keyField(caption: string, name: string): string {
  return `      <label class="field"><span>${caption}</span><select class="control" data-advanced-field="${name}"></select></label>`;
}

function numberField(caption: string, attributes: string): string {
  return `      <label class="field"><span>${caption}</span><input class="text-input" type="number" ${attributes} /></label>`;
}

/**
 * The limits are the same for each slider, so start values in `SLOT_REMAPS` must lie within 1 to
 * 40; a browser would clamp others.
 */
function rangeField([name, caption, value, icon]: Range): string {
  return `    <label class="range-field">
      <span>${caption}</span>
      <input type="range" min="1" max="40" value="${value}" data-advanced-field="${name}" data-range-icon="${icon}" data-range-format="depth" />
    </label>`;
}
