import type { GamepadTransition } from "../../core/state/gamepad";
import type { GamepadMode } from "../../devices/he-keyboard/controller-modes";
import type { GamepadContext } from "./context";
import type { DeviceMode } from "./device-mode";
import type { Overlay } from "./overlay";

const GAMEPAD_TRANSITION_TIMEOUT_MS = 120_000;
const RECONNECT_DELAY_MS = 700;
const RECONNECT_RETRY_DELAY_MS = 1500;
/** Gives a device that was just plugged in time to get ready. */
const ARRIVAL_DELAY_MS = 100;
const RECONNECT_MAX_ATTEMPTS = 6;
/** Number of failed searches after which a keyboard that was approved before counts as unplugged. */
const PATIENT_ATTEMPTS = 2;
const NOT_FOUND = {
  title: "Plug the keyboard in",
  detail:
    "Studio can't find it. If its cable is connected, press the button below and pick the keyboard from the list.",
};
/** Time after which a keyboard that is still connected counts as having ignored the command. */
const LEAVES_WITHIN_MS = 10_000;

/** Changes of the USB mode. They disconnect the keyboard, which then returns as a different device. */
export interface Transitions {
  /**
   * Starts a change and replaces any that is running. The options say what to write when the keyboard has reconnected.
   */
  armGamepadTransition(
    mode: GamepadMode,
    options?: Partial<Pick<GamepadTransition, "applyPreset" | "updates" | "layer" | "persist" | "standard">>,
  ): void;
  activeGamepadTransition(): GamepadTransition | null;
  clearGamepadTransition(): void;
  /** Notes that the browser lets the page use the keyboard in this mode. */
  rememberApprovedMode(mode: GamepadMode): void;
  /**
   * Looks for the keyboard after a short pause, several times if necessary. Call this when a device is plugged in, too.
   */
  scheduleGamepadReconnect(): void;
  /** Lets the user choose the keyboard, which the browser treats as a new device. */
  approveReturnedKeyboard(): Promise<void>;
}

export function createTransitions(
  { state, page, dom }: GamepadContext,
  { gamepadModeFromDevice, gamepadModeLabel }: DeviceMode,
  { setGamepadOverlayPhase }: Overlay,
  render: () => void,
): Transitions {
  /** Timer that ends the change if the keyboard ignores the command or doesn't return. */
  let watch: ReturnType<typeof setTimeout> | undefined;
  /** Other connected keyboards. They must not be mistaken for the returning one. */
  let bystanders: Promise<readonly HIDDevice[]> = Promise.resolve([]);
  /** Modes in which the browser lets the page use the keyboard. */
  const approvedModes = new Set<GamepadMode | "">();

  /** The change whose keyboard the user didn't pick from the browser's list. */
  let missed: GamepadTransition | null = null;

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

  /** Reads the keys again. The page already shows those that were going to be written. */
  async function showKeysOfKeyboard(): Promise<void> {
    for (const layer of ["default", "fn"] as const) await page.keymap.reloadKeyMap(layer);
    render();
  }

  async function watchDeparture(transition: GamepadTransition, device: HIDDevice | null): Promise<void> {
    // The command is sent after earlier changes. If the keyboard has left by then, this fails.
    await page.keymap.inKeyMapTurn(() => {}).catch(() => {});
    if (state.gamepadTransition !== transition) return;
    watch = setTimeout(() => {
      if (device && openDevice() === device) {
        fail(transition, "The keyboard didn't switch modes. Try again.");
        void showKeysOfKeyboard();
        void page.live.syncLiveTriggerTest();
      } else {
        watch = setTimeout(() => lapse(transition), transition.expiresAt - Date.now());
      }
    }, LEAVES_WITHIN_MS);
  }

  function lapse(transition: GamepadTransition): void {
    // The keyboard has reconnected at the last moment, and its connection does the rest.
    if (page.core.hasDevice()) {
      clearGamepadTransition();
      return;
    }
    fail(
      transition,
      "The keyboard didn't reconnect. Unplug it, plug it in again, then choose Connect Device.",
    );
    page.connection.handleHeKeyboardDisconnect();
  }

  /**
   * Reports a keyboard that returned in the wrong mode. In the right one, the connection has already finished the
   * change.
   */
  function settleReturn(transition: GamepadTransition): void {
    if (state.gamepadTransition !== transition || !page.core.hasDevice()) return;
    const label = gamepadModeLabel(gamepadModeFromDevice());
    fail(transition, `The keyboard reconnected in ${label} mode. Try again.`);
    render();
  }

  /**
   * Returns a keyboard that has changed to the wanted mode. After a few searches, returns one of this model in any mode,
   * because it may have ignored the command. Before that, it is probably another one that was just plugged in.
   */
  async function returnedKeyboard({
    mode,
    reconnectAttempts = 0,
  }: GamepadTransition): Promise<HIDDevice | null> {
    const others = await bystanders;
    const approved = await navigator.hid.getDevices();
    const returned = approved.filter(
      (device) =>
        page.identity.isStudioConfigDevice(device) &&
        gamepadModeFromDevice(device) !== "" &&
        !others.includes(device),
    );
    const changed = returned.find((device) => gamepadModeFromDevice(device) === mode);
    if (changed || reconnectAttempts < PATIENT_ATTEMPTS) return changed ?? null;
    return (
      returned.find((device) => page.identity.studioConfigDeviceMatchesModel(device, state.layoutName)) ??
      null
    );
  }

  function showNotFound(mode: GamepadMode): void {
    state.gamepadMessage = "Keyboard not found · plug it in";
    setGamepadOverlayPhase("approve", { mode, ...NOT_FOUND });
  }

  async function lookForKeyboard(): Promise<void> {
    state.gamepadReconnectTimer = null;
    const transition = activeGamepadTransition();
    if (!transition || page.core.hasDevice()) return;
    const keyboard = await returnedKeyboard(transition);
    if (keyboard && (await page.connection.openApprovedDevice(keyboard, state.layoutName))) {
      settleReturn(transition);
      return;
    }
    if (activeGamepadTransition() !== transition || page.core.hasDevice()) return;
    const { mode, reconnectAttempts = 0 } = transition;
    // If the keyboard was open in this mode before, its cable is the likely cause, not a missing permission.
    const isKnown = approvedModes.has(mode);
    if (missed === transition || (isKnown && reconnectAttempts >= PATIENT_ATTEMPTS)) showNotFound(mode);
    else if (!isKnown) {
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
      void watchDeparture(transition, device);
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
        if (!transition || activeGamepadTransition() !== transition) return;
        settleReturn(transition);
        // An unplugged keyboard looks like one without permission, but the user has seen the browser's list.
        if (page.core.hasDevice()) return;
        missed = transition;
        showNotFound(transition.mode);
      } finally {
        page.gate.settleGamepadHidChooserBeacon();
        if (state.gamepadOverlay.phase === "approve") button.disabled = false;
      }
    },
  };
}
