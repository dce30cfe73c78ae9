/*
 * Connects the page to a mouse, follows the events of its session and switches between models.
 * Connecting and changing the model run through one queue, while events arrive at any time and
 * update the shared state before the parts redraw. The `device` object is changed in place when
 * the model changes, so code that waits has to decide whether it means the session it began with
 * or the current one. `start` comes first, since it subscribes to the session and draws the page.
 */
import type { MouseController } from "../../core/controllers";
import { pause } from "../../devices/hid/pause";
import { SerialQueue } from "../../devices/hid/serial-queue";
import type { MouseEvent, MouseSession } from "../../devices/mouse/mouse-session";
import type { MouseContext, MouseWiring } from "./context";
import { defaultSettings } from "./default-settings";
import { lockPrimaryClick } from "./left-click-lock";
import { MOUSE_PRODUCTS, type MouseProduct, mouseProduct } from "./products";
import { modelState } from "./state";

export interface MouseConnection
  extends Pick<
    MouseController,
    | "connect"
    | "connected"
    | "connectionAsleep"
    | "connectionCancelled"
    | "connectionError"
    | "lostItsMouse"
    | "matchesCard"
    | "modelKey"
    | "open"
    | "selectModel"
    | "setBackgrounded"
    | "setVisible"
  > {
  /** Starts listening to the mouse. Call this once, when all parts exist. */
  start(): void;
  /** Returns whether the connected mouse was read in full, so that its settings may be saved in a profile. */
  wasRead(): boolean;
}

const RECEIVER_NOTICES_MS = 2000;

/** The model on the page, and its session. */
export interface MouseDevice {
  /**
   * The product and its session are replaced together, so they belong to the same model.
   */
  product: MouseProduct;
  session: MouseSession;
}

/**
 * Both the first model and later ones get their session here, so none is created without
 * `lockPrimaryClick`.
 */
function deviceFor(product: MouseProduct, ports: MouseWiring["ports"]): MouseDevice {
  return { product, session: lockPrimaryClick(product.createSession(ports), product) };
}

export function firstDevice(ports: MouseWiring["ports"]): MouseDevice {
  return deviceFor(MOUSE_PRODUCTS.PB318, ports);
}

