/*
 * Keeps at most one tray icon in a closure and picks its picture by platform. create has to come
 * before setMenu, because a menu that is set while there is no icon is dropped, not kept for
 * later. After destroy, create can make a new icon.
 */
import { join } from "node:path";
import type { MenuItemConstructorOptions, NativeImage, Tray } from "electron";
import type { ElectronApi } from "../electron-api";
import type { Host } from "../host";

export interface StudioTray {
  create(onClick: () => void): void;
  setMenu(template: MenuItemConstructorOptions[]): void;
  destroy(): void;
}

type TrayApi = Pick<ElectronApi, "Tray" | "Menu" | "nativeImage">;

/** Creates the tray icon. If its picture can't be loaded there is none, because users couldn't find an empty icon. */
export function createStudioTray(electron: TrayApi, host: Pick<Host, "platform" | "folders">): StudioTray {
  let tray: Tray | null = null;
  return {
    create(onClick) {
      // A second call keeps the existing icon and its first click handler, so the new onClick is
      // ignored.
      if (tray) return;
      const image = trayIcon(electron.nativeImage, host);
      if (image.isEmpty()) {
        console.warn("Tray icon could not be loaded.");
        return;
      }
      tray = new electron.Tray(image);
      tray.setToolTip("Orvanta Studio");
      tray.on("click", onClick);
    },
    setMenu: (template) => tray?.setContextMenu(electron.Menu.buildFromTemplate(template)),
    destroy() {
      tray?.destroy();
      tray = null;
    },
  };
}

function trayIcon(
  nativeImage: ElectronApi["nativeImage"],
  { platform, folders }: Pick<Host, "platform" | "folders">,
): NativeImage {
  if (platform === "win32") return nativeImage.createFromPath(join(folders.trayImages, "icon.ico"));
  // Windows has its own .ico file. Elsewhere the PNG is scaled to 18 pixels on macOS and to 24 on
  // other systems.
  const size = platform === "darwin" ? 18 : 24;
  const image = nativeImage.createFromPath(join(folders.trayImages, "icon.png"));
  if (image.isEmpty()) return image;
  const scaled = image.resize({ width: size, height: size });
  if (platform === "darwin") scaled.setTemplateImage(true); // the system colors it
  return scaled;
}
