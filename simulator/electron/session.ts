/*
 * Holds the permission handlers that the app sets and answers the page's permission and device
 * questions with them. Choosing a HID device first needs the "hid" check to pass, then goes to the
 * app as an event whose listener answers through a callback. The handlers are read at the time of
 * each question, so a later setter call affects only later questions.
 */
import { EventEmitter, refused } from "./events";

type Handler = ((...args: never[]) => unknown) | null;

/** A device as Electron describes it to the app: one entry for all of its interfaces. */
export interface OfferedDevice {
  deviceId: string;
  name: string;
  vendorId: number;
  productId: number;
  serialNumber?: string;
  guid?: string;
  collections: unknown[];
}

const ORIGIN = "file:///";

/** Replaces a window's session, which all windows share. */
export class SimulatedSession extends EventEmitter {
  /**
   * Null means that the app set no handler. Checks and requests are then allowed, but device
   * permission is denied.
   */
  readonly #handlers: Record<"check" | "request" | "device", Handler> = {
    check: null,
    request: null,
    device: null,
  };

  setPermissionCheckHandler = (handler: Handler) => {
    this.#handlers.check = handler;
  };
  setPermissionRequestHandler = (handler: Handler) => {
    this.#handlers.request = handler;
  };
  setDevicePermissionHandler = (handler: Handler) => {
    this.#handlers.device = handler;
  };

  /** Handles the page's device request like Electron. Returns "" if nothing was chosen. */
  async selectHidDevice(deviceList: OfferedDevice[]): Promise<string> {
    if (!this.check(null, "hid", ORIGIN)) return "";
    return new Promise((resolve) => {
      // Null and undefined both count as choosing nothing and become "".
      const answer = (deviceId?: string | null) => resolve(deviceId ?? "");
      // If `refused` returns false, the request ends with "" at once. Otherwise the promise stays
      // pending until a listener calls `answer`. Only the first answer counts, because a promise
      // settles once.
      if (!refused(this, "select-hid-device", {}, { deviceList, frame: null }, answer)) resolve("");
    });
  }

  check(page: unknown, permission: string, securityOrigin: string, details = {}): boolean {
    const ask = this.#handlers.check as ((...args: unknown[]) => boolean) | null;
    // `details` is spread last, so a caller can override the defaults, such as `isMainFrame`.
    return ask?.(page, permission, securityOrigin, { securityOrigin, isMainFrame: true, ...details }) ?? true;
  }

  request(page: unknown, permission: string, requestingUrl: string, details = {}): Promise<boolean> {
    const ask = this.#handlers.request as ((...args: unknown[]) => void) | null;
    return new Promise((resolve) => {
      // The handler gets `resolve` as its callback, so it may answer later. Its return value is
      // ignored.
      if (ask) ask(page, permission, resolve, { requestingUrl, isMainFrame: true, ...details });
      else resolve(true);
    });
  }

  allowsDevice(device: OfferedDevice): boolean {
    const ask = this.#handlers.device as ((details: object) => boolean) | null;
    return ask?.({ deviceType: "hid", origin: "file://", device }) ?? false;
  }
}
