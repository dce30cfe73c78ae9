import type { ProfileRecord } from "../../../renderer/core/state/profiles";
import { BACKEND_URL } from "../../../simulator/backend/backend";
import type { PlugOptions } from "../../../simulator/firmware";
import type { DeviceHandle } from "../../../simulator/handle";
import type { Family, Setting } from "../families/family";
import { HE_KEYBOARDS } from "../families/he-keyboard";
import { HEADSETS } from "../families/headset";
import { MECHANICAL_KEYBOARDS } from "../families/mechanical";
import { MICE_IN_USE } from "../families/mice";
import { ACCOUNT_DEEDS, exportProfile, importProfile } from "./account-deeds";
import { reachAccounts, slowDown } from "./account-server";
import { type PageClock, replaceClock } from "./clock";
import { type Choice, cardOf, DEEDS, type Deed, type Desk, type Outcome } from "./deeds";
import { createHands, Impossible } from "./hands";
import { KEYBOARD_FILE_DEEDS } from "./keyboard-file";
import { basisOf, copyOf, type ProfileCopy, type ProfileRow, recordOf } from "./profile-copies";
import { optionsAfterUpdate } from "./update-deed";
import { continueWindows, startWindows } from "./windows";

/** What a test can do on the page, as its user. Runs in the page before the studio's own scripts. */

const FAMILIES = {
  "he-keyboards": HE_KEYBOARDS,
  "mechanical-keyboards": MECHANICAL_KEYBOARDS,
  mice: MICE_IN_USE,
  headset: HEADSETS,
} as const satisfies Record<string, Family>;
export type FamilyName = keyof typeof FAMILIES;

const SHARED_DEEDS = { ...DEEDS, ...ACCOUNT_DEEDS };
const ALL_DEEDS: Readonly<Record<string, Deed>> = { ...SHARED_DEEDS, ...KEYBOARD_FILE_DEEDS };

const STORE = "ov-he-studio-profiles-v1";
const SESSION = "sb-backend-auth-token";
const CLOCK = "random-use:time";
const WRONG_BY = "random-use:clock-is-wrong-by";
const LOG = "random-use:log";
const LOSES = "random-use:loses-changes";
const FIRST_MODEL = "random-use:first-model";

/** The state of the page, as its user sees it. */
export interface Sight {
  /** The model whose page is open with its device connected, or "". */
  model: string;
  /** That device, or "". */
  device: string;
  profile: { id: string; name: string } | null;
  /** The id of the active profile. The page may show its new name a moment later. */
  active: string;
  profiles: { id: string; name: string; model: string; isPlaceholder: boolean }[];
  plugged: string[];
  isBusy: boolean;
  /** The signed-in user, with "" if there is none. */
  user: { id: string; email: string };
  /** Number of entries in the activity log. */
  logged: number;
}

/** Everything that a user can do with a family's devices. */
export interface Catalog {
  settings: Record<
    string,
    Record<
      string,
      { at: string; ofDevice: boolean; options: Record<string, unknown>; sets: Record<string, unknown> }
    >
  >;
  faults: string[];
  /** Buttons on the devices, with the settings that they change. */
  presses: Record<string, readonly string[]>;
  deeds: Record<string, { weight: number; choices: Record<string, unknown[]>; interrupts: boolean }>;
}

export interface Comparison {
  model: string;
  device: string;
  profile: string;
  /** What differs between page, profile and device. */
  differences: string[];
  /** Ids of all profiles, including those that are waiting for their device. */
  profiles: string[];
  /** The settings of each profile of the family, by profile and setting. */
  stored: Record<string, Record<string, unknown>>;
  held: Record<string, unknown>;
  logged: string[];
}

