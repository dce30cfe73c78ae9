/*
 * Binds the connect buttons of the gate and the rest of Studio. Both automatic buttons pass true
 * to connectDevice, and the ordinary connect button passes false.
 */
import { bindAll } from "../../core/bind";
import type { Studio } from "../../core/page";
import { connectFromLanding } from "../hub/device-hub";

export function bindGate(studio: Studio): void {
  const { dom, page } = studio;
  bindAll(studio, [
    [dom.gateConnectButton, "click", () => connectFromLanding(studio)],
    [dom.gateAutoButton, "click", () => page.connection.connectDevice(true)],
    [dom.autoConnectButton, "click", () => page.connection.connectDevice(true)],
    [dom.connectButton, "click", () => page.connection.connectDevice(false)],
  ]);
}
