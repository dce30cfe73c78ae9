/*
 * Connects the headset, keeps the device lock in step with that connection, and redraws the
 * workspace when either changes. An attempt takes the lock, opens the device, reads its
 * capabilities and ends with a redraw, whether it worked or not. The session is the source of
 * truth for being connected, while the shared state carries the flags for attempts in progress and
 * the reason for the last failure. Other parts are reached through `parts`, so `start` has to wait
 * until they all exist.
 */
import type { HeadsetController } from "../../core/controllers";
import { errorMessage, setText } from "../../core/texts";
import { OV_CORDA_MODEL_KEY } from "../../registry";
import type { HeadsetContext } from "./context";
import { hexId } from "./texts";

export interface HeadsetConnection
  extends Pick<
    HeadsetController,
    | "backgroundBlocker"
    | "connect"
    | "connected"
    | "matchesCard"
    | "open"
    | "reconnect"
    | "setBackgrounded"
    | "setVisible"
  > {
  disconnect(): Promise<void>;
  /**
   * Draws everything that depends on the connection or on the settings read. Every operation with the headset ends with
   * this.
   */
  renderConnection(): void;
  /** Draws the workspace for the first time. */
  start(): void;
}

const SETTING_RUNS = "Wait for the current OV Corda setting to finish before hiding Studio.";

