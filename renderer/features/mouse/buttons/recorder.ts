import { selkaUsageForKeyboardCode } from "../../../devices/mouse/selka-protocol/vocabulary";
import type { MouseContext } from "../context";
import { MOUSE_IDS } from "../control-ids";
import { control } from "../elements";
import { createStepList } from "./step-list";

export interface MacroRecorder {
  startMacroRecording(): void;
  /** Stops the recording. Without a message, its status line is hidden. */
  stopMacroRecording(message?: string): void;
}

const DELAY_STEP_MS = 10;
const LONGEST_DELAY_MS = 50_000;

/** Records pressed keys, and the time between them, as events of the macro in the editor. */
export function createMacroRecorder(context: MouseContext): MacroRecorder {
  const button = control(MOUSE_IDS.macroRecord, HTMLButtonElement);
  const status = control(MOUSE_IDS.macroRecordStatus, HTMLElement);
  const editor = control(MOUSE_IDS.actionEditor, HTMLElement);
  const timeline = createStepList(context, "macro");
  let recording: AbortController | null = null;

  function show(message: string): void {
    status.textContent = message;
    status.hidden = message === "";
  }

  function stopMacroRecording(message = ""): void {
    recording?.abort();
    recording = null;
    button.textContent = "Record keys";
    button.classList.remove("is-recording");
    show(message);
  }

  function startMacroRecording(): void {
    if (recording) return;
    recording = new AbortController();
    const { signal } = recording;
    const limit = timeline.limit();
    const held = new Set<string>();
    let last: number | null = null;

    function record(event: KeyboardEvent): void {
      // The Stop button is disabled now, so the user couldn't stop the recording.
      if (!context.session().connected) {
        stopMacroRecording();
        return;
      }
      // Repeated keys must not reach the page either. Enter, for example, would press the focused button.
      event.preventDefault();
      event.stopImmediatePropagation();
      const isPress = event.type === "keydown";
      const value = selkaUsageForKeyboardCode(event.code);
      // A release without its press belongs to the key that started the recording.
      if (event.repeat || value === 0 || (!isPress && !held.delete(event.code))) return;
      const stopAtLimit = () => stopMacroRecording(`Stopped at the ${limit}-event limit.`);
      if (timeline.count() >= limit) {
        stopAtLimit();
        return;
      }
      if (isPress) held.add(event.code);
      if (last !== null) timeline.setLastDelay(delayOf(event.timeStamp - last));
      last = event.timeStamp;
      timeline.append({ status: isPress ? 0 : 1, value, delay: DELAY_STEP_MS });
      const count = timeline.count();
      show(`Recording · ${count} ${count === 1 ? "event" : "events"}. Click Stop when done.`);
      if (count >= limit) stopAtLimit();
    }

    window.addEventListener("keydown", record, { capture: true, signal });
    window.addEventListener("keyup", record, { capture: true, signal });
    window.addEventListener(
      "blur",
      () => stopMacroRecording("Recording stopped because the window lost focus."),
      { signal },
    );
    window.addEventListener(
      "focusin",
      ({ target }) => {
        // The user has moved on, and may want to type there.
        if (!editor.contains(target as Node)) stopMacroRecording();
      },
      { signal },
    );
    button.textContent = "Stop";
    button.classList.add("is-recording");
    show("Recording · press the keys for your macro, then click Stop.");
  }

  button.addEventListener("click", () => {
    if (recording) {
      stopMacroRecording("Recording saved to the timeline. Review it, then save to the mouse.");
    } else startMacroRecording();
  });

  return { startMacroRecording, stopMacroRecording };
}

function delayOf(milliseconds: number): number {
  const rounded = DELAY_STEP_MS * Math.round(milliseconds / DELAY_STEP_MS);
  return Math.min(LONGEST_DELAY_MS, Math.max(DELAY_STEP_MS, rounded));
}
