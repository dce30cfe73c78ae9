import type { Commands } from "./command";
import { factoryReset, gameLock, info, pollRate, productInfo, usbMode } from "./device";
import { deadband, keyMap, switchNames, switchTypes, travel, triggers } from "./keys";
import { effects, keyColors, lighting } from "./lighting";
import { socd } from "./socd";
import { advancedKeys, macros } from "./stored";
import { calibration, depth } from "./travel";

/** All commands of the running keyboard. */
export const COMMANDS: Readonly<Record<number, Commands>> = {
  1: info,
  2: usbMode,
  3: gameLock,
  4: pollRate,
  5: factoryReset,
  6: lighting,
  7: effects,
  9: keyColors,
  13: productInfo,
  16: travel,
  17: triggers,
  18: deadband,
  19: switchTypes,
  20: switchNames,
  21: calibration,
  24: keyMap,
  25: macros,
  26: advancedKeys,
  33: depth,
  36: socd,
};
