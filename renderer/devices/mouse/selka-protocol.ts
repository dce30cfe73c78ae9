/** The protocol of the OV SELKA and its receiver. */
export { SelkaProtocolError, SelkaUnsupportedError } from "./selka-protocol/errors";
export {
  applySelkaChecksum,
  createSelkaFeaturePayload,
  createSelkaReadRequest,
  normalizeSelkaFrame,
  parseSelkaProfiles,
  SELKA_TIMING,
  selkaChecksumValid,
} from "./selka-protocol/frames";
export {
  encodeSelkaMacro,
  normalizeSelkaMacro,
  parseSelkaMacro,
  selkaMacroMatches,
} from "./selka-protocol/macros";
export { createSelkaMouseSession, SelkaMouseSession } from "./selka-protocol/session";
export {
  encodeSelkaButtonRecord,
  encodeSelkaDpiTable,
  encodeSelkaPolling,
  encodeSelkaPreferences,
  normalizeSelkaDpi,
  parseSelkaButtonTable,
  parseSelkaDpiTable,
  parseSelkaPolling,
  parseSelkaPreferences,
} from "./selka-protocol/tables";
export {
  describeSelkaAction,
  SELKA_ACTIONS,
  SELKA_BUTTON_ASSIGNMENTS,
  SELKA_KEYS,
  SELKA_LOD_LEVELS,
  SELKA_MACRO_MODES,
  SELKA_MODIFIERS,
  SELKA_MOUSE_CODES,
  selkaKeyLabel,
  selkaShortcutLabel,
  selkaUsageForKeyboardCode,
} from "./selka-protocol/vocabulary";
