/*
 * Applies two profiles in turn, a full one and then a sparse one, to see whether values of the
 * first leak into the second. For each profile the page's state is changed first, and then the
 * snapshot is written to a simulated keyboard that keeps its own rules and switches. Copies are
 * taken between the steps, so the result shows page and keyboard separately. The kept fields are
 * restored at the end, and the controls are drawn again.
 */
import type { ProfileData } from "../core/state/profiles";
import type { GameLockRules } from "../devices/he-keyboard/sdk-types";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";
import { scriptedManager } from "./scripted-manager";

/** Test hooks for settings that one profile has and the next one lacks. */
export function profileFieldHooks(context: TestHooksContext) {
  const { state, cloneProfileValue } = context;

  /** Creates a keyboard whose fourth key has a different switch. */
  function createKeyboard() {
    let rules: GameLockRules = { ...context.DEFAULT_PROFILE_WIN_LOCK };
    const switches = new Map([[4, 3]]);
    const written = { keyAxis: 0 };
    const manager = scriptedManager({
      getWinLock: async () => ({ ...rules }),
      async setWinLock(changed) {
        // Merged like a partial update: a rule that a write leaves out stays as it was. After the
        // full profile, lockWin therefore stays true here unless the next write names it as false.
        rules = { ...rules, ...changed };
        return { success: true };
      },
      initKeyAxis: async () => [...switches].map(([index, type]) => ({ index, switch: type })),
      async setKeyAxis(entries) {
        // Counts calls, not entries, so a write with several keys adds 1.
        written.keyAxis += 1;
        for (const entry of entries) switches.set(Number(entry.index), Number(entry.switch));
        return { success: true };
      },
    });
    return { manager, written, rules: () => ({ ...rules }) };
  }

  async function write(data: ProfileData): Promise<void> {
    await context.writeProfileWinLockSnapshot(data);
    await context.writeProfileKeyAxisSnapshot(data);
  }

  return {
    async verifyProfileFieldIsolation() {
      const putBack = [
        keepFields(state, "manager", "connected", "deviceInfo", "hardwareProfile"),
        keepFields(state, "winLock", "keyAxis", "lighting", "pollRate"),
      ];
      const { manager, written, rules } = createKeyboard();
      const reports = { isMoreSwitch: true, lockKeyEnable: true, isAllAnd6KeySwitch: true };
      const deviceInfo = { ...state.deviceInfo, ...reports };
      // The page starts at poll rate 4, while the full profile has 8 and the sparse one has 1.
      // Three different values show which source a result came from.
      Object.assign(state, { manager, connected: true, deviceInfo, pollRate: 4 });
      try {
        // The other settings keep their values from the page.
        const settings = context.snapshotProfileState();
        const locked = {
          ...settings,
          winLock: { ...context.DEFAULT_PROFILE_WIN_LOCK, lockWin: true, lockAltTab: true },
          keyAxis: [{ index: 9, switch: 1 }],
          lighting: { ...context.DEFAULT_PROFILE_LIGHTING, mode: 5, brightness: 4 },
          pollRate: 8,
        };
        // Lacks the rules, the switches and all lighting fields but the mode, which are the places
        // where values of the full profile could remain.
        const plain = { ...settings, winLock: {}, keyAxis: [], lighting: { mode: 2 }, pollRate: 1 };
        // Cloned, so that a result taken now doesn't change when the next profile is applied.
        const onPage = () => cloneProfileValue({ winLock: state.winLock, keyAxis: state.keyAxis });

        await context.applyProfileSnapshot(locked, { silent: true });
        await write(locked);
        const afterLocked = { ...onPage(), hardwareWinLock: rules() };
        await context.applyProfileSnapshot(plain, { silent: true });
        // Taken before the sparse profile is written, so afterApply shows what applying did by
        // itself. The later onPage call shows the page after the write.
        const { lighting, pollRate } = state;
        const afterApply = { ...onPage(), lighting: cloneProfileValue(lighting), pollRate };
        await write(plain);
        return {
          afterLocked,
          afterApply,
          ...onPage(),
          hardwareWinLock: rules(),
          keyAxisWrites: written.keyAxis,
        };
      } finally {
        for (const restore of putBack) restore();
        context.renderWinLockControls();
        context.renderLightingControls();
      }
    },
  };
}
