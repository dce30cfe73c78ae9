import { MouseError } from "../../devices/mouse/errors";
import type { MouseSession } from "../../devices/mouse/mouse-session";
import type { ExtendedLighting, MouseLighting, MouseSettings } from "../../devices/mouse/mouse-settings";
import type { MouseContext } from "./context";
import { differs } from "./profile-data";

export interface WriteOptions {
  /** Saves the result in the active profile. True by default. */
  save?: boolean;
  /** Reads the mouse after the write. True by default. */
  refreshAfter?: boolean;
  /**
   * The name of what is changed, if it isn't the label. A later change with the same name replaces one that is still
   * waiting.
   */
  replaces?: string;
  /**
   * Returns the settings with this change. They are used at once and until the write has ended. Change nothing else: if
   * the mouse switches to another onboard profile before the write, these are that one's settings.
   */
  shows?: (settings: MouseSettings) => MouseSettings;
}

export type LightingChange = Partial<Omit<MouseLighting, "extended">> & {
  extended?: Partial<ExtendedLighting>;
};

export interface WriteQueue {
  /**
   * Changes the mouse and reads its settings back. During another write, the change waits, and replaces an older one of
   * the same setting. Returns true if it was written or is waiting. Errors are shown, never thrown.
   */
  mutate(label: string, task: () => unknown, options?: WriteOptions): Promise<boolean>;
  /** Shows a change of the lighting at once, and writes it together with earlier ones. */
  changeLighting(change: LightingChange): Promise<boolean>;
  /** Reads all settings again. */
  refresh(options?: { message?: string }): Promise<boolean>;
  /**
   * Runs a task while no changes are written. Changes made during that time are written afterwards. Throws the task's
   * errors.
   */
  withoutWrites<Result>(message: string, task: () => Promise<Result>): Promise<Result>;
  /** Resolves when nothing is being written or read. */
  writesSettled(): Promise<void>;
  /** Drops waiting changes after the mouse was disconnected. They must not reach the next one. */
  dropWrites(): void;
  /**
   * Shows what the mouse has after a failed change. If it doesn't answer, it may have the change or not, so it is
   * disconnected. Once it is moved again, it connects by itself, is read and gets its profile.
   */
  readAfterFailure(mouse: MouseSession, error: unknown, message?: string): Promise<void>;
  /** Shows settings that were read, with the changes that are still waiting. */
  showReading(settings: MouseSettings, mouse: MouseSession): void;
  /** Returns the last settings read, whatever the page shows, or null without a mouse. */
  heldSettings(): MouseSettings | null;
}

interface Write {
  readonly label: string;
  readonly task: () => unknown;
  readonly options: WriteOptions;
}