export function createMouseConnection(context: MouseContext, device: MouseDevice): MouseConnection {
  const { state, ports, texts, parts } = context;
  // Does nothing at first, so that `listen` can call it before there is a subscription.
  let stopListening = () => {};
  /** Connections and changes of the model run one after the other, because each uses the session of the one before. */
  const turns = new SerialQueue();
  // Set while a connection is queued or running. A second `connect` then returns false instead of
  // queuing, and `lostItsMouse` gives up.
  let connecting: Promise<boolean> | null = null;
  let wasRead = false;

  // These are functions because `take` can replace the product; a stored string would go on naming
  // the former model.
  const name = () => device.product.spec.displayName;
  const modelKey = () => device.product.spec.modelKey;

  /** Forgets the facts about a disconnected mouse. The user's settings stay on the page and in the profile. */
  function forgetDevice(): void {
    wasRead = false;
    parts.forgetProfile();
    const { identity, connection, battery, version, password = [] } = defaultSettings(device.product);
    state.settings = { ...state.settings, identity, connection, battery, version, password };
  }

  /**
   * Reads the mouse again after the user has switched the onboard profile on it. If that fails, it is disconnected,
   * because the settings on the page belong to the former one.
   */
  async function readOtherSlot(slot: number | null): Promise<void> {
    const { session } = device;
    // Kept to compare by identity. If another object is held after the writes have settled, the
    // mouse was read back in the meantime.
    const before = parts.heldSettings();
    await parts.writesSettled();
    const held = parts.heldSettings();
    if (!before || !held) return;
    // A change was read back meanwhile, but perhaps still on the former onboard profile.
    if (held !== before && held.hardwareProfile === slot) return;
    state.problem = "";
    await parts.withoutWrites(`Reading the verified ${name()} configuration…`, async () => {
      try {
        parts.showReading(await session.readSettings(), session);
      } catch (error) {
        ports.log(`${name()} read failed`, texts.errorMessage(error));
        await parts.readAfterFailure(session, error);
      }
    });
    // A failed reading can end in a disconnection, and then there is nothing to announce or
    // follow.
    if (!session.connected) return;
    parts.setActionMessage("Settings read from the mouse");
    parts.followSlot();
  }

  const handlers: { [Type in MouseEvent["type"]]?: (event: Extract<MouseEvent, { type: Type }>) => void } = {
    waking() {
      const message = `Waiting for ${name()}… move the mouse to wake it.`;
      parts.setActionMessage(message);
      ports.onWaking(message);
      // The status line is only on one panel.
      if (!state.connecting) ports.log(`Waiting for ${name()}`, "Move the mouse to wake it.");
    },
    awake: () => parts.setActionMessage(`${name()} is awake · reading settings…`),

    battery({ level, charging }) {
      state.settings.battery = { level, charging: Boolean(charging), voltage: null };
      parts.renderBattery();
    },

    status({ route }) {
      const { left, right } = state.settings.buttons.trigger;
      left.route = route.left;
      right.route = route.right;
      parts.renderTriggerRoutes();
    },

    dpi({ profile, stage, x, y }) {
      // `readOtherSlot` runs up to its first `await` before the loop below starts, so it has noted
      // which settings were held. The loop then writes the new profile number into that same
      // object, which is why `readOtherSlot` can't go by the number alone and also checks that the
      // object was replaced.
      if (profile !== state.settings.hardwareProfile) void readOtherSlot(profile);
      // The shown and the held settings may be one object or two, and nothing may be held. The set
      // avoids updating one object twice, and the check skips null.
      for (const settings of new Set([state.settings, parts.heldSettings()])) {
        if (!settings) continue;
        settings.hardwareProfile = profile;
        settings.currentDpiStage = stage;
        const record = settings.dpiStages[stage];
        // A null axis means that the event brought no value for it, so the known one stays.
        if (record && x !== null) record.x = x;
        if (record && y !== null) record.y = y;
      }
      parts.renderSettings();
    },

    profile: ({ profile }) => void readOtherSlot(profile),

    disconnect() {
      // Writes are dropped in every case, even during a probe, because the session they were meant
      // for is gone.
      parts.dropWrites();
      // A quick attempt closes the session of a sleeping mouse itself. The page showed no
      // connection before, so it has nothing to update.
      if (state.probing) return;
      forgetDevice();
      // While the connection moves from one interface of the mouse to the next, it keeps the lock.
      if (!state.connecting) ports.releaseHidTabLock();
      if (!state.connecting) parts.setActionMessage(`${name()} disconnected`);
      ports.onConnectionChange();
      parts.render();
    },
  };

  function listen(): void {
    // Ends the former subscription first. Otherwise events from the previous model's session would
    // change the state of the new one.
    stopListening();
    stopListening = device.session.subscribe((event: MouseEvent) => {
      // Events without a handler are ignored.
      (handlers[event.type] as ((event: MouseEvent) => void) | undefined)?.(event);
    });
  }

  async function disconnect(): Promise<void> {
    await device.session.disconnect();
    ports.releaseHidTabLock();
    parts.setActionMessage(`${name()} HID session closed`);
  }

  function announce(request: boolean): void {
    state.lastConnectionError = "";
    state.lastConnectionCancelled = false;
    parts.renderConnection();
    parts.setActionMessage(request ? `Choose ${name()} in the browser device dialog` : `Opening ${name()}…`);
  }

  // Returns false so that a failed attempt can report its reason and end in one statement.
  function refuse(reason: string): false {
    state.lastConnectionError = reason;
    parts.setActionMessage(reason);
    return false;
  }

  /** Tries devices that the page may already use before showing the browser's device list. */
  async function openDevice(request: boolean, wanted: HIDDevice | undefined): Promise<HIDDevice | null> {
    const { session } = device;
    // Only a request without a given device tries the known ones first. A failure there is
    // swallowed, because the browser's list still follows. Without a request, the second call
    // alone does the work and shows no list.
    const known = request && !wanted ? await session.connect({ request: false }).catch(() => null) : null;
    return known ?? session.connect({ request, device: wanted ?? null });
  }

  async function tryToConnect(
    request: boolean,
    wanted: HIDDevice | undefined,
    quick: boolean,
  ): Promise<boolean> {
    const { session } = device;
    // A quick attempt stays silent until the mouse has answered, so repeated attempts on a
    // sleeping mouse don't change the page's text.
    if (!quick) announce(request);
    // A change that the former mouse was disconnected from must not go on with this one.
    if (!session.connected) await parts.writesSettled();
    // The lock is taken before any device is opened. If the attempt ends without a connection,
    // `connect` releases it.
    if (!(await ports.acquireHidTabLock())) {
      return refuse(`Close the other Orvanta Studio tab before connecting ${name()}.`);
    }
    if (!(await openDevice(request, wanted))) {
      state.lastConnectionCancelled = true;
      return refuse(`No ${name()} configuration interface was selected`);
    }
    if (quick) {
      // Not every session can tell whether its mouse is awake. One without `isAwake` goes straight
      // on to the reading.
      if (session.isAwake && !(await session.isAwake())) {
        state.lastConnectionAsleep = true;
        // Must be set for the whole of the disconnection, since the disconnect handler checks it.
        state.probing = true;
        await session.disconnect().catch(() => {});
        state.probing = false;
        return false;
      }
      announce(request);
    }
    const settings = await session.readSettings({ fresh: true });
    // The mouse can vanish during the reading. Without this check, settings of a mouse that is
    // gone would be shown as verified.
    if (!session.connected) throw new Error(`${name()} disconnected`);
    ports.forgetShownProfile();
    parts.showReading(settings, session);
    // Set only after a complete reading, and cleared when the mouse disconnects.
    wasRead = true;
    ports.rememberPeripheral({ peripheralType: "mouse", modelKey: modelKey(), displayName: name() });
    ports.onConnectionChange();
    parts.setActionMessage(`${name()} connected · settings verified`);
    const { vendorId = 0, productId = 0 } = session.descriptor() ?? {};
    ports.log(`${name()} connected`, [vendorId, productId].map(usbId).join(":"));
    return true;
  }

  async function connect(request: boolean, wanted: HIDDevice | undefined, quick: boolean): Promise<boolean> {
    const { session } = device;
    state.connecting = true;
    state.lastConnectionAsleep = false;
    try {
      return await tryToConnect(request, wanted, quick);
    } catch (error) {
      const reason = texts.errorMessage(error);
      // Anything can be thrown, also null, so the name and details are read from an empty object
      // in that case.
      const { name: kind, details } = (error ?? {}) as { name?: string; details?: { asleep?: unknown } };
      state.lastConnectionCancelled = kind === "NotFoundError";
      state.lastConnectionAsleep = Boolean(details?.asleep);
      ports.log(`${name()} connection failed`, reason);
      // An error while closing is ignored, so that the reason for the failed attempt is the one
      // reported.
      await session.disconnect().catch(() => {});
      return refuse(state.lastConnectionCancelled ? "Chooser closed · no device was changed" : reason);
    } finally {
      // The disconnect handler leaves the lock alone while `state.connecting` is true, so a failed
      // attempt has to release it here.
      if (!session.connected) ports.releaseHidTabLock();
      state.connecting = false;
      parts.render();
    }
  }

  /** Switches to another model, with a new session and a new state. */
  function take(product: MouseProduct): void {
    // Changes the existing object, because the functions in this file hold on to it. `listen` has
    // to follow, as it subscribes to the session that `device` has at that moment.
    Object.assign(device, deviceFor(product, ports));
    listen();
    ports.forgetShownProfile();
    // The state is also changed in place, since other parts keep a reference to it.
    Object.assign(state, modelState(product), { lastConnectionError: "", lastConnectionAsleep: false });
    parts.closeControlPopover();
    parts.stopMacroRecording();
    parts.setSkin(parts.storedSkin(modelKey()), { persist: false });
    parts.syncViewer();
    parts.render();
    parts.setSection(state.section);
  }

  async function changeTo(product: MouseProduct): Promise<true> {
    // Choosing the model that is already on the page keeps its session and settings.
    if (product === device.product) return true;
    if (device.session.connected) {
      // The last changes belong on the mouse that is being left.
      await parts.writesSettled();
      await disconnect();
    }
    take(product);
    return true;
  }

  async function selectModel(wanted: string): Promise<boolean> {
    const product = mouseProduct(wanted);
    // An unknown key returns false without waiting for the queue. A known one waits for a running
    // connection to end.
    return product !== undefined && turns.run(() => changeTo(product));
  }

  return {
    wasRead: () => wasRead && device.session.connected,
    connected: () => device.session.connected,
    connectionError: () => state.lastConnectionError,
    connectionCancelled: () => state.lastConnectionCancelled,
    connectionAsleep: () => state.lastConnectionAsleep,

    // Returns true if the session is open but the mouse no longer answers through it. It checks at
    // once and again after two seconds, and gives up if a connection begins or the session closes
    // in between. A check that fails with an error counts as awake, so it alone doesn't cause a
    // reconnection.
    async lostItsMouse() {
      const { session } = device;
      if (!session.isAwake) return false;
      await parts.writesSettled();
      // The receiver notices the cable only after a moment.
      for (const wait of [0, RECEIVER_NOTICES_MS]) {
        await pause(wait);
        if (connecting || !session.connected) return false;
        if (!(await session.isAwake().catch(() => true))) return true;
      }
      return false;
    },

    modelKey,
    selectModel,

    start() {
      listen();
      parts.setSkin(parts.storedSkin(modelKey()), { persist: false });
      parts.render();
    },

    async connect({ request = true, device: wanted, quick = false } = {}) {
      if (connecting) return false;
      // Assigned before the first `await`, so a second call made right after this one already sees
      // it.
      connecting = turns.run(() => connect(request, wanted, quick));
      try {
        return await connecting;
      } finally {
        connecting = null;
      }
    },

    async open({ modelKey: wanted, skin }) {
      if (!(await selectModel(wanted))) return false;
      // A finish that the model doesn't have is ignored, and the stored one that `take` set, or
      // the current one, stays.
      if (skin in device.product.spec.viewer.models) parts.setSkin(skin);
      state.visible = true;
      parts.syncViewer();
      parts.setSection(state.section);
      parts.render();
      return true;
    },

    matchesCard(wanted, skin = "") {
      // A finish that the viewer doesn't know can't tell two cards apart, so then only the model
      // and the connection decide.
      const isOwnSkin = !(skin in device.product.spec.viewer.models) || skin === state.skin;
      return device.session.connected && wanted === modelKey() && isOwnSkin;
    },

    setVisible(visible) {
      state.visible = visible;
      // Leaving the page ends the popover and a macro recording, but the mouse stays connected.
      if (!visible) {
        parts.closeControlPopover();
        parts.stopMacroRecording();
      }
      parts.syncViewer();
    },

    setBackgrounded(backgrounded, options) {
      state.backgrounded = backgrounded;
      parts.suspendViewer(backgrounded, options);
    },
  };
}

/**
 * Pads to the usual four hexadecimal digits: 93 becomes "005d".
 */
function usbId(number: number): string {
  return number.toString(16).padStart(4, "0");
}
