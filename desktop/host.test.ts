/*
 * Checks the paths of an installed app: the page is read from inside the archive, while scripts
 * and the driver's files are in folders beside it.
 */
import { join } from "node:path";
import { expect, it } from "vitest";
import { foldersOf, outsideArchive } from "./host";

it("in an installed app, other programs only get files outside its archive", () => {
  // The parent folder's name starts with "app.asar" too. Only a part between two separators may be
  // replaced, so this folder must stay unchanged.
  const resourcesFolder = join("/", "opt", "app.asar tools", "resources");
  const folders = foldersOf({
    packaged: true,
    appFolder: join(resourcesFolder, "app.asar"),
    resourcesFolder,
  });
  expect(folders.page).toBe(join(resourcesFolder, "app.asar", "dist", "page"));
  expect(folders.scripts).toBe(join(resourcesFolder, "app.asar.unpacked", "desktop", "windows"));
  expect(folders.driverRelease).toBe(join(resourcesFolder, "drivers", "ov-corda"));
  expect(outsideArchive("C:\\Studio\\app.asar\\x.ps1")).toBe("C:\\Studio\\app.asar.unpacked\\x.ps1");
});
