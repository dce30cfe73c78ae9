import type { Studio } from "../../core/page";
import { errorMessage } from "../../core/texts";

/** Milliseconds without input. */
const REST = 180;

export interface InputRest {
  /**
   * Returns a function that writes once the input pauses. Sliders and color pickers report every step, but the keyboard
   * only needs the last one.
   */
  whenInputRests<Values extends unknown[]>(
    write: (...values: Values) => Promise<void>,
  ): (...values: Values) => void;
  /** Starts all writes that still wait for a pause, before another profile is chosen or the page is closed. */
  writeLightingNow(): void;
}

export function createInputRest({ page }: Pick<Studio, "page">): InputRest {
  const waiting = new Map<object, { timer: ReturnType<typeof setTimeout>; start(): void }>();

  return {
    whenInputRests(write) {
      return (...values) => {
        clearTimeout(waiting.get(write)?.timer);
        const start = () => {
          waiting.delete(write);
          write(...values).catch((error) => page.core.log("Lighting failed", errorMessage(error)));
        };
        waiting.set(write, { start, timer: setTimeout(start, REST) });
      };
    },

    writeLightingNow() {
      for (const { timer, start } of [...waiting.values()]) {
        clearTimeout(timer);
        start();
      }
    },
  };
}
