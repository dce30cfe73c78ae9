import type { GamepadMode, GamepadTransition } from "../../studio/core/state/gamepad";
import type { GamepadContext } from "./context";
import type { DeviceMode } from "./device-mode";
import type { Overlay } from "./overlay";

const GAMEPAD_TRANSITION_TIMEOUT_MS = 120_000;
const RECONNECT_DELAY_MS = 700;
const RECONNECT_RETRY_DELAY_MS = 1500;
/** For what has just come onto the bus. */
const ARRIVAL_DELAY_MS = 100;
const RECONNECT_MAX_ATTEMPTS = 6;
/** So often it may be absent before a permission that was given once counts as lost. */
const PATIENT_ATTEMPTS = 2;
const NOT_FOUND = {
  title: "Plug the keyboard in",
  detail:
    "Studio can't find it. If its cable is connected, press the button below and pick the keyboard from the list.",
};
/** A keyboard that hasn't left the bus by then has ignored the command. */
const LEAVES_WITHIN_MS = 10_000;

/** A change of the USB mode takes the keyboard off the bus and brings it back as another device. */
export interface Transitions {
  /** Begins one, in place of one that runs. What is given is written when the keyboard is back. */
  armGamepadTransition(
    mode: GamepadMode,
    options?: Partial<Pick<GamepadTransition, "applyPreset" | "updates" | "layer" | "persist" | "standard">>,
  ): void;
  activeGamepadTransition(): GamepadTransition | null;
  clearGamepadTransition(): void;
  /** The browser lets the page use the keyboard in this mode. */
  rememberApprovedMode(mode: GamepadMode): void;
  /** Looks for the keyboard a little later, several times if need be. To be called when something arrives, too. */
  scheduleGamepadReconnect(): void;
  /** Lets the person choose the keyboard: the browser takes it for one that it doesn't know. */
  approveReturnedKeyboard(): Promise<void>;
}

