import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import type { Plugin } from "vite";

/** Address of the licenses of everything in the page. */
export const LICENSES_FILE = "licenses.md";

/** Packages with the page's icons and fonts. They are included as files, so Vite doesn't list them. */
const PACKAGES = ["lucide-static", "@fontsource-variable/space-grotesk"];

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
        list.source = [list.source, ...PACKAGES.map(licenseOf)].join("\n");
      },
    },
  };
}

function licenseOf(name: string): string {
  const folder = join(require.resolve(`${name}/package.json`), "..");
  const { version, license } = JSON.parse(readFileSync(join(folder, "package.json"), "utf8"));
  return `## ${name} - ${version} (${license})\n\n${readFileSync(join(folder, "LICENSE"), "utf8").trim()}\n`;
}
