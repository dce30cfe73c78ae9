/*
 * Runs the profile features against a simulated keyboard and compares three places that have to
 * agree: the keyboard's memory, the page's state and the profiles in localStorage. `openStudio`
 * builds a page with helpers, and its `connect` plugs in a keyboard whose memory or faults a test
 * can prepare first. A test that calls `openStudio` twice gets a second page that starts from what
 * the first one stored. Several tests leave a promise pending on purpose, so that an edit, a
 * profile switch or a read overlaps with the next step.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { DeviceHandle } from "../../../simulator/handle";
import type { Memory } from "../../../simulator/he-keyboard/memory";
import type { ProfileRecord } from "../../core/state/profiles";
import { CUSTOM_LIGHT_MODE } from "../../devices/he-keyboard/light-effects";
import { nextTask } from "../../devices/hid/next-task";
import { bindProfiles } from "../../studio/events/profiles";
import { passTimeAtOnce } from "../../studio/test/time";
import { openProfilesDesk } from "./test/profiles-desk";

passTimeAtOnce();

const OV75 = "VE75VIRADU";
/**
 * The tests read and write this storage entry directly, so the key must be the one that the
 * profile code uses.
 */
const STORE = "ov-he-studio-profiles-v1";

// A page takes its profiles from the storage when it opens, so a profile left by an earlier test
// would change where the next one starts.
beforeEach(() => localStorage.clear());
// Some tests replace `Storage.prototype.setItem` or `URL.createObjectURL`, which would otherwise
// stay replaced for later tests.
afterEach(() => vi.restoreAllMocks());

async function openStudio() {
  const desk = await openProfilesDesk(() => ({
    workspaces: {
      // Only OVR87 is rejected here. That makes it the model that can't be shown in the tests
      // below.
      ensureControllerForModel: async (modelKey) => {
        if (modelKey === "OVR87") throw new Error("offline");
      },
    },
  }));
  const { bench, page, state, indexOf } = desk;
  // Parses the entry anew on every call, so a result that is kept in a variable stays as it was
  // and can be compared with a later one.
  const stored = () => JSON.parse(localStorage.getItem(STORE) ?? "{}");
  return {
    ...desk,
    stored,
    // Looks the profile up at each call, because tests replace the list and switch the active id.
    // The result is undefined if the active id isn't in the list.
    active: () => state.profiles.find(({ id }) => id === state.activeProfileId),
    logged: () => state.log.map(({ message }) => message),
    /** Connects a keyboard. `board` is its memory, if it was changed elsewhere. */
    async connect(board?: Memory, prepare: (keyboard: DeviceHandle) => void = () => {}) {
      // The order matters: the memory is restored and the faults are set before `connectDevice`,
      // so that the page meets them during its first read.
      const keyboard = await bench.plug(OV75);
      if (board) keyboard.firmware.restore(board);
      prepare(keyboard);
      bench.choose(OV75);
      const connected = await page.connection.connectDevice();
      // Copy the memory, because the simulated keyboard changes the object later.
      return { keyboard, connected, memory: () => structuredClone(keyboard.memory() as Memory) };
    },
    async unplug() {
      for (const keyboard of bench.devices()) keyboard.unplug();
      // The page learns of the disconnection a little later. Without this wait, the next step
      // could still see a connected keyboard.
      await expect.poll(() => state.connected).toBe(false);
    },
    // Changes a key's actuation the way a user does, through the Trigger tab's field and its Apply
    // button. The promise of the press is returned, so a caller can also go on while the write is
    // still running.
    setActuation(code: string, travel: number) {
      state.activeTab = "trigger";
      state.selected = new Set([indexOf(code)]);
      page.heWorkspace.renderKeyboard();
      desk.dom.triggerTravel.value = String(travel);
      page.trigger.updateTriggerReadout("travel");
      return desk.press(desk.dom.applyTriggerButton);
    },
  };
}

type Studio = Awaited<ReturnType<typeof openStudio>>;

const actuationOnPage = ({ state, indexOf }: Studio, code: string) =>
  state.triggers.get(indexOf(code))?.travel;

/**
 * A profile stores its triggers as pairs of key index and trigger. A missing profile gives an
 * empty map, and so undefined.
 */
const travelIn = (profile: ProfileRecord | undefined, index: number) =>
  new Map(profile?.data.triggers as [number, { travel: number }][]).get(index)?.travel;

