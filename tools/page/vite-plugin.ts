import { readFileSync } from "node:fs";
import { cp, mkdir } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { Plugin } from "vite";
import { assemblePage } from "./assemble";
import { keyboardSdk } from "./keyboard-sdk";
import { meshDecoder } from "./mesh-decoder";

const renderer = resolve(import.meta.dirname, "../../renderer");
const markup = join(renderer, "markup");
const skeleton = join(renderer, "index.html");

/** Page tests import the assembled page as text from this name. */
const PAGE_MODULE = "virtual:studio-page";

/** Folders that the page reads at run time; the build copies them unchanged. */
const RUNTIME_FOLDERS = [
  "data",
  "assets",
  "linux",
  "firmware",
  "ov75-rilo-textured",
  "vo61he-pl",
  "vo61he-al",
];

export function studioPage(): Plugin[] {
  return [pageAssembly(), fontPreload(), keyboardSdk(), meshDecoder()];
}

/** Fetches the page's face beside the style sheet that asks for it; only the bundle knows its name. */
function fontPreload(): Plugin {
  return {
    name: "studio-font-preload",
    transformIndexHtml: {
      order: "post",
      handler: (_html, { bundle }) =>
        Object.keys(bundle ?? {})
          .filter((file) => /latin-wght.*\.woff2$/.test(file))
          .map((file) => ({
            tag: "link",
            attrs: { rel: "preload", as: "font", type: "font/woff2", href: `./${file}`, crossorigin: "" },
            injectTo: "head" as const,
          })),
    },
  };
}

/** Puts the page together from its fragments, and copies what it loads at run time. */
function pageAssembly(): Plugin {
  let outDir = "";
  return {
    name: "studio-page",
    configResolved(config) {
      outDir = resolve(config.root, config.build.outDir);
    },
    transformIndexHtml: {
      order: "pre",
      handler: (html, { filename }) => (filename === skeleton ? assemblePage(html, markup) : html),
    },
    resolveId: (id) => (id === PAGE_MODULE ? `\0${PAGE_MODULE}` : undefined),
    load(id) {
      if (id !== `\0${PAGE_MODULE}`) return;
      return `export default ${JSON.stringify(assemblePage(readFileSync(skeleton, "utf8"), markup))};`;
    },
    configureServer(server) {
      server.watcher.add(join(markup, "**/*.html"));
      server.watcher.on("change", (file) => {
        if (file.startsWith(markup)) server.ws.send({ type: "full-reload" });
      });
    },
    async closeBundle() {
      if (this.environment?.config.command !== "build") return;
      await mkdir(outDir, { recursive: true });
      for (const folder of RUNTIME_FOLDERS) {
        await cp(join(renderer, folder), join(outDir, folder), { recursive: true, force: true }).catch(
          (error: NodeJS.ErrnoException) => {
            if (error.code !== "ENOENT") throw error;
          },
        );
      }
    },
  };
}
