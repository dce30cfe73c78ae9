/** The protocol of the Garrow PRO. "Tormak" in its names means this protocol, not the Tormak V2. */
export {
  encodeTormakMacro,
  encodeTormakShortcut,
  parseTormakMacro,
  parseTormakShortcut,
} from "./garrow-protocol/action-blocks";
export {
  migrateTormakAssignment,
  TORMAK_BUTTON_ASSIGNMENTS,
  TORMAK_MOUSE_KEY_FUNCTIONS,
} from "./garrow-protocol/button-actions";
export { TormakProtocolError, TormakUnsupportedCommandError } from "./garrow-protocol/errors";
export {
  TORMAK_COMMANDS,
  tormakBlockChecksum,
  tormakBlockHasValidChecksum,
  tormakPacketChecksum,
  tormakPacketHasValidChecksum,
} from "./garrow-protocol/packet";
export { createTormakMouseSession, TormakMouseSession } from "./garrow-protocol/session";
export { detectTormakSensorId, parseTormakMouseSettings } from "./garrow-protocol/settings-record";
export { TORMAK_EEPROM, tormakValueIsSupported } from "./garrow-protocol/store-map";
export { decodeTormakReportRate, encodeTormakReportRate } from "./garrow-protocol/value-codes";