function createUser(clock: PageClock) {
  const hands = createHands(clock);
  const { tap, seen, until } = hands;
  // What a page has reported counts after a reload too, and in the other window.
  const logged: string[] = JSON.parse(localStorage.getItem(LOG) ?? "[]");
  addEventListener("storage", ({ key, newValue }) => {
    if (key === LOG) logged.splice(0, logged.length, ...JSON.parse(newValue ?? "[]"));
  });
  const switchedOff = new Set<DeviceHandle>();

  document.addEventListener("DOMContentLoaded", () => {
    const log = document.querySelector("#activityLog");
    if (!log) return;
    const note = (changes: MutationRecord[]) => {
      for (const { addedNodes } of changes)
        logged.push(...[...addedNodes].map(({ textContent }) => textContent ?? ""));
      localStorage.setItem(LOG, JSON.stringify(logged.slice(-1000)));
    };
    new MutationObserver(note).observe(log, { childList: true });
  });

  /** What the profiles were based on since `profileCopies` last read them, by their ids. */
  let bases = new Map<string, Set<string>>();
  /** What this window's profiles were based on when it last stored them. */
  const ownBases = new Map<string, string>();
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (this: Storage, key, text) {
    setItem.call(this, key, text);
    // Without a user, no profile gets another revision.
    if (key !== STORE || !localStorage.getItem(SESSION)) return;
    for (const profile of store().profiles) {
      bases.set(profile.id, (bases.get(profile.id) ?? new Set()).add(basisOf(profile)));
      ownBases.set(profile.id, basisOf(profile));
    }
  };

  const familyOf = (model: string) => Object.values<Family>(FAMILIES).find(({ models }) => model in models);
  /** Returns true once a device was made to lose changes. */
  const losesChanges = () => localStorage.getItem(LOSES) !== null;
  // The name may continue with the state, such as " · Xbox active".
  const rail = (name: string) => `#deviceRailNav [aria-label^="${name}"]`;

  function store(): { profiles: ProfileRecord[]; activeProfileIds: Record<string, string> } {
    return JSON.parse(localStorage.getItem(STORE) ?? '{"profiles":[],"activeProfileIds":{}}');
  }

  function openModel(): string {
    for (const { shownModel } of Object.values<Family>(FAMILIES)) {
      const model = shownModel?.(hands);
      if (model) return model;
    }
    const { classList } = document.body;
    if (!classList.contains("is-connected") || !classList.contains("is-studio-open")) return "";
    const name = seen("#deviceName, #mechanicalModelName")[0]?.textContent?.trim();
    const models = Object.values<Family>(FAMILIES).flatMap(({ models }) => Object.entries(models));
    const named = models.filter(([, { title }]) => title === name).map(([model]) => model);
    return named.find(connectedDevice) ?? named[0] ?? "";
  }

  function look(model = openModel()): Sight {
    const name = document.querySelector("#profileSelectLabel")?.textContent?.trim();
    const { profiles, activeProfileIds } = store();
    const user = JSON.parse(localStorage.getItem(SESSION) ?? "{}").user ?? { id: "", email: "" };
    // Other users' profiles may have the same names.
    const own = profiles.filter(({ ownerId }) => !ownerId || ownerId === user.id);
    const all = own.map(({ id, name, data }) => ({
      id,
      name,
      model: data.layout,
      isPlaceholder: Boolean(data.needsDeviceSeed),
    }));
    return {
      model,
      device: connectedDevice(model)?.id ?? "",
      profile: all.find((each) => each.name === name && each.model === model) ?? null,
      active: activeProfileIds[model] ?? "",
      profiles: all,
      plugged: simulator.devices().map(({ modelKey }) => modelKey),
      isBusy: document.querySelector<HTMLButtonElement>("#profileSelectButton")?.disabled ?? true,
      user,
      logged: logged.length,
    };
  }

  const connectedDevice = (model: string) =>
    simulator
      .devices()
      .filter(({ modelKey, opened }) => modelKey === model && opened)
      .sort((one, other) => other.openInterfaces - one.openInterfaces)[0];

  async function openSection(name: string): Promise<void> {
    if (seen(`${rail(name)}[aria-current]`).length === 0) tap(rail(name));
    await until(() => seen(rail(name)).length > 0);
  }

  function settingOf(model: string, name: string): Setting {
    const setting = familyOf(model)?.settings(model)[name];
    if (!setting) throw new Impossible(`${model} has no ${name}`);
    return setting;
  }

  /** Switches mice on again and moves them, as users do before anything else. */
  function wakeMice(): void {
    for (const device of switchedOff) device.press("power");
    switchedOff.clear();
    for (const { firmware } of simulator.devices())
      if (firmware.codes?.includes("move")) firmware.press?.("move", 1);
  }

  /** Returns to the page of a connected device, as a user finds it. */
  async function comeBack(family: FamilyName, within = 60_000): Promise<void> {
    const { models } = FAMILIES[family];
    wakeMice();
    const dialog = ".modal-overlay";
    const plugged = () => simulator.devices().find(({ modelKey }) => modelKey in models)?.modelKey;
    let calm = 0;
    for (let waited = 0; calm < 2; waited += 400) {
      await clock.pass(400);
      const { model } = look();
      if (waited > within) throw new Error(`There is no way back to the device: ${describe()}`);
      if (!plugged()) plug(family, modelsOf(family)[0] ?? "");
      const hasDialog = seen(dialog).length > 0;
      const [paused] = seen("#cleanupModeToggle:is(.is-active, .is-recovery):enabled");
      if (paused) {
        paused.click();
        // The page reads the keyboard then, and follows a click on "back" that had to wait.
        calm = -12;
        continue;
      }
      calm = !hasDialog && model in models && connectedDevice(model) ? calm + 1 : 0;
      if (calm) continue;
      for (const { firmware } of simulator.devices()) {
        if (firmware.codes?.includes("move")) firmware.press?.("move", 1); // a mouse may be asleep
        if (firmware.codes?.includes("power") && waited > 0 && waited % 10_000 === 0)
          firmware.press?.("power", 1); // or switched off
      }
      const ways: [boolean, string, string?][] = [
        [hasDialog, `${dialog} button[aria-label^="Close"]`],
        [hasDialog, `${dialog} button`, "Close"],
        [hasDialog, `${dialog} button`, "Cancel"],
        [hasDialog, `${dialog} button`, "Not now"],
        [hasDialog, `${dialog} button`, "Done"],
        [waited > 2000, `#deviceConnectedGrid ${cardOf(plugged())}:not([aria-disabled=true])`],
        [waited > 4000, `${cardOf(plugged())}:not([aria-disabled=true])`],
        [waited > 6000, "#tormakMouseConnectButton, #ovCordaConnectButton"],
        [waited > 8000, "#gateConnectButton"],
        [waited > 2000, "#deviceHubButton, .device-home-button"],
      ];
      if (document.querySelector("dialog.simulated-chooser")) simulator.choose(plugged() ?? null);
      const way = ways.find(([isSensible, selector, text]) => isSensible && seen(selector, text).length > 0);
      if (way) seen(way[1], way[2])[0]?.click();
    }
  }

  const describe = () =>
    `${document.body.className} ${seen("#gateStatus, .modal-overlay").map(({ textContent }) => textContent)}`;

  /** Returns the models that may be plugged in, beginning with the one that this run begins with. */
  function modelsOf(family: FamilyName): string[] {
    const models = Object.keys(FAMILIES[family].models);
    const first = Number(localStorage.getItem(FIRST_MODEL)) % models.length;
    return [...models.slice(first), ...models.slice(0, first)];
  }

  function plug(family: FamilyName, model: string, way = 0): void {
    const { links = [{}] } = FAMILIES[family].models[model as never] as { links?: PlugOptions[] };
    void simulator.plug(model, { granted: true, ...optionsAfterUpdate(model), ...links[way % links.length] });
  }

  const deskOf = (family: FamilyName): Desk => ({
    hands,
    clock,
    look,
    models: modelsOf(family),
    plug: (model, way) => plug(family, model, way),
  });

  return {
    clock,
    hands,
    families: Object.keys(FAMILIES),
    look,
    comeBack,
    slowDown,
    logged: (from: number) => logged.slice(from),
    forgetLog() {
      logged.splice(0);
      localStorage.removeItem(LOG);
    },

    /** Returns the profiles in the page's storage, or else those in the account server's rows. */
    profileCopies(rows?: readonly ProfileRow[]): ProfileCopy[] {
      const copies = (rows?.map(recordOf) ?? store().profiles).flatMap((profile) => {
        const family = familyOf(profile.data.layout);
        return family ? [copyOf(profile, family)] : [];
      });
      if (rows) return copies;
      const former = bases;
      bases = new Map();
      return copies.map((copy) => ({
        ...copy,
        formerBases: [...(former.get(copy.id) ?? [])],
        isOtherWindows: (ownBases.get(copy.id) ?? copy.basis) !== copy.basis,
      }));
    },

    async exportProfile(family: FamilyName): Promise<string> {
      await openSection("Performance");
      return exportProfile(deskOf(family));
    },

    /** Imports a profile's file. Returns the settings that the active profile has then. */
    async importProfile(family: FamilyName, text: string): Promise<Outcome> {
      const { logged: before } = look();
      await openSection("Performance");
      await importProfile(deskOf(family), text);
      // The device may have been unplugged since.
      const { profile } = look(JSON.parse(text).layout);
      const isDone = logged.slice(before).some((entry) => entry.includes("Profile imported"));
      if (!profile || !isDone) throw new Impossible("the file wasn't imported");
      const owner = familyOf(JSON.parse(text).layout);
      const record = { ...profile, data: JSON.parse(text) };
      return { profile: profile.id, settings: owner && copyOf(record, owner).settings };
    },

    catalog(family: FamilyName, { withAccount = false } = {}): Catalog {
      const { models, settings, faults, presses = {} }: Family = FAMILIES[family];
      const factsOf = ([name, { at, options, ofDevice = false, sets = {} }]: [string, Setting]) =>
        [name, { at, options, ofDevice, sets }] as const;
      const deeds = Object.entries<Deed>(
        withAccount ? SHARED_DEEDS : { ...DEEDS, ...KEYBOARD_FILE_DEEDS },
      ).map(([name, { weight, choices = {}, interrupts = false }]) => {
        return [name, { weight, choices, interrupts }] as const;
      });
      return {
        settings: Object.fromEntries(
          Object.keys(models).map((model) => [
            model,
            Object.fromEntries(Object.entries(settings(model)).map(factsOf)),
          ]),
        ),
        faults: [...faults],
        presses,
        deeds: Object.fromEntries(deeds) as Catalog["deeds"],
      };
    },

    /** Unplugs all devices, to plug them in again while another window is in front. */
    async giveDevices(): Promise<void> {
      for (const device of simulator.devices()) device.unplug();
      await clock.pass(3000);
      // The browser closes its list of devices when its window is no longer in front.
      if (document.querySelector("dialog.simulated-chooser")) simulator.choose(null);
      await clock.pass(100);
      simulator.save = () => {};
    },

    /** Plugs in the devices of another window, as it has left them. */
    async takeDevices(plugged: string): Promise<void> {
      const saved = Object.entries(localStorage).filter(([key]) => key.startsWith("simulator:"));
      for (const device of simulator.devices()) device.unplug();
      for (const [key, text] of saved) localStorage.setItem(key, text);
      Reflect.deleteProperty(simulator, "save");
      for (const { modelKey, options } of JSON.parse(plugged))
        void simulator.plug(modelKey, { ...options, granted: true });
      await clock.pass(3000);
    },

    /** Starts a run with one device of the family. `first` chooses its model, and for the headset, the app or a browser. */
    async begin(family: FamilyName, first = 0): Promise<void> {
      localStorage.setItem(FIRST_MODEL, String(first));
      if (family === "headset" && first % 2 === 0) startWindows();
      await clock.pass(1000);
      for (const device of simulator.devices()) device.unplug();
      await comeBack(family);
    },

    async do(family: FamilyName, name: string, choice: object): Promise<Outcome | undefined> {
      wakeMice();
      return (await ALL_DEEDS[name]?.act(deskOf(family), choice as Choice)) as Outcome | undefined;
    },

    /** Presses a button on the device whose page is open. */
    press(code: string): Sight {
      const before = look();
      const device = connectedDevice(before.model);
      if (!device?.firmware.codes?.includes(code)) throw new Impossible(`the device has no ${code}`);
      device.press(code);
      device.release(code);
      if (code === "power" && !switchedOff.delete(device)) switchedOff.add(device);
      return before;
    },

    /** Makes the next exchanges with the open page's device fail. */
    fail(fault: string, after: number): void {
      const { model } = look();
      const device = connectedDevice(model);
      if (!device) throw new Impossible("no device's page is open");
      device.fail(fault, { after });
      if (fault === "forgotten-write") localStorage.setItem(LOSES, "");
    },

    /**
     * Changes a setting of the device whose page is open. If none is, the user opens one first, or plugs one in. `stop` is
     * the reason if the user had to stop halfway, or "".
     */
    async change(family: FamilyName, name: string, option: string): Promise<Sight & { stop: string }> {
      if (!look().model) {
        await comeBack(family, 20_000).catch((error) => {
          throw new Impossible(error.message);
        });
      }
      const before = look();
      if (!before.model || !before.profile || before.isBusy) throw new Impossible("no device's page is open");
      const setting = settingOf(before.model, name);
      if (!(option in setting.options)) throw new Impossible(`${name} has no ${option}`);
      await openSection(setting.at);
      try {
        await setting.choose(hands, option);
      } catch (error) {
        if (error instanceof Impossible) return { ...before, stop: error.message };
        throw error;
      }
      return { ...before, stop: "" };
    },

    /** Compares what the open page shows with what its profile and its device hold. */
    async compare(): Promise<Comparison> {
      const { model, profile } = look();
      const family = familyOf(model);
      const device = connectedDevice(model);
      if (!family || !profile || !device) throw new Impossible("no device's page is open");
      const settings = Object.entries(family.settings(model));
      const memory = device.memory();
      const held = Object.fromEntries(
        settings.map(([name, { held }]) => [name, held(memory, model) ?? null]),
      );
      const differences: string[] = [...device.violations()];
      // The page writes such settings again, but it has lost them itself.
      if (!losesChanges())
        differences.push(...logged.filter((text) => text.includes("The keyboard had lost")));
      const stored: Comparison["stored"] = {};
      for (const { id, name, data } of store().profiles) {
        if (!(data.layout in family.models) || data.needsDeviceSeed) continue;
        const own = Object.entries(family.settings(data.layout));
        const values = own.map(([setting, { stored }]) => [setting, stored(data) ?? null]);
        stored[id] = { name, ...Object.fromEntries(values) };
      }
      for (const [name, value] of Object.entries(held)) {
        if (settingOf(model, name).ofDevice) continue;
        const saved = stored[profile.id]?.[name] ?? null;
        if (saved !== value && saved !== null && value !== null)
          differences.push(`${name} is ${saved} in ${profile.name} and ${value} on the device`);
      }
      for (const section of new Set(settings.flatMap(([, { at, shown }]) => (shown ? [at] : [])))) {
        await openSection(section);
        await clock.pass(100);
        await family.tidy?.(hands, section);
        for (const [name, { at, shown }] of settings) {
          const value = at === section ? shown?.(hands, memory) : undefined;
          if (value !== undefined && held[name] !== null && value !== held[name]) {
            differences.push(`the page shows ${value} for ${name}, and the device has ${held[name]}`);
          }
        }
      }
      const profiles = store().profiles.map(({ id }) => id);
      return { model, device: device.id, profile: profile.id, differences, profiles, stored, held, logged };
    },
  };
}

