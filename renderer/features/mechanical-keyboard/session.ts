import type { MechanicalController } from "../../core/controllers";
import { pause } from "../../devices/hid/pause";
import { SerialQueue } from "../../devices/hid/serial-queue";
import type { MechanicalManager } from "../../devices/mechanical-manager";
import { familyForModel, familyRailItems } from "../../registry";
import type { MechanicalContext } from "./context";
import { differingFields } from "./hardware-read";
import { SETTING_NAMES } from "./keyboard-settings";
import { createMechanicalRuntime, keepEdits } from "./runtime";

export interface MechanicalSession
  extends Pick<
    MechanicalController,
    "attachManager" | "detachManager" | "forgetFormerModel" | "setBackgrounded" | "setTab"
  > {
  /** Redraws everything. */
  render(): void;
  /** Runs a write after all earlier ones. Two at once would read back each other's values. */
  inTurn<Result>(task: () => Result | Promise<Result>): Promise<Result>;
  /** Like `inTurn`. Until the task ends, the page doesn't ask the keyboard for its own changes. */
  duringHardwareSync<Result>(task: () => Result | Promise<Result>): Promise<Result>;
  isSyncingHardware(): boolean;
  /**
   * Returns whether lights or a profile are being written or the keyboard is being reset. What the keyboard reports
   * then is older than the page.
   */
  lightingEditPending(): boolean;
  /** Waits until the keyboard has the lights that the user has just changed, but not for long. */
  lightsWritten(): Promise<void>;
}

/** Interval for PRO boards, which don't report changes made with their own keys. */
const FOLLOW_MS = 1500;
/** Time for a change of the lights, from the last touch of a slider to the answer. */
const LIGHTS_WITHIN_MS = 1000;
/** Interval for the Mac/Windows switch. No board reports when it is moved. */
const MODE_SWITCH_MS = 2000;

