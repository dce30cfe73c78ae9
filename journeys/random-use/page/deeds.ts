import { defaultProfileId } from "../../../renderer/features/profiles/records";
import { catalogModelKeyForModel } from "../../../renderer/registry";
import type { DeviceHandle } from "../../../simulator/handle";
import type { PageClock } from "./clock";
import { type Hands, Impossible } from "./hands";
import type { Sight } from "./index";
import { UPDATE_FIRMWARE } from "./update-deed";

/** What users do besides changing settings. */

export interface Deed {
  /** How often it happens, compared with the others. */
  readonly weight: number;
  /** The choices of the user, each from a list. */
  readonly choices?: Readonly<Partial<Record<keyof Choice, readonly number[]>>>;
  /** True if it may interrupt what the page is doing, so that a change of the last seconds may get lost. */
  readonly interrupts?: boolean;
  /** May return an `Outcome`. */
  act(desk: Desk, choice: Choice): unknown;
}

/** What a user wanted from a profile. */
export interface Outcome {
  profile: string;
  /** The profile that it was created from. */
  from?: string;
  name?: string;
  settings?: Record<string, unknown> | undefined;
  isDeleted?: boolean;
  /** Id of the device if its own settings are the factory's now. */
  reset?: string;
  /** True if the profile gets the factory's settings too. */
  isFactory?: boolean;
}

export interface Choice {
  /** Number of the item that the user picks, if there are several. */
  which: number;
  /** Milliseconds until the user continues. */
  after: number;
  /** Which way to connect a device, if there are several. */
  way: number;
}

export interface Desk {
  readonly hands: Hands;
  readonly clock: PageClock;
  /** `model` is needed for its profiles if the user may have left its page. */
  look(model?: string): Sight;
  /** Models that may be plugged in. */
  readonly models: readonly string[];
  plug(model: string, way?: number): void;
}

const ADDRESS = "mara@player.example";
const NAMES = ["Aim", "Büro", "Racing", "Late night"] as const;
const HOME = ":is(#deviceHubButton, .device-home-button)";
const CONNECT = "#tormakMouseConnectButton, #ovCordaConnectButton, #gateConnectButton";
/** The browser's list of devices. */
const LIST = "dialog.simulated-chooser";
export const MENU = "#profileSelectMenu";

/** Returns the selector of a device's card. Some models share one. */
export const cardOf = (model = "") => `.device-card[data-device-model="${catalogModelKeyForModel(model)}"]`;

export async function openMenu({ hands }: Desk): Promise<void> {
  const { seen, tap, until } = hands;
  if (seen(MENU).length === 0) tap("#profileSelectButton");
  // At first, it still has the rows from last time.
  const active = seen("#profileSelectLabel")[0]?.textContent?.trim();
  await until(() => seen(`${MENU} [role=menuitemradio][aria-checked=true]`, active).length > 0, 500);
}

/** Clicks a profile's button in the menu, such as "Delete". Returns the profile's id. */
export async function chooseAction(desk: Desk, action: string, which = 0): Promise<string> {
  await openMenu(desk);
  const buttons = desk.hands.seen(`${MENU} [aria-label^="${action} "]:enabled`);
  const button = buttons[which % Math.max(1, buttons.length)];
  if (!button) throw new Impossible(`there is no profile to ${action.toLowerCase()}`);
  // The click may replace the button.
  const { profileId = "" } = button.closest<HTMLElement>("[data-profile-id]")?.dataset ?? {};
  button.click();
  return profileId;
}

async function chooseProfile(desk: Desk, { which }: Choice): Promise<void> {
  await openMenu(desk);
  const rows = desk.hands.seen(`${MENU} [role=menuitemradio]:enabled`);
  const row = rows[which % Math.max(1, rows.length)];
  if (!row) throw new Impossible("there is no other profile");
  row.click();
}

function handleOf(model: string) {
  const device = simulator.devices().find(({ modelKey }) => modelKey === model);
  if (!device) throw new Impossible(`${model} isn't plugged in`);
  return device;
}

