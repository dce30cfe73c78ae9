import type { ProfileDriver } from "../../core/controllers";
import type { ProfileData } from "../../core/state/profiles";
import { isRecord } from "../../core/stored";
import type { MouseSettings } from "../../devices/mouse/mouse-settings";
import type { MouseContext } from "./context";
import { defaultSettings } from "./default-settings";
import { differs, normalizedProfile, profileSettings } from "./profile-data";
import { writeProfile } from "./profile-write";

export function createProfileDriver(context: MouseContext): ProfileDriver {
  const { state, ports, product, session, parts } = context;
  const modelKey = () => product().spec.modelKey;
  /** The polling rate of the profile on the page, and the mouse's own if its connection is too slow for that. */
  let tooFast: { model: string; wanted: number; held: number } | null = null;

  /** Returns the settings to save. A profile keeps its rate while the mouse is on a slower cable or receiver. */
  function settingsToSave(): MouseSettings {
    const { settings } = state;
    // The user has chosen another rate, or opened another model.
    if (settings.reportRate !== tooFast?.held || tooFast.model !== modelKey()) tooFast = null;
    return tooFast ? { ...settings, reportRate: tooFast.wanted } : settings;
  }

  /** Returns a profile's data. Every mouse's settings are stored as `tormakMouse`. */
  function profileData(settings: MouseSettings): ProfileData {
    return { app: "Orvanta Studio", version: 2, layout: modelKey(), tormakMouse: profileSettings(settings) };
  }

  /**
   * Returns a profile's settings, or null if they belong to another device. The DPI values depend on the sensor in the
   * connected mouse.
   */
  function settingsOf({ layout, tormakMouse }: ProfileData): MouseSettings | null {
    if (!isRecord(tormakMouse) || (layout && layout !== modelKey())) return null;
    return normalizedProfile(tormakMouse, product(), state.settings.sensor.id || undefined);
  }

  return Object.freeze({
    factoryReset: false,
    settled: parts.writesSettled,
    connected: parts.wasRead,
    hydrate: () => parts.refresh(),
    snapshot: () => ({ ...profileData(settingsToSave()), exportedAt: new Date().toISOString() }),
    held: () => profileData(parts.heldSettings() ?? state.settings),
    neutral: () => profileData(defaultSettings(product())),

    apply(data, { silent = false }: { silent?: boolean } = {}) {
      const wanted = settingsOf(data);
      if (!wanted) return false;
      state.settings = stagedOn(state.settings, wanted, context);
      const [rate, held] = [wanted.reportRate, state.settings.reportRate];
      const isTooFast = rate !== held && product().spec.pollingRates?.includes(rate);
      tooFast = isTooFast ? { model: modelKey(), wanted: rate, held } : null;
      parts.render();
      if (!silent) ports.log("Mouse profile loaded", `${product().spec.displayName} settings staged.`);
      return true;
    },

    async sync({ name, data }) {
      if (!session().connected) return true;
      const wanted = settingsOf(data);
      if (!wanted) return false;
      await parts.writesSettled();
      const held = parts.heldSettings();
      const mouse = session();
      const hasMacros = wanted.buttons.macros.every(
        (macro, index) => !macro || mouse.hasMacro?.(index) !== false,
      );
      if (held && hasMacros && isHeld(held, data.tormakMouse, wanted)) parts.showReading(held, session());
      else {
        const arrive = parts.leaveProfile();
        await parts.withoutWrites(`${name}…`, () => writeProfile(context, wanted));
        arrive();
        parts.setActionMessage(`${name} · saved and read back`);
      }
      return true;
    },
  } satisfies ProfileDriver);
}

/** Returns the profile with the mouse's DPI stage if everything else is the same. If not, it's another mouse. */
export function withOwnDpiStage(held: MouseSettings | null, data: ProfileData): ProfileData {
  if (!held || !isRecord(data.tormakMouse)) return data;
  const tormakMouse = { ...data.tormakMouse, currentDpiStage: held.currentDpiStage };
  // Not every mouse can report its macros.
  const { macros: _, ...buttons } = isRecord(data.tormakMouse.buttons) ? data.tormakMouse.buttons : {};
  return differs(profileSettings(held), { ...tormakMouse, buttons }) ? data : { ...data, tormakMouse };
}

