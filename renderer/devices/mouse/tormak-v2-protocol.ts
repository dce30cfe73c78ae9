/** The protocol of the OV TORMAK V2. */
export {
  parseTormakV2ButtonTable,
  TORMAK_V2_BUTTON_ASSIGNMENTS,
  TORMAK_V2_BUTTON_TYPES,
} from "./tormak-v2-protocol/button-table";
export { TormakV2ProtocolError, TormakV2UnsupportedError } from "./tormak-v2-protocol/errors";
export {
  createTormakV2LongPayload,
  createTormakV2ShortPayload,
  decodeTormakV2Dpi,
  encodeTormakV2Dpi,
  parseTormakV2LongPayload,
  TORMAK_V2_COMMANDS,
  TORMAK_V2_LENGTHS,
  TORMAK_V2_REPORTS,
} from "./tormak-v2-protocol/frames";
export {
  defaultTormakV2LightingTable,
  encodeTormakV2LightingTable,
  parseTormakV2LightingTable,
  TORMAK_V2_LIGHTING_MODES,
} from "./tormak-v2-protocol/lighting-table";
export { encodeTormakV2Macro, parseTormakV2Macro } from "./tormak-v2-protocol/macro-table";
export { createTormakV2MouseSession, TormakV2MouseSession } from "./tormak-v2-protocol/session";
