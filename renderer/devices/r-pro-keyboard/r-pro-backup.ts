/*
 * Saves the settings of an R PRO keyboard as JSON in browser storage and writes them back later.
 * Both directions first confirm that the connected keyboard is the named model. A capture reads
 * functions, key maps, color banks and macros, and stores them only if the functions stayed the
 * same meanwhile. A restore checks the whole backup before the first write, then writes area by
 * area and reads each one back. The stored text is removed as the last step, so an error on the
 * way leaves it available for another attempt.
 */
import { OV_PRO_VENDOR_ID } from "../../registry/usb-identities";
import { sameBytes } from "../hid/bytes";
import { COMMAND } from "../pro-keyboard/pro-frames";
import { TABLE_BYTES } from "../pro-keyboard/pro-key-tables";
import type { RProDeviceInfo } from "./r-pro-device-info";
import { rProFirmwareTarget } from "./r-pro-firmware";
import { validateRProMacroData } from "./r-pro-macros";
import type { HIDManager } from "./r-pro-sdk";

export const R_PRO_BACKUP_KEY = "ov-r-pro-firmware-backup-v1";

const LAYERS = [0, 1, 2, 3];
/**
 * Accepted lengths of the function record in a backup. A restore compares only as many bytes as
 * the backup has.
 */
const FUNCTION_LENGTHS = [59, 64];

/** Everything that a keyboard stores, byte for byte. */
export interface RProBackup {
  schema: 1;
  modelKey: string;
  productId: number;
  protocol: number;
  keyboardId: number;
  /**
   * Kept as a record only. fits doesn't compare it, so a backup can also be restored when the
   * keyboard reports another firmware version.
   */
  firmwareRaw: number;
  /** ISO 8601 */
  createdAt: string;
  functions: number[];
  /**
   * One table of TABLE_BYTES for each layer, in layer order. The position in the array decides
   * which command writes it.
   */
  keyMaps: number[][];
  colorBanks: number[][];
  macros: number[];
}

type BackupStorage = Pick<Storage, "getItem" | "setItem" | "removeItem">;

/**
 * Compares what is known without asking the keyboard first, then the ids that the keyboard
 * reports. The returned info supplies the bank count and macro size that the callers need.
 */
async function identify(manager: HIDManager, modelKey: string): Promise<RProDeviceInfo> {
  const target = rProFirmwareTarget(modelKey);
  if (!target || manager.protocolFamily !== "r-pro" || manager.layout?.product !== modelKey) {
    throw new Error("Connect the exact R PRO model before backing up or restoring firmware settings.");
  }
  const info = await manager.readDeviceInfo();
  if (info.vendorId !== OV_PRO_VENDOR_ID || info.productId !== target.productId) {
    throw new Error("R PRO backup model mismatch.");
  }
  return info;
}

/** Creates a backup. It resolves only when the text is stored and was read back correctly. */
export async function captureRProBackup(
  manager: HIDManager,
  modelKey: string,
  storage: BackupStorage,
): Promise<RProBackup> {
  const { productId, protocol, keyboardId, firmwareRaw, customLightingBankCount } = await identify(
    manager,
    modelKey,
  );
  // Read before everything else and once more at the end. If the two records differ, somebody
  // changed settings during the capture, and the tables may mix old and new values.
  const functions = await manager.readFuncInfo();
  const readTables = async (command: number, count: number) => {
    const tables: number[][] = [];
    for (let table = 0; table < count; table += 1) {
      // Each table has its own read command, and neighbors are 2 apart: table 3 is read with
      // command + 6.
      tables.push([...(await manager.readBytes(command + 2 * table, TABLE_BYTES))]);
    }
    return tables;
  };
  const keyMaps = await readTables(COMMAND.readKeyMap, LAYERS.length);
  const colorBanks = await readTables(COMMAND.readColors, customLightingBankCount);
  const macros = [...(await manager.readMacroData())];
  if (!sameBytes(functions, await manager.readFuncInfo())) {
    throw new Error("Keyboard settings changed during backup; capture again before updating.");
  }
  const backup: RProBackup = {
    ...{ schema: 1, modelKey, productId, protocol, keyboardId, firmwareRaw },
    createdAt: new Date().toISOString(),
    ...{ functions: [...functions], keyMaps, colorBanks, macros },
  };
  const text = JSON.stringify(backup);
  storage.setItem(R_PRO_BACKUP_KEY, text);
  // Compares the stored text itself, so a storage that drops or shortens it without throwing is
  // noticed.
  if (storage.getItem(R_PRO_BACKUP_KEY) !== text) {
    throw new Error("Could not persist the R PRO firmware backup.");
  }
  return backup;
}