export type User = ReturnType<typeof createUser>;

declare global {
  var user: User;
}

/** Takes over the page's clock. Time continues after a reload. */
function sitDown(): void {
  const times = [localStorage.getItem(CLOCK), document.cookie.match(/time=(\d+)/)?.[1]].map((text) =>
    Number(text ?? 0),
  );
  const time = Math.max(...times) || Date.UTC(2027, 0, 4, 9);
  const clock = replaceClock(time);
  const { pass, sleep, misset } = clock;
  const readComputersClock = () => misset(Number(localStorage.getItem(WRONG_BY)));
  readComputersClock();
  clock.misset = (by) => {
    misset(by);
    localStorage.setItem(WRONG_BY, String(by));
  };
  clock.sleep = (milliseconds) => {
    // The user may have set it in another window since.
    readComputersClock();
    return sleep(milliseconds);
  };
  clock.pass = async (milliseconds) => {
    await pass(milliseconds);
    localStorage.setItem(CLOCK, String(time + clock.now()));
  };
  globalThis.user = createUser(clock);
  continueWindows();
  reachAccounts(BACKEND_URL, clock);
  // Clicks by script don't count for the browser.
  Object.defineProperty(Navigator.prototype, "userActivation", {
    get: () => ({ isActive: true, hasBeenActive: true }),
  });
  Element.prototype.setPointerCapture = () => {};
  // Drawing the page would take a third of the time.
  const unseen = new CSSStyleSheet();
  unseen.replaceSync("html { opacity: 0 }");
  document.adoptedStyleSheets = [unseen];
}

// The simulated devices have frames of their own.
if (window.top === window && location.protocol.startsWith("http")) sitDown();
