/*
 * Runs the page's lighting code against simulated keyboards and reports what was written, read or
 * shown. The simulated keyboards keep their settings in local variables, which their callbacks
 * read and replace, so a hook can count requests and decide which write takes effect. The hooks
 * that write go through writeProfile, which changes the shared page state and leaves restoring it
 * to its caller. They therefore call keepKeyboardLight first and its returned function in a
 * finally block.
 */
import type { LightingState } from "../core/state/he-settings";
import type { KeyColor, SdkColor, SdkLighting } from "../devices/he-keyboard/sdk-types";
import type { TestHooksContext } from "../studio/wiring/test-hooks";
import { keepFields } from "./kept-fields";
import { scriptedManager } from "./scripted-manager";

const BLACK = { r: 0, g: 0, b: 0 };

/** Prepares the page for showing another keyboard's lighting. Returns a function that restores it. */
export function keepKeyboardLight(context: TestHooksContext): () => void {
  const { state } = context;
  // The lighting object is kept by reference, since keepFields copies just maps, sets and lists.
  // Restoring undoes a replaced lighting object, but not a change made inside the old one.
  const putBack = [
    keepFields(state, "manager", "connected", "deviceInfo", "hardwareProfile"),
    keepFields(state, "lighting", "keyColors", "customLightLayer"),
  ];
  return () => {
    // The fields go back before the two render calls, so that the page is drawn from the restored
    // state and not from the test's.
    for (const restore of putBack) restore();
    context.renderLightingControls();
    context.renderKeyboard();
  };
}

/**
 * Test hooks for the lighting panel, and for profiles on keyboards that store something else than they were
 * sent.
 */
