/*
 * Runs the cleanup mode against a simulated keyboard: the mode stores a backup, pauses the keys on
 * both layers and later writes the backup back. The tests interrupt this with pulled cables, lost
 * writes, full storage, mistaken models and other windows, then compare the keyboard's memory with
 * a snapshot from before. Pages opened on one desk share its keyboard and, through the storage
 * passed to them, the backup.
 */
import { describe, expect, test, vi } from "vitest";
import { passTimeAtOnce } from "../../../simulator/he-keyboard/test/desk";
import { addParts } from "../../core/test/studio";
import { pause } from "../../devices/hid/pause";
import { DT61_AL_LAYOUT, DT61_PL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import { type KeymapDesk, openKeymapDesk } from "../keymap/test/keyboard";
import { stateWithLayout } from "../keys/test/state";
import { type CleanupModeState, createCleanupModeController } from "./cleanup-mode";
import { cleanupHardwareAdapter } from "./hardware";
import { createCleanupRecoveryStore, PRIMARY_RECOVERY_KEY, SHADOW_RECOVERY_KEY } from "./recovery";

passTimeAtOnce();

/** Behaves like a browser's storage. */
function memoryStorage(): Storage & { full: boolean } {
  const items = new Map<string, string>();
  const storage = {
    full: false,
    getItem: (key: string) => items.get(key) ?? null,
    setItem(key: string, value: string) {
      // Just the second copy fails, which lets a test check that the first one isn't left behind
      // alone.
      if (storage.full && key === SHADOW_RECOVERY_KEY) throw new Error("The quota has been exceeded.");
      items.set(key, value);
    },
    removeItem: (key: string) => void items.delete(key),
  };
  return storage as Storage & { full: boolean };
}

/** Opens a page that has the keyboard. Several pages share the storage, one after the other. */
function openPage(desk: KeymapDesk, storage: Storage, hardware = cleanupHardwareAdapter(desk)) {
  const states: CleanupModeState[] = [];
  const eventTarget = new EventTarget();
  const mode = createCleanupModeController({
    eventTarget,
    hardware,
    recoveryStore: createCleanupRecoveryStore({ storage }),
    onChange: (state) => states.push(state),
  });
  // Returns true if a key press gets through. The event must be cancelable, or `preventDefault`
  // would have no effect and the result would be true even while typing is blocked.
  const typed = () => {
    const event = new Event("keydown", { cancelable: true });
    eventTarget.dispatchEvent(event);
    return !event.defaultPrevented;
  };
  return { mode, states, typed };
}

const PAUSED = [1, 0, 0, 0];

/**
 * Gives KeyA a different action on each layer. A restore that wrote defaults or mixed up the
 * layers would then differ from the snapshot.
 */
async function remappedDesk(modelKey: string, options?: object): Promise<KeymapDesk> {
  const desk = await openKeymapDesk(modelKey, options);
  const base = desk.to({ KeyA: "Paste", ShiftRight: "MouseScrollDown" });
  await desk.page.keymap.writeKeyMappingsVerified("Key mapping", base, "default");
  await desk.page.keymap.writeKeyMappingsVerified("Key mapping", desk.to({ KeyA: "LaunchMail" }), "fn");
  return desk;
}

/** Lets the page switch to another model. */
function switchModels({ state, page }: KeymapDesk) {
  // Replaces just the parts of the state that depend on the model, and reports success as the
  // page's own function would.
  const setLayout = async (modelKey: string) => {
    const { layoutName, layout, fixedFnIndexes } = stateWithLayout(modelKey);
    Object.assign(state, { layoutName, layout, fixedFnIndexes });
    return true;
  };
  addParts(page, { readIn: { setLayout } });
  return setLayout;
}

const keysOf = (desk: KeymapDesk) => ({ ...(desk.keyboard.memory() as { keys: object }).keys });

test.each([
  [OV75_RILO_LAYOUT, {}],
  [DT61_AL_LAYOUT, {}],
  [DT61_PL_LAYOUT, { firmware: "VO61USQMJDLHEARGB" }],
])("%s %o: every key is paused on both layers and then restored", async (model, options) => {
  const desk = await remappedDesk(model, options);
  const storage = memoryStorage();
  const { mode, typed } = openPage(desk, storage);
  const before = keysOf(desk);

  // One function both starts and ends the mode. While the keys are paused, the backup stays
  // pending, since it is the way back.
  expect(await mode.toggle()).toMatchObject({ active: true, phase: "active", recoveryPending: true });
  const codes = desk.state.layout?.keys.map(({ code }) => code) ?? [];
  // A key counts as awake if either layer holds something else than the pause. Arrays are joined
  // because `!==` would compare their identity.
  const awake = codes.filter((code) =>
    [desk.stored(code).base, desk.stored(code).fn].some((key) => key.join() !== PAUSED.join()),
  );
  expect(awake.sort()).toEqual(model === OV75_RILO_LAYOUT ? ["KeyFn", "RotaryKnob"] : ["KeyFn"]);
  expect(typed()).toBe(false);

  expect(await mode.toggle()).toMatchObject({ active: false, phase: "idle", recoveryPending: false });
  expect(keysOf(desk)).toEqual(before);
  // Both copies must be gone after a restore, or a page opened later would find a backup that is
  // no longer due.
  expect([typed(), storage.getItem(PRIMARY_RECOVERY_KEY), storage.getItem(SHADOW_RECOVERY_KEY)]).toEqual([
    true,
    null,
    null,
  ]);
});

describe("the keys are always restored", () => {
  test("after a cable was pulled at any moment, by the same page or a new one", {
    timeout: 30_000,
  }, async () => {
    let pulled = 0;
    // Each round pulls the cable one step later and raises `pulled` by one. The first round that
    // ends without a disconnection leaves `pulled` behind `after`, which stops the loop.
    for (let after = 0; pulled === after; after += 1) {
      const desk = await remappedDesk(DT61_PL_LAYOUT);
      const storage = memoryStorage();
      const { mode, states } = openPage(desk, storage);
      const before = keysOf(desk);
      const left = new Promise<void>((resolve) => {
        desk.manager.on("disconnected", () => {
          mode.handleDisconnect();
          pulled += 1;
          resolve();
        });
      });
      desk.keyboard.fail("unplug", { after });
      // Pauses and, if that worked, restores at once, so that the cable can come out during either
      // half.
      const run = mode.toggle().then((state) => (state.active ? mode.toggle() : state));
      // An interrupted run may not end before the keyboard is back, so waiting for it alone could
      // block the test.
      await Promise.race([left, run]);
      await desk.replug();
      // The first run is still waiting for an answer here.
      const next = after % 2 ? openPage(desk, storage).mode : mode;
      // Odd rounds recover with a new page, which knows the backup from the storage alone. Even
      // rounds go on with the page that was interrupted.
      await next.recover();
      // Lets the old run end before the keys are compared, so that anything it still writes would
      // show up.
      await run;
      expect(next.getState(), `pulled after ${after}`).toMatchObject({
        active: false,
        busy: false,
        phase: "idle",
        recoveryPending: false,
      });
      expect(keysOf(desk), `pulled after ${after}`).toEqual(before);
      expect(createCleanupRecoveryStore({ storage }).read()).toBeNull();
      expect(states.at(-1)?.busy).toBe(false);
    }
    // Makes sure that the loop didn't stop early and cover just a few moments.
    expect(pulled).toBeGreaterThan(30);
  });

  test("if the keyboard reconnects before the first run has noticed that it was unplugged", async () => {
    const desk = await remappedDesk(OV75_RILO_LAYOUT);
    const before = keysOf(desk);
    const hardware = cleanupHardwareAdapter(desk);
    let goOn = () => {};
    const held = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    let writes = 0;
    const { mode } = openPage(desk, memoryStorage(), {
      ...hardware,
      // Holds back the answer to the first write although the keyboard already has the keys. The
      // run stays unaware of the disconnection until `goOn` is called.
      async writeLayer(layer, entries) {
        await hardware.writeLayer(layer, entries);
        writes += 1;
        if (writes === 1) await held;
      },
    });
    const run = mode.toggle();
    await vi.waitFor(() => expect(writes).toBe(1));
    mode.handleDisconnect();
    await mode.recover();
    goOn();
    await run;
    // One held write and two more make three. If the outdated run went on to write another layer
    // after `goOn`, the count would be higher.
    expect([mode.getState().phase, writes, keysOf(desk)]).toEqual(["idle", 3, before]);
  });

  test("if the keyboard loses them a moment after it has confirmed them", async () => {
    const desk = await remappedDesk(OV75_RILO_LAYOUT);
    const { mode } = openPage(desk, memoryStorage());
    const before = keysOf(desk);
    // Loses a write at four different points of the restore. The page is used again, so each round
    // also shows that the one before left it ready.
    for (const after of [0, 2, 5, 8]) {
      await mode.toggle();
      desk.keyboard.fail("forgotten-write", { after });
      expect(await mode.toggle()).toMatchObject({ phase: "idle", recoveryPending: false });
      // The loss happens after the confirmation, so the keys are compared again some time later
      // and not just when the mode reports success.
      await pause(1000);
      expect(keysOf(desk), `lost after ${after} exchanges`).toEqual(before);
    }
  });

  test("if keys can't be paused, or the backup can't be stored twice", async () => {
    const desk = await remappedDesk(OV75_RILO_LAYOUT);
    const storage = memoryStorage();
    const { mode, typed } = openPage(desk, storage);
    const before = keysOf(desk);
    // The pause fails halfway here. No recovery is pending afterwards, as the keys have been put
    // back already.
    desk.keyboard.fail("ignore-write", { after: 4 });
    expect(await mode.toggle()).toMatchObject({
      phase: "error",
      message: "Base layer verification failed.",
      recoveryPending: false,
    });
    storage.full = true;
    const { exchanges } = desk.keyboard;
    expect(await mode.toggle()).toMatchObject({
      phase: "error",
      message: "The browser's storage is too full for a backup. No key was changed.",
    });
    // Two exchanges show that the attempt ended early. The next line confirms that the keys are
    // unchanged, no single copy remains and typing works.
    expect(desk.keyboard.exchanges - exchanges).toBe(2);
    expect([keysOf(desk), storage.getItem(PRIMARY_RECOVERY_KEY), typed()]).toEqual([before, null, true]);
  });

  test("on a 61-size board that a new page mistakes for the other model, whose keys have other slots", async () => {
    const desk = await remappedDesk(DT61_PL_LAYOUT, { firmware: "VO61USQMJDLHEARGB" });
    const { state } = desk;
    const storage = memoryStorage();
    const before = keysOf(desk);
    await openPage(desk, storage).mode.toggle();

    const setLayout = switchModels(desk);
    // Tries the wrong model first, then the right one. The backup must reach the same slots in
    // both cases.
    for (const model of [DT61_AL_LAYOUT, DT61_PL_LAYOUT]) {
      // Nothing has been read yet, as at the start of a connection.
      await setLayout(model);
      state.deviceData = null;
      const { mode } = openPage(desk, storage);
      expect(await mode.toggle()).toMatchObject({ phase: "idle", recoveryPending: false });
      expect(keysOf(desk)).toEqual(before);
      // Pauses the keys again, so that the next round finds a backup to restore.
      await mode.toggle();
    }
  });

  test("not on the other 61-size model, even if the page mistakes it for the paused board", async () => {
    const storage = memoryStorage();
    await openPage(await remappedDesk(DT61_PL_LAYOUT), storage).mode.toggle();
    const twin = await remappedDesk(DT61_AL_LAYOUT);
    const before = keysOf(twin);
    // The page now believes that it has the model from the backup, although the connected board is
    // the other one.
    await switchModels(twin)(DT61_PL_LAYOUT);
    Object.assign(twin.state, { deviceData: null, rawLayouts: new Map([[DT61_AL_LAYOUT, {}]]) });
    expect(await openPage(twin, storage).mode.recover()).toMatchObject({
      phase: "idle",
      recoveryPending: true,
    });
    // The page has gone back to the real model and left the keys alone. The backup stays pending
    // for the board it came from.
    expect([twin.state.layoutName, keysOf(twin)]).toEqual([DT61_AL_LAYOUT, before]);
  });

  test("a failed restore is tried again, but only on the keyboard that the backup belongs to", async () => {
    const desk = await remappedDesk(OV75_RILO_LAYOUT);
    const storage = memoryStorage();
    const { mode } = openPage(desk, storage);
    const before = keysOf(desk);
    await mode.toggle();
    // One key is left out of the restore, so the check of the result fails and the backup has to
    // be kept.
    desk.keyboard.fail("skipped-key", { after: 3 });
    expect(await mode.toggle()).toMatchObject({ phase: "recovery", recoveryPending: true, active: false });

    const other = await openKeymapDesk(DT61_AL_LAYOUT);
    const { exchanges } = other.keyboard;
    expect(await openPage(other, storage).mode.toggle()).toMatchObject({
      phase: "idle",
      message: "",
      recoveryPending: true,
    });
    // The backup of another keyboard neither starts a restore nor a pause: not one exchange takes
    // place.
    expect(other.keyboard.exchanges).toBe(exchanges);
    // With a backup pending, toggling repeats the restore instead of pausing the keys again.
    expect(await mode.toggle()).toMatchObject({ phase: "idle", recoveryPending: false });
    expect(keysOf(desk)).toEqual(before);
  });
});

test("a backup that another window has restored doesn't overwrite newer changes", async () => {
  const desk = await remappedDesk(OV75_RILO_LAYOUT);
  const storage = memoryStorage();
  const first = openPage(desk, storage).mode;
  await first.toggle();
  const second = openPage(desk, storage).mode;
  // The second page learns of the backup when it opens, before the first one restores and removes
  // it. What it remembers is then outdated.
  expect(second.getState().recoveryPending).toBe(true);
  await first.toggle();
  await desk.page.keymap.writeKeyMappingsVerified("Key mapping", desk.to({ KeyA: "Copy" }), "default");

  expect(await second.recover()).toMatchObject({ phase: "idle", recoveryPending: false });
  // KeyA keeps the newer "Copy". Writing the old backup would have brought "Paste" back.
  expect(desk.stored("KeyA").base).toEqual([13, 0xe0, 6, 0]);

  // A page discards its own backup only if another window has changed the storage.
  await first.toggle();
  first.handleDisconnect();
  storage.removeItem(PRIMARY_RECOVERY_KEY);
  storage.removeItem(SHADOW_RECOVERY_KEY);
  // An empty storage alone doesn't make the page drop the backup it remembers. The reported change
  // from another window does.
  expect(first.refresh().recoveryPending).toBe(true);
  first.handleStorageChange();
  expect(first.getState()).toMatchObject({ phase: "idle", recoveryPending: false });
});

test("the newest complete copy of a backup is used", async () => {
  const desk = await openKeymapDesk(OV75_RILO_LAYOUT);
  const storage = memoryStorage();
  const store = createCleanupRecoveryStore({ storage });
  await openPage(desk, storage).mode.toggle();
  const record = store.read();
  if (!record) throw new Error("There is no backup.");
  // Returns the text that the store itself writes for a changed record, so that each case starts
  // from a genuine format.
  const textOf = (updatedAt: number, change: object = {}) => {
    try {
      store.write({ ...record, updatedAt, ...change });
    } catch {
      // An incomplete backup is stored nevertheless.
    }
    return storage.getItem(PRIMARY_RECOVERY_KEY) ?? "";
  };
  const [older, newer] = [textOf(1000), textOf(2000)];
  const empty = textOf(3000, { layers: { ...record.layers, fn: [] } });
  // The newer copy wins in either place. A copy with an altered time, a cut-off end or another
  // version is passed over for the older one, even if its time is later. With an incomplete record
  // and "null", nothing is left to use.
  const cases: [primary: string, shadow: string, newest: number | undefined][] = [
    [older, newer, 2000],
    [newer, older, 2000],
    [newer.replace("2000", "9000"), older, 1000],
    [newer.slice(0, -40), older, 1000],
    [textOf(3000, { version: 1 }), older, 1000],
    [empty, "null", undefined],
  ];
  for (const [primary, shadow, newest] of cases) {
    // Writes the texts directly, because the store would replace both copies with equal ones.
    storage.setItem(PRIMARY_RECOVERY_KEY, primary);
    storage.setItem(SHADOW_RECOVERY_KEY, shadow);
    expect(store.read()?.updatedAt).toBe(newest);
  }
});
