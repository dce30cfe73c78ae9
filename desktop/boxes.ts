import type { BrowserWindow, MessageBoxOptions } from "electron";
import type { ElectronApi } from "./electron-api";

/** Message boxes that never fail: their window may be closed while they are open. */
export interface Boxes {
  /** Null when there is no window on screen, or it went away. */
  ask(box: MessageBoxOptions): Promise<number | null>;
  /** Stands alone when there is no window on screen. */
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
