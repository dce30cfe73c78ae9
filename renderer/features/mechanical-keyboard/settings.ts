import { setText } from "../../core/texts";
import type {
  KeyboardSettings,
  MechanicalKeyboardConfig,
  MechanicalManager,
} from "../../devices/mechanical-manager";
import { rProFirmwareTarget } from "../../devices/r-pro-keyboard/r-pro-firmware";
import type { MechanicalContext } from "./context";
import { differingFields } from "./hardware-read";
import { SETTING_NAMES, SETTINGS, type Setting, storesSleepTimes } from "./keyboard-settings";
import { createPhysicalControls } from "./physical-controls";
import { readHeld, readUntilTaken } from "./read-back";
import { isOpen, keepEdits, withEdits } from "./runtime";

export interface SettingsPanel {
  renderSettings(): void;
  /** Writes settings. Throws an error that names the setting that the keyboard didn't accept. */
  writeVerifiedSettings(
    settings: KeyboardSettings,
    manager: MechanicalManager,
  ): Promise<MechanicalKeyboardConfig>;
}

export function createSettingsPanel(context: MechanicalContext): SettingsPanel {
  const { dom, model, runtime, ports, parts } = context;
  const renderPhysicalControls = createPhysicalControls(context);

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

  /** Lists the keyboard's sleep times, and the one that is set. */
  function listSleepTimes(
    select: HTMLSelectElement,
    seconds: number,
    otherTime: (seconds: number) => string,
  ): void {
    // A time that isn't on the list is only added for this keyboard.
    if (select.dataset.model !== model.key()) {
      select.dataset.model = model.key();
      const { sleepTimes } = model.firmware();
      select.replaceChildren(...sleepTimes.map(([value, label]) => new Option(label, String(value))));
    }
    if (![...select.options].some(({ value }) => value === String(seconds))) {
      const other = new Option(seconds === 0 ? "Off" : otherTime(seconds), String(seconds));
      // R Series boards have another value for Off. With 0, they haven't reported their time.
      other.disabled = seconds === 0;
      select.add(other);
    }
    const isStored = storesSleepTimes(runtime.config);
    select.disabled = !isStored;
    const reason = select.closest(".field-row")?.querySelector("small");
    if (reason) reason.hidden = isStored;
  }

  function show(name: Setting, value: number | boolean): void {
    const { control: id, otherTime } = SETTINGS[name];
    const control = dom[id];
    if (control instanceof HTMLSelectElement) {
      if (otherTime) listSleepTimes(control, Number(value), otherTime);
      control.value = String(value);
      ports.selectChanged(control);
    } else if (control.type === "checkbox") control.checked = Boolean(value);
    // Don't move a slider while the user drags it.
    else if (!control.matches(":active")) ports.ranges.setRangeValue(control, Number(value));
  }

  function renderValues(): void {
    const { config } = withEdits(runtime);
    if (!config) return;
    dom.proScanDelay.max = String(model.firmware().slowestScanDelay);
    for (const name of model.settings()) show(name, config[name] ?? 0);
  }

  function renderSettings(): void {
    renderNames();
    renderFacts();
    renderFirmware();
    for (const name of SETTING_NAMES) {
      const row = dom[SETTINGS[name].control].closest("label");
      if (row) row.hidden = !model.can(SETTINGS[name].needs);
    }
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
      const held = await readHeld(manager, error, () => parts.readConfig(manager)).catch(() => null);
      if (held) takeConfig(manager, held);
      // If only the answer was lost, the keyboard has the setting.
      if (!held || differingFields([setting], { [setting]: value }, held).length > 0) throw error;
    }
  }

  async function change(setting: Setting, value: number | boolean, shownAs: string): Promise<void> {
    const { manager } = runtime;
    const { settings } = runtime.underWay;
    Object.assign(settings, { [setting]: value });
    if (!manager) {
      keepEdits(runtime);
      renderSettings();
      return ports.saveActiveProfile();
    }
    try {
      await parts.duringHardwareSync(() => write(manager, setting, value));
      if (runtime.manager !== manager || !model.can("proSettings")) return;
      ports.log("Keyboard setting applied", `${SETTINGS[setting].label} · ${shownAs}`);
    } finally {
      // A newer change of the same setting is still shown. After a pulled cable, the profile keeps the change.
      if (settings[setting] === value && isOpen(manager)) delete settings[setting];
      // After a failure too: page and profile then have what the keyboard has.
      renderSettings();
      if (runtime.manager === manager) ports.saveActiveProfile();
    }
  }

  for (const name of SETTING_NAMES) {
    const control = dom[SETTINGS[name].control];
    control.addEventListener("change", () =>
      ports.runAction(control, () => change(name, chosen(control), chosenText(control))),
    );
    if (control instanceof HTMLInputElement && control.type === "range") {
      control.addEventListener("input", () => ports.ranges.updateRangeProgress(control));
    }
  }
  dom.mechanicalFactoryReset.addEventListener("click", () =>
    ports.runAction(dom.mechanicalFactoryReset, ports.factoryReset),
  );

  return { renderSettings, writeVerifiedSettings };
}

/** Returns what the user has chosen. */
function chosen(control: HTMLInputElement | HTMLSelectElement): number | boolean {
  const isSwitch = control instanceof HTMLInputElement && control.type === "checkbox";
  return isSwitch ? control.checked : Number(control.value);
}

/** Returns what the user has chosen, as the page shows it, such as "5 minutes". */
function chosenText(control: HTMLInputElement | HTMLSelectElement): string {
  if (control instanceof HTMLSelectElement) return control.selectedOptions[0]?.text ?? "";
  if (control.type === "checkbox") return control.checked ? "On" : "Off";
  return control.value;
}

function usbId(id: number): string {
  return id.toString(16).toUpperCase().padStart(4, "0");
}
