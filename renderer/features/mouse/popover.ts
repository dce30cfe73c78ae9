/*
 * Lets the user change what a mouse button does, in a popover beside the 3D model or the button.
 * Opening stores the control and the button index in `state.popover`, and drawing, placing and
 * closing all work from that shared value, which is null while the popover is closed. Choosing a
 * simple action assigns it and leaves the popover open, while an advanced one closes it and opens
 * an editor. From the overview's list, the model may first have to turn, which delays the opening.
 */
import type { ButtonPreset } from "../../devices/mouse/mouse-settings";
import type { MouseButton } from "../../devices/mouse/mouse-spec";
import { buttonsOfControl, withoutPlace } from "./buttons/button-actions";
import type { MouseContext } from "./context";
import { MOUSE_IDS } from "./control-ids";
import { control, showText } from "./elements";
import { isPrimaryButton, PRIMARY_BUTTON_ID, PRIMARY_CLICK_LOCKED_MESSAGE } from "./left-click-lock";
import { greatestHeight, popoverPlace } from "./popover-place";
import type { ActionKind } from "./state";

/** A point in the window. */
export interface ScreenPoint {
  readonly x: number;
  readonly y: number;
}

export interface ControlPopover {
  /** Opens the actions for a control of the 3D model. Returns false if it can't be shown. */
  openControlPopover(
    control: string,
    options?: { point?: ScreenPoint | null; buttonIndex?: number },
  ): boolean;
  /** Opens the popover from the overview's list. The model turns to the button first. */
  openControlFromList(control: string, buttonIndex: number): void;
  closeControlPopover(): void;
  /** Draws the popover. Does nothing while it is closed. */
  renderControlPopover(): void;
}

/** Time that the model takes to turn. */
const TURN_MS = 620;
/**
 * Used while the popover is docked, unless the model's viewer configuration has its own shift.
 */
const FOCUS_SHIFT = 0.1;
const DEFAULT_GROUP = "Actions";

/** Presses here don't close the popover, because they belong to its own model and buttons. */
const KEEPS_POPOVER = ".mouse-hotspot, .mouse-button-summary-row, .mouse-viewer-canvas";

