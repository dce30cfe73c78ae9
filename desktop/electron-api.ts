import type * as Electron from "electron";

/**
 * The parts of Electron that the shell uses. `main.ts` passes them on, so that everything else runs without Electron.
 */
export type ElectronApi = Pick<
  typeof Electron,
  "app" | "BrowserWindow" | "dialog" | "ipcMain" | "Menu" | "nativeImage" | "net" | "shell" | "Tray"
>;
