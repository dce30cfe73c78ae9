import type { BrowserWindow, Session } from "electron";
import type { Boxes } from "../boxes";
import { choicesAmong, chooserBox, NO_DEVICE_FOUND } from "./chooser";
import type { HidGrants } from "./grants";
import type { OfferedDevice } from "./identities";
import { allowsCheck, allowsDevice, allowsRequest } from "./permissions";

interface HidAccessPorts {
  window(): BrowserWindow | null;
  boxes: Pick<Boxes, "ask">;
  grants: HidGrants;
}

export interface HidAccess {
  /** Handles a session's requests. All windows share one session, so only the first call has an effect. */
  wire(session: Session): void;
}

/** Answers the page's requests for devices and permissions. Electron has no device list of its own. */
export function createHidAccess({ window, boxes, grants }: HidAccessPorts): HidAccess {
  const wired = new WeakSet<Session>();

  /** Lets the user choose a device. Returns its id, or "" if none was chosen. */
  async function chooseHidDevice(offered: readonly OfferedDevice[]): Promise<string> {
    const choices = choicesAmong(offered);
    if (choices.length === 0) {
      await boxes.ask({ type: "info", ...NO_DEVICE_FOUND, buttons: ["OK"], defaultId: 0 });
      return "";
    }
    const picked = choices.length === 1 ? 0 : await boxes.ask(chooserBox(choices));
    const device = picked === null ? undefined : choices[picked];
    // Remember it first: Electron checks the page's permission as soon as it gets the answer.
    if (device) grants.rememberHidDevice(device);
    return device?.deviceId ?? "";
  }

  return {
    wire(session) {
      if (wired.has(session)) return;
      wired.add(session);

      session.on("select-hid-device", async (event, { deviceList }, answer) => {
        event.preventDefault();
        let deviceId = "";
        try {
          deviceId = await chooseHidDevice(deviceList ?? []);
        } catch (error) {
          console.error("HID chooser failed:", error);
        }
        answer(deviceId);
      });

      const isStudio = (page: unknown) => page !== undefined && page === window()?.webContents;
      session.setPermissionCheckHandler((page, permission, requestingOrigin, details) =>
        allowsCheck({
          permission,
          asker: page ? (isStudio(page) ? "studio" : "other") : "nobody",
          origin: details.securityOrigin || requestingOrigin,
          mediaType: details.mediaType,
        }),
      );
      session.setPermissionRequestHandler((page, permission, answer, details) => {
        answer(
          allowsRequest({
            permission,
            fromStudio: isStudio(page),
            url: details.requestingUrl || page.getURL(),
            mediaTypes: "mediaTypes" in details ? details.mediaTypes : [],
          }),
        );
      });
      session.setDevicePermissionHandler(({ deviceType, origin, device }) =>
        allowsDevice({ deviceType, origin, device: device as OfferedDevice }, grants.isGranted),
      );
    },
  };
}
