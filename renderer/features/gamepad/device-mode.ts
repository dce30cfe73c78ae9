import { errorMessage } from "../../core/texts";
import { USB_MODES } from "../../devices/he-keyboard/boards";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import { GAMEPAD_MODE_VALUES, GAMEPAD_MODES } from "../../devices/he-keyboard/controller-modes";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { modelSupports } from "../../registry";
import type { GamepadContext } from "./context";

export interface DeviceMode {
  /**
   * Returns a keyboard's USB mode, or "" if its identity doesn't show one. Without `device`, uses the open one.
   */
  gamepadModeFromDevice(device?: HIDDevice | null): GamepadMode | "";
  gamepadModeLabel(mode: string): string;
  /** Returns whether the keyboard has controller modes. Keyboards that don't report it count as if they had. */
  supportsGamepad(): boolean;
  writeGamepadHardwareMode(mode: GamepadMode): Promise<boolean>;
  /** Returns why the last `writeGamepadHardwareMode` failed. */
  gamepadModeRefusal(): string;
}

export function createDeviceMode({ state, page }: GamepadContext): DeviceMode {
  let refusal = "";
  // After a disconnect, some SDKs still name the last device.
  const openDevice = () => (page.core.hasDevice() ? (state.manager?.hidDevice ?? null) : null);

  function gamepadModeFromDevice(device: HIDDevice | null = openDevice()): GamepadMode | "" {
    return USB_MODES.get(device?.productId ?? 0) ?? "";
  }

  const gamepadModeLabel = (mode: string) => GAMEPAD_MODES.find(([known]) => known === mode)?.[1] ?? "Off";

  return {
    gamepadModeFromDevice,
    gamepadModeLabel,

    supportsGamepad() {
      const isKnown = gamepadModeFromDevice() !== "" || modelSupports(state.layoutName, "gamepad");
      return isKnown || state.deviceInfo?.isGamePad !== false;
    },

    gamepadModeRefusal: () => refusal,

    async writeGamepadHardwareMode(mode) {
      refusal = "";
      const label = `${gamepadModeLabel(mode)} mode`;
      if (!page.core.hasDevice()) {
        page.core.log(`${label} staged`, "Connect a keyboard to sync.");
        return true;
      }
      const protocol = isHeSdkManager(state.manager) ? state.manager.hidProtocol : null;
      if (typeof protocol?.setGamePadMode !== "function") {
        page.core.log("Gamepad mode failed", "This SDK build does not expose the firmware gamepad command.");
        return false;
      }
      const sent = await page.core.writeHardware(label, () =>
        page.keymap
          .inKeyMapTurn(async ({ hidProtocol }) => {
            await hidProtocol.setGamePadMode(GAMEPAD_MODE_VALUES[mode]);
            return true;
          })
          .catch((error) => {
            refusal = errorMessage(error);
            throw error;
          }),
      );
      return sent ?? false;
    },
  };
}
