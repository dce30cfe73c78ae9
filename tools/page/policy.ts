import { HOSTS } from "../../renderer/addresses";

const { shop, pictures, backend } = HOSTS;

/**
 * Everything that the page may load and connect to. The page is bundled, so inline scripts and styles are never
 * allowed.
 */
const POLICY: Readonly<Record<string, string>> = {
  "default-src": "'self'",
  "script-src": "'self' 'wasm-unsafe-eval'",
  "style-src": "'self'",
  "font-src": "'self'",
  "img-src": `'self' data: blob: https://${shop} https://${pictures} https://${backend}`,
  "connect-src": `'self' blob: https://${pictures} https://${backend} wss://${backend}`,
  "worker-src": "'self' blob:",
  "object-src": "'none'",
  "base-uri": "'none'",
  "form-action": "'none'",
};

export function contentPolicy(): string {
  return Object.entries(POLICY)
    .map(([directive, sources]) => `${directive} ${sources}`)
    .join("; ");
}
