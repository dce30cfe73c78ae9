import { isAuthCallbackUrl } from "../auth-contract";
import { isSameDocument } from "../trusted-page";

const EXTERNAL_SCHEMES = new Set(["https:", "http:", "mailto:"]);

export function isExternalUrl(url: string): boolean {
  return URL.canParse(url) && EXTERNAL_SCHEMES.has(new URL(url).protocol);
}

/** What happens with an address that the page tries to open, in this window or in a new one. */
export type LinkAction = "stay" | "sign-in" | "system-browser" | "nothing";

export function newWindowAction(url: string): Exclude<LinkAction, "stay"> {
  if (isAuthCallbackUrl(url)) return "sign-in";
  return isExternalUrl(url) ? "system-browser" : "nothing";
}

/**
 * Decides about an address that the window is about to load. Chromium opens files that are dropped on the window, with
 * all rights of the studio's page. So the window may only show its own document, and not even other local files.
 */
export function navigationAction(url: string, current: string): LinkAction {
  return isSameDocument(url, current) ? "stay" : newWindowAction(url);
}
