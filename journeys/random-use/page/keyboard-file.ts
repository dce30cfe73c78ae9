/*
 * Two deeds work together through localStorage: the export stores the saved file's bytes under a
 * key that ends in the model, and the import rebuilds a file from them. An import is therefore
 * impossible until the same model has been exported. Both open the drawer before they use its
 * controls.
 */
import type { Deed, Desk } from "./deeds";
import { chooseFile, savedFile } from "./files";
import { Impossible } from "./hands";

/** What users do with the file that holds everything on a Hall-effect keyboard. */

const EXPORT = "#hardwareExportProfileButton";
const FILE = "random-use:keyboard-file";

async function openDrawer({ hands }: Desk): Promise<void> {
  const { seen, tap, until } = hands;
  const section = '#deviceRailNav [aria-label^="Performance"]';
  if (seen(`${section}[aria-current]`).length === 0) tap(section);
  await until(() => seen(".drawer-summary", "Hardware profile").length > 0);
  // Taps the summary only while the export button is out of sight, so that a drawer that is
  // already open stays as it is.
  if (seen(EXPORT).length === 0) tap(".drawer-summary", "Hardware profile");
}

export const KEYBOARD_FILE_DEEDS = {
  "export the keyboard's file": {
    weight: 1,
    async act(desk) {
      const { hands, look, clock } = desk;
      const { model } = look();
      await openDrawer(desk);
      const file = await savedFile(async (isSaved) => {
        hands.tap(EXPORT);
        await hands.until(isSaved, 20_000);
      });
      const bytes = new Uint8Array(await clock.wait((file as Blob).arrayBuffer()));
      // JSON has no form for bytes, so the bytes 1 and 255 become the text "[1,255]". A later
      // export of the same model replaces it.
      localStorage.setItem(FILE + model, JSON.stringify([...bytes]));
    },
  },
  "import the keyboard's file": {
    weight: 2,
    interrupts: true,
    choices: { which: [0, 0, 1] },
    async act(desk, { which }) {
      const { model, device, active } = desk.look();
      const bytes = localStorage.getItem(FILE + model);
      if (!bytes) throw new Impossible("nothing was exported");
      await openDrawer(desk);
      const reset = document.querySelector<HTMLInputElement>("#profileResetToggle");
      // Sets the toggle both ways, because it may still have the state from an earlier import: 1
      // checks it, 0 clears it.
      if (reset) reset.checked = which === 1;
      const field = document.querySelector("#hardwareImportProfileInput") as HTMLInputElement;
      chooseFile(field, new File([new Uint8Array(JSON.parse(bytes))], "keyboard.bin"));
      // The settings are those of an earlier moment.
      return { profile: active, isDeleted: true, reset: device };
    },
  },
} satisfies Record<string, Deed>;
