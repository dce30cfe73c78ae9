/*
 * Adds steps to the current macro slot or empties it: the handlers change `runtime.macros`, redraw
 * the editor and queue a save without a pause. `populateMacroActions` fits the fields to the
 * keyboard's macro memory, so it has to run when another keyboard is shown.
 */
import type { MacroEvent } from "../../devices/mechanical-manager";
import { MACRO_ACTIONS } from "./action-tables";
import type { MechanicalContext } from "./context";
import { macroDelay } from "./macro-memory";
import { PRESS, RELEASE } from "./macro-steps";

export interface MacroForm {
  /** Lists the actions that the keyboard's macros can contain. */
  populateMacroActions(): void;
}

export function createMacroForm(context: MechanicalContext): MacroForm {
  const { dom, runtime, parts } = context;
  const {
    mechanicalMacroAction: actions,
    mechanicalMacroDelay: delayField,
    mechanicalMacroPress: press,
  } = dom;
  // The family whose actions are listed now.
  let offered = "";

  function addMacroStep(): void {
    const action = MACRO_ACTIONS.find(({ id }) => id === actions.value);
    const events = runtime.macros[runtime.macroSlot];
    if (!action || !events || !parts.canEditMacros()) return;
    const { type, code } = action;
    const delay = macroDelay(parts.macroMemory(), delayField.value);
    // A tap puts the delay after the release: with 50, it is a press with 0 and then a release
    // with 50.
    const choices: Readonly<Record<string, MacroEvent[]>> = {
      tap: [
        { type, action: PRESS, code, delay: 0 },
        { type, action: RELEASE, code, delay },
      ],
      hold: [{ type, action: PRESS, code, delay }],
      release: [{ type, action: RELEASE, code, delay }],
    };
    events.push(...(choices[press.value] ?? []));
    parts.renderMacroEditor();
    // Runs after the redraw, since the new step has no element before that.
    dom.mechanicalMacroTimeline.lastElementChild?.scrollIntoView({ block: "nearest" });
    parts.queueMacroSave(0);
  }

  function clearMacroSlot(): void {
    runtime.macros[runtime.macroSlot] = [];
    parts.renderMacroEditor();
    parts.queueMacroSave(0);
  }

  dom.mechanicalAddMacroAction.addEventListener("click", addMacroStep);
  dom.mechanicalClearMacro.addEventListener("click", clearMacroSlot);

  return {
    populateMacroActions() {
      const { family, delays, eventTypes, holdsKeys = false } = parts.macroMemory();
      [delayField.min = "", delayField.max = ""] = delays.map(String);
      dom.mechanicalMacroPressField.hidden = !holdsKeys;
      // `addMacroStep` reads this field even while it is hidden, so "hold" or "release" must not
      // remain from another keyboard.
      if (!holdsKeys && press.value !== "tap") {
        press.value = "tap";
        context.ports.selectChanged(press);
      }
      // Keeps the user's chosen action while the family is the same. The fields above are set
      // before this because they can differ within a family: `PRO_MACROS` and `R_PRO_MACROS` share
      // "ov-pro", but only the latter holds keys.
      if (offered === family) return;
      offered = family;
      const choices = MACRO_ACTIONS.filter(({ type }) => eventTypes.includes(type));
      // A set keeps the order of insertion, so the groups appear in the order of `MACRO_ACTIONS`.
      const groups = [...new Set(choices.map(({ group }) => group))].map((name) => {
        const group = document.createElement("optgroup");
        group.label = name;
        group.append(
          ...choices
            .filter((action) => action.group === name)
            .map((action) => new Option(action.name, action.id)),
        );
        return group;
      });
      actions.replaceChildren(...groups);
      context.ports.selectChanged(actions);
    },
  };
}
