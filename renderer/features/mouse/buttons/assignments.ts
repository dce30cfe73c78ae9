import type { ButtonAssignment, ButtonPreset } from "../../../devices/mouse/mouse-settings";
import type { MouseButton } from "../../../devices/mouse/mouse-spec";
import { span } from "../../../ui/span";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { control } from "../elements";
import { isPrimaryButton, PRIMARY_BUTTON_ID, PRIMARY_CLICK_LOCKED_MESSAGE } from "../left-click-lock";
import { actionLabel, editorKind, presetIdOf, presetsForButton, withAction } from "./button-actions";

export interface ButtonAssignments {
  /** Returns the actions that a button can have. The primary button can only be Left click. */
  buttonOptions(index: number): readonly ButtonPreset[];
  /** Returns the id of the preset for an action. */
  assignmentId(assignment: ButtonAssignment | undefined): string;
  /** Returns a description of what a button does. */
  assignmentLabel(index: number): string;
  renderAssignments(): void;
  /** Writes an action that needs no editor. */
  assignAction(index: number, preset: ButtonPreset): void;
}

export function createButtonAssignments(context: MouseContext): ButtonAssignments {
  const { state, product, parts } = context;
  const { destroySelects, enhanceSelects, refreshSelect } = context.ports;
  const grid = control(MOUSE_IDS.assignments, HTMLElement);
  let drawnModel = "";

  const buttonOptions = (index: number) => presetsForButton(product(), state.settings, index);
  const assignmentId = (assignment: ButtonAssignment | undefined) =>
    presetIdOf(product(), state.settings, assignment ?? {});
  const assignmentLabel = (index: number) => actionLabel(product(), state.settings, index);

  function assignAction(index: number, preset: ButtonPreset): void {
    const name = product().spec.buttons.find((button) => button.index === index)?.label ?? "Button";
    // Name the button, so that this write doesn't replace a waiting one for another button.
    parts.leaveActionEditor();
    void parts.mutate(`${name} assignment`, () => context.session().setButtonAssignment(index, preset), {
      shows: (settings) => withAction(settings, index, preset),
    });
  }

  function choose({ index }: MouseButton, id: string): void {
    const preset = buttonOptions(index).find((offered) => offered.id === id);
    if (!preset) return;
    if (!preset.advanced) {
      assignAction(index, preset);
      return;
    }
    parts.openActionEditor(index, editorKind(product(), preset.type));
    // Nothing is written yet, so the list shows the button's action again.
    parts.renderAssignments();
  }

  function createRow(button: MouseButton): HTMLElement {
    const caption = document.createElement("small");
    caption.textContent = `Button ${String(button.index + 1).padStart(2, "0")}`;
    const select = document.createElement("select");
    select.className = "control";
    select.ariaLabel = button.label;
    select.addEventListener("change", () => choose(button, select.value));
    const row = document.createElement("label");
    row.className = "tormak-assignment-row";
    row.dataset.mouseControl = button.control ?? button.id;
    row.append(span("", caption, button.label), select);
    return row;
  }

  function renderRow({ index }: MouseButton, row: HTMLElement): void {
    const select = row.querySelector("select");
    if (!select) return;
    const { connected } = context.session();
    const assignment = state.settings.buttons.assignments[index];
    const current = assignmentId(assignment);
    const label = connected ? assignmentLabel(index) : "—";
    const isPrimary = isPrimaryButton(product().spec, index);
    const isLocked = isPrimary && current === PRIMARY_BUTTON_ID;

    const options: OptionEntry[] = buttonOptions(index).map((preset) => ({
      ...preset,
      label: preset.advanced && connected && preset.id === current ? label : preset.label,
    }));
    // Another program has changed the button. The list shows its action, and offers Left click.
    if (isPrimary && !isLocked) options.unshift({ id: current, label, disabled: true });
    showOptions(select, options);
    select.disabled = !context.ready() || !assignment?.supported || isLocked;
    select.title = isPrimary ? PRIMARY_CLICK_LOCKED_MESSAGE : "";
    row.title = select.title;
    // Don't change an open list unless there is something new.
    if (select.value === current) return;
    select.value = current;
    refreshSelect(select);
  }

  return {
    buttonOptions,
    assignmentId,
    assignmentLabel,
    assignAction,

    renderAssignments() {
      const { buttons, modelKey } = product().spec;
      // Keep the rows, so that an open list and the focus stay.
      if (drawnModel !== modelKey) {
        drawnModel = modelKey;
        destroySelects(grid);
        grid.replaceChildren(...buttons.map(createRow));
        enhanceSelects(grid);
      }
      for (const [place, row] of [...grid.children].entries()) {
        const button = buttons[place];
        if (button) renderRow(button, row as HTMLElement);
      }
    },
  };
}

type OptionEntry = Pick<ButtonPreset, "id" | "label" | "group"> & { disabled?: boolean };

/** Fills a list. Does nothing if it already has these options. */
function showOptions(select: HTMLSelectElement, entries: readonly OptionEntry[]): void {
  const wanted = JSON.stringify(entries.map(({ id, label, group }) => [id, label, group]));
  if (select.dataset.options === wanted) return;
  select.dataset.options = wanted;
  select.replaceChildren();
  const groups = new Map<string, HTMLOptGroupElement>();
  for (const { id, label, group: name, disabled = false } of entries) {
    const option = new Option(label, id);
    option.disabled = disabled;
    if (!name) {
      select.append(option);
      continue;
    }
    const group = groups.get(name) ?? document.createElement("optgroup");
    if (!groups.has(name)) {
      group.label = name;
      groups.set(name, group);
      select.append(group);
    }
    group.append(option);
  }
}
