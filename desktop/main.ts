/*
 * Reads the facts about the process once and passes them to `startShell` together with Electron's
 * modules. The shell gets both as arguments, so it can also run with simulated ones.
 */
import { release } from "node:os";
import { app, BrowserWindow, dialog, ipcMain, Menu, nativeImage, net, shell, Tray } from "electron";
import { foldersOf } from "./host";
import { startShell } from "./shell";

const { platform, arch, env, argv, execPath, resourcesPath } = process;
const packaged = app.isPackaged;

// The last argument imports the update client only when the shell calls it.
startShell(
  { app, BrowserWindow, dialog, ipcMain, Menu, nativeImage, net, shell, Tray },
  {
    platform,
    arch,
    release: release(),
    env,
    argv,
    execPath,
    packaged,
    bareRuntime: process.defaultApp === true,
    storeBuild: process.windowsStore === true,
    folders: foldersOf({ packaged, appFolder: app.getAppPath(), resourcesFolder: resourcesPath }),
  },
  async () => (await import("./update-client")).autoUpdater,
);
