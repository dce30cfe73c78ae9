import { join } from "node:path";

/** What the shell knows of the machine and of how it was started. Read once, so that nothing else reads `process`. */
export interface Host {
  readonly platform: string;
  readonly arch: string;
  /** The system's own version text; its third field is the build on Windows. */
  readonly release: string;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly argv: readonly string[];
  readonly execPath: string;
  /** An installed app, not the source tree. */
  readonly packaged: boolean;
  /** Started as `electron FOLDER`: the executable is Electron's own. */
  readonly bareRuntime: boolean;
  /** Installed from the Microsoft Store. */
  readonly storeBuild: boolean;
  readonly folders: Folders;
}

export interface Folders {
  /** The built page. */
  readonly page: string;
  readonly bridgeScript: string;
  /** PowerShell reads the scripts itself, so they lie outside the app's archive. */
  readonly scripts: string;
  readonly trayImages: string;
  /** The headset driver that came with the app. */
  readonly driverRelease: string;
}

/** Where things lie below the app's folder, which is an archive in an installed app, and beside it. */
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

/** Files that other programs read are packed into a folder beside the archive. */
export function outsideArchive(path: string): string {
  return path.replace(/([\\/])app\.asar([\\/])/, "$1app.asar.unpacked$2");
}
