import type { KeyColorEntry } from "../../devices/mechanical-manager";
import { showKeyPaint } from "../../he-workspace/canvas/key-button";
import { colorFromHex, hexFromColor } from "../../he-workspace/keys/colors";
import type { LayoutKey } from "../../registry/key-records";
import { createApplyQueue, type Turn } from "./apply-queue";
import type { MechanicalContext } from "./context";
import { createKeyColorPalette } from "./key-color-palette";
import { hsvHex } from "./lighting-panel";
import { byIndex } from "./runtime";

/** The keys' own colors, which the keyboard shows in its per-key effect. */
export interface KeyColors {
  /** Returns the color of a cap in the 2D view, or "" for none. */
  keyPaint(key: LayoutKey): string;
  /** Updates the colors on all caps. */
  renderKeyColors(): void;
  renderLightingPalette(): void;
  positionLightingPalette(): void;
  /** Writes waiting colors now. Throws if the keyboard doesn't accept them. */
  finishKeyColorApply(): Promise<void>;
  clearPendingKeyColors(): void;
  isWritingKeyColors(): boolean;
}

const USUAL_COLOR = "#ff5a1f";
const UNLIT = "#000000";
/** Full brightness of an R-Pro that doesn't report it. */
const FULL_BRIGHTNESS = 200;

export function createKeyColors(context: MechanicalContext): KeyColors {
  const { state, model, runtime, parts, ports } = context;
  const queue = createApplyQueue(context, writeLatest, wereTaken);
  const palette = createKeyColorPalette(context, {
    applyColor,
    clearSelection: () => parts.clearSelection(),
  });
  /** Colors that were chosen and not yet read back from the keyboard. */
  const pending = new Map<number, KeyColorEntry>();

  const selectsEffect = () => model.firmware().backlight.keyColorsSelectEffect;

  function keyPaint(key: LayoutKey): string {
    const { lighting, keyColors, liveKeyColors, knobLighting } = runtime;
    if (isKnob(key)) {
      const hasLight = model.can("accentLightLocation") === "knob" && knobLighting.enabled;
      return hasLight ? hsvHex(knobLighting) : "";
    }
    const live = parts.usesLiveKeyColors() ? liveKeyColors.get(key.index) : undefined;
    const color = live ?? (lighting.mode === model.perKeyMode() ? keyColors.get(key.index) : undefined);
    if (color) return hexFromColor(color);
    // The effect is painted on the cap.
    return model.playsEffects() && lighting.mode !== 0 ? "transparent" : "";
  }

  function renderKeyColors(): void {
    for (const key of state.layout?.keys ?? []) {
      const cap = parts.keycap(key.index);
      if (cap) showKeyPaint(cap, keyPaint(key));
    }
  }

  function showColors(): void {
    renderKeyColors();
    parts.notifyLightingChange();
    renderLightingPalette();
  }

  const paintedKeys = () => parts.selectedKeys().filter((key) => !isKnob(key));

  function renderLightingPalette(): void {
    const usable =
      state.activeTab === "lighting" &&
      model.can("perKeyLighting") &&
      ((selectsEffect() && runtime.selectedForColor) || runtime.lighting.mode === model.perKeyMode());
    const keys = usable ? paintedKeys() : [];
    palette.show(keys, commonColor(keys));
    requestAnimationFrame(palette.place);
  }

  function commonColor(keys: readonly LayoutKey[]): string {
    const [color = USUAL_COLOR, ...others] = new Set(keys.map(({ index }) => colorOf(index)));
    return others.length > 0 ? USUAL_COLOR : color;
  }

  function colorOf(index: number): string {
    const color = runtime.keyColors.get(index);
    return color ? hexFromColor(color) : UNLIT;
  }

  function applyColor(color: string, delay = 0): void {
    if (selectsEffect() && runtime.lighting.mode !== model.perKeyMode()) showOwnColors();
    for (const { index } of paintedKeys()) {
      const entry = { index, ...colorFromHex(color) };
      runtime.keyColors.set(index, entry);
      pending.set(index, entry);
    }
    showColors();
    queue.schedule(delay);
  }

  function showOwnColors(): void {
    const mode = model.perKeyMode();
    const brightness = runtime.lighting.brightness || runtime.config?.lightMaxBrightness || FULL_BRIGHTNESS;
    runtime.lastLightingMode = mode;
    runtime.lighting = { ...runtime.lighting, mode, brightness, colorMode: 0, paletteIndex: 0 };
    parts.renderLighting();
    parts.queueLightingApply(0);
  }

  async function writeLatest(turn: Turn): Promise<void> {
    const targets = [...pending.values()];
    // Set the colors again, because a profile may have replaced them.
    for (const target of targets) runtime.keyColors.set(target.index, target);
    if (runtime.hardware) runtime.hardware.keyColors = new Map();
    await turn.manager.writeKeyColors(writableColors());
    const read = await showHeld(turn, targets);
    if (!turn.isCurrent()) return;
    const missing = firstMissing(targets, read);
    if (missing) throw new Error(`${model.label()} key ${missing.index} color did not verify.`);
    logApplied(targets);
  }

  /** Shows the keyboard's colors after a failed write. Returns whether it has taken the new ones. */
  async function wereTaken(turn: Turn): Promise<boolean> {
    const targets = [...pending.values()];
    const read = await showHeld(turn, targets);
    const isHeld = targets.length > 0 && !firstMissing(targets, read);
    if (isHeld && turn.isLatest()) logApplied(targets);
    return isHeld;
  }

  function logApplied({ length }: readonly KeyColorEntry[]): void {
    ports.log("Per-key lighting applied", `${length} ${length === 1 ? "key" : "keys"} verified.`);
  }

  /**
   * Reads the colors back. Newer choices stay. A refused color is dropped, because a profile with it could never match
   * the keyboard.
   */
  async function showHeld(
    { manager, isCurrent }: Turn,
    written: readonly KeyColorEntry[],
  ): Promise<Map<number, KeyColorEntry>> {
    const read = byIndex(await manager.readKeyColors());
    if (!isCurrent()) return read;
    if (runtime.hardware) runtime.hardware.keyColors = byIndex(read.values());
    for (const target of written) {
      if (pending.get(target.index) === target) pending.delete(target.index);
    }
    runtime.keyColors = new Map([...read, ...pending]);
    showColors();
    if (pending.size === 0) ports.saveActiveProfile();
    return read;
  }

  /** Returns the colors that can be written. A keyboard refuses keys whose address isn't confirmed. */
  function writableColors(): KeyColorEntry[] {
    const colors = [...runtime.keyColors.values()];
    const keys = new Set(model.keys().map(({ index }) => index));
    return colors.filter(({ index }) => keys.has(index));
  }

  return {
    keyPaint,
    renderKeyColors,
    renderLightingPalette,
    positionLightingPalette: palette.place,
    finishKeyColorApply: queue.flush,
    clearPendingKeyColors() {
      void queue.cancel();
      pending.clear();
    },
    isWritingKeyColors: () => queue.progress().isWriting,
  };
}

/** Returns whether the key is the knob, which has no light of its own among the keys. */
export function isKnob({ code, name }: LayoutKey): boolean {
  return code === "RotaryKnob" || name === "Knob";
}

function firstMissing(
  wanted: readonly KeyColorEntry[],
  held: ReadonlyMap<number, KeyColorEntry>,
): KeyColorEntry | undefined {
  return wanted.find(({ index, r, g, b }) => {
    const other = held.get(index);
    return r !== other?.r || g !== other.g || b !== other.b;
  });
}
