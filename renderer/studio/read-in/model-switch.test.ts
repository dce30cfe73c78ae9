/*
 * Runs the model switch on a real state object and a page of stubs. Each test builds its own pair
 * through one helper and may swap in an SDK loader that fails or waits. A switch looks up the
 * layout, awaits the loaders and only then writes to the state, so the tests check what is
 * cleared, what a failure leaves alone and which of two overlapping calls wins.
 */
import { expect, test, vi } from "vitest";
import type { PageFunctions } from "../../core/page";
import { testStudio } from "../../core/test/studio";
import { stateWithLayout } from "../../he-workspace/keys/test/state";
import { DT61_AL_LAYOUT, OV75_RILO_LAYOUT } from "../../registry";
import type { RawLayout } from "../../registry/key-records";
import { createModelSwitch } from "./model-switch";

/**
 * The stub page has no gate, so a state marked as connected would make the switch throw near its
 * end.
 */
function openOv75(ensureSdkForModel = async (_modelKey?: string) => null) {
  const state = stateWithLayout(OV75_RILO_LAYOUT);
  const layout = { keys: [{ index: "7", code: "KeyFn" }] } as unknown as RawLayout;
  state.rawLayouts = new Map([OV75_RILO_LAYOUT, DT61_AL_LAYOUT].map((modelKey) => [modelKey, layout]));
  const page = {
    core: {
      log: vi.fn(),
      ensureSdkForModel,
      // Reads the name when called, so the product shows whether the state was updated before the
      // layout was staged.
      makeSdkLayout: () => ({ ...layout, product: state.layoutName }),
    },
    identity: { layoutDisplayName: (modelKey: string) => modelKey },
    workspaces: { ensureControllerForModel: async () => {} },
    navigation: { syncLayoutSelect: () => {} },
    trigger: { applyTriggerScaleForLayout: () => {} },
    heWorkspace: { renderKeyboard: () => {} },
    advanced: { renderAdvancedSummary: () => {}, renderAdvancedRemapAvailability: () => {} },
    performance: { renderCalibrationStatus: () => {} },
    rail: { render: () => {} },
  } as unknown as PageFunctions;
  return { state, page, ...createModelSwitch({ ...testStudio(), state, page }) };
}

test("another model starts empty; fields of the user and of the keyboard are kept", async () => {
  const { state, setLayout } = openOv75();
  state.triggers.set(3, { mode: 0, travel: 1, interval1: 1, interval2: 1 });
  state.keyMaps.fn.set(3, { code1: 0, hidCode: 4, code3: 0, code4: 0 });
  state.selected.add(3);
  Object.assign(state, { socdPower: true, pollRate: 8, riloSkin: "calvane", gamepadMode: "xbox" });
  const staged = vi.fn();
  state.manager = { setLayout: staged } as never;

  expect(await setLayout(DT61_AL_LAYOUT)).toBe(true);
  // The raw index is the string "7", but the set must hold the number 7.
  expect([state.layoutName, state.layout?.name, [...state.fixedFnIndexes]]).toEqual([
    DT61_AL_LAYOUT,
    DT61_AL_LAYOUT,
    [7],
  ]);
  expect([state.triggers.size, state.keyMaps.fn.size, state.selected.size, state.gamepadMode]).toEqual([
    0,
    0,
    0,
    "disabled",
  ]);
  // The first two aren't in the list of reset fields. The skin is normalized for the new model,
  // which turns "calvane" into "dusmere".
  expect([state.socdPower, state.pollRate, state.riloSkin]).toEqual([true, 8, "dusmere"]);
  expect(staged).toHaveBeenCalledWith(expect.objectContaining({ product: DT61_AL_LAYOUT }));
});

test("a model without its layout or its SDK changes nothing", async () => {
  const failing = openOv75(async () => Promise.reject(new Error("offline")));
  const { state } = failing;
  const before = { ...state };
  // This model has no raw layout, so the switch throws before it asks for the SDK, and the error
  // isn't "offline".
  await expect(failing.setLayout("OVR87")).rejects.toThrow("OVR87 is missing");
  await expect(failing.setLayout(DT61_AL_LAYOUT)).rejects.toThrow("offline");
  expect(state).toEqual(before);
});

test("after two quick switches the later one wins, even if its SDK arrived first", async () => {
  let loaded = () => {};
  const slow = new Promise<null>((resolve) => {
    loaded = () => resolve(null);
  });
  const { state, setLayout } = openOv75(async (modelKey) => (modelKey === DT61_AL_LAYOUT ? slow : null));
  // Not awaited: the call takes number 1 and stops at the slow SDK. The next call takes 2, so the
  // first finds 1 outdated when it resumes and returns false without touching the state.
  const first = setLayout(DT61_AL_LAYOUT);
  expect(await setLayout(OV75_RILO_LAYOUT)).toBe(true);
  loaded();
  expect(await first).toBe(false);
  expect(state.layoutName).toBe(OV75_RILO_LAYOUT);
});