test("a keyboard's settings are saved in its Default profile and restored from it, and nothing is sent needlessly", async () => {
  const studio = await openStudio();
  // A new Default profile is only a placeholder. The first complete read fills it with the
  // keyboard's settings and removes this mark.
  expect(studio.active()?.data.needsDeviceSeed).toBe(true);
  const first = await studio.connect();
  const factory = first.memory();
  expect(first.memory()).toEqual(factory);
  expect(studio.active()?.data).toMatchObject({ version: 2, lighting: { mode: factory.lighting.effect } });
  expect(studio.active()?.data.needsDeviceSeed).toBeUndefined();
  // Counted before the edit, this is what a connection costs when the profile is filled from the
  // keyboard. The second connection must cost exactly as much, so it has no room for extra writes.
  const exchanges = first.keyboard.exchanges;
  await studio.setActuation("KeyA", 7);
  await studio.unplug();

  const again = await studio.connect();
  expect(again.keyboard.exchanges).toBe(exchanges);
  expect(studio.logged()[0]).toBe("Profile ready");
  await studio.unplug();

  // This keyboard is back at its first settings while the profile has 7 for KeyA. On connecting,
  // the profile wins and 7 is written to the keyboard.
  const reset = await studio.connect(factory);
  expect(reset.memory().keys.KeyA?.trigger.actuation).toBe(7);
  expect(actuationOnPage(studio, "KeyA")).toBe(7);

  // No keyboard is connected to this second page, so its 7 can only come from the storage.
  const next = await openStudio();
  expect(actuationOnPage(next, "KeyA")).toBe(7);
});

// The first model can be shown, so the page opens with it. The second one's controller fails to
// load, so the page opens with OV75 instead.
test.each([
  ["another model's", "DT61USQMHMHEARGB", "DT61USQMHMHEARGB"],
  ["that of a model that can't be shown", "OVR87", OV75],
])(
  "a keyboard connects even if the last profile was %s, which stays unchanged",
  async (_what, layout, shown) => {
    const other = {
      id: `default:${layout}`,
      name: "Default profile",
      data: { layout, version: 2, socdPower: true },
    };
    localStorage.setItem(STORE, JSON.stringify({ activeProfileId: other.id, profiles: [other] }));
    const studio = await openStudio();
    expect(studio.state.layoutName).toBe(shown);
    const { connected, memory } = await studio.connect();
    // The other model's profile has `socdPower: true`. SOCD being off on the keyboard shows that
    // this profile wasn't written to it.
    expect([connected, studio.state.layoutName, memory().socd.on]).toEqual([true, OV75, false]);
    // The edit makes the page save. It has to go to OV75's own Default profile, with the other
    // record still stored beside it.
    await studio.setActuation("KeyA", 7);
    expect(studio.stored().activeProfileId).toBe(`default:${OV75}`);
    expect(studio.stored().profiles).toContainEqual(other);
  },
);

test("if the user reads the keyboard, settings that were changed elsewhere are saved in its profile", async () => {
  const studio = await openStudio();
  const { keyboard, memory } = await studio.connect();
  // Changes the brightness in the keyboard's memory without the page knowing. When the user asks
  // for a read, the keyboard's value replaces the profile's, whereas on connecting the profile's
  // value is written to the keyboard.
  keyboard.firmware.restore({ ...memory(), lighting: { ...memory().lighting, brightness: 1 } });
  expect(await studio.page.readIn.readDevice()).toBe(true);
  expect(studio.stored().profiles).toMatchObject([{ data: { lighting: { brightness: 1 } } }]);
});

