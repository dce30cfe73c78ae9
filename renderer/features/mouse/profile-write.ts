/*
 * Brings a mouse to a wanted set of settings by sending only the values that differ from a fresh
 * reading. A session that has `applyDesiredSettings` does the whole job itself. Otherwise the
 * settings are read, the wanted DPI stage is fitted to the mouse, and the functions in `PARTS` run
 * one after another on one shared `Write`. Each part checks for itself what the mouse supports and
 * skips the rest without an error. A call that throws ends the sequence, with the earlier parts
 * already sent.
 */
import type { DebounceKind, MouseSession, MouseSide } from "../../devices/mouse/mouse-session";
import type { ButtonAction, MouseOption, MouseSettings } from "../../devices/mouse/mouse-settings";
import type { MouseContext } from "./context";
import type { MouseProduct } from "./products";
import { differs } from "./profile-data";

interface Write {
  mouse: MouseSession;
  product: MouseProduct;
  /** The settings that were just read. Those on the page may not be written yet. */
  held: MouseSettings;
  /**
   * The DPI stage count and current stage are already fitted to the mouse. Everything else is as
   * the profile has it, so a part must check support before it writes.
   */
  wanted: MouseSettings;
  /** Returns true unless the mouse says that it lacks the option. */
  offers: (option: MouseOption) => boolean;
}

/**
 * Writes these settings to the mouse, but only the differences. Throws if the mouse refuses any. In both cases, the
 * page then shows the mouse's settings.
 */
export async function writeProfile(context: MouseContext, wanted: MouseSettings): Promise<void> {
  const { session, parts } = context;
  // Taken once, so that the writes, the reading shown and the error handling all concern the same
  // mouse, even if `session()` returns another one later.
  const mouse = session();
  try {
    parts.showReading(await writeDifferences(mouse, context.product(), wanted), mouse);
  } catch (error) {
    // A mouse that is gone can't be read again. The error reaches the caller either way, so a
    // failed write never looks like a finished one.
    if (mouse.connected) await parts.readAfterFailure(mouse, error);
    throw error;
  }
}

/** Returns the settings that the mouse has afterwards. */
async function writeDifferences(
  mouse: MouseSession,
  product: MouseProduct,
  wanted: MouseSettings,
): Promise<MouseSettings> {
  // This path gets the settings unfitted, and none of the parts below run.
  if (mouse.applyDesiredSettings) return mouse.applyDesiredSettings(wanted);
  const held = await mouse.readSettings();
  const offers = (option: MouseOption) => held.optional[option] !== false;
  const write: Write = { mouse, product, held, wanted: fitted(held, wanted, product), offers };
  // One at a time, because the order matters. `held` isn't updated in between, so each part
  // compares with the state before the first write.
  for (const part of PARTS) await part(write);
  // Read again instead of returning `wanted`, because parts may have skipped values that the mouse
  // doesn't support.
  return mouse.readSettings();
}

/** The parts of a profile, in the order in which they are written. */
const PARTS: readonly ((write: Write) => Promise<void>)[] = [
  writeReportRate,
  writeDpi,
  writeClicks,
  writeDebounce,
  writeButtons,
  writeSensor,
  writePower,
  writeExtras,
  writeReceiver,
];

/**
 * Keeps the DPI stage within the stages that the mouse will have. If a mouse has a fixed count of
 * 5 and the profile has 7 stages with stage 6 active, the count stays 5, and since 6 isn't below
 * 5, the mouse's own stage stays active.
 */
function fitted(held: MouseSettings, wanted: MouseSettings, { spec }: MouseProduct): MouseSettings {
  const dpiStageCount =
    spec.capabilities.configurableDpiStages === false ? held.dpiStageCount : wanted.dpiStageCount;
  // The integer check also rejects a missing stage or NaN.
  const isStage = Number.isInteger(wanted.currentDpiStage) && wanted.currentDpiStage < dpiStageCount;
  const currentDpiStage =
    isStage && wanted.currentDpiStage >= 0 ? wanted.currentDpiStage : held.currentDpiStage;
  return { ...wanted, dpiStageCount, currentDpiStage };
}

async function writeReportRate({ mouse, product, held, wanted }: Write): Promise<void> {
  const { reportRate } = wanted;
  // Without a list of rates, only the connection's maximum below limits the choice.
  const isOffered = product.spec.pollingRates?.includes(reportRate) ?? true;
  if (reportRate === held.reportRate || !isOffered || reportRate > held.identity.maxReportRate) return;
  await mouse.setPollRate(reportRate);
}

