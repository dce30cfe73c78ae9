import { sameBytes } from "../../hid/bytes";
import { COMMAND, READ } from "./commands";
import { DEVICE, readProduct } from "./device-info";
import type { Board } from "./link";
import { MEMORIES } from "./memories";
import type { Sections } from "./sealed-file";

/** Sections that identify the keyboard that the file comes from. */
const MODEL = 0;
const TRAVEL = 255;

/** Reads all settings that the user can change. */
export async function readProfile(board: Board): Promise<Sections> {
  const sections = new Map<number, Uint8Array>([
    [MODEL, new TextEncoder().encode(await readModel(board))],
    [TRAVEL, await board.read(COMMAND.travel, READ)],
  ]);
  for (const { id, read } of MEMORIES) sections.set(id, await read(board));
  return sections;
}

/** Throws unless every memory in the file is whole and comes from a keyboard like this one. */
export async function checkProfile(board: Board, sections: Sections): Promise<void> {
  const model = new TextDecoder().decode(sections.get(MODEL));
  const isWhole = MEMORIES.every(({ id, fits }) => {
    const bytes = sections.get(id);
    return bytes && fits(bytes);
  });
  if (!model || !isWhole) throw new Error("This file doesn't contain a complete hardware profile.");
  if (model !== (await readModel(board))) throw new Error(`This file is for another keyboard (${model}).`);
  if (!sameBytes(sections.get(TRAVEL) ?? [], await board.read(COMMAND.travel, READ))) {
    throw new Error("This file comes from a keyboard that measures key travel differently.");
  }
}

/** Writes a checked profile. If the keyboard refuses a part of it, all former settings are restored. */
export async function writeProfile(board: Board, sections: Sections, resetFirst: boolean): Promise<void> {
  const former = await readProfile(board);
  try {
    if (resetFirst) await DEVICE.resetKeyboard(board);
    await writeMemories(board, sections);
  } catch (error) {
    await writeMemories(board, former).catch((cause: unknown) => {
      throw new Error("The import stopped halfway. Import the file again.", { cause });
    });
    throw error;
  }
}

async function writeMemories(board: Board, sections: Sections): Promise<void> {
  for (const { id, write } of MEMORIES) await write(board, sections.get(id) ?? new Uint8Array());
}

async function readModel(board: Board): Promise<string> {
  return ((await readProduct(board))[4] ?? "").toUpperCase();
}
