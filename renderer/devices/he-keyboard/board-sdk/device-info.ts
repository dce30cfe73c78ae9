import type { DeviceInfo, GameLockRules } from "../sdk-types";
import { COMMAND } from "./commands";
import { requestFrame } from "./frames";
import type { Board } from "./link";

/** Product information: model name, language, switches, hardware revision, firmware identity, version. */
export async function readProduct(board: Board): Promise<string[]> {
  const [page] = await board.send(requestFrame({ command: COMMAND.product, sub: 0 }));
  const [text = ""] = new TextDecoder().decode(page).replaceAll("\0", "").split("\n");
  return text.split(",").map((field) => field.trim());
}

export function readInfo(board: Board): Promise<Uint8Array<ArrayBuffer>> {
  return board.read(COMMAND.info, 0);
}

export function gameLockRules(info: Uint8Array): GameLockRules {
  const has = bits(info);
  return {
    lockWin: has(15, 0),
    lockShiftTab: has(15, 1),
    lockAltTab: has(15, 3),
    lockAltF4: has(15, 2),
    is6Key: has(17, 0),
  };
}

/** One bit for each rule; the order is the keyboard's. */
export function gameLockFlags({ lockWin, lockShiftTab, lockAltF4, lockAltTab }: GameLockRules): number {
  return [lockWin, lockShiftTab, lockAltF4, lockAltTab].reduce(
    (flags, isSet, bit) => flags | (Number(isSet) << bit),
    0,
  );
}

/** `isOpen`: the bytes that only keyboards with open commands fill as this SDK reads them count too. */
export function deviceInfo(info: Uint8Array, isOpen: boolean): DeviceInfo {
  const has = bits(info);
  const { is6Key, ...rules } = gameLockRules(info);
  return {
    lockKeyEnable: info[0] === 1,
    isAllAnd6KeySwitch: has(12, 7),
    is6KeyMode: is6Key,
    ...rules,
    ...(isOpen && {
      isRS: has(13, 0),
      isRKRT: has(13, 1),
      isGamePad: has(13, 2),
      isCustomLight: has(14, 0),
      isDeadBand: has(14, 1),
      isSocd: has(14, 2),
      isMoreSwitch: has(14, 3),
      isCalibrated: has(14, 4),
    }),
  };
}

function bits(bytes: Uint8Array): (byte: number, bit: number) => boolean {
  return (byte, bit) => (((bytes[byte] ?? 0) >> bit) & 1) === 1;
}
