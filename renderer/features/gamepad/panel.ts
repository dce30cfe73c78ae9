/*
 * Draws the controller panel: the power toggle, the mode cards, the grid of controls with the keys
 * bound to them, and the action buttons. Everything is derived anew from the shared state on each
 * render, and the cards and controls are rebuilt rather than updated. Choosing a control stages it
 * as the pending key and applies it at once if keys are selected. Missing support, a running
 * change or a required firmware update locks the buttons.
 */
import { setText } from "../../core/texts";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import { GAMEPAD_MODES, sameFirmwareMapping } from "../../devices/he-keyboard/controller-modes";
import { GAMEPAD_TARGET_SETS, type GamepadTarget } from "../../devices/he-keyboard/controller-targets";
import { followArrows } from "../../he-workspace/keymap/arrow-focus";
import { getDisplayKey } from "../../he-workspace/keys/display";
import { keymapTargetKeys } from "../../he-workspace/keys/roles";
import type { LayoutKey } from "../../registry/key-records";
import type { GamepadContext } from "./context";
import type { DeviceMode } from "./device-mode";
import { gamepadGlyphMarkup } from "./glyphs";
import type { Presets } from "./presets";

export interface GamepadPanel {
  renderGamepadControls(): void;
  /** Redraws everything that shows what the keys do. Call this after a change of the mode or of a control. */
  renderGamepadSurface(): void;
  chooseGamepadTarget(code: string): Promise<unknown>;
}

interface Platform {
  readonly icon: string;
  readonly name: string;
}

const WINDOWS: Platform = { icon: "Microsoft.svg", name: "Windows" };
/**
 * Cards look for this very object in their platform list, so the list must use the constant and
 * not a copy with the same texts.
 */
const MACOS: Platform = { icon: "Apple-light.svg", name: "macOS" };
const GAMEPAD_MODE_PLATFORMS: Readonly<Record<GamepadMode, readonly Platform[]>> = {
  disabled: [],
  xbox: [WINDOWS],
  classical: [WINDOWS, MACOS],
};

/** Number of keys that fit next to a control. */
const NAMED_KEYS = 3;

