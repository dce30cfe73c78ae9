import type { DesktopBridge, EqualizerState } from "../../core/desktop-bridge";
import { errorMessage, setText } from "../../core/texts";
import type { HeadsetContext } from "./context";
import { driverView } from "./driver-view";
import { endpointHelp } from "./endpoint-help";
import {
  EQUALIZER_LIMIT,
  equalizerPreset,
  hasAllBands,
  isEqualizerPreset,
  normalizedBands,
  OV_CORDA_EQ_PRESETS,
  sameBands,
} from "./equalizer-presets";
import { oneAtATime } from "./one-at-a-time";

export interface HeadsetEqualizer {
  /** Reads the equalizer. Returns true if it can be changed. Does nothing while another operation runs. */
  refreshEqualizer(options?: { announce?: boolean }): Promise<boolean>;
  /** Like `refreshEqualizer`, but waits for running operations. */
  readEqualizer(options?: { announce?: boolean }): Promise<boolean>;
  setEqualizerEnabled(enabled: boolean): Promise<boolean>;
  setEqualizerBand(band: number, level: number): Promise<boolean>;
  /** Chooses a preset and switches the equalizer on. */
  setEqualizerPreset(name: string): Promise<boolean>;
  /** Runs a task that uses the driver, without any other at the same time. */
  withEqualizer<Result>(task: () => Promise<Result>): Promise<Result>;
  /** Shows the state that the driver has returned. */
  applyEqualizerState(answer: EqualizerState): void;
  equalizerIsReady(): boolean;
  renderEqualizer(): void;
}

type EqualizerSettings = Pick<EqualizerState, "enabled" | "bands">;
/** Some of the settings. `bands` has the changed levels by their band. */
type EqualizerChange = { enabled?: boolean; bands?: Readonly<Record<number, number>> };
type EqualizerBridge = DesktopBridge["headsetEqualizer"];

