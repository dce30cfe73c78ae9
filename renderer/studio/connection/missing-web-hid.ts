import type { PageFunctions } from "../../core/page";

/** Returns true if this browser can't connect devices, after showing the user what can. */
export function missesWebHid(page: PageFunctions): boolean {
  if (navigator.hid) return false;
  if (window.ovDesktop) {
    page.gate.setGateState("error", "WebHID is unavailable in this desktop session");
    page.core.log("WebHID unavailable", "Restart Orvanta Studio and reconnect the keyboard.");
  } else {
    page.gate.setGateState("error", "This browser can't connect devices. Use Chrome or Edge on a computer.");
    page.core.log("WebHID unavailable", "Use Chrome or Edge on a computer.");
  }
  return true;
}
