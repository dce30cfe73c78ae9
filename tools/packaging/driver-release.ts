/*
 * Puts a driver package into the folder that the packaging configuration bundles with the app. The
 * manifest is built and validated first, with hash and size measured from the package itself. Only
 * then are the package and latest.json written, and the folder is loaded back as a last check.
 */
import { copyFileSync, statSync, writeFileSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { loadBundledRelease, sha256File } from "../../desktop/headset-driver/bundled-release";
import { DRIVER_MANIFEST_URL, validateDriverManifest } from "../../desktop/headset-driver/manifest";

/** Copies a driver package to a folder and writes the manifest that the app checks it with. */
export async function writeDriverRelease(
  folder: string,
  file: string,
  version: string,
  setupVersion: string,
): Promise<void> {
  const name = basename(file);
  const manifest = validateDriverManifest({
    schemaVersion: 1,
    product: "ov-corda",
    architecture: "x64",
    version,
    setupVersion,
    sha256: await sha256File(file),
    size: statSync(file).size,
    url: new URL(encodeURIComponent(name), DRIVER_MANIFEST_URL).href,
  });
  // "my driver.zip" would become "my%20driver.zip" in the manifest's URL and differ from the
  // copied file's name, so it is refused before anything is written.
  if (encodeURIComponent(name) !== name)
    throw new Error(`"${name}" needs a name without special characters.`);
  copyFileSync(file, join(folder, name));
  writeFileSync(join(folder, "latest.json"), `${JSON.stringify(manifest, null, 2)}\n`);
  await loadBundledRelease(folder);
}

// Runs only when started as a script, so importing writeDriverRelease has no side effects.
if (process.argv[1] === import.meta.filename) {
  const [file, version, setupVersion] = process.argv.slice(2);
  if (!file || !version || !setupVersion) {
    console.error("Name the driver's package: npm run driver -- PACKAGE.zip VERSION SETUP-VERSION");
    process.exit(1);
  }
  await writeDriverRelease(
    resolve(import.meta.dirname, "../../driver-release"),
    resolve(process.env.INIT_CWD ?? "", file), // npm switches to the project's folder
    version,
    setupVersion,
  );
  console.log(`The app now includes driver ${version}.`);
}