export function createMechanicalSession(context: MechanicalContext): MechanicalSession {
  const { state, model, runtime, parts, ports } = context;
  const turns = new SerialQueue();
  let stopWatching = () => {};
  let hardwareSyncs = 0;

  const lightsAreChanging = () =>
    [parts.lightingProgress(), parts.knobLightingProgress()].some(
      ({ isWriting, revision, appliedRevision }) => isWriting || appliedRevision < revision,
    );
  const lightingEditPending = () =>
    state.profileBusy || hardwareSyncs > 0 || parts.isWritingKeyColors() || lightsAreChanging();

  function render(): void {
    parts.syncMacroMemoryFamily();
    parts.populateMacroActions();
    parts.renderKeyboard();
    parts.renderLighting();
    parts.renderSettings();
    parts.renderMacroEditor();
  }

  /** Reads the position of the switch. If the keyboard is disconnected or asleep, the connection handles that. */
  async function followModeSwitch(manager: MechanicalManager): Promise<void> {
    const isOpen = () => runtime.manager === manager && manager.hidDevice?.opened;
    if (!isOpen() || runtime.backgrounded || document.hidden || hardwareSyncs > 0) return;
    // Over the receiver, every request uses the keyboard's battery.
    if (manager.isReceiver && state.activeTab !== "settings") return;
    await manager.functionQueue;
    const config = await parts.readConfig(manager);
    if (!isOpen() || hardwareSyncs > 0) return;
    // This may be the first reading after the user has changed another setting on the keyboard.
    const changed = differingFields(SETTING_NAMES, runtime.config ?? {}, config).length > 0;
    parts.showConfig(config);
    if (!changed) return;
    render();
    ports.saveActiveProfile();
  }

  function watch(manager: MechanicalManager): void {
    const stops: (() => void)[] = [];
    // A simulated preview reports nothing.
    if (!manager.isPreview) {
      stops.push(manager.on("settingsChanged", parts.schedulePhysicalSettingsRefresh));
      if (model.isWireless()) stops.push(every(MODE_SWITCH_MS, () => followModeSwitch(manager)));
      if (model.firmware().isAskedForChanges) {
        stops.push(every(FOLLOW_MS, () => parts.followKeyboardChanges(manager)));
      }
    }
    stopWatching = () => {
      for (const stop of stops) stop();
      parts.cancelPhysicalSettingsRefresh();
      stopWatching = () => {};
    };
  }

  /** Drops edits for the previous keyboard. Writes that are running end on their own. */
  function dropPendingEdits(): void {
    void parts.cancelPendingKnobLightingApply();
    void parts.cancelPendingLightingApply();
    void parts.cancelPendingMacroSave();
    parts.clearPendingKeyColors();
    parts.stopRSeriesLightingPreview();
    parts.clearRSeriesPreviewPresses();
  }

  return {
    render,
    lightingEditPending,

    async lightsWritten() {
      const end = Date.now() + LIGHTS_WITHIN_MS;
      while (lightsAreChanging() && Date.now() < end) await pause(20);
    },

    isSyncingHardware: () => hardwareSyncs > 0,
    inTurn: (task) => turns.run(task),

    async duringHardwareSync(task) {
      hardwareSyncs += 1;
      try {
        return await turns.run(task);
      } finally {
        hardwareSyncs -= 1;
      }
    },

    forgetFormerModel() {
      dropPendingEdits();
      const { manager, backgrounded } = runtime;
      Object.assign(runtime, createMechanicalRuntime(), { manager, backgrounded });
      parts.syncMacroMemoryFamily();
      parts.showMacroStatus("On-board");
      ports.onSelectionChange(runtime.selected);
    },

    attachManager(opened) {
      const manager = opened as MechanicalManager;
      stopWatching();
      dropPendingEdits();
      parts.stopLivePreview();
      parts.restartRSeriesPreviewClock();
      runtime.manager = manager;
      runtime.hardware = null;
      runtime.livePreview = model.can("liveLightingPreview");
      runtime.macroSlot = 0;
      watch(manager);
      render();
    },

    /**
     * Disconnects the keyboard. The settings stay, so that the user can edit the profile, and the next connection
     * writes them.
     */
    detachManager() {
      stopWatching();
      runtime.macroData = Array.from(parts.macroImage());
      keepEdits(runtime);
      dropPendingEdits();
      runtime.manager = null;
      runtime.hardware = null;
      runtime.livePreview = false;
      parts.stopLivePreview();
      render();
    },

    setBackgrounded(backgrounded) {
      runtime.backgrounded = backgrounded;
      if (backgrounded) {
        parts.stopRSeriesLightingPreview();
        parts.stopLivePreview();
        return;
      }
      parts.syncRSeriesLightingPreview();
      if (runtime.livePreview && state.activeTab === "lighting") parts.scheduleLivePreview();
    },

    setTab(tab) {
      const sections = familyRailItems(familyForModel(state.layoutName));
      const shown = sections.some(({ id }) => id === tab) ? tab : "lighting";
      if (shown !== state.activeTab) runtime.selectedForColor = false;
      state.activeTab = shown;
      document.body.dataset.activeTab = shown;
      for (const button of document.querySelectorAll<HTMLElement>(".rail-button[data-rail-item]")) {
        button.classList.toggle("is-active", button.dataset.railItem === shown);
      }
      for (const panel of document.querySelectorAll<HTMLElement>(".panel[data-panel]")) {
        panel.classList.toggle("is-visible", panel.dataset.panel === shown);
      }
      if (shown === "lighting") parts.scheduleLivePreview();
      else parts.stopLivePreview();
      render();
    },
  };
}

/** Runs a task regularly, but never twice at once, even if the keyboard is slow. */
function every(milliseconds: number, task: () => Promise<void>): () => void {
  let running = false;
  const timer = setInterval(async () => {
    if (running) return;
    running = true;
    // A failed request is repeated next time.
    await task().catch(() => {});
    running = false;
  }, milliseconds);
  return () => clearInterval(timer);
}
