import { errorMessage, setText } from "../../core/texts";
import { sameBytes } from "../../devices/hid/bytes";
import { createApplyQueue, type Turn } from "./apply-queue";
import type { MechanicalContext } from "./context";
import { readHeld, writeProblem } from "./read-back";

export interface MacroSaving {
  /** Notes an edit of the macros. They are all written together if no other edit follows within `delay`. */
  queueMacroSave(delay?: number): void;
  /** Drops waiting edits. Resolves when no write is running, whether it succeeded or not. */
  cancelPendingMacroSave(): Promise<void>;
  /**
   * Returns the memory, including edits that the keyboard doesn't have because they are waiting or couldn't be written.
   */
  macroImage(): ArrayLike<number>;
  showMacroStatus(text: string, state?: SaveState): void;
}

type SaveState = "pending" | "saving" | "saved" | "error";

/** Pause after an edit, long enough to type the next digit. */
const REST_MS = 320;

export function createMacroSaving(context: MechanicalContext): MacroSaving {
  const { dom, ports, model, runtime, parts } = context;
  const queue = createApplyQueue(context, write);
  let shown: SaveState | undefined;

  function showMacroStatus(text: string, state?: SaveState): void {
    const status = dom.mechanicalMacroStatus;
    setText(status, text);
    if (state) status.dataset.state = state;
    else delete status.dataset.state;
    shown = state;
  }

  async function write({ manager, isCurrent, isLatest }: Turn): Promise<void> {
    const { hardware } = runtime;
    // Writing before the memory was read would erase it.
    if (!hardware) return;
    const { decode, encode } = parts.macroMemory();
    showMacroStatus("Saving…", "saving");
    try {
      const image = encode(runtime.macros);
      hardware.macroData = null;
      const problem = await writeProblem(() => manager.writeMacroData(image));
      const read = await readHeld(manager, problem, () => manager.readMacroData());
      if (!sameBytes(read, image)) {
        throw problem ?? new Error(`Macro ${parts.macroSlotLabel()} did not verify.`);
      }
      hardware.macroData = Array.from(read);
      if (!isCurrent()) return;
      runtime.macroData = Array.from(read);
      if (!isLatest()) {
        showMacroStatus("Pending", "pending");
        return;
      }
      runtime.macros = decode(read);
    } catch (error) {
      if (isCurrent()) showMacroStatus(`Not saved. ${errorMessage(error)}`, "error");
      throw error;
    }
    showMacroStatus("Saved", "saved");
    parts.renderMacroEditor();
    ports.saveActiveProfile();
    ports.log("Macro saved", `${parts.macroSlotLabel()} verified in ${model.label()} memory.`);
  }

  return {
    showMacroStatus,
    cancelPendingMacroSave: queue.cancel,

    queueMacroSave(delay = REST_MS) {
      showMacroStatus("Pending", "pending");
      queue.schedule(delay);
    },

    macroImage() {
      const isWritten = shown === undefined || shown === "saved";
      if (isWritten || !parts.canEditMacros()) return runtime.macroData;
      try {
        return parts.macroMemory().encode(runtime.macros);
      } catch {
        // The macros don't fit. The write reports that.
        return runtime.macroData;
      }
    },
  };
}
