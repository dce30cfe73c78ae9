/*
 * Binds the connect buttons: two pass true to connectDevice, one passes false, and the landing
 * page's button goes through the hub instead.
 */
import { bindAll } from "../core/bind";
import type { Studio } from "../core/page";

export function bindGate(studio: Studio): void {
  const { dom, page } = studio;
  bindAll(studio, [
    [dom.gateConnectButton, "click", () => page.hub.connectFromLanding()],
    [dom.gateAutoButton, "click", () => page.connection.connectDevice(true)],
    [dom.autoConnectButton, "click", () => page.connection.connectDevice(true)],
    [dom.connectButton, "click", () => page.connection.connectDevice(false)],
  ]);
}
