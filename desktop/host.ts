import { join } from "node:path";

/** Facts about the computer and how the app was started. They are read once, so that nothing else reads `process`. */
export interface Host {
  readonly platform: string;
  readonly arch: string;
  /** The system's version. On Windows, its third part is the build. */
  readonly release: string;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly argv: readonly string[];
  readonly execPath: string;
  /** True in an installed app, false in the source tree. */
  readonly packaged: boolean;
  /** True if started as `electron FOLDER`. The executable is then Electron's own. */
  readonly bareRuntime: boolean;
  /** True if installed from the Microsoft Store. */
  readonly storeBuild: boolean;
  readonly folders: Folders;
}

export interface Folders {
  /** Folder of the built page. */
  readonly page: string;
  readonly bridgeScript: string;
  /** Folder of the PowerShell scripts. It is outside the app's archive, because PowerShell reads them itself. */
  readonly scripts: string;
  readonly trayImages: string;
  /** Folder of the headset driver that is included in the app. */
  readonly driverRelease: string;
}

/** Returns the app's folders. In an installed app, the app folder is an archive. */
export function foldersOf(app: { packaged: boolean; appFolder: string; resourcesFolder: string }): Folders {
  const { packaged, appFolder, resourcesFolder } = app;
  return {
    page: join(appFolder, "dist", "page"),
    bridgeScript: join(appFolder, "dist", "desktop", "bridge.cjs"),
    scripts: outsideArchive(join(appFolder, "desktop", "windows")),
    trayImages: packaged ? join(resourcesFolder, "tray") : join(appFolder, "build"),
    driverRelease: packaged
      ? join(resourcesFolder, "drivers", "ov-corda")
      : join(appFolder, "driver-release"),
  };
}

/** Returns the path of a file that other programs can read. Such files are in a folder next to the archive. */
export function outsideArchive(path: string): string {
  return path.replace(/([\\/])app\.asar([\\/])/, "$1app.asar.unpacked$2");
}
