import { resolve } from "node:path";
import type { Plugin } from "vite";

const ADDRESS = /\/assets\/hid-manager\.min\.js$/;
const SOURCE = resolve(import.meta.dirname, "../../renderer/devices/he-keyboard/board-sdk/index.ts");

/**
 * Provides the keyboard SDK on the development server. In the built page it is a separate bundle, and here its source
 * is served at the same address.
 */
export function keyboardSdk(): Plugin {
  return {
    name: "studio-keyboard-sdk",
    apply: "serve",
    enforce: "pre",
    resolveId: (id) => (ADDRESS.test(id) ? SOURCE : undefined),
  };
}