export function lightingHooks(context: TestHooksContext) {
  const { state, dom, cloneProfileValue, CUSTOM_LIGHT_MODE } = context;
  // Cloned after merging, so that a test can't change the colors inside the shared default
  // lighting.
  const usual = (own: Partial<LightingState> = {}): LightingState =>
    cloneProfileValue({ ...context.DEFAULT_PROFILE_LIGHTING, ...own });

  async function writeProfile(
    manager: Parameters<typeof scriptedManager>[0],
    isCustomLight: boolean,
    saved: { lighting: LightingState; keyColors: readonly (readonly [number, string])[] },
  ) {
    state.manager = scriptedManager(manager);
    state.connected = true;
    // A new object, because the kept deviceInfo is the original reference and must stay as it was
    // for the restore.
    state.deviceInfo = { ...state.deviceInfo, isCustomLight };
    const profile = { version: 2, layout: state.layoutName, customLightLayer: 0, ...saved };
    return context.writeProfileLightingSnapshot(profile);
  }

  /** Counts the writes to a keyboard that has a different effect and color. */
  async function countWrites(mode: number, painted: number, color: string) {
    let customWrites = 0;
    let lightingWrites = 0;
    // The keyboard starts with another effect than the requested one, so there is a difference to
    // write: a request for mode 1 starts from 2, and a request for mode 0 starts from 1.
    let lighting: SdkLighting = usual({ mode: mode === 1 ? 2 : 1 });
    // One key starts out green. The profile asks for red or for no color on that key, so its saved
    // colors differ from the keyboard's in both cases.
    let colors: { index: number; color: SdkColor | string }[] = [{ index: painted, color: "#00ff00" }];
    await writeProfile(
      {
        lightLayer: 0,
        getLighting: async () => cloneProfileValue(lighting),
        async setLighting(written) {
          lightingWrites += 1;
          // Merged, so fields that a write leaves out keep their value. The custom colors below
          // are replaced as a whole instead.
          lighting = { ...lighting, ...written };
          return cloneProfileValue(lighting);
        },
        initCustomNumber: async () => ({ layer: 0 }),
        initCustomLightValue: async () => colors,
        async setCustomLighting(written: KeyColor[]) {
          customWrites += 1;
          colors = written;
          return { success: true };
        },
      },
      true,
      { lighting: usual({ mode }), keyColors: color ? [[painted, color]] : [] },
    );
    return { customWrites, lightingWrites };
  }

  return {
    /** Checks that only the Custom effect uses the colors of single keys. */
    async verifyPerKeyLayerPolicy() {
      const restore = keepKeyboardLight(context);
      // Falls back to index 0 when there is no layout or no key that can be lit, so the counts can
      // still be made.
      const painted = context.lightingTargetKeys([...(state.layout?.keys ?? [])])[0]?.index ?? 0;
      try {
        // The awaits in this object run one after another. They have to, because each countWrites
        // call puts its own manager into the shared state.
        return {
          effectWithColors: await countWrites(0, painted, "#ff0000"),
          customWithColors: await countWrites(CUSTOM_LIGHT_MODE, painted, "#ff0000"),
          customWithoutColors: await countWrites(CUSTOM_LIGHT_MODE, painted, ""),
        };
      } finally {
        restore();
      }
    },

    /** Returns the effects for a keyboard whose current effect isn't in its own list. */
    verifyCustomLightingMode() {
      const putBack = [keepFields(state.lightingLists, "main"), keepFields(state, "lighting")];
      try {
        // The list lacks the Custom effect that is set active below, and its last entry has no
        // name. That entry is what unnamedFallback looks for, under the label "Mode 15".
        const lightList = [
          { mode: 2, name: "Wave" },
          { mode: 1, name: "Breath" },
          { mode: 0, name: "Static" },
          { mode: 15 },
        ];
        state.lightingLists.main = { lightList };
        context.setActiveLightingState({ mode: CUSTOM_LIGHT_MODE });
        context.renderLightingControls();
        const choices = [...dom.lightModes.querySelectorAll<HTMLElement>(".mode-choice")];
        const active = choices.filter(({ classList }) => classList.contains("is-active"));
        const labels = choices.map(({ textContent }) => textContent);
        return {
          labels,
          activeLabels: active.map(({ textContent }) => textContent),
          activeValues: active.map(({ dataset }) => dataset.value),
          unnamedFallback: labels.includes("Mode 15"),
        };
      } finally {
        for (const restore of putBack) restore();
        context.renderLightingControls();
      }
    },

    /** Checks that the full-color flag that the keyboard reports doesn't replace the user's choice. */
    verifyLightingIntentSurvivesSync() {
      const holding = (fullColor: number) => ({
        lighting: usual({ mode: CUSTOM_LIGHT_MODE, fullColor }),
      });
      // The two inputs disagree about full color: the keyboard's echo says 1 and the saved profile
      // says 0. A returned fullColor of 0 means that the user's choice won.
      const echo = { ...context.snapshotProfileState(), ...holding(1) };
      const saved = { version: 2, layout: state.layoutName, ...holding(0) };
      const { lighting } = context.firmwareDerivedFieldsRestored(echo, saved);
      const { fullColor, mode, brightness } = lighting as LightingState;
      return { fullColor, mode, brightness };
    },

    /**
     * Writes lighting to a keyboard that accepts only the second write, and then reports full color because
     * of its effect.
     */
    async verifyProfileLightingRetry() {
      const desired: LightingState = {
        power: 0,
        mode: 7,
        brightness: 5,
        speed: 2,
        direction: 1,
        fullColor: 0,
        foregroundColor: { r: 255, g: 90, b: 31 },
        backgroundColor: BLACK,
      };
      let hardware: LightingState = {
        power: 0,
        mode: 0,
        brightness: 2,
        speed: 1,
        direction: 0,
        fullColor: 1,
        foregroundColor: { r: 255, g: 0, b: 0 },
        backgroundColor: BLACK,
      };
      let readAttempts = 0;
      let writeAttempts = 0;
      const restore = keepKeyboardLight(context);
      try {
        const written = await writeProfile(
          {
            async getLighting() {
              readAttempts += 1;
              return cloneProfileValue(hardware);
            },
            async setLighting() {
              writeAttempts += 1;
              // The first write is counted but changes nothing, so its answer still shows mode 0
              // and brightness 2. From the second write on, the keyboard holds mode 7 and
              // brightness 5, yet reports fullColor 1 although 0 was asked for.
              if (writeAttempts > 1) hardware = { ...desired, fullColor: 1 };
              return cloneProfileValue(hardware);
            },
          },
          false,
          { lighting: desired, keyColors: [] },
        );
        // Built before the finally block runs, so activeLighting is the page's lighting after the
        // write and not the restored one.
        return {
          synced: Boolean(written),
          readAttempts,
          writeAttempts,
          hardware: cloneProfileValue(hardware),
          activeLighting: cloneProfileValue(state.lighting),
        };
      } finally {
        restore();
      }
    },
  };
}