test("a keyboard's own polling rate and macros aren't saved in its profile until the user changes them", async () => {
  const studio = await openStudio();
  await studio.connect();
  const macros = [{ name: "gg", actions: [] }];
  const recorded = { pollRate: 4, macros, macroProfile: { macros }, advancedKeys: [] };
  // Puts values in the record that the keyboard itself doesn't have, such as a polling rate of 4.
  Object.assign(studio.active()?.data ?? {}, recorded);
  studio.profiles.persistProfiles();
  const before = studio.stored().profiles;
  await studio.unplug();

  const { page, profiles, stored, state, connect, setActuation } = await openStudio();
  await connect();
  expect(state.pollRate).not.toBe(4);
  // False means that nothing was saved. The page shows the keyboard's own rate here, and that
  // difference alone must not count as a change by the user.
  expect(profiles.saveActiveProfile()).toBe(false);
  expect(stored().profiles).toEqual(before);
  // This edit does cause a save, but of the actuation. The recorded polling rate and macros must
  // come through it unchanged.
  await setActuation("KeyA", 7);
  expect(stored().profiles).toMatchObject([{ data: recorded }]);
  // Now the user sets the rate, so the profile follows it, first to 2 and then to 1, while the
  // recorded macros stay.
  for (const rate of [2, 1]) {
    await page.performance.setPollRate(rate);
    expect(stored().profiles).toMatchObject([{ data: { ...recorded, pollRate: rate } }]);
  }
});

test("a macro on one of two keyboards changes their profile once", async () => {
  const home = await openStudio();
  const { dom, page, state, press, stored, indexOf } = home;
  const [first, second] = ["KeyS", "KeyD"].map(indexOf);
  // Lists the indexes of the keys that the stored profile remaps in its default layer.
  const keys = () =>
    (stored().profiles[0].data.keyMaps.default as [number, object][]).map(([index]) => index);
  const select = (code: string) => {
    page.navigation.setTab("keymap");
    state.selected = new Set([indexOf(code)]);
    page.heWorkspace.renderKeyboard();
  };
  const factory = (await home.connect()).memory();
  page.keymap.refreshKeySelects();
  select("KeyS");
  await press(dom.applyMacroButton);
  const own = structuredClone(home.bench.devices()[0]?.memory() as Memory);
  expect(keys()).toEqual([first]);
  const before = stored().profiles;

  // Alternates between a keyboard without the macro and one with it, both using the same profile.
  // Connecting must neither change the profile nor write KeyS to a keyboard that lacks the macro.
  for (const board of [factory, own, factory]) {
    await home.unplug();
    const { memory } = await home.connect(board);
    expect([stored().profiles, memory().keys.KeyS]).toEqual([before, board.keys.KeyS]);
    expect(home.profiles.saveActiveProfile()).toBe(false);
  }
  // An edit keeps the other keyboard's binding.
  select("KeyD");
  state.pendingKey = { code1: 0, hidCode: 0x2b, code3: 0, code4: 0 };
  // The keyboard without the macro is connected now. If the save took its key map as a whole, KeyS
  // would disappear from the profile. Instead KeyD is added to it.
  await page.keymap.applyKeyMapping();
  expect(keys()).toEqual([first, second].sort());
});

test("edits that the keyboard doesn't have when the page closes are saved in its profile", async () => {
  const studio = await openStudio();
  // The `pagehide` event below has an effect only once these listeners are attached.
  bindProfiles(studio);
  await studio.connect();
  // Not awaited, so the new actuation is still on its way to the keyboard when the page closes.
  const write = studio.setActuation("KeyA", 7);
  studio.page.selection.clearSelection();
  studio.page.navigation.setTab("lighting");
  studio.state.selected = new Set([studio.indexOf("KeyQ")]);
  studio.dom.foregroundColor.value = "#123456";
  // The colour is only entered, as when a user drags in the colour picker. A colour for a single
  // key also needs the custom light mode, which is checked below.
  studio.dom.foregroundColor.dispatchEvent(new Event("input"));
  window.dispatchEvent(new Event("pagehide"));
  // Read right after the event with no await between, because a closing page gets no time for
  // asynchronous work.
  const [saved] = studio.stored().profiles;
  expect(travelIn(saved, studio.indexOf("KeyA"))).toBe(7);
  expect(JSON.stringify(saved.data.keyColors)).toContain("#123456");
  expect(saved.data.lighting.mode).toBe(CUSTOM_LIGHT_MODE);
  // Lets the write end inside this test, so that it doesn't run on into the next one.
  await write;
});

test("settings that were changed while the keyboard was disconnected are written when it reconnects", async () => {
  const studio = await openStudio();
  const { dom, press } = studio;
  const first = await studio.connect();
  await studio.unplug();
  dom.deadbandTop.value = "3";
  await press(dom.applyDeadbandButton);
  await studio.setActuation("KeyA", 7);
  // This memory was copied before both edits, so 7 and 3 can only have come from the page.
  const again = await studio.connect(first.memory());
  expect(again.memory().keys.KeyA).toMatchObject({ trigger: { actuation: 7 }, deadband: { top: 3 } });
});

