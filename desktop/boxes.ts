import type { BrowserWindow, MessageBoxOptions } from "electron";
import type { ElectronApi } from "./electron-api";

/** Message boxes that never throw, even if their window is closed while they are open. */
export interface Boxes {
  /** Returns the number of the button, or null if there is no visible window or it was closed. */
  ask(box: MessageBoxOptions): Promise<number | null>;
  /** Shows a message. Without a visible window it gets its own. */
  tell(box: MessageBoxOptions): void;
}

export function createBoxes(
  { dialog }: Pick<ElectronApi, "dialog">,
  visibleWindow: () => BrowserWindow | null,
): Boxes {
  async function show(box: MessageBoxOptions, window: BrowserWindow | null): Promise<number | null> {
    try {
      const { response } = await (window ? dialog.showMessageBox(window, box) : dialog.showMessageBox(box));
      return response;
    } catch (error) {
      console.warn(`The box "${box.title}" could not be shown:`, error);
      return null;
    }
  }

  return {
    async ask(box) {
      const window = visibleWindow();
      return window && show(box, window);
    },
    tell: (box) => void show(box, visibleWindow()),
  };
}
