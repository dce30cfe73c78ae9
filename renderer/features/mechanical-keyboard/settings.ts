import { setText } from "../../core/texts";
import type {
  KeyboardSettings,
  MechanicalKeyboardConfig,
  MechanicalManager,
} from "../../devices/mechanical-manager";
import { rProFirmwareTarget } from "../../devices/r-pro-keyboard/r-pro-firmware";
import type { MechanicalContext } from "./context";
import type { SleepTimes } from "./firmwares";
import { differingFields } from "./hardware-read";
import { storesSleepTimes } from "./keyboard-settings";
import { createPhysicalControls } from "./physical-controls";
import { readUntilTaken } from "./read-back";
import { isOpen, withEdits } from "./runtime";

export interface SettingsPanel {
  renderSettings(): void;
  /** Writes settings. Throws an error that names the setting that the keyboard didn't accept. */
  writeVerifiedSettings(
    settings: KeyboardSettings,
    manager: MechanicalManager,
  ): Promise<MechanicalKeyboardConfig>;
}

type Setting = keyof KeyboardSettings;

const LABELS: Readonly<Record<Setting, string>> = {
  autoSleepTime: "Auto sleep",
  deepSleepTime: "Deep sleep",
  nKeyRollover: "N-key rollover",
  macMode: "Mac mode",
  winLock: "Win key lock",
  scanDelay: "Key delay",
};

