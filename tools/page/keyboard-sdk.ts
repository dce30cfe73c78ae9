import { resolve } from "node:path";
import type { Plugin } from "vite";

const ADDRESS = /\/assets\/hid-manager\.min\.js$/;
const SOURCE = resolve(import.meta.dirname, "../../renderer/devices/he-keyboard/board-sdk/index.ts");

/** The keyboard SDK is a bundle of its own in the built page; until then its source answers under that address. */
export function keyboardSdk(): Plugin {
  return {
    name: "studio-keyboard-sdk",
    apply: "serve",
    enforce: "pre",
    resolveId: (id) => (ADDRESS.test(id) ? SOURCE : undefined),
  };
}