test("a keyboard that wasn't read in full doesn't fill its profile, not even after an edit", async () => {
  const studio = await openStudio();
  // The keyboard starts to answer as busy after 15 exchanges, so the page has only a part of its
  // settings.
  const first = await studio.connect(undefined, (keyboard) => keyboard.fail("busy", { after: 15 }));
  expect(studio.logged()).toContain("Some settings couldn't be read");
  await studio.setActuation("KeyA", 7);
  // The edit is kept, but the mark stays. Without it, the page's values for settings that weren't
  // read would later be taken for the user's own and written to the keyboard.
  expect(studio.active()?.data.needsDeviceSeed).toBe(true);
  await studio.unplug();

  const held = first.memory();
  held.socd.on = true;
  // Two sources are merged here: SOCD is taken from the keyboard, since the profile never had a
  // value read from it, and KeyA's 7 comes from the user's edit.
  const again = await studio.connect(held);
  expect(again.memory()).toMatchObject({ socd: { on: true }, keys: { KeyA: { trigger: { actuation: 7 } } } });
  expect(studio.active()?.data).toMatchObject({ socdPower: true });
  expect(studio.active()?.data.needsDeviceSeed).toBeUndefined();
});

// The numbers cut the connection at different stages. Whatever mixture of keyboard and profile
// settings the page has at that moment must not reach the storage.
test.each([3, 12, 19, 21])(
  "a cable pulled after %i exchanges leaves the profile as it was",
  async (after) => {
    const studio = await openStudio();
    const first = await studio.connect();
    const factory = first.memory();
    await studio.setActuation("KeyA", 7);
    await studio.unplug();
    const saved = studio.stored().profiles;

    await studio.connect(factory, (keyboard) => keyboard.fail("unplug", { after }));
    await expect.poll(() => studio.state.connected).toBe(false);
    expect(studio.stored().profiles).toEqual(saved);
    // The profile still has its 7, and an undisturbed connection writes it to the keyboard.
    const back = await studio.connect(factory);
    expect(back.memory().keys.KeyA?.trigger.actuation).toBe(7);
  },
);

test.each(["refuse-write", "ignore-write"])(
  "if the keyboard doesn't accept its profile (%s), the profile stays unchanged",
  async (fault) => {
    const studio = await openStudio();
    const first = await studio.connect();
    const factory = first.memory();
    await studio.setActuation("KeyA", 7);
    await studio.unplug();
    const saved = studio.stored().profiles;

    // The fault starts after 20 exchanges, which lets the keyboard be read first, and it repeats
    // often enough to outlast a few new attempts.
    await studio.connect(factory, (keyboard) => keyboard.fail(fault, { after: 20, times: 400 }));
    expect(studio.logged()).toContain("Profile hardware sync incomplete");
    // The page goes on showing the profile's value although the keyboard doesn't have it. Saving
    // the keyboard's value instead would lose the user's edit.
    expect(actuationOnPage(studio, "KeyA")).toBe(7);
    await studio.unplug();
    expect(studio.stored().profiles).toEqual(saved);
  },
);

