/*
 * Checks what applying a profile's settings does to the page's state, and that the same settings
 * can be read back from it. The tests open a desk, put settings into the state directly or through
 * a snapshot, and compare the state or a new snapshot with what they expect. The hooks empty local
 * storage before a test and undo spies after it, so that stored profiles don't reach the next one.
 */
import { afterEach, beforeEach, expect, it, test, vi } from "vitest";
import type { StudioState } from "../../core/state";
import { GAMEPAD_TARGET_SETS } from "../../devices/he-keyboard/controller-targets";
import { ALUMINIUM, OV75 } from "./test/keyboard-desk";
import { openProfilesDesk } from "./test/profiles-desk";

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

// Each row has the profile's data, the state before, and the part of the state that must follow.
// The first two rows show that a missing setting is turned off only if the data has its version.
// In the row about controls, only [1, "buttonA"] is left, because -1 can't be a key's index and
// "throttle" isn't accepted as a control.
it.each<[what: string, data: object, before: Partial<StudioState>, after: Partial<StudioState>]>([
  [
    "turns off all settings that it leaves out, if it is complete",
    { version: 2, winLock: {}, deadband: [] },
    { winLock: { lockWin: true } as never, deadband: [{ index: 1 }] as never },
    { winLock: expect.objectContaining({ lockWin: false }), deadband: [] },
  ],
  [
    "doesn't change settings that it leaves out, if it is old",
    { winLock: {}, lighting: {}, keyAxis: [] },
    { winLock: { lockWin: true } as never, keyAxis: [{ index: 1, switch: 2 }] as never },
    { winLock: { lockWin: true } as never, keyAxis: [{ index: 1, switch: 2 }] as never },
  ],
  ["doesn't change the polling rate", { version: 2, pollRate: 8 }, { pollRate: 4 }, { pollRate: 4 }],
  [
    "only brings controls that exist",
    {
      version: 2,
      gamepadPresets: {
        xbox: [
          [1, "buttonA"],
          [-1, "buttonB"],
          [2, "throttle"],
        ],
      },
    },
    {},
    { gamepadPresets: { xbox: new Map([[1, "buttonA"]]), classical: new Map() } },
  ],
  [
    "brings the controls that older versions stored among the keys",
    { keyMaps: { default: [[12, GAMEPAD_TARGET_SETS.classical[0]]] } },
    {},
    {
      keyMaps: { default: new Map(), fn: new Map() },
      gamepadPresets: {
        xbox: new Map(),
        classical: new Map([[12, GAMEPAD_TARGET_SETS.classical[0]?.code]]),
      } as never,
    },
  ],
])("a profile %s", async (_what, data, before, after) => {
  const { state, profiles } = await openProfilesDesk();
  Object.assign(state, before);
  await profiles.applyProfileSnapshot({ layout: OV75, ...data });
  // Members that the row doesn't name aren't compared.
  expect(state).toMatchObject(after);
});

test("a snapshot restores the page's settings", async () => {
  const { state, profiles } = await openProfilesDesk();
  // The fn layer is only selected on this tab. On another one, the check of the layer below would
  // fail.
  state.activeTab = "keymap";
  const key = { name: "B", code: "KeyB", code1: 0, hidCode: "05", code3: 0, code4: 0 };
  const index = state.layout?.keys.find(({ code }) => code === "KeyA")?.index ?? -1;
  await profiles.applyProfileSnapshot({
    ...profiles.snapshotProfileState(),
    keyMaps: { default: [[index, key]], fn: [] },
    triggers: [[index, { mode: 13, travel: 7, interval1: 2, interval2: 3 }]],
    keyColors: [[index, "#102030"]],
    socdList: [{ index: 0, model: 1, keyCode1: 4, keyCode2: 7 }],
    macros: [{ index: 3 }],
    keyboardView: "2d",
    layer: "fn",
  });
  // Each snapshot gets a new export time, which could make the last comparison fail.
  const { exportedAt: _, ...snapshot } = profiles.snapshotProfileState();
  expect(snapshot).toMatchObject({ keyColors: [[index, "#102030"]], macros: [{ index: 3 }], layer: "fn" });
  expect(snapshot.keyMaps).toMatchObject({ default: [[index, { code: "KeyB" }]] });
  // Without neutral settings in between, the last check would pass even if the snapshot had no
  // effect.
  await profiles.applyProfileSnapshot(profiles.neutralProfileData());
  await profiles.applyProfileSnapshot(snapshot);
  expect(profiles.snapshotProfileState()).toMatchObject(snapshot);
});

test("each model has its own profiles, and shows the one that was used last", async () => {
  const { state, profiles, page } = await openProfilesDesk();
  state.socdPower = true;
  // This must come before the model changes, while the page still shows this keyboard's settings.
  profiles.saveActiveProfile();
  await page.readIn.setLayout(ALUMINIUM);
  await profiles.activateProfileForLayout(ALUMINIUM);
  expect(state.activeProfileId).toBe(`default:${ALUMINIUM}`);
  const [own] = profiles.profilesForLayout(OV75);
  // Nothing sets the model here, because applying the data has to bring the first keyboard back by
  // itself.
  await profiles.applyProfileSnapshot(own?.data);
  expect([state.layoutName, state.socdPower]).toEqual([OV75, true]);
});