export function createWriteQueue(context: MouseContext): WriteQueue {
  const { state, ports, texts, product, session, parts } = context;
  let waiting: Write[] = [];
  let held: MouseSettings | null = null;
  let settled: Promise<void> = Promise.resolve();
  let settle = () => {};

  const name = () => product().spec.displayName;

  function begin(message: string): void {
    state.busy = true;
    settled = new Promise((resolve) => {
      settle = resolve;
    });
    parts.renderConnection();
    parts.setActionMessage(message);
  }

  /** Starts the next waiting write. Controls keep their new values until the last one has ended. */
  function next(): void {
    const write = waiting.shift();
    if (write && session().connected) {
      void run(write);
      return;
    }
    waiting = [];
    state.busy = false;
    parts.render();
    settle();
  }

  function showReading(settings: MouseSettings, mouse: MouseSession): void {
    if (mouse !== session()) return;
    // If a mouse can't report its macros, its session remembers them.
    held = held && !mouse.hasMacro ? withUnreadActions(settings, held) : settings;
    state.settings = waiting.reduce((shown, { options }) => options.shows?.(shown) ?? shown, held);
  }

  async function run({ label, task, options }: Write): Promise<boolean> {
    const { save = true, refreshAfter = true } = options;
    const mouse = session();
    const saveProfile = () => {
      if (!save || mouse !== session()) return;
      ports.saveActiveProfile();
      parts.keepProfileSlot();
    };
    state.problem = "";
    parts.setActionMessage(`${label}…`);
    try {
      await task();
      if (refreshAfter) showReading(await mouse.readSettings(), mouse);
      saveProfile();
      parts.setActionMessage(`${label} · saved and read back`);
      ports.log(label, refreshAfter ? `Saved and verified on ${name()}.` : `Command sent to ${name()}.`);
      return true;
    } catch (error) {
      const message = texts.errorMessage(error);
      state.problem = `${message} Setting was not kept.`;
      parts.setActionMessage(state.problem);
      ports.log(`${label} failed`, message);
      if (refreshAfter && mouse.connected) {
        await readAfterFailure(mouse, error, state.problem);
        // An earlier write has saved the profile with this change, which was still waiting then.
        saveProfile();
      }
      return false;
    } finally {
      next();
    }
  }

  async function readAfterFailure(
    mouse: MouseSession,
    error: unknown,
    message = texts.errorMessage(error),
  ): Promise<void> {
    // Waiting for a sleeping mouse again would only delay the page.
    const isAsleep = error instanceof MouseError && error.details.asleep === true;
    const settings = isAsleep ? null : await mouse.readSettings({ fresh: true }).catch(() => null);
    if (settings) showReading(settings, mouse);
    if (settings || mouse !== session() || !mouse.connected) return;
    await mouse.disconnect();
    Object.assign(state, { lastConnectionAsleep: true, lastConnectionError: message });
    parts.setActionMessage(message);
  }

  const mutate: WriteQueue["mutate"] = async (label, task, options = {}) => {
    if (!session().connected || state.connecting) return false;
    const write = { label, task, options };
    state.settings = options.shows?.(state.settings) ?? state.settings;
    if (state.busy) {
      waiting = [...waiting.filter((other) => changed(other) !== changed(write)), write];
      return true;
    }
    begin(`${label}…`);
    return run(write);
  };

  async function writesSettled(): Promise<void> {
    while (state.busy) await settled;
  }

  return {
    mutate,
    writesSettled,
    readAfterFailure,
    showReading,
    heldSettings: () => held,

    dropWrites() {
      for (const { label } of waiting) ports.log(`${label} not saved`, `${name()} disconnected.`);
      waiting = [];
      // Changes that were shown but not written never reached the mouse.
      if (held) state.settings = held;
      held = null;
    },

    async changeLighting(change) {
      const shows = ({ lighting, ...settings }: MouseSettings): MouseSettings => ({
        ...settings,
        lighting: { ...lighting, ...change, extended: { ...lighting.extended, ...change.extended } },
      });
      const write = () => session().setDecorationLighting(state.settings.lighting);
      const fields = Object.keys({ ...change, ...change.extended });
      const written = mutate("Mouse lighting", write, { replaces: `Mouse lighting ${fields}`, shows });
      parts.renderLighting();
      return written;
    },

    async withoutWrites(message, task) {
      await writesSettled();
      begin(message);
      try {
        return await task();
      } finally {
        next();
      }
    },

    async refresh({ message = "Settings read from the mouse" } = {}) {
      const mouse = session();
      if (!mouse.connected || state.busy || state.connecting) return false;
      state.problem = "";
      begin(`Reading the verified ${name()} configuration…`);
      try {
        showReading(await mouse.readSettings({ fresh: true }), mouse);
        parts.setActionMessage(message);
        ports.log(`${name()} settings`, "Read and verified from hardware.");
        return true;
      } catch (error) {
        const reason = texts.errorMessage(error);
        state.problem = reason;
        parts.setActionMessage(reason);
        ports.log(`${name()} read failed`, reason);
        return false;
      } finally {
        next();
      }
    },
  };
}

function changed({ label, options }: Write): string {
  return options.replaces ?? label;
}

/** Adds macros and shortcuts that couldn't be read. They are still on the mouse if the button has the same action. */
function withUnreadActions({ buttons, ...settings }: MouseSettings, known: MouseSettings): MouseSettings {
  const isSame = (index: number) => !differs(known.buttons.assignments[index], buttons.assignments[index]);
  const complete = <Action>(read: readonly (Action | null)[], former: readonly (Action | null)[]) =>
    read.map((action, index) => action ?? (isSame(index) ? (former[index] ?? null) : null));
  return {
    ...settings,
    buttons: {
      ...buttons,
      shortcuts: complete(buttons.shortcuts, known.buttons.shortcuts),
      macros: complete(buttons.macros, known.buttons.macros),
    },
  };
}