describe("another profile", () => {
  // Prepares two profiles for the same model. The active Default profile has 7 for KeyA and SOCD
  // off, and Game has 4 and SOCD on, so each value tells which profile it came from.
  async function openWithTwo() {
    const studio = await openStudio();
    const { memory, keyboard } = await studio.connect();
    await studio.setActuation("KeyA", 7);
    const game: ProfileRecord = {
      id: "profile-game",
      name: "Game",
      data: { ...studio.profiles.snapshotProfileState(), socdPower: true },
    };
    const index = studio.indexOf("KeyA");
    const triggers = new Map(game.data.triggers as [number, { travel: number }][]);
    // Builds new pairs and a copy of KeyA's trigger, so that the 4 doesn't get into objects that
    // the snapshot may share.
    game.data.triggers = [...triggers].map(([key, trigger]) => [
      key,
      key === index ? { ...trigger, travel: 4 } : trigger,
    ]);
    studio.state.profiles.push(game);
    // Collects KeyA's actuation from the keyboard, the page and the active profile, then SOCD from
    // the keyboard and the page. With Game fully loaded this is [4, 4, 4, true, true].
    const agreement = () => [
      memory().keys.KeyA?.trigger.actuation,
      actuationOnPage(studio, "KeyA"),
      travelIn(studio.active(), index),
      memory().socd.on,
      studio.state.socdPower,
    ];
    return { ...studio, keyboard, memory, agreement };
  }

  test("replaces the first one on the page and on the keyboard, and the first one keeps its settings", async () => {
    const { profiles, agreement, stored, page, indexOf, memory } = await openWithTwo();
    // The page shows the change once the keyboard has it, but the other profile is chosen before that.
    const mapping = { code1: 0, hidCode: 0x3e, code3: 0, code4: 0 };
    // Not awaited, so the remap and the profile switch overlap. The remap belongs to the Default
    // profile: KeyB must lose it under Game and have it again after switching back.
    const remap = page.keymap.writeKeyMappingsVerified(
      "Remap",
      [{ index: indexOf("KeyB"), mapping }],
      "default",
    );
    const remapped = () => memory().keys.KeyB?.base[1] === mapping.hidCode;
    expect(await profiles.selectLocalProfile("profile-game")).toBe(true);
    expect(await remap).toBe(true);
    expect(agreement()).toEqual([4, 4, 4, true, true]);
    expect(remapped()).toBe(false);
    expect(stored().activeProfileId).toBe("profile-game");
    expect(await profiles.selectLocalProfile(`default:${OV75}`)).toBe(true);
    expect(agreement()).toEqual([7, 7, 7, false, false]);
    expect(remapped()).toBe(true);
  });

  test("isn't activated if the keyboard refuses it", async () => {
    const { profiles, agreement, keyboard, state } = await openWithTwo();
    // The refusals begin partway through the switch and are limited to 12, so the keyboard isn't
    // blocked for good and can end up with the first profile's settings.
    keyboard.fail("refuse-write", { after: 4, times: 12 });
    expect(await profiles.selectLocalProfile("profile-game")).toBe(false);
    expect(agreement()).toEqual([7, 7, 7, false, false]);
    expect(state.log[0]?.detail).toMatch(/Default profile remains active\.$/);
    // Both are reset when the work ends, even after a failure. If `profileBusy` stayed true,
    // `deviceSettled` would wait forever.
    expect([state.profileBusy, state.profileApplyingId]).toEqual([false, ""]);
  });

  test("keeps its settings if the keyboard refuses it after the first one's owner has signed out", async () => {
    const { profiles, agreement, keyboard, state, active } = await openWithTwo();
    await profiles.selectLocalProfile("profile-game");
    // Removes the active profile from the list, as signing out does. After the failed switch there
    // is no earlier profile to go back to.
    state.profiles = state.profiles.filter(({ id }) => id !== "profile-game");
    keyboard.fail("refuse-write", { after: 4, times: 12 });
    expect(await profiles.selectLocalProfile(`default:${OV75}`)).toBe(false);
    profiles.saveActiveProfile();
    expect(active()?.name).toBe("Default profile");
    // Compares only the page and the profile, because the keyboard refused the writes. The save
    // just before must not have put Game's 4 in the Default profile.
    expect(agreement().slice(1, 3)).toEqual([7, 7]);
    expect(active()?.data.socdPower).toBe(false);
  });

  test("that is chosen while the keyboard gets its settings again is loaded afterwards", async () => {
    const { profiles, agreement, active } = await openWithTwo();
    const repair = profiles.reconcileActiveProfileAfterHydration(active() ?? null);
    // Both choices are made while the repair is still running. The first gives undefined, neither
    // loaded nor failed, and the last one made, Game, is the one that is loaded.
    const chosen = [`default:${OV75}`, "profile-game"].map(profiles.selectLocalProfile);
    expect(await Promise.all([repair, ...chosen])).toEqual([true, undefined, true]);
    expect(agreement()).toEqual([4, 4, 4, true, true]);
  });

  test("isn't activated if the cable is pulled, and the keyboard gets the first one back", async () => {
    const { profiles, active, connect, keyboard, state } = await openWithTwo();
    // The cable is pulled after a few exchanges of the switch, so the keyboard may have a part of
    // Game. The next connection must bring it back to 7 and SOCD off.
    keyboard.fail("unplug", { after: 6 });
    expect(await profiles.selectLocalProfile("profile-game")).toBe(false);
    await expect.poll(() => state.connected).toBe(false);
    expect(active()?.name).toBe("Default profile");
    const { memory } = await connect();
    expect(memory()).toMatchObject({ socd: { on: false }, keys: { KeyA: { trigger: { actuation: 7 } } } });
  });
});