export function createTransitions(
  { state, page, dom }: GamepadContext,
  { gamepadModeFromDevice, gamepadModeLabel }: DeviceMode,
  { setGamepadOverlayPhase }: Overlay,
  render: () => void,
): Transitions {
  /** Ends the waiting for a keyboard that ignores the command, or never comes back. */
  let watch: ReturnType<typeof setTimeout> | undefined;
  /** Other keyboards on the desk, which must not be taken for the one that returns. */
  let bystanders: Promise<readonly HIDDevice[]> = Promise.resolve([]);
  /** The browser lets the page use the keyboard in these. */
  const approvedModes = new Set<GamepadMode | "">();

  const openDevice = () => (page.core.hasDevice() ? (state.manager?.hidDevice ?? null) : null);

  function activeGamepadTransition(): GamepadTransition | null {
    const { gamepadTransition: transition } = state;
    return transition && Date.now() <= transition.expiresAt ? transition : null;
  }

  function clearGamepadTransition(): void {
    state.gamepadTransition = null;
    clearTimeout(watch);
    if (state.gamepadReconnectTimer) clearTimeout(state.gamepadReconnectTimer);
    state.gamepadReconnectTimer = null;
  }

  function fail({ mode, firmwareFinalize }: GamepadTransition, detail: string): void {
    clearGamepadTransition();
    state.gamepadMode = gamepadModeFromDevice() || "disabled";
    state.gamepadMessage = detail;
    setGamepadOverlayPhase("error", { mode, detail });
    page.core.log("Mode switch did not finish", detail);
    if (firmwareFinalize) page.firmware?.markFirmwareControllerSetupError(detail);
  }

  /** The keys that were to be written are on the page already, and the keyboard has others. */
  async function showKeysOfKeyboard(): Promise<void> {
    for (const layer of ["default", "fn"] as const) await page.keymap.reloadKeyMap(layer);
    render();
  }

  function watchDeparture(transition: GamepadTransition, device: HIDDevice | null): void {
    watch = setTimeout(() => {
      if (device && openDevice() === device) {
        fail(transition, "The keyboard did not restart its USB link. Try again.");
        void showKeysOfKeyboard();
        void page.live.syncLiveTriggerTest();
      } else {
        watch = setTimeout(() => lapse(transition), transition.expiresAt - Date.now());
      }
    }, LEAVES_WITHIN_MS);
  }

  function lapse(transition: GamepadTransition): void {
    // It has come at the last moment, and its connection does the rest.
    if (page.core.hasDevice()) {
      clearGamepadTransition();
      return;
    }
    fail(transition, "The keyboard did not come back. Unplug it, plug it in again and connect it.");
    page.connection.handleHeKeyboardDisconnect();
  }

  /** The connection finishes the transition itself, unless it isn't the mode that was asked for. */
  function settleReturn(transition: GamepadTransition): void {
    if (state.gamepadTransition !== transition || !page.core.hasDevice()) return;
    const label = gamepadModeLabel(gamepadModeFromDevice());
    fail(transition, `The keyboard came back in ${label} mode. Try again.`);
    render();
  }

  async function returnedKeyboard(): Promise<HIDDevice | null> {
    const others = await bystanders;
    const approved = await navigator.hid.getDevices();
    const returned = approved.filter(
      (device) =>
        page.identity.isStudioConfigDevice(device) &&
        gamepadModeFromDevice(device) !== "" &&
        !others.includes(device),
    );
    return returned[0] ?? null;
  }

  async function lookForKeyboard(): Promise<void> {
    state.gamepadReconnectTimer = null;
    const transition = activeGamepadTransition();
    if (!transition || page.core.hasDevice()) return;
    const keyboard = await returnedKeyboard();
    if (keyboard && (await page.connection.openApprovedDevice(keyboard, state.layoutName))) {
      settleReturn(transition);
      return;
    }
    if (activeGamepadTransition() !== transition || page.core.hasDevice()) return;
    const { mode, reconnectAttempts = 0 } = transition;
    // It was open in this mode before, so there is hardly a permission missing, but its cable.
    const isKnown = approvedModes.has(mode);
    if (isKnown && reconnectAttempts >= PATIENT_ATTEMPTS) {
      state.gamepadMessage = "Keyboard not found · plug it in";
      setGamepadOverlayPhase("approve", { mode, ...NOT_FOUND });
    } else if (!isKnown) {
      state.gamepadMessage = `${gamepadModeLabel(mode)} selected · press Connect once to approve the new USB mode`;
      setGamepadOverlayPhase("approve", { mode });
    }
    transition.reconnectAttempts = reconnectAttempts + 1;
    if (transition.reconnectAttempts < RECONNECT_MAX_ATTEMPTS) scheduleGamepadReconnect();
  }

  function scheduleGamepadReconnect(): void {
    const transition = activeGamepadTransition();
    if (!transition) return;
    const waiting = state.gamepadReconnectTimer;
    if (waiting) clearTimeout(waiting);
    const pause = transition.reconnectAttempts ? RECONNECT_RETRY_DELAY_MS : RECONNECT_DELAY_MS;
    state.gamepadReconnectTimer = setTimeout(lookForKeyboard, waiting ? ARRIVAL_DELAY_MS : pause);
  }

  return {
    activeGamepadTransition,
    clearGamepadTransition,
    rememberApprovedMode: (mode) => void approvedModes.add(mode),
    scheduleGamepadReconnect,

    armGamepadTransition(mode, options = {}) {
      clearGamepadTransition();
      const transition: GamepadTransition = {
        applyPreset: false,
        updates: [],
        layer: state.layer,
        persist: true,
        standard: false,
        ...options,
        mode,
        expiresAt: Date.now() + GAMEPAD_TRANSITION_TIMEOUT_MS,
      };
      state.gamepadTransition = transition;
      const device = openDevice();
      approvedModes.add(gamepadModeFromDevice(device));
      bystanders = navigator.hid.getDevices().then((devices) => devices.filter((other) => other !== device));
      watchDeparture(transition, device);
    },

    async approveReturnedKeyboard() {
      const { gamepadTransitionConnectButton: button } = dom;
      const { phase } = state.gamepadOverlay;
      if (phase !== "approve" || button.disabled) return;
      const transition = activeGamepadTransition();
      button.disabled = true;
      page.gate.showGamepadHidChooserBeacon();
      try {
        await page.connection.connectReturnedBoard(state.layoutName);
        if (transition) settleReturn(transition);
      } finally {
        page.gate.settleGamepadHidChooserBeacon();
        if (state.gamepadOverlay.phase === "approve") button.disabled = false;
      }
    },
  };
}
