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

/** Name of the module with the assembled page as text. Page tests import it. */
const PAGE_MODULE = "virtual:studio-page";

export function studioPage(): Plugin[] {
  return [pageAssembly(), fontPreload(), scriptPreload(), keyboardSdk(), meshDecoder(), fileLicenses()];
}

/** Loads the page's font together with the style sheet that uses it. Only the bundle knows the font's file name. */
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

/** Loads the page's large script at once, although the small one that runs it waits until the page is drawn. */
function scriptPreload(): Plugin {
  return {
    name: "studio-script-preload",
    transformIndexHtml: {
      order: "post",
      handler: (_html, { bundle }) => {
        const app = Object.values(bundle ?? {}).find((file) => file.type === "chunk" && file.name === "app");
        if (app?.type !== "chunk") return;
        return [app.fileName, ...app.imports].map((file) => ({
          tag: "link",
          attrs: { rel: "modulepreload", href: `./${file}`, crossorigin: "" },
          injectTo: "head" as const,
        }));
      },
    },
  };
}

/** Assembles the page from its fragments. */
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
