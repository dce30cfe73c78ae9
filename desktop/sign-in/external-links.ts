import { isAuthCallbackUrl } from "../auth-contract";
import { isSameDocument } from "../trusted-page";

const EXTERNAL_SCHEMES = new Set(["https:", "http:", "mailto:"]);

export function isExternalUrl(url: string): boolean {
  return URL.canParse(url) && EXTERNAL_SCHEMES.has(new URL(url).protocol);
}

/** What becomes of an address that the page wants to open, in this window or in a new one. */
export type LinkAction = "stay" | "sign-in" | "system-browser" | "nothing";

export function newWindowAction(url: string): Exclude<LinkAction, "stay"> {
  if (isAuthCallbackUrl(url)) return "sign-in";
  return isExternalUrl(url) ? "system-browser" : "nothing";
}

/**
 * Chromium opens a file that is dropped on the window, with all that the studio's page may do. So the window shows
 * its own document and no other, not even a local one.
 */
export function navigationAction(url: string, current: string): LinkAction {
  return isSameDocument(url, current) ? "stay" : newWindowAction(url);
}