test("after its owner has signed out, a profile's settings aren't saved in another profile", async () => {
  const { state, profiles, stored } = await openStudio();
  const data = { ...profiles.snapshotProfileState(), socdPower: true };
  state.profiles.push({ id: "profile-anna", name: "Anna's", ownerId: "anna", data });
  // The profile belongs to this account, so the user has to be signed in before choosing it. Only
  // the id matters here, hence the cast.
  state.auth.user = { id: "anna" } as never;
  expect(await profiles.selectLocalProfile("profile-anna")).toBe(true);
  state.auth.user = null;
  // With the owner signed out, the profile can't stay on the page. The page still has Anna's
  // `socdPower: true` at this point, which the save below must not put in the Default profile.
  profiles.renderProfileLists();
  expect(profiles.saveActiveProfile()).toBe(false);
  expect(stored().profiles).toMatchObject([{ data: { socdPower: false } }, { data: { socdPower: true } }]);
});

test("if a profile can't be loaded, settings that were never read stay unchanged on the keyboard", async () => {
  const studio = await openStudio();
  const first = await studio.connect();
  const held = { ...first.memory(), socd: { ...first.memory().socd, on: true } };
  await studio.unplug();
  const data = studio.profiles.snapshotProfileState();
  // Marks the Default profile as never filled, so that its SOCD value doesn't count as the user's
  // choice.
  Object.assign(studio.active()?.data ?? {}, { needsDeviceSeed: true });
  studio.state.profiles.push({
    id: "profile-game",
    name: "Game",
    data: { ...data, socdPower: true, winLock: { lockWin: true } },
  });

  // The read stops before SOCD is known: the page shows false while the keyboard has true.
  const { keyboard, memory } = await studio.connect(held, (board) => board.fail("busy", { after: 15 }));
  expect(studio.state.socdPower).toBe(false);
  keyboard.fail("refuse-write", { times: 12 });
  expect(await studio.profiles.selectLocalProfile("profile-game")).toBe(false);
  // When Game is refused, the page returns to its earlier settings. Its false for SOCD was never
  // read from the keyboard, so writing it back would switch off a setting of the user.
  expect(memory().socd.on).toBe(true);
});

