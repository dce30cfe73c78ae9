/*
 * Builds two hooks that run the page's own functions on prepared state and report the outcome. One
 * pretends that a keyboard is connected with its Fn layer shown, lets the page save, and reads the
 * profile back through storedProfile. The other swaps in a manager that counts and refuses calls,
 * then syncs a profile twice, first unchanged and then with other lighting. Both keep the fields
 * they replace and restore them in a finally block, so a throw doesn't leave the prepared values
 * behind.
 */
import type { ProfileData } from "../core/state/profiles";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";
import { keepKeyboardLight } from "./lighting";
import { scriptedManager } from "./scripted-manager";
import { storedProfile } from "./stored-profile";

/** Test hooks for what is saved when a keyboard disconnects, and what doesn't have to be written to it. */
export function heldProfileHooks(context: TestHooksContext) {
  const { state, cloneProfileValue, syncProfileToHardware } = context;
  const { auth, deviceLibrary } = state;

  function emptyProfile(): ProfileData {
    return cloneProfileValue({
      version: 2,
      layout: state.layoutName,
      keyMaps: { default: [], fn: [] },
      gamepadPresets: { xbox: [], classical: [] },
      triggers: [],
      lighting: context.DEFAULT_PROFILE_LIGHTING,
      keyColors: [],
      customLightLayer: 0,
      pollRate: 1,
      deadband: [],
      socdList: [],
      socdPower: false,
      keyAxis: [],
      winLock: context.DEFAULT_PROFILE_WIN_LOCK,
    });
  }

  return {
    /** Disconnects the keyboard while its Fn layer is on screen. */
    verifyFnDisconnectPersistence() {
      // Must come before the first assignment, because keepFields notes the values to restore at
      // the moment it is called.
      const putBack = [
        keepFields(state, "connected", "deviceInfo", "layer"),
        keepFields(deviceLibrary, "profileModelKey"),
        keepFields(auth, "localProfilesReady"),
      ];
      try {
        const modelKey = state.layoutName;
        Object.assign(state, { connected: true, deviceInfo: { modelKey }, layer: "fn" });
        deviceLibrary.profileModelKey = modelKey;
        auth.localProfilesReady = true;
        const isDone = context.persistActiveKeyboardProfileBeforeDisconnect();
        // Read after the save to see what it left. If there is no profile, data is undefined, so
        // layer falls back to "" and fn to an empty list.
        const stored = storedProfile(context)?.data;
        // The page may hold no profile of this model.
        const persisted = isDone && stored?.layout === modelKey && stored.layer === "fn";
        const keyMaps = stored?.keyMaps as { fn?: unknown[] } | undefined;
        return { persisted, layer: stored?.layer ?? "", fn: keyMaps?.fn ?? [] };
      } finally {
        for (const restore of putBack) restore();
      }
    },

    /** Checks that settings which are verified on the keyboard aren't read again. */
    async verifyHardwareProfileSkip() {
      let hidCalls = 0;
      // Being async, this returns a rejected promise instead of throwing at the call, and the
      // count rises before the failure.
      const refuse = async () => {
        hidCalls += 1;
        throw new Error("Unchanged subsystems must not touch the keyboard.");
      };
      // Properties that the page reads from a manager without contacting the keyboard.
      const known = { lightLayer: 0, isPreview: false, device: undefined, maxSlots: undefined };
      const restore = keepKeyboardLight(context);
      // The in operator is also true for a member whose value is undefined, so such a member reads
      // as undefined. A name that the manager lacks yields refuse, which makes an unexpected call
      // countable.
      state.manager = new Proxy(scriptedManager({ ...known, maxSocdSlots: undefined }), {
        get: (manager, name) => (name in manager ? Reflect.get(manager, name) : refuse),
      });
      state.connected = true;
      try {
        const data = emptyProfile();
        const sync = (own: ProfileData) =>
          syncProfileToHardware({ name: "Mirror test", data: own }, { logResult: false });
        context.rememberVerifiedHardwareProfile(data);
        const cached = await sync(data);
        // Copied before the second sync. The calls of that sync alone are callsAfterChange minus
        // callsAfterCached.
        const callsAfterCached = hidCalls;
        const lighting = { ...context.DEFAULT_PROFILE_LIGHTING, brightness: 4 };
        const afterChange = await sync({ ...data, lighting });
        return {
          cached,
          callsAfterCached,
          afterChange,
          callsAfterChange: hidCalls,
          mirrorClearedOnFailure: context.verifiedHardwareSignatures() === null,
        };
      } finally {
        restore();
      }
    },
  };
}