/**
 * Writes the stage count, the stages and the active stage in an order that never leaves the active
 * stage outside the count. Going from stage 4 of 5 to stage 1 of 3, stage 1 is selected before the
 * count shrinks. Going from stage 1 of 3 to stage 4 of 5, the count grows first and stage 4 is
 * selected last.
 */
async function writeDpi({ mouse, product, held, wanted }: Write): Promise<void> {
  const { spec } = product;
  const { currentDpiStage, dpiStageCount, dpiStages } = wanted;
  const selectStage = async () => {
    if (currentDpiStage === held.currentDpiStage) return;
    await mouse.setCurrentDpiStage(currentDpiStage);
    // That has switched the stage on, but some mice can have an active stage that is off.
    const isOff = dpiStages[currentDpiStage]?.enabled === false;
    // The loop below can't do this, because it compares with the reading from before the stage was
    // switched on. Unlike with `offers`, the mouse must explicitly have the option here.
    if (isOff && held.optional.dpiStageEnable) await mouse.setDpiStage(currentDpiStage, { enabled: false });
  };
  // The active stage must always exist.
  const isCut = held.currentDpiStage >= dpiStageCount;
  if (isCut) await selectStage();
  if (dpiStageCount !== held.dpiStageCount) await mouse.setDpiStageCount(dpiStageCount);
  for (const [index, { x, y, ...stage }] of dpiStages.entries()) {
    const former = held.dpiStages[index];
    // If the mouse's number of stages can be changed, it only has the ones in use.
    const isMissing = index >= dpiStageCount || former?.supported === false;
    if (!former || (spec.capabilities.configurableDpiStages === true && isMissing)) continue;
    // Where colors can't be set, the mouse's own is used, so that a color in the profile never
    // causes a write.
    const color = spec.capabilities.dpiColors === false ? former.color : stage.color;
    // A stage without `enabled` counts as on, here and in the comparison below.
    const next = { x, y, color, enabled: stage.enabled !== false };
    if (differs({ ...former, enabled: former.enabled !== false }, next)) await mouse.setDpiStage(index, next);
  }
  if (!isCut) await selectStage();
}

async function writeClicks({ mouse, held, wanted, offers }: Write): Promise<void> {
  const operations = { left: "leftOperation", right: "rightOperation" } as const;
  for (const side of ["left", "right"] satisfies MouseSide[]) {
    const operation = wanted.buttons[operations[side]];
    if (operation !== held.buttons[operations[side]] && offers("buttonOperations")) {
      await mouse.setButtonOperation(side, operation);
    }
    const former = held.buttons.trigger[side];
    const { point, fastEnabled, fastPower, sound, tactilePower } = wanted.buttons.trigger[side];
    // Only the trigger values depend on this. The click operation above has its own option and is
    // written regardless.
    if (!former.supported) continue;
    if (point !== former.point) await mouse.setButtonTrigger(side, point);
    if (differs(former, { fastEnabled, fastPower })) {
      await mouse.setButtonFastTrigger(side, fastEnabled, fastPower);
    }
    if (differs(former, { sound, tactilePower })) await mouse.setButtonTactile(side, sound, tactilePower);
  }
}

async function writeDebounce({ mouse, held, wanted, offers }: Write): Promise<void> {
  // The keys are the kinds that `setDebounce` takes. The values name both the setting and the
  // option that must be offered.
  const fields = { press: "debouncePress", release: "debounceRelease", wheel: "wheelDebounce" } as const;
  for (const kind of Object.keys(fields) as DebounceKind[]) {
    const value = wanted.buttons[fields[kind]];
    if (value !== held.buttons[fields[kind]] && offers(fields[kind])) await mouse.setDebounce(kind, value);
  }
}

async function writeButtons({ mouse, product, held, wanted }: Write): Promise<void> {
  const { functions, spec } = product;
  for (const { index } of spec.buttons) {
    const [former, action] = [held.buttons.assignments[index], wanted.buttons.assignments[index]];
    if (!former?.supported || !action) continue;
    if (product.lacksAction?.(action)) continue;

    // Covers only the assignment. A button can keep its action while the content of its shortcut
    // or macro changes, so those are compared separately.
    const isHeld = sameAction(former, action);
    const shortcut = wanted.buttons.shortcuts[index];
    // Shortcut and macro content is written before the assignment, so that the button isn't
    // switched to an action whose content is still the old one.
    if (action.type === functions.shortcut && shortcut && differs(held.buttons.shortcuts[index], shortcut)) {
      await mouse.setShortcut(index, shortcut);
    }
    if (action.type === functions.macro) {
      const [heldMacro, macro] = [held.buttons.macros[index], wanted.buttons.macros[index]];
      // If the mouse says that it has no macro here, the macro is written even if the reading
      // matches the profile.
      if (macro && (mouse.hasMacro?.(index) === false || differs(heldMacro, macro)))
        await mouse.setMacro(index, macro);
      // The button's macro slot still contains the previous profile's macro, unless this is the mouse's own.
      if (!macro && (heldMacro || !isHeld)) await mouse.clearMacro(index);
    }
    if (!isHeld) await mouse.setButtonAssignment(index, action);
  }
}

