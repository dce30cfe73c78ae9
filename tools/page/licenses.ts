import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join, resolve } from "node:path";
import type { Plugin } from "vite";

/** Address of the licenses of everything in the page. */
export const LICENSES_FILE = "licenses.md";

const ICONS = resolve(import.meta.dirname, "../../renderer/icons/LICENSE");
/** The package with the page's font. */
const FONT = "@fontsource-variable/space-grotesk";

const require = createRequire(import.meta.url);

/** Adds the licenses of icons and fonts to the list that Vite writes for the bundled code. */
export function fileLicenses(): Plugin {
  return {
    name: "studio-file-licenses",
    apply: "build",
    enforce: "post",
    generateBundle: {
      order: "post",
      handler(_options, bundle) {
        const list = bundle[LICENSES_FILE];
        if (list?.type !== "asset") throw new Error(`${LICENSES_FILE} wasn't written.`);
        const icons = `## Lucide icons (ISC)\n\n${readFileSync(ICONS, "utf8").trim()}\n`;
        // Both are included as files, so Vite doesn't list them.
        list.source = [list.source, icons, licenseOf(FONT)].join("\n");
      },
    },
  };
}

function licenseOf(name: string): string {
  const folder = join(require.resolve(`${name}/package.json`), "..");
  const { version, license } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  return `## ${name} - ${version} (${license})\n\n${readFileSync(join(folder, "LICENSE"), "utf8").trim()}\n`;
}