export function createSettingsPanel(context: MechanicalContext): SettingsPanel {
  const { dom, model, runtime, ports, parts } = context;
  const renderPhysicalControls = createPhysicalControls(context);

  const switches = [
    [dom.proNKeyRollover, "nKeyRollover"],
    [dom.proMacMode, "macMode"],
    [dom.proWinLock, "winLock"],
  ] as const;

  function renderNames(): void {
    const name = model.label();
    setText(dom.mechanicalModelName, name);
    setText(dom.mechanicalSettingsModel, name);
    dom.mechanicalStage.ariaLabel = `${name} mechanical keyboard`;
    dom.mechanicalKeyboardCanvas.ariaLabel = `${name} keyboard layout`;
    dom.mechanicalLightModes.ariaLabel = `${name} lighting effects`;
  }

  function renderFacts(): void {
    const firmware = Number.parseFloat(String(runtime.config?.firmware));
    setText(dom.mechanicalSettingsFirmware, Number.isNaN(firmware) ? "—" : runtime.config?.firmware);
    const device = runtime.manager?.hidDevice;
    const usb = device && [device.vendorId, device.productId].map(usbId).join(":");
    setText(dom.mechanicalSettingsUsb, device ? `${device.productName || model.label()} · ${usb}` : "—");
  }

  /** Shows what is missing for firmware updates of these boards, which the studio can't do yet. */
  function renderFirmware(): void {
    const target = rProFirmwareTarget(model.key());
    dom.rProFirmware.hidden = !model.firmware().hasUpdateNote;
    dom.rProFirmwareUpdate.hidden = !target;
    setText(
      dom.rProFirmwareStatus,
      target
        ? `Version ${target.version} · Browser update support. Hardware validation pending.`
        : "Software firmware updates are not supported on VO61R PRO.",
    );
    const isPreview = runtime.manager?.isPreview;
    setText(
      dom.rProFirmwareUpdate,
      isPreview ? "Connect keyboard to update" : "Awaiting hardware validation",
    );
  }

  function showSleepTime(
    select: HTMLSelectElement,
    times: SleepTimes,
    seconds: number,
    otherLabel: (seconds: number) => string,
  ): void {
    // A time that isn't on the list is only added for this keyboard.
    if (select.dataset.model !== model.key()) {
      select.dataset.model = model.key();
      select.replaceChildren(...times.map(([value, label]) => new Option(label, String(value))));
    }
    if (![...select.options].some(({ value }) => value === String(seconds))) {
      const other = new Option(seconds === 0 ? "Off" : otherLabel(seconds), String(seconds));
      // R Series boards have another value for that. With 0, they haven't reported their time.
      other.disabled = seconds === 0;
      select.add(other);
    }
    select.value = String(seconds);
    const isStored = storesSleepTimes(runtime.config);
    select.disabled = !isStored;
    const reason = select.closest(".field-row")?.querySelector("small");
    if (reason) reason.hidden = isStored;
    ports.selectChanged(select);
  }

  function renderValues(): void {
    const { config } = withEdits(runtime);
    if (!config) return;
    const { sleepTimes, slowestScanDelay } = model.firmware();
    if (model.can("softwareSleep")) {
      const { autoSleepTime = 0 } = config;
      showSleepTime(dom.mechanicalSleepTime, sleepTimes, autoSleepTime, (seconds) => `${seconds} seconds`);
    }
    if (!model.can("proSettings")) return;
    for (const [input, setting] of switches) input.checked = Boolean(config[setting]);
    dom.proScanDelay.max = String(slowestScanDelay);
    // Don't move the slider while the user drags it.
    if (!dom.proScanDelay.matches(":active")) {
      ports.ranges.setRangeValue(dom.proScanDelay, config.scanDelay ?? 0);
    }
    const { deepSleepTime = 0 } = config;
    const inMinutes = (seconds: number) => `${Math.round(seconds / 60)} minutes`;
    showSleepTime(dom.proDeepSleepTime, sleepTimes, deepSleepTime, inMinutes);
  }

  function renderSettings(): void {
    renderNames();
    renderFacts();
    renderFirmware();
    const sleepField = dom.mechanicalSleepTime.closest<HTMLElement>(".field-row");
    if (sleepField) sleepField.hidden = !model.can("softwareSleep");
    dom.proPerformanceSettings.hidden = !model.can("proSettings");
    dom.mechanicalFactoryReset.hidden = !model.can("factoryReset");
    renderValues();
    renderPhysicalControls();
  }

  async function writeVerifiedSettings(
    settings: KeyboardSettings,
    manager: MechanicalManager,
  ): Promise<MechanicalKeyboardConfig> {
    const fields = Object.keys(settings);
    const { autoSleepTime } = settings;
    if (model.can("proSettings")) await manager.updateSettings?.(settings);
    else if (autoSleepTime !== undefined) await manager.setAutoSleepTime(autoSleepTime);
    return readUntilTaken(
      // Older R Series firmware accepts a sleep time, but never reports it.
      async () => ({ ...settings, ...(await parts.readConfig(manager)) }),
      (config) => differingFields(fields, settings, config),
      ([field]) =>
        `${model.label()} ${model.can("proSettings") ? field : "auto-sleep"} setting did not verify.`,
    );
  }

  function takeConfig(manager: MechanicalManager, config: MechanicalKeyboardConfig): void {
    if (runtime.manager === manager) parts.showConfig(config);
  }

  /** Writes only this setting, so that quick changes of several don't undo each other. */
  async function write(manager: MechanicalManager, setting: Setting, value: number | boolean): Promise<void> {
    if (runtime.manager !== manager) return;
    try {
      takeConfig(manager, await writeVerifiedSettings({ [setting]: value }, manager));
    } catch (error) {
      const held = await parts.readConfig(manager).catch(() => null);
      if (held) takeConfig(manager, held);
      // If only the answer was lost, the keyboard has the setting.
      if (!held || differingFields([setting], { [setting]: value }, held).length > 0) throw error;
    }
  }

  async function change(setting: Setting, value: number | boolean): Promise<void> {
    const { manager } = runtime;
    if (!manager) return renderSettings();
    const { settings } = runtime.underWay;
    Object.assign(settings, { [setting]: value });
    try {
      await parts.inEditTurn(() => parts.duringHardwareSync(() => write(manager, setting, value)));
      if (runtime.manager !== manager || !model.can("proSettings")) return;
      const shown = typeof value === "number" ? value : value ? "On" : "Off";
      ports.log("Keyboard setting applied", `${LABELS[setting]} · ${shown}`);
    } finally {
      // A newer change of the same setting is still shown. After a pulled cable, the profile keeps the change.
      if (settings[setting] === value && isOpen(manager)) delete settings[setting];
      // After a failure too: page and profile then have what the keyboard has.
      renderSettings();
      if (runtime.manager === manager) ports.saveActiveProfile();
    }
  }

  function onChange(
    control: HTMLInputElement | HTMLSelectElement,
    setting: Setting,
    value: () => number | boolean,
  ): void {
    control.addEventListener("change", () => ports.runAction(control, () => change(setting, value())));
  }

  for (const [input, setting] of switches) onChange(input, setting, () => input.checked);
  for (const [control, setting] of [
    [dom.mechanicalSleepTime, "autoSleepTime"],
    [dom.proDeepSleepTime, "deepSleepTime"],
    [dom.proScanDelay, "scanDelay"],
  ] as const) {
    onChange(control, setting, () => Number(control.value));
  }
  dom.proScanDelay.addEventListener("input", () => ports.ranges.updateRangeProgress(dom.proScanDelay));
  dom.mechanicalFactoryReset.addEventListener("click", () =>
    ports.runAction(dom.mechanicalFactoryReset, ports.factoryReset),
  );

  return { renderSettings, writeVerifiedSettings };
}

function usbId(id: number): string {
  return id.toString(16).toUpperCase().padStart(4, "0");
}
