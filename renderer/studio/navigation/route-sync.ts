import type { Studio } from "../core/page";
import { DEVICES_ROUTE, ROOT_ROUTE, type Route } from "./routes";
import type { SetDeviceSurface } from "./surfaces";

export interface RouteSync {
  showLandingRoute(message?: string, options?: { replace?: boolean }): void;
  /** Shows what the address and the connected devices call for; false when that is the gate. */
  syncAppRoute(options?: { replace?: boolean }): Promise<boolean>;
  /** Whoever ends Clean up mode calls this: going back and forward waited for it. */
  resumeHeldRoute(): void;
}

export type Destination =
  "here" | "library" | "no-library" | "keyboard" | "home-library" | "local-3d-workspace" | "gate";

/** Where an address leads. */
export function destination(facts: {
  route: Route;
  libraryAccessible: boolean;
  /** The page of a mouse or headset is open, and the address isn't another one's. */
  onDevicePage: boolean;
  keyboardConnected: boolean;
  signedIn: boolean;
  local3dWorkspace: boolean;
}): Destination {
  if (facts.onDevicePage && facts.libraryAccessible) return "here";
  if (facts.route === DEVICES_ROUTE) return facts.libraryAccessible ? "library" : "no-library";
  if (facts.keyboardConnected) return "keyboard";
  if (facts.signedIn) return "home-library";
  return facts.local3dWorkspace ? "local-3d-workspace" : "gate";
}

export function createRouteSync({ state, dom, page }: Studio, setDeviceSurface: SetDeviceSurface): RouteSync {
  let held = false;

  function showLandingRoute(message = "Ready for WebHID", { replace = true } = {}): void {
    page.navigation.writeAppRoute(ROOT_ROUTE, { replace });
    setDeviceSurface("studio");
    page.gate.showConnectGate(message);
  }

  /** They share the library's address; in the desktop app no page has one. */
  function onDevicePage(): boolean {
    const isOpen = ["mouse", "headset"].includes(state.deviceLibrary.view);
    return isOpen && (page.navigation.appRoutePath() === DEVICES_ROUTE || location.protocol === "file:");
  }

  async function syncAppRoute({ replace = true } = {}): Promise<boolean> {
    // Its switch is the only control that works then, so it has to stay on screen.
    if (state.cleanupModeActive || state.cleanupModeBusy) {
      held = true;
      return true;
    }
    // Back and forward in the middle of a switch: the address counts as it is when the switch has ended.
    while (state.deviceLibrary.switching) await page.navigation.familySwitchSettled();

    const actions: Record<Destination, () => boolean | Promise<boolean>> = {
      here: () => true,
      library: () => page.hub.openDeviceHub(undefined, { historyMode: "none", promptAuth: false }),
      "no-library": () => gate("Sign in to view your devices"),
      keyboard: () => page.workspaces.showStudioWorkspace("Keyboard connected"),
      "home-library": () =>
        page.hub.openDeviceHub(undefined, { historyMode: replace ? "replace" : "push", promptAuth: false }),
      "local-3d-workspace": () => page.workspaces.showStudioWorkspace("Local test mode"),
      gate: () => gate(),
    };
    return actions[
      destination({
        route: page.navigation.appRoutePath(),
        libraryAccessible: page.hub.deviceHubIsAccessible(),
        onDevicePage: onDevicePage(),
        keyboardConnected: state.connected,
        signedIn: Boolean(state.auth.user),
        local3dWorkspace: page.modes.hasLocalRilo3dTestUnlock(),
      })
    ]();
  }

  function gate(message?: string): boolean {
    const { classList, dataset } = document.body;
    const status = dom.gateStatus.textContent ?? "";
    const choosing = dataset.gatePulse === "active";
    const refused = dataset.gatePhase === "error" && !classList.contains("is-studio-open");
    showLandingRoute(message);
    // What is being connected has the say, and the Connect button must not begin another connection.
    if (page.connection.keyboardConnectionsInFlight() > 0)
      page.gate.setGateState("connecting", status, choosing);
    // A link within the gate, like its logo, leads here too.
    else if (refused && !message) page.gate.setGateState("error", status);
    return false;
  }

  return {
    showLandingRoute,
    syncAppRoute,
    resumeHeldRoute() {
      if (!held || state.cleanupModeActive || state.cleanupModeBusy) return;
      held = false;
      void syncAppRoute();
    },
  };
}
