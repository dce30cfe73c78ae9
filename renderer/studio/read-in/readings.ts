import type { Studio } from "../../core/page";
import type { SettingsGroup } from "../../core/state/he-settings";
import { supportedWinLockSettings } from "../../devices/he-keyboard/game-lock";
import { hasNativeSlotTranslation } from "../../devices/he-keyboard/key-addresses";
import type { DeviceInfo, HeSdkManager } from "../../devices/he-keyboard/sdk-types";
import { readAdvancedPool } from "../../he-workspace/advanced/stored-slots";
import { layoutTargetKeys } from "../../he-workspace/keys/roles";
import { toSdkKey } from "../../he-workspace/keys/sdk-keys";
import { readColorLayer, readLighting, readShownLayer } from "../../he-workspace/lighting/held-lighting";
import { readPollRate } from "../../he-workspace/performance/poll-rate";
import { readSwitchTypes } from "../../he-workspace/performance/switch-type";
import { readSocdMemory } from "../../he-workspace/socd/memory";

export interface Reading {
  readonly label: string;
  readonly group?: SettingsGroup;
  readonly read: (manager: HeSdkManager) => Promise<unknown>;
  /** Shows the answer on the page. The answer is null if the read failed. */
  readonly keep: (answer: never) => unknown;
  /** Does the same if the keyboard has lost what the page shows. Only needed if that differs from `keep`. */
  readonly adopt?: (answer: never) => unknown;
  /** Repairs or logs what the answer shows. Called only when the whole keyboard is read. */
  readonly inspect?: (answer: never) => unknown;
  /** True if the next requests depend on the answer. */
  readonly steersNext?: boolean;
  /** True if the answer isn't a setting, but says how to read some. */
  readonly isPreparation?: boolean;
}

/** Returns everything that a Hall-effect keyboard stores, in the order in which it is read. */
export function allReadings({ state, page }: Studio, info: DeviceInfo): readonly Reading[] {
  const sdk = page.core.sdkExports();
  const keys = layoutTargetKeys(state).map((key) => toSdkKey(sdk, key));
  const translated = hasNativeSlotTranslation(state.layoutName);
  let baseLayer: object | null = null;

  return [
    reading("Macro read", "macros", (manager) => manager.initMacroValue(), page.advanced.ingestMacroData),
    reading("Advanced keys read", "advancedKeys", readAdvancedPool, (answer) => {
      if (answer) state.advancedKeys = answer;
    }),
    reading("Fn key read", undefined, (manager) => manager.getFnKey(), page.keymap.ingestFnKeyData),
    reading(
      "Base layer read",
      "keyMap",
      () => page.keymap.readFirmwareKeyMap("default", { includeFixedFn: true }),
      (answer) => {
        baseLayer = answer;
        page.keymap.ingestKeyMap(answer, "default");
      },
      { inspect: (answer) => answer && translated && page.keymap.logRawVo61Slots("default", answer) },
    ),
    reading(
      "Fn layer read",
      "fnKeyMap",
      () => page.keymap.readFirmwareKeyMap("fn"),
      (answer) => page.keymap.ingestKeyMap(answer, "fn"),
      {
        async inspect(answer) {
          await page.keymap.repairEmptyDt61FnLayer(answer);
          await page.keymap.repairDt61PhysicalFnBinding(baseLayer);
        },
        steersNext: translated,
      },
    ),
    reading(
      "Trigger config",
      // A wrong travel step makes all written values ten times too large or small, so request a missing
      // answer again.
      "triggers",
      (manager) => manager.getTriggerConfig().catch(() => manager.getTriggerConfig()),
      page.trigger.ingestTriggerConfig,
      { isPreparation: true },
    ),
    reading(
      "Trigger read",
      "triggers",
      (manager) => manager.readTriggerData(keys),
      page.trigger.ingestTriggerData,
    ),
    reading(
      "Main lighting list",
      undefined,
      (manager) => manager.getLightingList(false),
      (answer) => {
        if (answer) state.lightingLists.main = answer;
      },
    ),
    reading("Lighting read", "lighting", readLighting, page.lighting.ingestLighting),
    ...(info.isCustomLight
      ? [
          reading(
            "Custom layer read",
            "keyColors",
            async (manager) => ({ layer: await readShownLayer(manager) }),
            (answer) => {
              state.customLightLayer = answer?.layer ?? state.customLightLayer;
            },
            { steersNext: true, adopt: (answer) => page.lighting.showLayer(answer?.layer) },
          ),
          reading(
            "Custom lighting read",
            "keyColors",
            (manager) => readColorLayer(manager, state.customLightLayer),
            page.lighting.ingestCustomLighting,
            { inspect: (answer) => answer && translated && page.lighting.logRawCustomLighting(answer) },
          ),
        ]
      : []),
    reading("Polling read", "pollRate", readPollRate, page.performance.ingestPollRate),
    reading(
      "Deadband read",
      "deadband",
      (manager) => manager.readDeadBand(keys),
      page.performance.ingestDeadband,
    ),
    reading("SOCD read", "socd", readSocdMemory, page.socd.ingestSocd),
    reading(
      "Game Lock read",
      "gameLock",
      (manager) => manager.getWinLock(),
      (answer) => {
        state.winLock = { ...state.winLock, ...supportedWinLockSettings(answer) };
      },
    ),
    reading("Switch axis read", "switches", readSwitchTypes, page.performance.ingestSwitchTypes),
  ];
}

/** Combines a read with the function that stores its answer. An SDK that answers nothing counts as a failed read. */
function reading<Answer>(
  label: string,
  group: SettingsGroup | undefined,
  read: (manager: HeSdkManager) => Promise<Answer | null>,
  keep: (answer: Answer | null) => unknown,
  options: {
    adopt?: (answer: Answer | null) => unknown;
    inspect?: (answer: Answer | null) => unknown;
  } & Pick<Reading, "steersNext" | "isPreparation"> = {},
): Reading {
  return {
    label,
    ...(group && { group }),
    read: async (manager) => (await read(manager)) ?? null,
    keep,
    ...options,
  };
}
