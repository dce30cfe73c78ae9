/** The protocol of the Garrow PRO. */
export {
  encodeTormakMacro,
  encodeTormakShortcut,
  parseTormakMacro,
  parseTormakShortcut,
} from "./tormak-protocol/action-blocks";
export {
  migrateTormakAssignment,
  TORMAK_BUTTON_ASSIGNMENTS,
  TORMAK_MOUSE_KEY_FUNCTIONS,
} from "./tormak-protocol/button-actions";
export { TormakProtocolError, TormakUnsupportedCommandError } from "./tormak-protocol/errors";
export {
  TORMAK_COMMANDS,
  tormakBlockChecksum,
  tormakBlockHasValidChecksum,
  tormakPacketChecksum,
  tormakPacketHasValidChecksum,
} from "./tormak-protocol/packet";
export { createTormakMouseSession, TormakMouseSession } from "./tormak-protocol/session";
export { detectTormakSensorId, parseTormakMouseSettings } from "./tormak-protocol/settings-record";
export { TORMAK_EEPROM, tormakValueIsSupported } from "./tormak-protocol/store-map";
export { decodeTormakReportRate, encodeTormakReportRate } from "./tormak-protocol/value-codes";