export function createConnection({ dom, ports, state, session, parts }: HeadsetContext): HeadsetConnection {
  // Asks the session each time instead of keeping a flag, so an unplugged headset counts as gone
  // at once.
  const connected = () => Boolean(session.device?.opened);
  // The latest attempt, kept after it has ended. `reconnect` waits for it, and a finished one or
  // null doesn't hold it up.
  let running: Promise<boolean> | null = null;

  session.subscribe(({ type }) => {
    // During an attempt the lock stays, because `connectNow` decides at its end whether to release
    // it.
    if (type === "disconnect" && !state.connecting) ports.releaseHidTabLock();
    if (type === "connect" || type === "disconnect") renderConnection();
  });

  function renderConnection(): void {
    const isConnected = connected();
    dom.ovCordaWorkspace?.classList.toggle("is-connected", isConnected);
    dom.ovCordaConnectionBadge?.classList.toggle("is-connected", isConnected);
    setText(dom.ovCordaConnectionLabel, isConnected ? "Connected" : "Disconnected");
    dom.ovCordaNotice.hidden = isConnected;
    setText(
      dom.ovCordaNoticeText,
      state.connectionProblem || "OV Corda isn't connected. Plug in its USB dongle.",
    );
    dom.ovCordaConnectButton.disabled = state.connecting;
    parts.renderProtocolState();
    parts.renderWindowsAudio();
    parts.renderEqualizer();
    ports.onConnectionChange();
  }

  // Keeps the reason in the state so that later redraws still show it, until the next attempt
  // clears it. Returning false lets callers refuse and return in one statement.
  function refuse(reason: string): false {
    state.connectionProblem = reason;
    parts.setActionMessage(reason);
    return false;
  }

  async function tryToConnect(request: boolean, device: HIDDevice | undefined): Promise<boolean> {
    parts.setActionMessage(
      request ? "Choose OV Corda in the device dialog" : "Checking previously approved devices…",
    );
    // The lock comes before any access to the device, so two windows don't both open the headset.
    if (!(await ports.acquireHidTabLock())) {
      const reason = "Close the other Orvanta Studio window before connecting OV Corda.";
      ports.log("OV Corda not connected", reason);
      return refuse(reason);
    }
    const descriptor = await (device ? session.open(device) : session.connect({ request }));
    if (!descriptor) {
      return refuse(
        request ? "No OV Corda dongle selected" : "Open Devices and select OV Corda to approve it in Studio",
      );
    }
    ports.forgetShownProfile();
    parts.resetProtocolState();
    parts.setActionMessage("Connected · official capability query is ready");
    const ids = [descriptor.vendorId, descriptor.productId].map((id) => hexId(id, 4)).join(":");
    ports.log("OV Corda connected", ids);
    void ports.rememberPeripheral({
      peripheralType: "headset",
      modelKey: OV_CORDA_MODEL_KEY,
      displayName: parts.displayName(),
    });
    await parts.readCapabilities();
    // A profile may have been chosen just before. The page doesn't show its settings any more.
    ports.forgetShownProfile();
    // The headset may have been unplugged while its capabilities were read, so success is checked
    // again here.
    return connected();
  }

  async function connect({ request = true, device }: { request?: boolean; device?: HIDDevice } = {}) {
    // `connectNow` sets this flag before it first waits, so even a second call right after the
    // first is refused. It also leaves `running` pointing at the real attempt.
    if (state.connecting) return false;
    running = connectNow(request, device);
    return running;
  }

  async function connectNow(request: boolean, device: HIDDevice | undefined): Promise<boolean> {
    state.connecting = true;
    state.connectionProblem = "";
    renderConnection();
    try {
      return await tryToConnect(request, device);
    } catch (error) {
      // An error with this name counts as the user closing the list, so it gets a calm message and
      // no log entry.
      if (error instanceof Error && error.name === "NotFoundError") {
        return refuse("Chooser closed · no device was changed");
      }
      const reason = errorMessage(error);
      ports.log("OV Corda connection failed", reason);
      return refuse(reason);
    } finally {
      // A failed attempt must not keep other windows out. The flag is cleared before the redraw,
      // which would otherwise leave the Connect button disabled.
      if (!connected()) ports.releaseHidTabLock();
      state.connecting = false;
      renderConnection();
    }
  }

  // Goes through the port rather than the local `connect`, because the port also brings the
  // headset together with its profile.
  dom.ovCordaConnectButton.addEventListener("click", () => void ports.connect());

  return {
    connect,
    connected,
    renderConnection,

    start() {
      parts.setSkin(ports.rememberedSkin());
      parts.setActionMessage(state.actionMessage);
      renderConnection();
    },

    async disconnect() {
      // A failure to close is logged and swallowed, so the lock is still released and the page
      // still reset.
      await session
        .disconnect()
        .catch((error) => ports.log("OV Corda disconnect failed", errorMessage(error)));
      ports.releaseHidTabLock();
      parts.resetProtocolState();
      parts.setActionMessage("HID session closed · Windows audio remains available");
      renderConnection();
    },

    async open({ skin }) {
      state.visible = true;
      parts.setSkin(skin);
      parts.setView("profile");
      parts.setSection("sound");
      parts.syncViewer();
      renderConnection();
      // Windows can take seconds for this, and the browser opens its device list only shortly after a click.
      void parts.refreshEqualizer();
      if (!connected()) await connect({ request: false });
    },

    async reconnect() {
      // The headset may have been plugged in while the browser's device list was open.
      await running;
      // Stays set after `connecting` has ended, so Studio can't be hidden while the equalizer's
      // activation is being completed.
      state.reconnecting = true;
      try {
        const isBack = connected() || (await connect({ request: false }));
        if (isBack) await parts.completeEqualizerActivation();
        return isBack;
      } finally {
        state.reconnecting = false;
        renderConnection();
      }
    },

    matchesCard(modelKey, skin = "") {
      // Without a finish, the model alone decides. With one, it has to be the finish now shown.
      return connected() && modelKey === OV_CORDA_MODEL_KEY && (!skin || skin === state.skin);
    },

    setVisible(visible) {
      // Hiding the workspace stops the microphone, but showing it again doesn't restart it.
      state.visible = visible;
      if (!visible) parts.stopMicrophone();
      parts.syncViewer();
    },

    setBackgrounded(backgrounded, options) {
      state.backgrounded = backgrounded;
      if (backgrounded) parts.stopMicrophone();
      parts.suspendViewer(backgrounded, options);
    },

    backgroundBlocker() {
      const { equalizer, protocol, windowsAudio } = state;
      // The first reason that applies is returned, so an installation is named even if a
      // connection is also in progress. An empty string means that Studio may be hidden.
      if (equalizer.installing) {
        return "Finish installing the OV Corda audio driver before hiding Studio.";
      }
      if (state.connecting || state.reconnecting) {
        return "Wait for OV Corda to finish connecting before hiding Studio.";
      }
      const isBusy = protocol.busy || windowsAudio.busy || parts.volumeWriteActive() || equalizer.busy;
      return isBusy ? SETTING_RUNS : "";
    },
  };
}