export function createControlPopover(context: MouseContext): ControlPopover {
  const { state, product, session, parts } = context;
  const stage = control("tormakMouseViewer", HTMLElement);
  const popover = control("tormakMouseControlPopover", HTMLElement);
  const tabs = control("tormakMouseControlPopoverTabs", HTMLElement);
  const options = control("tormakMouseControlPopoverOptions", HTMLElement);
  const list = control(MOUSE_IDS.buttonSummary, HTMLElement);
  /** What the buttons were built for. They are rebuilt only when this changes, so that they keep the focus. */
  let drawnTabs = "";
  let drawnOptions = "";

  control("tormakMouseControlPopoverClose", HTMLButtonElement).addEventListener("click", ({ detail }) => {
    // The button was pressed with a key.
    if (detail === 0) closeToControl();
    else close();
  });
  // Capturing on the document handles Escape before the focused element sees it. While the popover
  // is closed, the key passes through untouched.
  document.addEventListener("keydown", closeWithEscape, { capture: true });
  document.addEventListener("pointerdown", closeFromOutside, { capture: true });
  // After a resize, an earlier pointer position no longer fits, so null makes the viewer supply
  // the control's new place.
  new ResizeObserver(() => state.popover && place(null)).observe(stage);

  // The order matters: drawing does nothing without the state, and placing needs the popover to be
  // visible, because a hidden element measures 0. Focus comes last, when the options exist and can
  // take it.
  function open(
    part: string,
    { point = null, buttonIndex }: { point?: ScreenPoint | null; buttonIndex?: number } = {},
  ): boolean {
    const buttons = buttonsOfControl(product(), part);
    // A press on the model gives no index, so the control's first button is used. The wheel, for
    // example, then opens with its first tab.
    const button = buttons.find(({ index }) => index === buttonIndex) ?? buttons[0];
    if (!button) return false;
    state.popover = { control: part, buttonIndex: button.index };
    parts.viewer()?.setSelectedControl(part);
    render();
    popover.hidden = false;
    place(point);
    // The selected option may be disabled, as on the locked primary button. The focus then goes to
    // the first enabled option, or to the popover itself if there is none.
    const enabled = [...options.querySelectorAll<HTMLElement>("button:enabled")];
    const chosen = enabled.find((option) => option.classList.contains("is-selected")) ?? enabled[0];
    (chosen ?? popover).focus({ preventScroll: true });
    // The list may still be scrolled for another button.
    options.scrollTop = 0;
    chosen?.scrollIntoView({ block: "nearest" });
    return true;
  }

  // Undoes what opening did to the model: the selection, the shift and a hidden view that was only
  // used for this control.
  function close(): void {
    popover.hidden = true;
    state.popover = null;
    parts.viewer()?.setSelectedControl(null);
    parts.viewer()?.setFocusShift(0);
    parts.leaveHiddenView();
  }

  function closeWithEscape(event: KeyboardEvent): void {
    if (event.key !== "Escape" || !state.popover) return;
    event.stopPropagation();
    event.preventDefault();
    closeToControl();
  }

  /** Closes the popover and focuses its control: on the model, or in the list if there is no model. */
  function closeToControl(): void {
    // Read before closing, which clears the state.
    const part = state.popover?.control;
    close();
    const hotspot = stage.querySelector<HTMLElement>(`[data-mouse-hotspot="${part}"]`);
    const row = list.querySelector<HTMLElement>(`[data-mouse-control="${part}"]`);
    (hotspot ?? row)?.focus({ preventScroll: true });
  }

  function closeFromOutside({ target }: PointerEvent): void {
    if (!state.popover || !(target instanceof Element)) return;
    if (!popover.contains(target) && !target.closest(KEEPS_POPOVER)) close();
  }

  function render(): void {
    if (!state.popover) return;
    const { control: part, buttonIndex } = state.popover;
    showText("tormakMouseControlPopoverTitle", parts.controlLabel(part));
    showText("tormakMouseControlPopoverCurrent", currentLine(buttonIndex));
    renderTabs(part, buttonIndex);
    renderOptions(buttonIndex);
  }

  function currentLine(index: number): string {
    const { spec } = product();
    if (!session().connected) return `Connect ${spec.displayName} to change this button.`;
    const now = `Now: ${parts.assignmentLabel(index)}`;
    if (!isPrimaryButton(spec, index)) return now;
    // The primary button is only locked while it has its own action. If it has another one, the
    // line reads for example "Now: Back. Choose Left click to restore it."
    return currentId(index) === PRIMARY_BUTTON_ID
      ? PRIMARY_CLICK_LOCKED_MESSAGE
      : `${now}. Choose Left click to restore it.`;
  }

  function currentId(index: number): string {
    return parts.assignmentId(state.settings.buttons.assignments[index]);
  }

  function renderTabs(part: string, current: number): void {
    const buttons = buttonsOfControl(product(), part);
    tabs.hidden = buttons.length < 2;
    // The model's key is included because different models can use the same name for a control.
    const wanted = `${product().spec.modelKey}:${part}`;
    if (drawnTabs !== wanted) {
      drawnTabs = wanted;
      tabs.replaceChildren(...buttons.map(createTab));
    }
    for (const tab of tabs.querySelectorAll("button")) {
      const isCurrent = tab.value === String(current);
      tab.classList.toggle("is-active", isCurrent);
      tab.ariaSelected = String(isCurrent);
    }
  }

  function createTab({ index, label, tabLabel = label }: MouseButton): HTMLButtonElement {
    const tab = createButton(tabLabel, String(index), () => {
      // Only the index changes. The control stays the same, so the tabs aren't rebuilt and the
      // pressed one keeps the focus.
      if (state.popover) state.popover.buttonIndex = index;
      render();
    });
    tab.role = "tab";
    return tab;
  }

  function renderOptions(index: number): void {
    const presets = parts.buttonOptions(index);
    const wanted = JSON.stringify([product().spec.modelKey, index, presets.map(({ id }) => id)]);
    if (drawnOptions !== wanted) {
      drawnOptions = wanted;
      const groupOf = ({ group = DEFAULT_GROUP }: ButtonPreset) => group;
      // A set keeps the order of first appearance. Presets of the groups A, B, A become a section
      // A with two options, then a section B with one.
      const names = new Set(presets.map(groupOf));
      options.replaceChildren(
        ...[...names].map((name) =>
          createGroup(
            name,
            presets.filter((preset) => groupOf(preset) === name),
          ),
        ),
      );
    }
    // The marks are updated on every draw, even if the buttons were kept, because the assignment
    // or the connection may have changed.
    const current = currentId(index);
    for (const option of options.querySelectorAll("button")) {
      const isCurrent = option.value === current;
      option.classList.toggle("is-selected", isCurrent);
      option.ariaPressed = String(isCurrent);
      // On the primary button, the current action can't be chosen again. With another action
      // assigned, Left click stays enabled and can restore it.
      option.disabled = !context.ready() || (isCurrent && isPrimaryButton(product().spec, index));
    }
  }

  function createGroup(name: string, presets: readonly ButtonPreset[]): HTMLElement {
    const caption = document.createElement("h3");
    caption.textContent = name;
    const chips = document.createElement("div");
    chips.className = "action-chips";
    for (const preset of presets) {
      const option = createButton(optionText(preset), preset.id, () => choose(preset));
      // Disable it as soon as a write begins. It gets the focus back afterwards.
      option.dataset.mouseRequiresDevice = "";
      chips.append(option);
    }
    const section = document.createElement("section");
    section.append(caption, chips);
    return section;
  }

  function choose(preset: ButtonPreset): void {
    if (!state.popover) return;
    // Read at the time of the click, so the action goes to the button whose tab is open now.
    const { buttonIndex } = state.popover;
    if (preset.advanced) openAdvancedEditor(buttonIndex, preset.id);
    else parts.assignAction(buttonIndex, preset);
  }

  function openAdvancedEditor(index: number, presetId: string): void {
    // Any other advanced preset opens the editor for shortcuts.
    const kinds: Readonly<Partial<Record<string, ActionKind>>> = { macro: "macro", advanced: "raw" };
    close();
    parts.openActionEditor(index, kinds[presetId] ?? "shortcut");
  }

  function place(point: ScreenPoint | null): void {
    const bounds = stage.getBoundingClientRect();
    // Set before the height is measured below, since it can make the popover shorter. A stage 400
    // high allows 400 - 96 - 14 = 290.
    popover.style.maxHeight = `${greatestHeight(bounds)}px`;
    const part = state.popover?.control ?? "";
    const anchor = point ?? parts.viewer()?.controlClientPoint(part);
    // Both points are in window coordinates, but the place is relative to the stage. With the
    // stage's left edge at 200, an x of 500 becomes 300. Without an anchor, `popoverPlace` uses
    // its default.
    const { isDocked, left, top } = popoverPlace(
      bounds,
      { width: popover.offsetWidth || 300, height: popover.offsetHeight || 360 },
      anchor ? { x: anchor.x - bounds.left, y: anchor.y - bounds.top } : undefined,
    );
    popover.classList.toggle("is-docked", isDocked);
    popover.style.left = `${left}px`;
    popover.style.top = `${top}px`;
    parts.viewer()?.setFocusShift(isDocked ? (product().spec.viewer.popoverFocusShift ?? FOCUS_SHIFT) : 0);
  }

  return {
    openControlPopover: open,
    closeControlPopover: close,
    renderControlPopover: render,

    openControlFromList(part, buttonIndex) {
      const shown = product();
      const openIt = () => {
        // The user may have opened another mouse since, or left the page.
        if (product() === shown && state.visible) open(part, { buttonIndex });
      };
      // While the model turns, the control is still moving, so the popover waits in order to be
      // placed at its final position.
      if (parts.revealControl(part)) window.setTimeout(openIt, TURN_MS);
      else openIt();
    },
  };
}

function createButton(text: string, value: string, choose: () => void): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  button.textContent = text;
  // Tabs hold a button index here and options a preset id. Drawing compares these values to find
  // the current one.
  button.value = value;
  button.addEventListener("click", choose);
  return button;
}

/** Returns an action's name. If the action opens an editor, it ends with an ellipsis. */
function optionText({ label, advanced }: ButtonPreset): string {
  const text = withoutPlace(label);
  // A label that already ends with an ellipsis doesn't get a second one.
  return advanced && !text.endsWith("…") ? `${text}…` : text;
}
