import { PERIPHERAL_KEYBOARD } from "../registry/families";
import { peripheralModels } from "../registry/lookups";

const RECONNECT = "Reconnect it and try again.";
const NO_ANSWER = `didn't answer. ${RECONNECT}`;
const NOT_KEPT = "didn't keep the change. Try again.";
const GARBLED = "sent an answer that Studio can't read. Try again.";
const HEX = "0x[\\da-fA-F]+";

/**
 * Errors of browsers, of the keyboards' SDK and of protocols, and what they mean for the user. Errors that users
 * understand as they are aren't listed.
 */
const MEANINGS: readonly (readonly [error: RegExp, meaning: string])[] = [
  // Browsers. Chromium names the failed call before its text.
  [/Failed to execute '\w+' on '\w+': /g, ""],
  [
    /Failed to open the device\./,
    "The device is in use or not ready. Close other Studio windows and reconnect it.",
  ],
  // Some errors have a technical cause in brackets, followed by advice.
  [/ \(Failed to (write|receive) the (feature )?report\.\)/, ""],
  [/Failed to (write|receive) the (feature )?report\./, `The connection to the device failed. ${RECONNECT}`],
  [
    /The device (was closed unexpectedly|must be opened first|has been forgotten)\./,
    `The device was disconnected. ${RECONNECT}`,
  ],
  [
    /An operation that changes the device state is in progress\./,
    "The device is busy. Try again in a moment.",
  ],
  // Browsers open a device chooser only shortly after a click.
  [/Must be handling a user gesture.*/, "The browser couldn't open its device list. Click again."],
  [
    /(Failed to fetch|error loading) dynamically imported module.*|Importing a module script failed\.?/,
    "Part of Orvanta Studio didn't load. Reload the page.",
  ],
  [/Failed to fetch$/, "The server can't be reached. Check your internet connection."],
  [
    /(\w+Error: )?(Setting the value of .*)?exceeded the quota\.?|The quota has been exceeded\.?/,
    "The browser's storage for Studio is full. Delete profiles that you don't need.",
  ],
  [
    /Failed to read the '\w+' property from 'Window': Access is denied for this document\./,
    "The browser doesn't let Studio save anything. Allow cookies for this page.",
  ],
  [/Requested device not found/, "No microphone was found. Connect one and try again."],
  [
    /Could not start audio source/,
    "The microphone couldn't be opened. Close other programs that use it and try again.",
  ],
  [/.*\bJSON\b.*/, "The data is damaged."],
  // Errors in Studio itself. Support needs their text.
  [
    /Cannot (read|set) properties of .*|\S+ is not (a function|a constructor|defined|iterable)\b.*/,
    "Something went wrong in Studio. Reload the page and try again. ($&)",
  ],

  // Keyboards. Their protocols know only the model key.
  ...peripheralModels(PERIPHERAL_KEYBOARD).map(
    ({ modelKey, displayName }) => [new RegExp(`\\b${modelKey}\\b`, "g"), displayName] as const,
  ),
  [/\b\w+ timed out \(\d+ms\)\.?/, `The keyboard ${NO_ANSWER}`],
  [new RegExp(`did not answer (command ${HEX}|VIA command ${HEX}|the HID command)\\.`), NO_ANSWER],
  [new RegExp(`does not support VIA command ${HEX}\\.`), "doesn't have this setting."],
  [/Incomplete or stale R PRO reply for command \w+\./, `The keyboard ${GARBLED}`],
  [/Incomplete (\w+ )?mapping read; .*|Mapping page \d+ does not contain .*/, `The keyboard ${GARBLED}`],

  // Firmware updates
  [
    /Firmware (SHA-256|size) mismatch for ([^.:]+)(: expected \d+, received \d+)?\./,
    "The firmware file for $2 is damaged or outdated. Reload the page, then try again.",
  ],
  [
    /Firmware download failed \(\d+\)\.|Firmware URL returned HTML instead of the BIN file\./,
    "The firmware couldn't be downloaded. Reload the page, then try again.",
  ],
  [
    /Firmware recovery (session could not be verified after saving|database transaction was aborted)\./,
    "Couldn't save the update on this computer. Free some disk space, then try again.",
  ],
  [
    /Firmware recovery database is blocked by another tab\./,
    "Another Studio window is using the saved update. Close that window, then try again.",
  ],

  // Mice
  [
    new RegExp(`Mouse command (${HEX} timed out|failed)\\.`),
    "The mouse didn't answer. Move it or reconnect it, then try again.",
  ],
  [
    new RegExp(`The connected mouse does not support command ${HEX}\\.`),
    "This mouse doesn't have this setting.",
  ],
  [new RegExp(`EEPROM readback failed at ${HEX}\\.`), `The mouse ${NOT_KEPT}`],
  [new RegExp(`(rejected the ${HEX} settings write|did not keep the ${HEX} settings table)\\.`), NOT_KEPT],
  [new RegExp(`(Expected )?TORMAK V2 command ${HEX}.*`), `The mouse ${GARBLED}`],
  [
    new RegExp(`The mouse permission did not include its report ${HEX} configuration interface\\.`),
    "The browser can't reach the mouse's settings.",
  ],
  [
    new RegExp(`The selected device does not expose report ${HEX}\\.`),
    "The browser can't reach the mouse's settings. Choose the mouse or receiver again.",
  ],

  // Headset
  [new RegExp(`Expected .*, received feature ${HEX}\\.`), `The headset ${GARBLED}`],
  [
    new RegExp(`(Feature report|Unknown OV Corda feature) ${HEX}.*`),
    "This headset doesn't have this setting.",
  ],
];

/** Returns the text with all technical errors in it replaced by what they mean. */
export function inUserWords(text: string): string {
  return MEANINGS.reduce((words, [error, meaning]) => words.replace(error, meaning), text);
}
