/** Macro memory of all R Series boards. */
export {
  clampOvr61MacroDelay as clampRSeriesMacroDelay,
  decodeOvr61Macros as decodeRSeriesMacros,
  encodeOvr61Macros as encodeRSeriesMacros,
  normalizeOvr61MacroData as normalizeRSeriesMacroData,
  OVR61_MACRO_EVENT_KEYBOARD as R_SERIES_MACRO_EVENT_KEYBOARD,
  OVR61_MACRO_EVENT_MOUSE as R_SERIES_MACRO_EVENT_MOUSE,
  OVR61_MACRO_EVENT_WHEEL_VERTICAL as R_SERIES_MACRO_EVENT_WHEEL_VERTICAL,
  OVR61_MACRO_MEMORY_BYTES as R_SERIES_MACRO_MEMORY_BYTES,
  OVR61_MACRO_SLOT_COUNT as R_SERIES_MACRO_SLOT_COUNT,
  ovr61MacroCodeFromMapping as rSeriesMacroCodeFromMapping,
} from "./ovr61-macros";
