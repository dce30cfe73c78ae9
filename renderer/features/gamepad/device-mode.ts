import { GAMEPAD_MODE_VALUES, GAMEPAD_MODES } from "../../devices/he-keyboard/controller-modes";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import {
  OV_GAMEPAD_CLASSIC_PRODUCT_ID,
  OV_GAMEPAD_XBOX_PRODUCT_ID,
  OV75_CONFIG_PRODUCT_ID,
  OV75_PRODUCT_ID,
} from "../../registry/usb-identities";
import type { GamepadMode } from "../../studio/core/state/gamepad";
import type { GamepadContext } from "./context";

/** Each USB mode has a product id of its own. */
const MODES_BY_PRODUCT: ReadonlyMap<number, GamepadMode> = new Map([
  [OV_GAMEPAD_XBOX_PRODUCT_ID, "xbox"],
  [OV_GAMEPAD_CLASSIC_PRODUCT_ID, "classical"],
  [OV75_PRODUCT_ID, "disabled"],
  [OV75_CONFIG_PRODUCT_ID, "disabled"],
]);

const KNOWN_NAMES = /vo61|ov75|dt61|orvanta(?:61|75)|VE75VIRADU/i;

export interface DeviceMode {
  /** The USB mode that a keyboard is in, "" when its identity doesn't tell. Without one: the open keyboard. */
  gamepadModeFromDevice(device?: HIDDevice | null): GamepadMode | "";
  gamepadModeLabel(mode: string): string;
  /** Keyboards that say nothing about it count as able to. */
  supportsGamepad(): boolean;
  writeGamepadHardwareMode(mode: GamepadMode): Promise<boolean>;
}

export function createDeviceMode({ state, page }: GamepadContext): DeviceMode {
  const openDevice = () => state.manager?.hidDevice ?? null;

  function gamepadModeFromDevice(device: HIDDevice | null = openDevice()): GamepadMode | "" {
    return MODES_BY_PRODUCT.get(device?.productId ?? 0) ?? "";
  }

  const gamepadModeLabel = (mode: string) => GAMEPAD_MODES.find(([known]) => known === mode)?.[1] ?? "Off";

  return {
    gamepadModeFromDevice,
    gamepadModeLabel,

    supportsGamepad() {
      const isKnown =
        gamepadModeFromDevice() !== "" ||
        KNOWN_NAMES.test(`${openDevice()?.productName ?? ""} ${state.layoutName}`);
      return isKnown || state.deviceInfo?.isGamePad !== false;
    },

    async writeGamepadHardwareMode(mode) {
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
        page.keymap.inKeyMapTurn(async ({ hidProtocol }) => {
          await hidProtocol.setGamePadMode(GAMEPAD_MODE_VALUES[mode]);
          return true;
        }),
      );
      return sent ?? false;
    },
  };
}
