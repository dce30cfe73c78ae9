/*
 * Loads the firmware controller through the given function and turns a failure into texts on the
 * page and a log entry. `controller()` returns undefined until `loadFirmware` has succeeded, so
 * callers have to ask for it again rather than keep an early answer.
 */
import type { FirmwareController } from "../../core/controllers";
import type { Studio } from "../../core/page";
import { setText } from "../../core/texts";

export interface LateFirmware {
  /** Loads firmware updates. Never throws, because keyboards can be used without them. */
  loadFirmware(): Promise<void>;
}

export function createLateFirmware({ dom, page }: Studio, load: () => Promise<FirmwareController>) {
  let controller: FirmwareController | undefined;
  return {
    controller: () => controller,

    async loadFirmware() {
      try {
        controller = await load();
      } catch {
        const text = "Reload the page to check for updates.";
        setText(dom.firmwareUpdateStatus, "Firmware updates didn't load");
        setText(dom.firmwareUpdateDescription, text);
        dom.gateFirmwareRecoveryButton.title = "Firmware updates didn't load. Reload the page.";
        page.core.log("Firmware updates didn't load", text);
      }
    },
  };
}
