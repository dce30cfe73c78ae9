/*
 * Switches the page between models and reports which profile is active and which settings it
 * holds. The hooks change the page's profile list and active ids directly, then call the page's
 * own functions for opening a workspace, changing the layout or saving. Lighting modes serve as
 * markers that tell one profile's settings from another's. Apart from the connected flag in the
 * offline test, nothing is put back, so later scenarios start from the profiles and layout left
 * here.
 */
import type { ProfileData, ProfileRecord } from "../core/state/profiles";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";
import { storedProfile } from "./stored-profile";

const KEYBOARD = "VE75VIRADU";
const CUSTOM = "headset-return-custom";

/** Test hooks for switching between models, each with its own profiles. */
export function modelProfileHooks(context: TestHooksContext) {
  const { state, dom, cloneProfileValue, OV_CORDA_MODEL_KEY: HEADSET } = context;
  const { auth, deviceLibrary } = state;
  const profileOf = (id: string) => state.profiles.find((profile) => profile.id === id);
  // Gives NaN when the profile or its lighting is missing, so a lost profile can't be mistaken for
  // one with mode 0.
  const modeOf = (data: ProfileData | undefined) => Number((data?.lighting as { mode: number })?.mode);

  return {
    /** Returns from the headset's page to a keyboard that uses one of the user's own profiles. */
    async verifyHeadsetReturnKeepsKeyboardProfile() {
      await context.ensureControllerForModel(HEADSET);
      await context.setLayout(KEYBOARD);
      deviceLibrary.profileModelKey = KEYBOARD;
      // Taken after setLayout, so that the snapshot comes from the page while it shows this
      // keyboard. Both keyboard profiles are built from it.
      const settings = context.snapshotProfileState();
      const keyboardProfile = (id: string, name: string, mode: number): ProfileRecord => {
        const lighting = { ...(settings.lighting as object), mode };
        // The named fields come after the spread and replace those of the snapshot. The two
        // profiles thus differ in their lighting mode alone, 0 for the default one and 7 for the
        // custom one.
        const data = { ...cloneProfileValue(settings), layout: KEYBOARD, riloSkin: "rilo", lighting };
        return { id, name, data };
      };
      const standard = keyboardProfile(`default:${KEYBOARD}`, "Default profile", 0);
      const custom = keyboardProfile(CUSTOM, "Last active custom profile", 7);
      const headset = context.defaultProfileRecord(HEADSET);

      state.profiles = [standard, custom, headset];
      // Each model has its own entry here, while activeProfileId names the one in use. The
      // keyboard's entry still says custom after the move to the headset below, which is what the
      // return has to rely on.
      state.activeProfileIds = { [KEYBOARD]: CUSTOM, [HEADSET]: headset.id };
      state.activeProfileId = CUSTOM;
      state.connected = true;
      auth.localProfilesReady = true;
      deviceLibrary.switching = false;
      await context.showActiveProfile(custom);

      // Imitates the move to the headset by setting the fields, without running the page's own
      // switch.
      state.activeProfileId = headset.id;
      deviceLibrary.profileModelKey = HEADSET;
      await context.openHeKeyboardWorkspace(KEYBOARD, "rilo");
      // If the custom profile came back and neither profile was overwritten, the modes are 0 for
      // default, 7 for custom and 7 live.
      return {
        activeProfileId: state.activeProfileId,
        keyboardActiveProfileId: state.activeProfileIds[KEYBOARD],
        label: dom.profileSelectLabel.textContent,
        defaultLightingMode: modeOf(profileOf(standard.id)?.data),
        customLightingMode: modeOf(profileOf(CUSTOM)?.data),
        liveLightingMode: state.lighting.mode,
      };
    },

    async switchProfileLayout(modelKey: string) {
      // Must run before setLayout, while the page still holds the old model's settings. It doesn't
      // persist yet, because persistProfiles below is called once the new profile is active.
      context.saveActiveProfile({ persist: false });
      await context.setLayout(modelKey);
      const { id } = await context.activateProfileForLayout(modelKey);
      context.persistProfiles();
      return { id, data: context.snapshotProfileState() };
    },

    /**
     * Checks that a placeholder stays one after an edit, so that it doesn't overwrite the keyboard's
     * settings.
     */
    async verifyOfflineEditKeepsDeviceSeed(modelKey: string) {
      const id = `default:${modelKey}`;
      const isPlaceholder = (profile: ProfileRecord | undefined) => Boolean(profile?.data.needsDeviceSeed);
      const restore = keepFields(state, "connected");
      state.connected = false;
      try {
        if (modelKey !== state.layoutName) await context.setLayout(modelKey);
        await context.activateProfileForLayout(modelKey, { apply: false });
        // Read before the edit, so that the result can show the flag both before and after the
        // save.
        const placeholder = isPlaceholder(profileOf(id));
        // Picks a mode that differs from the current one, so the edit is a real change: 8 becomes
        // 7, and any other mode, such as 0, becomes 8.
        const expectedMode = state.lighting.mode === 8 ? 7 : 8;
        context.setActiveLightingState({ mode: expectedMode });
        const changed = context.saveActiveProfile();
        return {
          placeholder,
          changed,
          savedMode: modeOf(profileOf(id)?.data),
          expectedMode,
          needsDeviceSeed: isPlaceholder(profileOf(id)),
          storedNeedsDeviceSeed: isPlaceholder(storedProfile(context, id)),
        };
      } finally {
        restore();
      }
    },

    /** Returns how many settings a Default profile has. Works only for Hall-effect keyboards. */
    verifyDefaultProfileIsolation(modelKey: string) {
      const { data } = context.defaultProfileRecord(modelKey);
      const { triggers, keyMaps, keyColors } = data as ProfileData & {
        triggers: unknown[];
        keyMaps: { default: unknown[]; fn: unknown[] };
        keyColors: unknown[];
      };
      // Reports list lengths instead of contents. keyMaps adds both layers, so 3 default entries
      // and 2 Fn entries would give 5.
      return {
        layout: data.layout,
        needsDeviceSeed: Boolean(data.needsDeviceSeed),
        triggers: triggers.length,
        keyMaps: keyMaps.default.length + keyMaps.fn.length,
        keyColors: keyColors.length,
        isLive: modelKey === state.layoutName,
      };
    },
  };
}
