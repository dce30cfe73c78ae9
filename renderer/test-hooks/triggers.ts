import type { TriggerSettings } from "../core/state/he-settings";
import type { SdkTrigger } from "../devices/he-keyboard/sdk-types";
import type { LayoutKey } from "../registry/key-records";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";
import { scriptedManager } from "./scripted-manager";

const MODEL = "VE75VIRADU";
const NORMAL = 0;
const SINGLE_RT = 12;
const DUAL_RT = 13;

const BEFORE: TriggerSettings = { mode: NORMAL, travel: 15, interval1: 5, interval2: 5 };
const WANTED: TriggerSettings = { mode: DUAL_RT, travel: 12, interval1: 4, interval2: 4 };

/**
 * Test hooks for actuation and Rapid Trigger: the editor, and keyboards that don't accept a profile at once.
 */
export function triggerHooks(context: TestHooksContext) {
  const { state, dom } = context;

  function triggerKeys(least: number, named: string): [LayoutKey, LayoutKey, ...LayoutKey[]] {
    const keys = context.keymapTargetKeys([...(state.layout?.keys ?? [])]);
    if (keys.length < least) throw new Error(`The test layout needs at least ${named} trigger keys.`);
    return keys as [LayoutKey, LayoutKey, ...LayoutKey[]];
  }

  /** Returns the memory of a keyboard with these settings. All other keys have defaults. */
  function triggerMemory(settings: Iterable<readonly [number, TriggerSettings]> = []) {
    const held = new Map(settings);
    const at = (index: number) => ({ ...(held.get(index) ?? BEFORE) });
    return {
      at,
      read: (keys: readonly { index: number }[]) => keys.map(({ index }) => ({ index, ...at(index) })),
      store(entries: readonly SdkTrigger[]) {
        for (const { index, ...own } of entries) held.set(index, own);
      },
    };
  }

  async function writeProfile(
    manager: Parameters<typeof scriptedManager>[0],
    triggers: readonly (readonly [number, TriggerSettings])[],
  ): Promise<boolean> {
    const putBack = [
      keepFields(state, "manager", "connected", "triggers"),
      keepFields(state.firmwareUpdate, "message"),
    ];
    state.manager = scriptedManager(manager);
    state.connected = true;
    try {
      return await context.writeProfileTriggerSnapshot({ version: 2, layout: state.layoutName, triggers });
    } finally {
      for (const restore of putBack) restore();
    }
  }

  function activeModes(): number[] {
    const buttons = dom.triggerModeGroup.querySelectorAll<HTMLElement>("[data-trigger-mode].is-active");
    return [...buttons].map(({ dataset }) => Number(dataset.triggerMode));
  }

  return {
    async verifyThreeModeTriggerEditing() {
      const [first, second, third] = triggerKeys(3, "three");
      const keys = [first, second, third as LayoutKey];
      const putBack = [
        keepFields(state, "activeTab", "layoutName", "selected", "triggers"),
        keepFields(state.deviceLibrary, "family", "modelKey"),
      ];
      try {
        Object.assign(state.deviceLibrary, { family: "he-keyboard", modelKey: MODEL });
        Object.assign(state, { activeTab: "trigger", layoutName: MODEL });
        state.selected = new Set(keys.map(({ index }) => index));
        const settings: TriggerSettings[] = [
          { mode: NORMAL, travel: 10, interval1: 0, interval2: 0 },
          { mode: SINGLE_RT, travel: 15, interval1: 0, interval2: 0 },
          { mode: DUAL_RT, travel: 20, interval1: 6, interval2: 6 },
        ];
        state.triggers = new Map(settings.map((own, place) => [keys[place]?.index ?? 0, own]));
        context.updateSelectionInfo();
        const mixedButtons = activeModes();

        context.setTriggerModeDraft(SINGLE_RT);
        const batch = context.triggerPayloadFor(keys);
        const [activeMode] = activeModes();

        state.selected = new Set([first.index]);
        context.updateSelectionInfo();
        const modePayloads = [NORMAL, SINGLE_RT, DUAL_RT].map((mode) => {
          context.setTriggerModeDraft(mode);
          return context.triggerPayloadFor([first])[0];
        });

        const profile = context.snapshotProfileState();
        const inProfile = new Map(profile.triggers as [number, TriggerSettings][]);
        state.triggers.clear();
        await context.applyProfileSnapshot(profile, { silent: true });
        const ofKeys = (source: ReadonlyMap<number, TriggerSettings>) =>
          context.cloneProfileValue(keys.map(({ index }) => ({ index, ...source.get(index) })));
        return {
          mixedButtons,
          activeMode,
          batch,
          modePayloads,
          saved: ofKeys(inProfile),
          restored: ofKeys(state.triggers),
        };
      } finally {
        for (const restore of putBack) restore();
        context.renderKeyboard();
      }
    },

    /** Writes a profile with only one key to a keyboard whose first read and first write fail. */
    async verifySparseProfileTriggerSync() {
      const [target, untouched] = triggerKeys(2, "two");
      const memory = triggerMemory();
      let readAttempts = 0;
      let writeAttempts = 0;
      let resetAttempts = 0;
      const synced = await writeProfile(
        {
          async readTriggerData(keys) {
            readAttempts += 1;
            if (readAttempts === 1) throw new Error("Simulated busy trigger page");
            return memory.read(keys);
          },
          async setTrigger(entries) {
            writeAttempts += 1;
            if (writeAttempts === 1) throw new Error("Simulated busy trigger write");
            memory.store(entries);
            return { success: true };
          },
          async resetTrigger() {
            resetAttempts += 1;
            throw new Error("Sparse trigger profiles must not reset the board.");
          },
        },
        [[target.index, WANTED]],
      );
      return {
        synced,
        readAttempts,
        writeAttempts,
        resetAttempts,
        target: memory.at(target.index),
        untouched: memory.at(untouched.index),
      };
    },

    /** Writes to a keyboard on which one key accepts its settings only if all keys are written. */
    async verifyPartialTriggerWriteEscalates() {
      const keys = triggerKeys(3, "three");
      const [stubborn, ...others] = keys;
      const memory = triggerMemory(others.slice(1).map(({ index }) => [index, WANTED]));
      let partialWrites = 0;
      let fullWrites = 0;
      const synced = await writeProfile(
        {
          readTriggerData: async (asked) => memory.read(asked),
          async setTrigger(entries) {
            const isFull = entries.length === keys.length;
            if (isFull) fullWrites += 1;
            else partialWrites += 1;
            memory.store(entries.filter(({ index }) => isFull || index !== stubborn.index));
            return { success: true };
          },
          async resetTrigger() {
            throw new Error("A trigger escalation must not reset the board.");
          },
        },
        keys.map(({ index }) => [index, WANTED]),
      );
      return { synced, partialWrites, fullWrites, stubborn: memory.at(stubborn.index) };
    },
  };
}
