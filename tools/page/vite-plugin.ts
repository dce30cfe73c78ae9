import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { Plugin } from "vite";
import { assemblePage } from "./assemble";
import { keyboardSdk } from "./keyboard-sdk";
import { fileLicenses } from "./licenses";
import { meshDecoder } from "./mesh-decoder";

const renderer = resolve(import.meta.dirname, "../../renderer");
const markup = join(renderer, "markup");
const skeleton = join(renderer, "index.html");

/** Page tests import the assembled page as text from this name. */
const PAGE_MODULE = "virtual:studio-page";

export function studioPage(): Plugin[] {
  return [pageAssembly(), fontPreload(), keyboardSdk(), meshDecoder(), fileLicenses()];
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

/** Puts the page together from its fragments. */
function pageAssembly(): Plugin {
  return {
    name: "studio-page",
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
  };
}
