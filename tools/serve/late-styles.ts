import type { Plugin } from "vite";

const NONCE = "development";

/**
 * Lets the page add the styles that load later. The development server sends them as text, which the page's policy
 * forbids. The built page loads them as files.
 */
export function lateStyles(): Plugin {
  return {
    name: "studio-late-styles",
    apply: "serve",
    config: () => ({ html: { cspNonce: NONCE } }),
    transformIndexHtml: (html) => html.replace("style-src 'self'", `$& 'nonce-${NONCE}'`),
  };
}