/**
 * Compares the bytes only if both actions have them. If just one does, type and parameter decide.
 */
function sameAction(one: ButtonAction, other: ButtonAction): boolean {
  return one.bytes && other.bytes
    ? !differs(one.bytes, other.bytes)
    : one.type === other.type && one.param === other.param;
}

async function writeSensor({ mouse, product, held, wanted, offers }: Write): Promise<void> {
  // The keys are field names in `sensor`. Both performance fields depend on one option, and
  // `fps20k` also needs the product's capability.
  const canTune = {
    lod: offers("lod"),
    motionSync: offers("motionSync"),
    angleSnapping: offers("angleSnapping"),
    rippleControl: offers("rippleControl"),
    performanceState: offers("performance"),
    performanceTime: offers("performance"),
    mode: offers("sensorMode"),
    fps20k: offers("fps20k") && product.spec.capabilities.sensorFps20k === true,
  };
  for (const name of Object.keys(canTune) as (keyof typeof canTune)[]) {
    const value = wanted.sensor[name];
    if (value === held.sensor[name] || !canTune[name]) continue;
    // `mode` is the only field whose name differs from the one that the setter takes.
    await mouse.setSensorSetting(name === "mode" ? "sensorMode" : name, value);
  }
  const { enabled, value } = wanted.sensor.angleTune;
  if (held.sensor.angleTune.supported && differs(held.sensor.angleTune, { enabled, value })) {
    await mouse.setAngleTune(value, enabled);
  }
}

async function writePower({ mouse, held, wanted, offers }: Write): Promise<void> {
  const { sleepTime, longDistance } = wanted.power;
  if (sleepTime !== held.power.sleepTime && offers("sleepTime")) await mouse.setSleepTime(sleepTime);
  // Long distance has its own support flag in the reading, whereas the sleep time depends on an
  // option.
  if (held.power.longDistanceSupported && longDistance !== held.power.longDistance) {
    await mouse.setLongDistance(longDistance);
  }
}

/**
 * Each setter takes its whole group, so one changed value sends the others along with it.
 */
async function writeExtras({ mouse, held, wanted }: Write): Promise<void> {
  const { flywheel, virtualCenter, motor, lighting, dpiLighting } = wanted;
  if (changes(held.flywheel, flywheel)) await mouse.setFlywheel(flywheel);
  if (changes(held.virtualCenter, virtualCenter)) await mouse.setVirtualCenter(virtualCenter);
  if (changes(held.motor, motor)) await mouse.setMotor(motor);
  if (changes(held.lighting, lighting)) await mouse.setDecorationLighting(lighting);
  if (changes(held.dpiLighting, dpiLighting)) await mouse.setDpiLighting(dpiLighting);
}

async function writeReceiver({ mouse, held, wanted }: Write): Promise<void> {
  const { fourK, bar, threeLed } = wanted.dongle;
  if (changes(held.dongle.fourK, fourK)) await mouse.setDongle4kLighting(fourK);
  if (changes(held.dongle.bar, bar)) await mouse.setDongleBarLighting(bar);
  if (!changes(held.dongle.threeLed, threeLed)) return;
  // LEDs are set one by one. With modes 1, 2, 3 on the mouse and 1, 0, 3 in the profile, only
  // index 1 is written.
  for (const [index, mode] of threeLed.modes.entries()) {
    if (mode !== held.dongle.threeLed.modes[index]) await mouse.setDongleLedMode(index, mode);
  }
}

/** Returns true if the mouse has the feature, with other settings for it. */
function changes<Feature extends { supported: boolean }>(held: Feature, wanted: Feature): boolean {
  // The profile's own `supported` flag is overridden, because it may come from another mouse and
  // would otherwise count as a difference.
  return held.supported && differs(held, { ...wanted, supported: true });
}
