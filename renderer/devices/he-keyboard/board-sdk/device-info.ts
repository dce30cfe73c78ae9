/*
 * Reads the keyboard's identity, status and polling rate, and writes the polling rate, the Game
 * Lock rules and the factory reset. The methods of DEVICE exchange bytes with the board, and the
 * functions below them decode or encode these bytes. Game Lock rules are read from the device
 * information but written with a command of their own, so gameLockRules and gameLockFlags must
 * agree on the order of the bits.
 */
import type { DeviceInfo, GameLockRules } from "../sdk-types";
import { COMMAND, READ, WRITE } from "./commands";
import { requestFrame } from "./frames";
import type { Board } from "./link";

export const DEVICE = {
  async initData(board: Board): Promise<{ infos: string[] }> {
    return { infos: await readProduct(board) };
  },

  async initInfo(board: Board): Promise<DeviceInfo> {
    // The device information is requested with sub-command 0, not with READ.
    const info = await board.read(COMMAND.info, WRITE);
    return deviceInfo(info, await board.knowsOpenCommands());
  },

  async readPollRate(board: Board): Promise<{ pollRate: number }> {
    const [pollRate = 0] = await board.read(COMMAND.pollRate, READ);
    return { pollRate };
  },

  async setPollRate(board: Board, pollRate: number): Promise<{ pollRate: number }> {
    await board.write(COMMAND.pollRate, WRITE, [pollRate]);
    return { pollRate };
  },

  async resetKeyboard(board: Board): Promise<true> {
    await board.write(COMMAND.factoryReset, WRITE, new TextEncoder().encode("RESET"));
    return true;
  },

  async getWinLock(board: Board): Promise<GameLockRules> {
    return gameLockRules(await board.read(COMMAND.info, WRITE));
  },

  /** Writes the given rules. The keyboard keeps its other rules. */
  async setWinLock(board: Board, rules: Partial<GameLockRules>): Promise<GameLockRules> {
    // The command carries all rules at once, so the stored ones are read first. With lockAltF4
    // stored, passing only lockWin writes the flags 1 + 4 = 5.
    const all = { ...(await DEVICE.getWinLock(board)), ...rules };
    await board.write(COMMAND.gameLock, WRITE, [gameLockFlags(all), Number(all.is6Key)]);
    return all;
  },
};

/**
 * Reads the product information: model name, language, switches, hardware revision, firmware identity,
 * version.
 */
export async function readProduct(board: Board): Promise<string[]> {
  const [page] = await board.send(requestFrame({ command: COMMAND.product, sub: 0 }));
  // Drops the NUL bytes and keeps only the first line, so nothing after it ends up in the last
  // field.
  const [text = ""] = new TextDecoder().decode(page).replaceAll("\0", "").split("\n");
  return text.split(",").map((field) => field.trim());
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

/** Returns one bit for each rule, in the keyboard's order. */
export function gameLockFlags({ lockWin, lockShiftTab, lockAltF4, lockAltTab }: GameLockRules): number {
  // A rule's place in this array is its bit: lockAltF4 alone gives 1 << 2 = 4, which gameLockRules
  // reads from bit 2.
  return [lockWin, lockShiftTab, lockAltF4, lockAltTab].reduce(
    (flags, isSet, bit) => flags | (Number(isSet) << bit),
    0,
  );
}

/**
 * Decodes the device information. Set `isOpen` for keyboards with open commands: others use some of the bytes
 * differently.
 */
function deviceInfo(info: Uint8Array, isOpen: boolean): DeviceInfo {
  const has = bits(info);
  const { is6Key, ...rules } = gameLockRules(info);
  // Without open commands, the fields from isRS on are absent, not false.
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
  // A byte beyond the end of a short answer counts as 0, so its flags read as false.
  return (byte, bit) => (((bytes[byte] ?? 0) >> bit) & 1) === 1;
}