export function createGamepadPanel(
  { state, dom, page }: GamepadContext,
  { gamepadModeLabel, supportsGamepad }: DeviceMode,
  { mappedGamepadEntries }: Presets,
): GamepadPanel {
  const { gamepadModeGroup: modeGroup, gamepadTargetGrid: targetGrid } = dom;
  // The returned function is called after each refill, because the buttons it deals with have been
  // replaced.
  const settleModes = followArrows(modeGroup);
  const settleTargets = followArrows(targetGrid);
  // Both checks are functions, so that a render or a click sees the current state and not that of
  // the panel's creation.
  const updateRequired = () => supportsGamepad() && (page.firmware?.firmwareUpdateRequired() ?? false);
  const isLocked = () => !supportsGamepad() || state.gamepadBusy || updateRequired();

  function activeGamepadTargets(): readonly GamepadTarget[] {
    const { gamepadMode: mode } = state;
    // With no targets, refill hides the grid.
    return mode === "disabled" || !supportsGamepad() ? [] : GAMEPAD_TARGET_SETS[mode];
  }

  function gamepadModeCard(mode: GamepadMode, label: string): HTMLButtonElement {
    const platforms = GAMEPAD_MODE_PLATFORMS[mode];
    const names = platforms.map(({ name }) => name);
    // Only a macOS host restricts the choice. There the "xbox" card is disabled and the
    // "classical" one stays available.
    const available = page.gameLock.hostPlatform() !== "macos" || platforms.includes(MACOS);
    const active = state.gamepadMode === mode;
    const card = button("radio-card");
    card.role = "radio";
    card.ariaChecked = String(active);
    card.dataset.gamepadMode = mode;
    card.classList.toggle("is-active", active);
    card.classList.toggle("is-unavailable", !available);
    card.disabled = !available || isLocked();
    card.title = available
      ? `${label} controller · works on ${names.join(" and ")}`
      : `${label} controller · not available on macOS`;
    const pictures = platforms.map(({ icon }) => {
      const picture = document.createElement("img");
      picture.src = `./assets/icons/${icon}`;
      // Empty because the platform names follow as text, so a screen reader doesn't read them
      // twice.
      picture.alt = "";
      return picture;
    });
    card.append(element("b", label), element("small", ...pictures, names.join(" · ")));
    return card;
  }

  /** Returns a function that finds the keys for a control, on the layer on screen. */
  function boundKeys(): (target: GamepadTarget) => LayoutKey[] {
    // Keys can still hold controls of another mode, and those must not show up as bindings of this
    // one.
    const entries = mappedGamepadEntries().filter(({ target }) => target.gamepadMode === state.gamepadMode);
    // Built once per render, so that looking up a control needs no new pass over the key map.
    // Several keys may play the same control.
    const played = new Map(entries.map(({ index, target }) => [index, target.code]));
    return ({ code }) => state.layout?.keys.filter(({ index }) => played.get(index) === code) ?? [];
  }

  function targetButton(
    target: GamepadTarget,
    bound: readonly LayoutKey[],
    highlighted: boolean,
  ): HTMLButtonElement {
    // Four keys W, A, S and D give "W · A · S"; the fourth is left out of the text. A key without
    // a name shows its code.
    const named = bound.slice(0, NAMED_KEYS).map(({ name, code }) => name || code);
    const binding = named.join(" · ") || "Not mapped";
    const control = button("gamepad-target");
    control.dataset.gamepadTarget = target.code;
    control.classList.toggle("is-active", highlighted);
    control.classList.toggle("is-bound", bound.length > 0);
    control.disabled = isLocked();
    control.title = `${target.name} · ${binding}`;
    control.ariaLabel = `${target.name}. ${binding}`;
    // The glyph has to come first, because setting innerHTML would erase text that was already
    // appended.
    control.innerHTML = gamepadGlyphMarkup(target);
    control.append(element("b", target.shortLabel || target.name), element("small", binding));
    return control;
  }

  /** Returns the staged control, or else that of a single selected key. */
  function highlightedControl() {
    // A staged control wins over the selection. With several keys selected and nothing staged, no
    // control is highlighted.
    if (state.pendingKey?.gamepadMode) return state.pendingKey;
    const [key, ...others] = keymapTargetKeys(state);
    return key && others.length === 0 ? getDisplayKey(state, key) : null;
  }

  /** Replaces the buttons of a group. The focus stays at the same place. */
  function refill(group: HTMLElement, buttons: readonly HTMLButtonElement[]): void {
    // Read before the children are replaced, since removing the focused button loses the focus.
    // The result is -1 if the focus was elsewhere.
    const focused = [...group.children].indexOf(document.activeElement as Element);
    group.hidden = buttons.length === 0;
    group.replaceChildren(...buttons);
    // The place counts, not the control: focus on the third button goes to the new third button,
    // or nowhere if the list has become shorter.
    if (focused >= 0) buttons[focused]?.focus();
  }

  function showActions(): void {
    const off = !supportsGamepad() || state.gamepadMode === "disabled";
    const selected = keymapTargetKeys(state);
    const [first, ...others] = selected;
    // Gives "Reset 3 keys" for three selected keys, the key's name or code for one, and "Reset
    // key" for none.
    const subject = others.length > 0 ? `${selected.length} keys` : first?.name || first?.code;
    setText(dom.gamepadResetKeyButton, `Reset ${subject ?? "key"}`);
    dom.gamepadResetKeyButton.hidden = off || !first;
    dom.gamepadPresetButton.hidden = off;
    dom.gamepadReadButton.hidden = off;
    dom.gamepadResetKeyButton.disabled = isLocked();
    dom.gamepadPresetButton.disabled = isLocked();
    // Reading needs a connected keyboard. The other two buttons don't depend on one.
    dom.gamepadReadButton.disabled = isLocked() || !page.core.hasDevice();
  }

  function showRailButton(active: boolean): void {
    const rail = page.rail.button("gamepad");
    rail?.classList.toggle("has-gamepad-active", active);
    if (rail) rail.ariaLabel = active ? `Gamepad · ${gamepadModeLabel(state.gamepadMode)} active` : "Gamepad";
  }

  function renderGamepadControls(): void {
    const playing = supportsGamepad() && state.gamepadMode !== "disabled";
    // Also on while the user is still choosing a mode. The cards must be visible then, although
    // the mode is still "disabled".
    const powered = playing || (supportsGamepad() && state.gamepadModeChoosing);
    showRailButton(playing);
    dom.gamepadPowerToggle.checked = powered;
    // Disabled until the keyboard has reconnected in the chosen mode.
    dom.gamepadPowerToggle.disabled = isLocked() || state.gamepadTransition !== null;
    dom.gamepadFirmwareGate.hidden = !updateRequired();
    dom.gamepadPanel.classList.toggle("is-firmware-locked", updateRequired());

    // Switching off is left to the power toggle, so "disabled" gets no card. Without power the
    // list is empty and the group is hidden.
    const modes = powered ? GAMEPAD_MODES.filter(([mode]) => mode !== "disabled") : [];
    refill(
      modeGroup,
      modes.map(([mode, label]) => gamepadModeCard(mode, label)),
    );
    settleModes();
    // Fetched once, outside the loop, as are the bound keys, because they are the same for the
    // whole grid.
    const highlighted = highlightedControl();
    const keysOf = boundKeys();
    refill(
      targetGrid,
      activeGamepadTargets().map((target) =>
        targetButton(
          target,
          keysOf(target),
          highlighted !== null && sameFirmwareMapping(highlighted, target),
        ),
      ),
    );
    settleTargets();
    showActions();
  }

  return {
    renderGamepadControls,

    // This redraws the panel and the shortcuts too.
    renderGamepadSurface: () => page.heWorkspace.renderKeyboard(),

    async chooseGamepadTarget(code) {
      // Only controls of the active mode are found, so a code from another mode is ignored, as is
      // any choice while the panel is locked.
      const target = activeGamepadTargets().find((each) => each.code === code);
      if (!target || isLocked()) return;
      // Stages a copy, so that changes to the pending key's fields don't reach the shared target
      // table.
      page.keymap.selectPendingKey({ ...target });
      // Without a selected key, the control just stays staged.
      if (keymapTargetKeys(state).length > 0) await page.keymap.applyKeyMapping();
    },
  };
}

function button(className: string): HTMLButtonElement {
  const made = document.createElement("button");
  // A button's default type is "submit", which would send a surrounding form.
  made.type = "button";
  made.className = className;
  return made;
}

function element(tag: "b" | "small", ...content: (Node | string)[]): HTMLElement {
  const made = document.createElement(tag);
  // Strings are appended as text, so a key name with angle brackets isn't read as HTML.
  made.append(...content);
  return made;
}