/** Creates the equalizer, an effect of the headset's Windows driver. The page shows what the driver has read back. */
export function createHeadsetEqualizer({
  dom,
  ports,
  state,
  desktop,
  parts,
}: HeadsetContext): HeadsetEqualizer {
  const panel = state.equalizer;
  const bridge = desktop.headsetEqualizer;
  const operations = oneAtATime(panel, renderEqualizer);
  const sliders = document.querySelectorAll<HTMLInputElement>("[data-corda-eq-band]");
  const presets = document.querySelectorAll<HTMLButtonElement>("[data-corda-eq-preset]");

  /** The user's changes that the driver doesn't have yet. */
  let wanted: EqualizerChange | null = null;
  /** Number of changes since the last write began. */
  let choices = 0;
  /** The slider that the user is dragging. */
  let dragged: { band: number; level: number } | null = null;

  const shown = (): EqualizerSettings => ({
    enabled: wanted?.enabled ?? panel.enabled,
    bands: Object.assign([...panel.bands], wanted?.bands),
  });
  const equalizerIsReady = () => bridge !== undefined && panel.supported && panel.writable;

  function renderEqualizer(): void {
    const isReady = equalizerIsReady();
    const view = driverView(panel, {
      hasEqualizer: bridge !== undefined,
      hasInstaller: desktop.headsetDriver !== undefined,
      isConnected: parts.connected(),
    });
    dom.ovCordaEqUnavailable.hidden = isReady;
    dom.ovCordaEqControls.hidden = !isReady;
    setText(dom.ovCordaEqDriverStatus, view.status);
    setText(dom.ovCordaEqDriverHelp, view.help);
    const button = dom.ovCordaEqInstallButton;
    button.hidden = !view.button;
    button.disabled = panel.busy;
    if (view.button) setText(button, view.button);

    const { enabled, bands } = shown();
    dom.ovCordaEqEnabled.checked = enabled;
    dom.ovCordaEqEnabled.disabled = !isReady;
    for (const [band, slider] of sliders.entries()) {
      drawBand(slider, dragged?.band === band ? dragged.level : (bands[band] ?? 0));
      slider.disabled = !isReady || !enabled;
    }
    const preset = dragged ? "custom" : equalizerPreset(bands);
    for (const button of presets) {
      const name = button.dataset.cordaEqPreset;
      button.classList.toggle("is-active", name === preset);
      button.ariaPressed = String(name === preset);
      // Users can't choose "custom", but it isn't dimmed while it is active.
      button.disabled = !isReady || (name === "custom" && preset !== name);
    }
  }

  function applyEqualizerState(answer: EqualizerState): void {
    panel.supported = Boolean(answer.supported);
    panel.writable = Boolean(answer.writable);
    panel.enabled = Boolean(answer.enabled);
    panel.bands = normalizedBands(answer.bands);
    panel.isRead = equalizerIsReady() && hasAllBands(answer.bands);
    // A profile without an equalizer gets the driver's, even if the headset is unplugged before the next save.
    if (panel.isRead) state.profile.equalizer ??= { enabled: panel.enabled, bands: [...panel.bands] };
    panel.reason = String(answer.reason ?? "");
  }

  const problem = () => endpointHelp(panel.reason) || "OV Corda equalizer is unavailable";

  async function read({ getState }: EqualizerBridge, announce: boolean): Promise<boolean> {
    try {
      applyEqualizerState(await getState());
      const isReady = equalizerIsReady();
      if (isReady) {
        Object.assign(panel, { installStatus: "", awaitingActivation: false, restartRequired: false });
      }
      if (announce) parts.setActionMessage(isReady ? "Equalizer refreshed" : problem());
      return isReady;
    } catch (error) {
      Object.assign(panel, { supported: false, writable: false, isRead: false, reason: "" });
      panel.error = errorMessage(error);
      if (announce) parts.setActionMessage(panel.error);
      return false;
    }
  }

  const refreshEqualizer: HeadsetEqualizer["refreshEqualizer"] = async ({ announce = false } = {}) => {
    if (!bridge || panel.busy) {
      renderEqualizer();
      return false;
    }
    panel.error = "";
    return parts.track(readAndRestore(bridge, announce));
  };

  /**
   * Reads the equalizer. On the first read, restores the profile's settings if the driver has others: a newly installed
   * driver is flat, and the next save would copy that into the profile.
   */
  async function readAndRestore(driver: EqualizerBridge, announce: boolean): Promise<boolean> {
    const kept = panel.isRead ? null : state.profile.equalizer;
    const isReady = await operations.run(() => read(driver, announce));
    // A profile that is being applied brings its own levels.
    const isHeld = kept?.enabled === panel.enabled && sameBands(kept.bands, panel.bands);
    if (isReady && kept && !isHeld && !ports.profileBusy()) await setEqualizer(kept);
    return isReady;
  }

  /** Writes the settings. `isKept` checks what the driver has read back. */
  async function write(
    change: (driver: EqualizerBridge) => Promise<EqualizerState>,
    isKept: () => boolean,
  ): Promise<boolean> {
    if (!bridge || panel.busy) return false;
    let failure = "";
    const isDone = await operations.run(async () => {
      try {
        // The change may have waited while the headset was away for a moment.
        if (!equalizerIsReady() && !(await read(bridge, false))) throw new Error(problem());
        applyEqualizerState(await change(bridge));
        return isKept();
      } catch (error) {
        failure = errorMessage(error);
        return false;
      }
    });
    if (!failure) return isDone;
    // The driver may have the change, although its answer came too late.
    if ((await refreshEqualizer()) && isKept()) return true;
    parts.setActionMessage(failure);
    ports.log("Equalizer not changed", failure);
    return false;
  }

  const setEqualizerEnabled = (enabled: boolean) =>
    write(
      (driver) => driver.setEnabled(enabled),
      () => panel.enabled === enabled,
    );

  const setEqualizerBand = async (band: number, level: number) =>
    (panel.enabled || !equalizerIsReady()) &&
    write(
      (driver) => driver.setBand(band, level),
      () => panel.bands[band] === level,
    );

  const setEqualizerPreset = async (name: string) =>
    isEqualizerPreset(name) &&
    write(
      (driver) => driver.setState(true, [...OV_CORDA_EQ_PRESETS[name]]),
      () => panel.enabled && equalizerPreset(panel.bands) === name,
    );

  const setEqualizer = ({ enabled, bands }: EqualizerSettings) =>
    write(
      (driver) => driver.setState(enabled, [...bands]),
      () => panel.enabled === enabled && sameBands(panel.bands, bands),
    );

  /**
   * Shows a change at once and writes it. The driver takes about a second for each write, so changes made during one
   * are written together afterwards.
   */
  async function choose(choice: EqualizerChange, change: () => Promise<boolean>): Promise<boolean> {
    // A profile that is loading may switch the equalizer off before this change is written.
    const isLoading = ports.profileBusy();
    const latest = { ...wanted, ...choice, bands: { ...wanted?.bands, ...choice.bands } };
    wanted = latest;
    dragged = null;
    choices += 1;
    renderEqualizer();
    const isKept = await operations.change(() => {
      const isAlone = choices === 1 && !isLoading;
      choices = 0;
      return isAlone ? change() : setEqualizer(shown());
    });
    if (wanted === latest) wanted = null;
    renderEqualizer();
    return isKept;
  }

  dom.ovCordaEqEnabled.addEventListener("change", () => {
    const enabled = dom.ovCordaEqEnabled.checked;
    parts.keep(
      { part: "equalizer.enabled", value: enabled },
      choose({ enabled }, () => setEqualizerEnabled(enabled)),
    );
  });
  for (const [band, slider] of sliders.entries()) {
    slider.addEventListener("input", () => {
      const level = Number(slider.value);
      // A slider dragged back to its old value changes nothing, and the browser fires no change event.
      dragged = level === shown().bands[band] ? null : { band, level };
      renderEqualizer();
    });
    slider.addEventListener("change", () => {
      const level = Number(slider.value);
      parts.keep(
        { part: `equalizer.bands.${band}`, value: level },
        choose({ bands: { [band]: level } }, () => setEqualizerBand(band, level)),
      );
    });
  }
  for (const button of presets) {
    const name = button.dataset.cordaEqPreset;
    if (!isEqualizerPreset(name)) continue;
    button.addEventListener("click", () => {
      const settings = { enabled: true, bands: OV_CORDA_EQ_PRESETS[name] };
      parts.keep(
        { part: "equalizer", value: settings },
        choose(settings, () => setEqualizerPreset(name)),
      );
    });
  }

  return {
    refreshEqualizer,
    setEqualizerEnabled,
    setEqualizerBand,
    setEqualizerPreset,
    applyEqualizerState,
    equalizerIsReady,
    renderEqualizer,

    async readEqualizer(options) {
      while (panel.busy) await operations.idle();
      return refreshEqualizer(options);
    },

    async withEqualizer(task) {
      while (panel.busy) await operations.idle();
      return operations.run(task);
    },
  };
}

function drawBand(slider: HTMLInputElement, level: number): void {
  if (Number(slider.value) !== level) slider.value = String(level);
  slider.style.setProperty("--eq-progress", `${((level + EQUALIZER_LIMIT) / (2 * EQUALIZER_LIMIT)) * 100}%`);
  const text = level > 0 ? `+${level}` : String(level);
  setText(slider.closest("label")?.querySelector(".eq-band-value"), text);
}
