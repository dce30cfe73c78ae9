/*
 * Builds the editable rows of a shortcut or macro and turns them back into steps. The DOM is the
 * only store: rows are counted, numbered and read from the list's elements, and `data-step` on an
 * input links it to a property of the step. The fields come from the model on the page at the time
 * of each call, so after a change of model the rows have to be shown again. Nothing here enforces
 * the limit on steps; callers can compare `count` with `limit`.
 */
import type { MacroContext } from "../../../devices/mouse/mouse-settings";
import { span } from "../../../ui/span";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { control } from "../elements";
import { chooseKey, fillKeyOptions } from "./key-options";
import { mostSteps, type StepField, type StepsKind } from "./step-fields";

/** A step of a shortcut or macro. Shortcuts only use the type and the value. */
export type Step = Partial<MacroContext>;

const WORDS = {
  shortcut: { plural: "contexts", one: "HID context", missing: "shortcut context" },
  macro: { plural: "events", one: "press or release event", missing: "macro event" },
};

/** Creates the rows for editing a shortcut or macro. They keep the user's input until it is saved. */
export function createStepList(context: MouseContext, kind: StepsKind) {
  const list = control(kind === "macro" ? MOUSE_IDS.macroContexts : MOUSE_IDS.shortcutContexts, HTMLElement);
  const { destroySelects, enhanceSelects } = context.ports;
  const fields = () => context.product().stepFields[kind];
  const rows = () => [...list.querySelectorAll<HTMLElement>(".tormak-context-row")];

  // The class `tormak-context-row` is what `rows` looks for, so a row without it would be neither
  // counted nor read. The row starts with an empty number, which `number` fills in once the row is
  // in the list.
  function createRow(step: Step): HTMLElement {
    const row = document.createElement("div");
    row.className = `tormak-context-row is-${kind}`;
    const button = document.createElement("button");
    button.type = "button";
    button.className = "icon-button";
    button.textContent = "×";
    const inputs = fields().map((field) => fieldLabel(field, step));
    row.classList.toggle("is-named", fields().some(isNamed));
    row.append(span(""), ...inputs, button);
    enable(row);
    return row;
  }

  // Runs after each change to the rows, because numbers follow position: the first row shows "01",
  // the tenth "10". The selector takes only a direct child, so a button nested inside a field is
  // not mistaken for the remove button.
  function number(): void {
    for (const [place, row] of rows().entries()) {
      if (row.firstElementChild) row.firstElementChild.textContent = String(place + 1).padStart(2, "0");
      const button = row.querySelector<HTMLElement>(":scope > button");
      if (button) button.ariaLabel = `Remove ${kind} context ${place + 1}`;
    }
  }

  function enable(root: HTMLElement): void {
    for (const each of root.querySelectorAll<HTMLInputElement>("input, select, .icon-button")) {
      each.disabled = !context.ready();
    }
  }

  /** Keeps the list's height when it gets shorter, so that the buttons below don't move under the pointer. */
  function holdHeight(): void {
    // The height must be measured before rows are removed. It stays fixed until `releaseHeight` is
    // called.
    if (list.closest(".mouse-action-editor:hover")) list.style.minHeight = `${list.offsetHeight}px`;
  }

  function show(steps: readonly Step[]): void {
    holdHeight();
    // This has to come before the rows are replaced, while the old selects can still be found
    // inside the list.
    destroySelects(list);
    list.replaceChildren(...(steps.length > 0 ? steps.map(createRow) : [emptyNote()]));
    number();
    enhanceSelects(list);
  }

  function emptyNote(): HTMLElement {
    const title = document.createElement("strong");
    title.textContent = `No ${WORDS[kind].plural} yet`;
    const note = document.createElement("p");
    note.className = "tormak-context-empty";
    note.append(title, `Use the button above to add the first ${WORDS[kind].one}.`);
    return note;
  }

  // Adds to the existing rows without redrawing them, so what the user has typed there stays. The
  // note for an empty list has to go first, as it isn't a row.
  function append(step: Step): void {
    const row = createRow(step);
    list.querySelector(".tormak-context-empty")?.remove();
    list.append(row);
    number();
    enhanceSelects(row);
  }

  return {
    element: list,
    releaseHeight: () => list.style.removeProperty("min-height"),
    show,
    append,
    enable: () => enable(list),
    count: () => rows().length,
    limit: () => mostSteps(context.product().spec, kind),

    /** Adds the most likely next step: after a press, the release of that key. */
    appendNext(): void {
      // Reads the last row as it stands on the page, including edits that aren't saved. In an
      // empty list `last` is undefined, and the new step becomes a press.
      const previous = rows().at(-1);
      const last = previous && stepOf(previous);
      // Collects the starting values, for example type 1, value 4 and delay 20 for a Garrow macro.
      // The status field has no `first`, so it is set separately below.
      const step: Step = Object.fromEntries(
        fields().flatMap((field) => ("first" in field ? [[field.name, field.first]] : [])),
      );
      const isRelease = last?.status === 0;
      step.status = isRelease ? 1 : 0;
      // Only fields that choose a key by name take over the pressed key. Numeric rows keep their
      // starting value.
      if (isRelease && fields().some(isNamed)) step.value = last.value;
      append(step);
      list.lastElementChild?.scrollIntoView({ block: "nearest" });
    },

    /** Removes a row. Returns the next row's remove button. */
    remove(row: HTMLElement): HTMLElement | null {
      // The position is taken before the row goes, because afterwards the same index belongs to
      // the row that followed. Removing the second of three rows returns the button of the former
      // third; removing the last one returns the button of the new last row, and an emptied list
      // gives null.
      const place = rows().indexOf(row);
      holdHeight();
      destroySelects(row);
      row.remove();
      if (rows().length === 0) show([]);
      number();
      const next = rows()[place] ?? rows().at(-1);
      return next?.querySelector<HTMLElement>(":scope > button") ?? null;
    },

    /** Sets the time between the last event and the next one. */
    setLastDelay(delay: number): void {
      const input = rows().at(-1)?.querySelector<HTMLInputElement>('[data-step="delay"]');
      if (input) input.value = String(delay);
    },

    /** Throws if there are no steps. */
    read(): MacroContext[] {
      if (rows().length === 0) throw new RangeError(`Add at least one ${WORDS[kind].missing}.`);
      return rows().map(stepOf);
    },
  };
}

