import type * as Electron from "electron";

/** The parts of Electron that the shell uses. Handed in by `main.ts`, so that everything else runs without it. */
export type ElectronApi = Pick<
  typeof Electron,
  "app" | "BrowserWindow" | "dialog" | "ipcMain" | "Menu" | "nativeImage" | "net" | "shell" | "Tray"
>;