describe("a second window", () => {
  /** Returns the text that another window writes to the storage. */
  function save(studio: Studio, change: (profile: ProfileRecord) => void, more: object = {}): string {
    const store = studio.stored();
    const [profile] = store.profiles;
    change(profile);
    // One second ahead, so that the other window's copy counts as newer than this window's.
    profile.updatedAt = new Date(Date.now() + 1000).toISOString();
    const text = JSON.stringify({ ...store, ...more });
    localStorage.setItem(STORE, text);
    return text;
  }
  // A browser sends the storage event only to other windows, so the tests create it and pass it on
  // themselves.
  const notify = ({ profiles }: Studio, newValue: string) =>
    profiles.handleExternalProfileStoreChange(new StorageEvent("storage", { key: STORE, newValue }));
  const socdOn = ({ data }: ProfileRecord) => Object.assign(data, { socdPower: true });

  test("changes the profile that this one shows, and the keyboard when it connects here", async () => {
    const studio = await openStudio();
    await studio.connect();
    await studio.unplug();
    expect(notify(studio, save(studio, socdOn))).toBe(true);
    expect(studio.state.socdPower).toBe(true);
    const { memory } = await studio.connect();
    expect(memory().socd.on).toBe(true);
  });

  test("doesn't change this one's keyboard, and its new profiles stay when this one saves", async () => {
    const studio = await openStudio();
    const { memory } = await studio.connect();
    const game = { id: "profile-game", name: "Game", data: { layout: OV75 } };
    // The other window has already saved, but this one doesn't know it. Its own save must add Game
    // from the storage instead of overwriting the list with what it remembers.
    const text = save(studio, socdOn, { profiles: [...studio.stored().profiles, game] });
    // The storage event hasn't arrived yet.
    await studio.setActuation("KeyA", 7);
    // For the profile that both windows changed, this window's version stays, so SOCD is off again
    // in the storage.
    expect(studio.stored().profiles).toMatchObject([{ data: { socdPower: false } }, game]);
    expect(notify(studio, text)).toBe(false);
    expect([studio.state.socdPower, memory().socd.on]).toEqual([false, false]);
  });

  test("chooses another profile, which the keyboard gets when it connects here", async () => {
    const studio = await openStudio();
    await studio.connect();
    const data = { ...studio.profiles.snapshotProfileState(), socdPower: true };
    const [own] = studio.stored().profiles;
    const choice = {
      profiles: [own, { id: "profile-game", name: "Game", data }],
      activeProfileIds: { [OV75]: "profile-game" },
    };
    // Used twice: with a keyboard connected here the choice has no effect, and after unplugging it
    // is taken over.
    const choose = () => notify(studio, JSON.stringify(choice));
    choose();
    expect(studio.active()?.name).toBe("Default profile");
    await studio.unplug();
    choose();
    const { memory } = await studio.connect();
    expect([studio.active()?.name, memory().socd.on]).toEqual(["Game", true]);
  });

  // The offset is the time of Game's last change relative to its deletion. At -1000 the deletion
  // is newer and wins, and at 1000 the change is newer and Game stays.
  test.each([
    ["deletes a profile here too", -1000, false],
    ["doesn't delete a profile that was changed here since", 1000, true],
  ])("%s", async (_what, changedAfter, stays) => {
    const studio = await openStudio();
    const deletedAt = new Date().toISOString();
    const updatedAt = new Date(Date.now() + changedAfter).toISOString();
    studio.state.profiles.push({ id: "profile-game", name: "Game", data: { layout: OV75 }, updatedAt });
    // The active Default profile is listed as deleted too, but it stays in both cases.
    const deletedProfiles = [studio.state.activeProfileId, "profile-game"].map((id) => ({ id, deletedAt }));
    notify(studio, JSON.stringify({ profiles: [], deletedProfiles }));
    expect(studio.state.profiles.map(({ name }) => name)).toEqual([
      "Default profile",
      ...(stays ? ["Game"] : []),
    ]);
  });
});

test("a full or almost full storage is reported", async () => {
  const { profiles, dom, state, stored, active } = await openStudio();
  // The method is replaced on the prototype, where localStorage gets it from. It throws the error
  // that browsers use for a full storage.
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("The quota has been exceeded.", "QuotaExceededError");
  });
  expect(profiles.saveActiveProfile()).toBe(false);
  expect([dom.profileStorageNotice.hidden, dom.profileStorageNoticeTitle.textContent]).toEqual([
    false,
    "Profile storage is full",
  ]);
  // Once the user has dismissed the notice, another failed save must not bring it back.
  profiles.dismissProfileStorageNotice();
  state.socdPower = true;
  profiles.saveActiveProfile();
  expect(dom.profileStorageNotice.hidden).toBe(true);

  full.mockRestore();
  profiles.persistProfiles();
  // The failed save had still changed the profile in memory, so this later one stores it.
  expect(stored().profiles).toMatchObject([{ data: { socdPower: true } }]);
  // Four million characters still fit, but they come close enough to the limit for the other
  // notice, which appears even though the first one was dismissed.
  Object.assign(active()?.data ?? {}, { macros: "x".repeat(4_000_000) });
  profiles.persistProfiles();
  expect(dom.profileStorageNoticeTitle.textContent).toBe("Profile storage is almost full");
  expect(dom.profileStorageNotice.hidden).toBe(false);
});