/** Returns the code in the newest mail. Without a shared accounts' server, the mail is beside the simulated devices. */
async function codeFor(address: string, { clock, hands }: Desk): Promise<string> {
  if (globalThis.readMail) {
    await clock.pass(500);
    return clock.wait(globalThis.readMail(address));
  }
  const frame = () =>
    document.querySelector<HTMLIFrameElement>('[title="Simulated devices"]')?.contentDocument;
  const code = () => frame()?.body.textContent?.match(/your code is (\d{6})/)?.[1];
  await hands.until(code);
  return code() ?? "";
}

/** Signs in with the code from the mail. */
export async function signIn(desk: Desk, address = ADDRESS): Promise<void> {
  const { type, tap, until, seen } = desk.hands;
  await until(() => seen("#profileAuthEmail:enabled").length > 0);
  type("#profileAuthEmail", address);
  tap("button", "Email me a code");
  await until(() => seen("#profileAuthOtp").length > 0);
  type("#profileAuthOtp", await codeFor(address, desk));
  tap("button", "Verify & continue");
}

export const DEEDS = {
  unplug: {
    weight: 2,
    interrupts: true,
    act({ look }) {
      const { model, plugged } = look();
      handleOf(model || (plugged[0] ?? "")).unplug();
    },
  },
  replug: {
    weight: 5,
    interrupts: true,
    choices: { after: [0, 100, 1500], which: [0, 0, 0, 1, 2], way: [0, 0, 1] },
    async act({ look, models, plug, clock }, { after, which, way }) {
      const { model, plugged } = look();
      const former = model || (plugged[0] ?? "");
      if (plugged.includes(former)) handleOf(former).unplug();
      await clock.pass(after);
      plug((which && models[which]) || former || (models[0] ?? ""), way);
    },
  },
  "plug in another device": {
    weight: 3,
    interrupts: true,
    choices: { which: [0, 1, 2, 3], way: [0, 0, 1] },
    act({ look, models, plug }, { which, way }) {
      const model = models[which % models.length] ?? "";
      if (look().plugged.includes(model)) throw new Impossible(`${model} is plugged in`);
      plug(model, way);
    },
  },
  "plug in a second one of the model": {
    weight: 1,
    interrupts: true,
    act({ look, plug }) {
      const { model, plugged } = look();
      if (plugged.filter((each) => each === model).length !== 1) throw new Impossible("there isn't just one");
      plug(model);
    },
  },
  "plug the device in again beside the browser's open list": {
    weight: 1,
    interrupts: true,
    choices: { after: [0, 100, 1500] },
    async act({ look, hands, plug, clock }, { after }) {
      const { model } = look();
      handleOf(model).unplug();
      await hands.until(() => hands.seen(CONNECT).length > 0);
      hands.tap(CONNECT);
      await hands.until(() => document.querySelector(LIST));
      plug(model);
      await clock.pass(after);
      simulator.choose(null);
      await hands
        .until(() => simulator.devices().some(({ modelKey, opened }) => modelKey === model && opened), 20_000)
        .catch(() => {
          if (hands.seen(CONNECT).length === 0) throw new Impossible("the device's page was being closed");
          throw new Error("The device doesn't connect by itself once the browser's list is closed.");
        });
    },
  },
  "pick another one of the model while a program holds the first": {
    weight: 1,
    interrupts: true,
    async act({ look, hands, plug }) {
      const { model, plugged } = look();
      if (plugged.filter((each) => each === model).length !== 1) throw new Impossible("there isn't just one");
      const plugIn = (way: number) => {
        plug(model, way);
        return simulator.devices().at(-1) as DeviceHandle;
      };
      handleOf(model).unplug();
      const held = plugIn(1);
      held.fail("refuse-open", { times: 1000 });
      try {
        const free = plugIn(0);
        await hands.until(() => free.opened || hands.seen(CONNECT).length > 0, 20_000);
        if (!free.opened) hands.tap(CONNECT);
        await hands.until(() => free.opened || document.querySelector(LIST), 20_000);
        if (!free.opened) simulator.choose(free);
        await hands
          .until(() => free.opened, 20_000)
          .catch(() => {
            throw new Error("The device that the user picked isn't opened.");
          });
      } finally {
        held.unplug();
      }
    },
  },
  "connect the mouse by its cable beside its receiver": {
    weight: 2,
    interrupts: true,
    choices: { after: [100, 1500, 6000, 20_000] },
    async act({ look, plug, clock }, { after }) {
      const { model, plugged } = look();
      const receiver = handleOf(model);
      const isAlone = plugged.filter((each) => each === model).length === 1;
      if (!isAlone || !receiver.name.includes("2.4 GHz")) throw new Impossible("no mouse is on its receiver");
      plug(model, 1);
      const cable = simulator.devices().at(-1) as DeviceHandle;
      // It's the same mouse, which its receiver doesn't reach then.
      cable.firmware.restore(receiver.firmware.memory() as never);
      receiver.press("power");
      await clock.pass(after);
      cable.unplug();
      receiver.press("power");
    },
  },
  "click a card": {
    weight: 5,
    interrupts: true,
    choices: { which: [0, 1, 2, 3] },
    async act({ look, hands }, { which }) {
      const { plugged } = look();
      const card = cardOf(plugged[which % Math.max(1, plugged.length)]);
      if (hands.seen(card).length === 0) hands.tap(HOME);
      await hands.until(() => hands.seen(card).length > 0, 1500);
      hands.tap(card);
    },
  },
  "click a wrong card and then the right one": {
    weight: 2,
    interrupts: true,
    choices: { which: [0, 1], after: [50, 150] },
    async act({ look, models, plug, hands, clock }, { which, after }) {
      const missing = models.find((model) => !look().plugged.includes(model));
      if (new Set(look().plugged).size < 2 && missing) plug(missing);
      await clock.pass(3000);
      const [one = "", other = ""] = new Set(look().plugged);
      const [wrong, right] = which ? [other, one] : [one, other];
      if (cardOf(wrong) === cardOf(right)) throw new Impossible("both have the same card");
      if (hands.seen(cardOf(wrong)).length === 0) hands.tap(HOME);
      await hands.until(() => hands.seen(cardOf(wrong)).length > 0, 1500);
      hands.tap(cardOf(wrong));
      await clock.pass(after);
      if (document.querySelector("#cleanupModeToggle[aria-busy=true]"))
        throw new Impossible("clicks don't count while a keyboard gets its keys back");
      hands.tap(cardOf(right));
      const isOpen = () => {
        // After a bad answer, the page asks for the device in the browser's list.
        if (document.querySelector(LIST)) simulator.choose(right);
        return look().model === right;
      };
      await hands.until(isOpen, 20_000).catch(() => {
        throw new Error("The device whose card was clicked last isn't opened.");
      });
      // For a moment, the menu still shows the profile of the wrong one.
      await clock.pass(400);
    },
  },
  "open the device list": {
    weight: 2,
    act: ({ hands }) => hands.tap(HOME),
  },
  "go back": {
    weight: 2,
    interrupts: true,
    act: ({ clock }) => goThroughHistory(clock, -1),
  },
  "go forward": { weight: 1, interrupts: true, act: ({ clock }) => goThroughHistory(clock, 1) },
  "create a profile": {
    weight: 3,
    async act(desk) {
      const { hands, look, clock } = desk;
      const { model, profiles, profile } = look();
      if (!model) throw new Impossible("no device's page is open");
      const known = new Set(profiles.map(({ id }) => id));
      const created = () => look(model).active;
      await openMenu(desk);
      hands.tap(`${MENU} .profile-menu-new`);
      await clock.pass(200);
      if (hands.seen("#profileAuthEmail").length > 0) await signIn(desk);
      // The user may have to sign in first, over a slow network.
      await hands.until(() => created() && !known.has(created()), 60_000);
      return { profile: created(), from: profile?.id ?? "" };
    },
  },
  "duplicate a profile": {
    weight: 1,
    choices: { which: [0, 1, 2] },
    async act(desk, { which }) {
      const { hands, look } = desk;
      const known = new Set(look().profiles.map(({ id }) => id));
      const from = await chooseAction(desk, "Duplicate", which);
      const copy = () => look().profiles.find(({ id }) => !known.has(id));
      await hands.until(copy);
      return { profile: copy()?.id ?? "", from };
    },
  },
  "choose a profile": {
    weight: 7,
    choices: { which: [0, 1, 2] },
    act: chooseProfile,
  },
  "choose a profile while the device is unplugged": {
    weight: 3,
    interrupts: true,
    choices: { which: [0, 1, 2], after: [100, 1500] },
    async act(desk, choice) {
      const { look, clock, plug } = desk;
      const { model } = look();
      handleOf(model).unplug();
      await clock.pass(choice.after);
      try {
        await chooseProfile(desk, choice);
        await clock.pass(choice.after);
      } finally {
        plug(model);
      }
    },
  },
  "delete a profile": {
    weight: 1,
    async act(desk) {
      const profile = await chooseAction(desk, "Delete");
      await desk.clock.pass(200);
      desk.hands.tap("#confirmDeleteProfileButton");
      return { profile, isDeleted: true };
    },
  },
  "rename a profile": {
    weight: 2,
    choices: { which: [0, 1, 2, 3] },
    async act(desk, { which }) {
      const { hands, clock, look } = desk;
      const name = NAMES[which] ?? "";
      if (look().profiles.some((profile) => profile.name === name)) throw new Impossible(`${name} exists`);
      const profile = await chooseAction(desk, "Rename", which);
      await clock.pass(50);
      hands.type(".profile-rename input", name);
      hands.tap(".profile-rename button");
      return { profile, name };
    },
  },
  "reset the keyboard to factory settings": {
    weight: 2,
    choices: { after: [60, 400, 1500] },
    async act({ look, hands, clock }, { after }) {
      const { model } = look();
      hands.tap('#deviceRailNav [aria-label^="Settings"]');
      hands.tap("#mechanicalFactoryReset");
      await hands.until(() => hands.seen("#confirmFactoryResetButton").length > 0);
      await clock.pass(after);
      hands.tap("#confirmFactoryResetButton");
      // The Default profile gets the factory settings.
      const profile = defaultProfileId(model);
      await hands.until(() => look(model).active === profile, 20_000);
      return { profile, reset: profile };
    },
  },
  "reset the keyboard": {
    weight: 1,
    async act(desk) {
      const { hands, look } = desk;
      await openMenu(desk);
      hands.tap(`${MENU} [aria-label="Factory reset keyboard"]`);
      await hands.until(() => hands.seen("#confirmFactoryResetButton").length > 0);
      hands.tap("#confirmFactoryResetButton");
      // The keyboard may still be connecting. Changes that the user makes while it is being reset belong to the Default
      // profile.
      const isReset = () => look().model !== "" && look().active === defaultProfileId(look().model);
      await hands.until(isReset, 20_000).catch(() => {});
      const { model: open, plugged } = look();
      // The device list may have opened meanwhile.
      const model = open || (plugged.find((model) => look(model).device) ?? "");
      return { profile: defaultProfileId(model), reset: look(model).device, isFactory: true };
    },
  },
  "update the firmware": UPDATE_FIRMWARE,
  "let the computer sleep": {
    weight: 2,
    interrupts: true,
    // The device keeps its power, or is connected again before or after the page's timers have run.
    choices: { after: [1500, 60_000], way: [0, 1, 2] },
    async act({ look, clock, plug }, { after, way }) {
      const { model } = look();
      if (way > 0) handleOf(model).unplug();
      if (way === 1) plug(model);
      await clock.sleep(after);
      if (way === 2) plug(model);
    },
  },
  "look away and back": {
    weight: 2,
    choices: { after: [50, 1500, 60_000] },
    async act({ clock }, { after }) {
      const turn = (hidden: boolean) => {
        Object.defineProperty(document, "hidden", { configurable: true, value: hidden });
        document.dispatchEvent(new Event("visibilitychange"));
      };
      turn(true);
      await clock.pass(after);
      turn(false);
    },
  },
} satisfies Record<string, Deed>;

async function goThroughHistory(clock: PageClock, by: number): Promise<void> {
  const entries = navigation.entries();
  const index = (navigation.currentEntry?.index ?? 0) + by;
  if (!entries[index]) throw new Impossible("there is no such page in the history");
  const arrived = new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
  history.go(by);
  await clock.wait(arrived);
}
