import type { Studio } from "../core/page";
import { bindAll } from "./bind";

export function bindGate(studio: Studio): void {
  const { dom, page } = studio;
  bindAll(studio, [
    [dom.gateConnectButton, "click", () => page.connectFromLanding()],
    [dom.gateAutoButton, "click", () => page.connectDevice(true)],
    [dom.autoConnectButton, "click", () => page.connectDevice(true)],
    [dom.connectButton, "click", () => page.connectDevice(false)],
  ]);
}
