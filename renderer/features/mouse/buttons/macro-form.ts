/*
 * Moves a macro between its settings and the form. A macro has either events, for mice with named
 * keys, or contexts, and the timeline shows both as steps. The form keeps no copy: show fills the
 * fields, and read builds a new macro from what they contain at that moment.
 */
import type { MouseMacro } from "../../../devices/mouse/mouse-settings";
import { SELKA_MACRO_MODES } from "../../../devices/mouse/selka-protocol/vocabulary";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { control } from "../elements";
import type { StepList } from "./step-list";

const FIRST_MODE = "repeat";

/** Creates the form for a macro's name, playback and events. */
export function createMacroForm({ product, ports }: MouseContext, timeline: StepList) {
  const name = control(MOUSE_IDS.macroName, HTMLInputElement);
  const mode = control(MOUSE_IDS.macroMode, HTMLSelectElement);
  const repeat = control(MOUSE_IDS.macroRepeat, HTMLInputElement);
  mode.replaceChildren(...SELKA_MACRO_MODES.map(({ id, label }) => new Option(label, id)));

  return {
    show(macro: MouseMacro | null | undefined): void {
      name.value = macro?.name ?? "";
      const named = macro && "events" in macro ? macro : null;
      mode.value = named?.mode ?? FIRST_MODE;
      ports.refreshSelect(mode);
      repeat.value = String(named?.repeat ?? 1);
      // Press is status 0 and release is 1, and read turns them back. An empty list of events
      // stays a list, so the contexts below aren't tried.
      const events = named?.events.map(({ action, code, delay }) => ({
        status: action === "release" ? 1 : 0,
        value: code,
        delay,
      }));
      timeline.show(events ?? (macro && "contexts" in macro ? macro.contexts : []));
    },

    /** Throws if the macro has no events. */
    read(): MouseMacro {
      const steps = timeline.read();
      // The product decides the kind of macro here, not the macro that was shown.
      if (!product().namedKeys) return { name: name.value, contexts: steps };
      return {
        name: name.value,
        mode: mode.value || FIRST_MODE,
        repeat: Number(repeat.value || 1),
        events: steps.map(({ status, value, delay }) => ({
          action: status === 1 ? "release" : "press",
          code: value,
          delay,
        })),
      };
    },
  };
}