/**
 * Returns whether the mouse already has the profile's settings. Most mice do when they reconnect, and reading one again
 * by radio takes seconds.
 */
function isHeld(held: MouseSettings, stored: unknown, wanted: MouseSettings): boolean {
  const actions = ({ buttons }: MouseSettings) =>
    buttons.assignments.map(({ type, param }) => ({ type, param }));
  return !differs(profileSettings(held), stored) && !differs(actions(held), actions(wanted));
}

/** Returns the profile's settings as far as the mouse on the page supports them, with that mouse's own facts. */
function stagedOn(shown: MouseSettings, wanted: MouseSettings, { product }: MouseContext): MouseSettings {
  const { capabilities, pollingRates } = product().spec;
  const staged = { ...wanted };
  if (capabilities.configurableDpiStages === false) {
    staged.dpiStageCount = shown.dpiStageCount;
    if (!staged.dpiStages[staged.currentDpiStage] || staged.currentDpiStage >= staged.dpiStageCount) {
      staged.currentDpiStage = shown.currentDpiStage;
    }
  }
  const isOffered = !pollingRates || pollingRates.includes(staged.reportRate);
  if (!isOffered || (pollingRates && staged.reportRate > shown.identity.maxReportRate)) {
    staged.reportRate = shown.reportRate;
  }
  staged.dpiStages = wanted.dpiStages.map((stage, index) => ({
    ...stage,
    supported: shown.dpiStages[index]?.supported ?? false,
    color: (capabilities.dpiColors === false && shown.dpiStages[index]?.color) || stage.color,
  }));
  const { buttons, sensor, power, dongle } = wanted;
  const { trigger } = shown.buttons;
  return {
    ...shown,
    ...staged,
    buttons: {
      ...buttons,
      assignments: buttons.assignments.map((assignment, index) => ({
        ...shown.buttons.assignments[index],
        ...assignment,
        supported: shown.buttons.assignments[index]?.supported ?? false,
      })),
      trigger: {
        left: { ...buttons.trigger.left, ...pickSupport(trigger.left), route: trigger.left.route },
        right: { ...buttons.trigger.right, ...pickSupport(trigger.right), route: trigger.right.route },
      },
    },
    sensor: {
      ...shown.sensor,
      ...sensor,
      angleTune: { ...sensor.angleTune, ...pickSupport(shown.sensor.angleTune) },
    },
    power: { ...power, longDistanceSupported: shown.power.longDistanceSupported },
    flywheel: { ...wanted.flywheel, ...pickSupport(shown.flywheel) },
    virtualCenter: { ...wanted.virtualCenter, ...pickSupport(shown.virtualCenter) },
    motor: { ...wanted.motor, ...pickSupport(shown.motor) },
    lighting: { ...wanted.lighting, ...pickSupport(shown.lighting) },
    dpiLighting: { ...wanted.dpiLighting, ...pickSupport(shown.dpiLighting) },
    dongle: {
      fourK: { ...dongle.fourK, ...pickSupport(shown.dongle.fourK) },
      bar: { ...dongle.bar, ...pickSupport(shown.dongle.bar) },
      threeLed: { ...dongle.threeLed, ...pickSupport(shown.dongle.threeLed) },
    },
    ...factsOf(shown),
  };
}

function pickSupport({ supported }: { supported: boolean }) {
  return { supported };
}

/** Returns the facts that no profile changes. */
function factsOf({
  identity,
  connection,
  battery,
  version,
  password,
  hardwareProfile,
  optional,
}: MouseSettings) {
  return {
    identity,
    connection,
    battery,
    version,
    ...(password && { password }),
    hardwareProfile,
    optional,
  };
}