/**
 * Writes a backup to the keyboard and checks each area by reading it. If anything fails, the stored backup is
 * kept.
 */
export async function restoreRProBackup(
  manager: HIDManager,
  backup: RProBackup,
  storage: BackupStorage,
): Promise<true> {
  const info = await identify(manager, backup.modelKey);
  if (!fits(backup, info)) {
    throw new Error("R PRO backup shape or protocol does not match the connected keyboard.");
  }
  const macros = Uint8Array.from(backup.macros);
  // Throws for unusable macro data. It has to run before the first table is written, or a bad
  // backup would leave the keyboard half restored.
  validateRProMacroData(macros, info.macroMemoryBytes);

  const verify = (written: number[], read: Uint8Array) => {
    if (!sameBytes(written, read)) throw new Error("R PRO restore did not verify; the backup is retained.");
  };
  const writeTables = async (readCommand: number, writeCommand: number, tables: number[][]) => {
    for (const [index, table] of tables.entries()) {
      await manager.startCommunication();
      await manager.writeBytes(writeCommand + 2 * index, Uint8Array.from(table));
      // Each table is verified before the next is written, so a fault stops the restore at the
      // first table that differs.
      verify(table, await manager.readBytes(readCommand + 2 * index, TABLE_BYTES));
    }
  };
  await writeTables(COMMAND.readKeyMap, COMMAND.writeKeyMap, backup.keyMaps);
  await writeTables(COMMAND.readColors, COMMAND.writeColors, backup.colorBanks);
  await manager.writeMacroData(macros);
  verify(backup.macros, await manager.readMacroData());
  await manager.startCommunication();
  await manager.writeFuncInfo(Uint8Array.from(backup.functions));
  // The keyboard may return a longer record than the backup has. With a 59-byte backup, only the
  // first 59 bytes are compared.
  verify(backup.functions, (await manager.readFuncInfo()).subarray(0, backup.functions.length));
  // Reached only after every area was verified.
  storage.removeItem(R_PRO_BACKUP_KEY);
  return true;
}

/** Checks a backup completely, because it comes from storage or a file. */
function fits(backup: RProBackup, info: RProDeviceInfo): boolean {
  const { schema, productId, protocol, keyboardId, functions, keyMaps, colorBanks, macros } = backup;
  const areTables = (tables: unknown, count: number) =>
    Array.isArray(tables) && tables.length === count && tables.every((table) => areBytes(table, TABLE_BYTES));
  return (
    schema === 1 &&
    productId === info.productId &&
    keyboardId === info.keyboardId &&
    protocol === info.protocol &&
    FUNCTION_LENGTHS.some((length) => areBytes(functions, length)) &&
    areTables(keyMaps, LAYERS.length) &&
    areTables(colorBanks, info.customLightingBankCount) &&
    areBytes(macros, info.macroMemoryBytes)
  );
}

/**
 * Checks each element, because Uint8Array.from would silently change bad ones: 256 would become 0,
 * and 1.5 would become 1.
 */
function areBytes(value: unknown, length: number): boolean {
  return (
    Array.isArray(value) &&
    value.length === length &&
    value.every((byte) => Number.isInteger(byte) && byte >= 0 && byte <= 255)
  );
}
