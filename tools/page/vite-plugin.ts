import { cp, mkdir } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { Plugin } from "vite";
import { assembleFragment } from "./assemble";

const renderer = resolve(import.meta.dirname, "../../renderer");
const markup = join(renderer, "markup");

/** Folders that the page reads at run time; the build copies them unchanged. */
const RUNTIME_FOLDERS = ["data", "assets", "linux", "firmware"];

/** Puts the page together from its fragments, and copies what it loads at run time. */
export function studioPage(): Plugin {
  let outDir = "";
  return {
    name: "studio-page",
    configResolved(config) {
      outDir = resolve(config.root, config.build.outDir);
    },
    transformIndexHtml: {
      order: "pre",
      handler: (html) => assembleFragment(html, markup),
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
