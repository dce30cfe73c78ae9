import type { PageFunctions } from "../core/page";

/** True when this browser reaches no devices at all; the person was told what does. */
export function missesWebHid(page: PageFunctions): boolean {
  if (navigator.hid) return false;
  if (window.ovDesktop) {
    page.setGateState("error", "WebHID is unavailable in this desktop session");
    page.log("WebHID unavailable", "Restart Orvanta Studio and reconnect the keyboard.");
  } else {
    page.setGateState("error", "This browser can't connect devices. Use Chrome or Edge on a computer.");
    page.log("WebHID unavailable", "Use Chrome or Edge on a computer.");
  }
  return true;
}
