import type { Studio } from "../../core/page";
import type { StudioState } from "../../core/state";
import type { SettingsGroup } from "../../core/state/he-settings";
import type { MappedKey } from "../../core/state/keys";
import { unverifiedHardwareProfile } from "../../core/state/profiles";
import { pick } from "../../core/stored";
import { errorMessage } from "../../core/texts";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import { isHeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { pause } from "../../devices/hid/pause";
import { showsKeyboard } from "../../features/profiles/page-owner";
import { stableProfileJson } from "../../features/profiles/signatures";
import { saveLostActions } from "../../he-workspace/advanced/lost-actions";
import { cleanupHoldsKeys } from "../../he-workspace/cleanup/holds-keys";
import { keyNames } from "../../he-workspace/keys/layout";
import { allReadings } from "./readings";
import { showSettings } from "./show-settings";

export interface LateCheck {
  /**
   * Reads these settings again once the keyboard has been idle for a moment. Some keyboards confirm a change and lose it
   * half a second later. If that has happened, the change is written once more. If the keyboard loses it again, the page
   * shows what the keyboard has and says so. The profile keeps the change for the next connection.
   */
  checkLater(...groups: readonly SettingsGroup[]): void;
  /**
   * Resolves when the last changes were checked, or a few seconds after the last one. Wait for this before the page
   * restarts the keyboard or reads it at the user's request. After that, nobody would notice that it has lost a setting.
   * Returns false if the keyboard was disconnected meanwhile. Another one must not be read in its place.
   */
  changesChecked(): Promise<boolean>;
}

/** Milliseconds without a change before the check. */
const REST = 1500;
/** Milliseconds without a change that others wait for the check. Something else may postpone it again and again. */
const LONGEST_WAIT = 5000;
/** Number of failed checks in a row after which the last error is logged. */
const ATTEMPTS = 3;

type Settings = readonly (readonly [name: string | number, value: unknown])[];

interface Checked {
  /** Name in messages */
  readonly name: string;
  /** Returns the settings as the page shows them, by key or by name. */
  of(state: StudioState): Settings;
}

const byKey = (entries: readonly { readonly index: number }[]): Settings =>
  entries.map((entry) => [entry.index, entry]);

const actions = (keys: ReadonlyMap<number, MappedKey>): Settings =>
  [...keys].map(([index, { code1, hidCode, code3, code4 }]) => [index, [code1, hidCode, code3, code4]]);

const GROUPS: Readonly<Record<SettingsGroup, Checked>> = {
  keyMap: { name: "Key mapping", of: ({ keyMaps }) => actions(keyMaps.default) },
  fnKeyMap: { name: "Fn layer", of: ({ keyMaps }) => actions(keyMaps.fn) },
  macros: { name: "Macro", of: ({ macroProfile }) => [["macros", macroProfile]] },
  advancedKeys: { name: "Advanced key", of: ({ advancedKeys }) => [["slots", advancedKeys]] },
  triggers: {
    name: "Trigger",
    // Keyboards change the second distance on their own.
    of: ({ triggers }) => [...triggers].map(([index, trigger]) => [index, { ...trigger, interval2: 0 }]),
  },
  // The full color value that keyboards report depends on their effect.
  lighting: { name: "Lighting", of: ({ lighting }) => Object.entries({ ...lighting, fullColor: null }) },
  keyColors: {
    name: "Key lighting",
    of: ({ customLightLayer, keyColors }) => [["layer", customLightLayer], ...keyColors],
  },
  pollRate: { name: "Polling rate", of: ({ pollRate }) => [["rate", pollRate]] },
  deadband: { name: "Deadband", of: ({ deadband }) => byKey(deadband) },
  socd: { name: "SOCD", of: ({ socdPower, socdList }) => Object.entries({ socdPower, socdList }) },
  gameLock: { name: "Game Lock", of: ({ winLock }) => Object.entries(winLock) },
  switches: { name: "Switch axis", of: ({ keyAxis }) => byKey(keyAxis) },
};

/** A change that the keyboard has lost. */
interface Loss {
  /** What the page shows instead. */
  readonly wanted: Settings;
  /** The keys or names that differ. */
  readonly changed: readonly (string | number)[];
  /** Shows what the keyboard has. */
  adopt(): void;
}

/** Returns a copy of everything that a check may replace on the page. */
function checkedSettings(state: StudioState): Partial<StudioState> {
  return {
    ...pick(state, "macros", "macroProfile", "advancedKeys", "lighting", "pollRate", "deadband", "keyAxis"),
    ...pick(state, "keyColors", "customLightLayer", "otherLayerColors", "socdPower", "socdList", "winLock"),
    keyMaps: { ...state.keyMaps },
    triggers: new Map(state.triggers),
  };
}

/** Returns the keys or names whose values differ. */
function changedSettings(before: Settings, after: Settings): (string | number)[] {
  const [former, latter] = [before, after].map(
    (settings) => new Map(settings.map(([name, value]) => [name, stableProfileJson(value)])),
  ) as [Map<string | number, string>, Map<string | number, string>];
  return [...new Set([...former.keys(), ...latter.keys()])].filter(
    (name) => former.get(name) !== latter.get(name),
  );
}

export function createLateCheck(studio: Studio): LateCheck {
  const { state, page } = studio;
  const due = new Set<SettingsGroup>();
  /** Settings that were written again. Each gets one more try, because writing wears out a keyboard's memory. */
  const repeated = new Set<SettingsGroup>();
  let device: HIDDevice | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastChange = 0;
  let failures = 0;
  let isChecking = false;

  const isOpen = () => device !== null && page.core.hasDevice() && state.manager?.hidDevice === device;

  const isBusy = () =>
    state.profileBusy ||
    page.readIn.settingsAreMixed() ||
    cleanupHoldsKeys(state) ||
    page.lighting.isPreviewingKeyColors() ||
    // The user is dragging something.
    document.documentElement.matches(":active");

  /**
   * Reads the groups that are due and returns those that differ from the page. The page keeps showing settings that can
   * be written again, so that the user isn't interrupted.
   */
  async function readLost(): Promise<Map<SettingsGroup, Loss>> {
    const { manager, deviceInfo } = state;
    const lost = new Map<SettingsGroup, Loss>();
    if (!isHeSdkManager(manager) || !deviceInfo) return lost;
    const thisCheck = timer;
    await page.keymap.inDeviceTurn(() => {});
    // A change that ended just now has started a later check. The keyboard could still lose it after this one.
    if (timer !== thisCheck) return lost;
    // While an effect is running, the keyboard may still have the key colors of another profile.
    const showsKeyColors = state.lighting.mode === CUSTOM_LIGHT_MODE;
    // Any other use of the keyboard replaces this record, which postpones the check.
    const { hardwareProfile } = state;
    for (const { group, read, keep, adopt: take = keep, isPreparation } of allReadings(studio, deviceInfo)) {
      if (!group || !due.has(group) || isPreparation) continue;
      if (group === "keyColors" && !showsKeyColors) continue;
      const answer = await read(manager);
      if (!isOpen() || state.hardwareProfile !== hardwareProfile || isBusy()) {
        wait();
        return new Map();
      }
      const former = checkedSettings(state);
      const wanted = GROUPS[group].of(state);
      const { fullColor } = state.lighting;
      const adopt = () => {
        take(answer as never);
        if (state.lighting.fullColor === fullColor) return;
        page.lighting.setActiveLightingState({ fullColor });
        // The next edit reads the panel's switches.
        page.lighting.renderLightingControls();
      };
      adopt();
      const changed = changedSettings(wanted, GROUPS[group].of(state));
      if (changed.length === 0) continue;
      Object.assign(state, former);
      const layer = lost.get(group);
      const adoptAll = () => {
        adopt();
        // The colors that were just read are those of the layer on the page.
        layer?.adopt();
      };
      lost.set(group, { wanted, changed, adopt: adoptAll });
    }
    due.clear();
    // Profiles only record the polling rate.
    lost.get("pollRate")?.adopt();
    return lost;
  }

  /** Saves the macros and advanced keys that the keyboard has lost. Profiles don't write them. */
  async function writeActions(): Promise<boolean> {
    const saved = await page.core.writeHardware("Macros and advanced keys", () =>
      page.keymap.inDeviceTurn(async (manager) => {
        await saveLostActions(studio, manager);
        for (const { group, read, keep } of allReadings(studio, state.deviceInfo ?? {})) {
          if (group === "macros" || group === "advancedKeys") keep((await read(manager)) as never);
        }
        return true;
      }),
    );
    return saved ?? false;
  }

  /** Writes the profile, which has the other lost settings, like a new connection does. */
  async function writeProfile(): Promise<boolean> {
    const { profiles } = page;
    const profile = showsKeyboard(state) ? profiles?.currentProfile() : null;
    if (!profiles || !profile) return false;
    return Boolean(
      await page.readIn.whileSettingsAreMixed(() => profiles.reconcileActiveProfileAfterHydration(profile)),
    );
  }

  async function check(): Promise<void> {
    if (!isOpen()) return due.clear();
    if (isBusy()) return wait();
    const lost = await readLost();
    failures = 0;
    if (lost.size === 0) return;
    state.hardwareProfile = unverifiedHardwareProfile();

    const isFirstLoss = [...lost.keys()].some((group) => !repeated.has(group));
    const hasActions = !lost.has("macros") && !lost.has("advancedKeys");
    const isWritten = isFirstLoss && (hasActions || (await writeActions())) && (await writeProfile());
    // The next connection writes the profile, so the page must not take over what was lost.
    if (!isOpen()) return due.clear();
    const adoptAll = () => {
      for (const { adopt } of lost.values()) adopt();
    };
    if (!isWritten && page.profiles) page.profiles.showLostSettings(adoptAll);
    else if (!isWritten) adoptAll();
    showSettings(page);
    for (const [group, { wanted, changed }] of lost) {
      const { name, of } = GROUPS[group];
      const stillLost = changedSettings(wanted, of(state));
      const isBack = isWritten && stillLost.length === 0;
      repeated.add(group);
      const keys = (isBack ? changed : stillLost).filter((key) => typeof key === "number");
      const names = keyNames(state, keys) || "it";
      if (isBack) page.core.log(`${name} written again`, `The keyboard had lost ${names}.`);
      else page.core.log(`${name} not kept`, `Set ${names} again. The keyboard lost the change.`);
    }
    // The profile also has what the keyboard lost earlier.
    if (isWritten) checkLater(...repeated);
  }

  function wait(): void {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      isChecking = true;
      try {
        await check();
      } catch (error) {
        // If the cable was pulled, the next connection compares all settings.
        if (!isOpen()) return;
        failures += 1;
        if (failures < ATTEMPTS) return wait();
        due.clear();
        failures = 0;
        page.core.log("Last changes not checked", errorMessage(error));
      } finally {
        isChecking = false;
      }
    }, REST);
  }

  function checkLater(...groups: readonly SettingsGroup[]): void {
    const open = state.manager?.hidDevice ?? null;
    if (open !== device) {
      due.clear();
      repeated.clear();
    }
    device = open;
    lastChange = Date.now();
    for (const group of groups) due.add(group);
    wait();
  }

  return {
    checkLater,
    async changesChecked() {
      const { manager } = state;
      const connected = manager?.hidDevice;
      const start = Date.now();
      const isLate = () => Date.now() > Math.max(start, lastChange) + LONGEST_WAIT;
      while ((due.size > 0 || isChecking) && isOpen() && !isLate()) await pause(100);
      return state.manager === manager && manager?.hidDevice === connected;
    },
  };
}