export type StepList = ReturnType<typeof createStepList>;

function isNamed(field: StepField): boolean {
  return "named" in field;
}

/**
 * An input that the row doesn't have reads as 0, and so does an empty one. A shortcut row, which
 * has no status or delay input, therefore gives 0 for both.
 */
function stepOf(row: HTMLElement): MacroContext {
  const read = (name: keyof MacroContext) =>
    Number(row.querySelector<HTMLInputElement>(`[data-step="${name}"]`)?.value ?? 0);
  return {
    status: read("status"),
    type: read("type"),
    value: read("value"),
    delay: read("delay"),
  };
}

function fieldLabel(field: StepField, step: Step): HTMLLabelElement {
  const input = "max" in field ? numberInput(field, step) : choice(field, step);
  input.dataset.step = field.name;
  const label = document.createElement("label");
  label.append(span("", field.caption), input);
  // The caption already contains the unit, so the extra element is hidden from screen readers to
  // keep it from being read twice.
  if (field.caption.endsWith(" ms")) {
    const unit = document.createElement("small");
    unit.textContent = "ms";
    unit.ariaHidden = "true";
    label.className = "has-unit";
    label.append(unit);
  }
  return label;
}

function numberInput(
  { name, min = 0, max, step = 1 }: Extract<StepField, { max: number }>,
  values: Step,
): HTMLInputElement {
  const input = document.createElement("input");
  input.type = "number";
  input.className = "text-input";
  input.min = String(min);
  input.max = String(max);
  input.step = String(step);
  // A stored 0 is kept, and only a missing value falls back to the minimum. The field's `first`
  // isn't used here; `appendNext` has already put it into the step.
  input.value = String(values[name] ?? min);
  return input;
}

function choice(field: StepField, { status, value }: Step): HTMLSelectElement {
  const select = document.createElement("select");
  select.className = "control";
  if (field.name === "status") {
    select.add(new Option("Press", "0"));
    select.add(new Option("Release", "1"));
    // Any status other than 1 is shown as a press, also a missing one.
    select.value = status === 1 ? "1" : "0";
  } else {
    // The options must exist before a key can be chosen among them.
    fillKeyOptions(select, { includeMouse: true });
    chooseKey(select, value ?? 0x04);
  }
  return select;
}