describe("a profile's file", () => {
  test("contains the exported settings, and importing it writes them to the keyboard", async () => {
    const studio = await openStudio();
    const { memory } = await studio.connect();
    const saved: Blob[] = [];
    // Keeps the exported blob so that it can be imported again. `push` returns the new length, so
    // the first URL is "blob:1".
    vi.spyOn(URL, "createObjectURL").mockImplementation((blob) => `blob:${saved.push(blob as Blob)}`);
    await studio.setActuation("KeyA", 7);
    studio.profiles.exportProfile();
    await studio.setActuation("KeyA", 9);
    await studio.profiles.importProfile(new File(saved, "mine.json"));
    expect(studio.state.log[0]).toMatchObject({ message: "Profile imported", detail: "mine.json" });
    expect([memory().keys.KeyA?.trigger.actuation, actuationOnPage(studio, "KeyA")]).toEqual([7, 7]);
    expect(travelIn(studio.stored().profiles[0], studio.indexOf("KeyA"))).toBe(7);
  });

  test("that is imported while the keyboard connects is written to it", async () => {
    const studio = await openStudio();
    const first = await studio.connect();
    const data = { ...studio.profiles.snapshotProfileState(), socdPower: true };
    await studio.unplug();
    let connecting = Promise.resolve(first);
    // The keyboard is plugged in while the browser reads the file.
    const text = async () => {
      // Replacing the file's `text` method starts the connection in the middle of the import. The
      // loop then holds the file's content back until the page has a mixture of settings.
      connecting = studio.connect(first.memory());
      while (!studio.page.readIn.settingsAreMixed()) await nextTask();
      return JSON.stringify(data);
    };
    await studio.profiles.importProfile(Object.assign(new File([], "mine.json"), { text }));
    const { memory } = await connecting;
    expect([memory().socd.on, studio.active()?.data.socdPower]).toEqual([true, true]);
  });

  test("contains the profile's settings even while the keyboard is being read", async () => {
    const studio = await openStudio();
    const { keyboard, memory } = await studio.connect();
    const factory = memory();
    const saved: Blob[] = [];
    vi.spyOn(URL, "createObjectURL").mockImplementation((blob) => `blob:${saved.push(blob as Blob)}`);
    await studio.setActuation("KeyA", 7);
    await studio.page.readIn.changesChecked();
    keyboard.firmware.restore(factory);
    const reading = studio.page.readIn.readDevice();
    // Waits until the read has replaced the 7 on the page. An export that used the page's values
    // would now contain the wrong actuation.
    while (actuationOnPage(studio, "KeyA") === 7) await nextTask();
    studio.profiles.exportProfile();
    await reading;
    const data = JSON.parse(await new Blob(saved).text());
    expect(travelIn({ id: "", name: "", data }, studio.indexOf("KeyA"))).toBe(7);
  });

  // The first text is one byte over 1 MiB (1,048,576). It isn't JSON either, so its message also
  // shows that the size is checked before the content.
  test.each([
    ["x".repeat(1_048_577), "File is too large."],
    ["{", "This file doesn't contain a profile."],
    ["[]", "This file doesn't contain a profile."],
    ['{ "name": "shopping", "version": 3 }', "This file doesn't contain a profile."],
    ['{ "app": "Other", "layout": "", "keyMaps": null }', "This file doesn't contain a profile."],
    ['{ "layout": "OVR87" }', /^This profile belongs to .+, not .+\.$/],
    ['{ "layout": "OV99" }', "This profile belongs to OV99, not RI75 RO."],
  ])("that isn't valid changes nothing", async (text, reason) => {
    const { profiles, state, active } = await openStudio();
    // `active` returns the live record, so without a copy a changed profile would be compared with
    // itself.
    const before = structuredClone(active());
    await profiles.importProfile(new File([text], "other.json"));
    expect(state.log[0]).toMatchObject({
      message: "Profile import failed",
      detail: expect.stringMatching(reason),
    });
    expect(active()).toEqual(before);
  });
});

test.each(["connects", "is read again"])(
  "if a keyboard disconnects while it %s, its profile stays unchanged",
  async (when) => {
    const halfway = { after: 12 };
    const studio = await openStudio();
    const first = await studio.connect();
    const factory = first.memory();
    await studio.setActuation("KeyA", 7);
    if (when === "connects") {
      await studio.unplug();
      const leaving = await studio.connect(factory, (keyboard) => keyboard.fail("unplug", halfway));
      expect(leaving.connected).toBe(false);
    } else {
      // The keyboard's first settings are back before the read, so a half-finished read can put
      // the old actuation on the page.
      first.keyboard.firmware.restore(factory);
      first.keyboard.fail("unplug", halfway);
      expect(await studio.page.readIn.readDevice()).toBe(false);
      await expect.poll(() => studio.state.connected).toBe(false);
    }
    // Opening another device does this too
    studio.profiles.saveActiveProfile();
    expect(travelIn(studio.active(), studio.indexOf("KeyA"))).toBe(7);
  },
);
