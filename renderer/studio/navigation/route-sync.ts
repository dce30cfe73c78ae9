import type { Studio } from "../../core/page";
import { DEVICES_ROUTE, ROOT_ROUTE, type Route } from "./routes";
import type { SetDeviceSurface } from "./surfaces";

export interface RouteSync {
  showLandingRoute(message?: string, options?: { replace?: boolean }): void;
  /** Shows the page that fits the address and the connected devices. Returns false if that is the gate. */
  syncAppRoute(options?: { replace?: boolean }): Promise<boolean>;
  /** Follows a back or forward click that had to wait. Call it when Clean up mode ends. */
  resumeHeldRoute(): void;
}

export type Destination =
  "here" | "library" | "no-library" | "keyboard" | "home-library" | "local-3d-workspace" | "gate";

/** Returns where an address leads. */
export function destination(facts: {
  route: Route;
  libraryAccessible: boolean;
  /** True if the page of a mouse or headset is open and the address doesn't belong to another page. */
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

  /** Mice and headsets share the library's address. In the desktop app no page has its own address. */
  function onDevicePage(): boolean {
    const isOpen = ["mouse", "headset"].includes(state.deviceLibrary.view);
    return isOpen && (page.navigation.appRoutePath() === DEVICES_ROUTE || location.protocol === "file:");
  }

  async function syncAppRoute({ replace = true } = {}): Promise<boolean> {
    // Only the current page has the switch that ends Clean up mode, so keep it on screen.
    if (state.cleanupModeActive || state.cleanupModeBusy) {
      held = true;
      return true;
    }
    // If the user goes back or forward during a switch, follow the address once the switch has ended.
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
    // Keep showing the connection in progress, so that the Connect button can't start another one.
    if (page.connection.keyboardConnectionsInFlight() > 0)
      page.gate.setGateState("connecting", status, choosing);
    // Links within the gate, like its logo, also get here. Keep the error on screen.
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
