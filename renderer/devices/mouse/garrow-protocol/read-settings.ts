/*
 * Asks the mouse for its state and puts the answers together as settings. readSettings begins with
 * the handshake, then asks whether the mouse is awake, then reads the base flash, which shows the
 * sensor and the buttons that hold shortcuts or macros. The remaining reads depend on these
 * answers and run in parallel. The small readers turn replies into plain values, with a fallback
 * where a feature may be absent. The result is kept in session.lastSettings, which later changes
 * and the check for a switched profile refer to, and is announced as an event.
 */
import { clampWhole } from "../../hid/bytes";
import { absentDongleLighting } from "../absent-features";
import { asleepGarrowError } from "../errors";
import type {
  ContextMacro,
  DongleLighting,
  KeyContext,
  MouseBattery,
  MouseIdentity,
  MouseLink,
  MouseSettings,
} from "../mouse-settings";
import { TORMAK_MOUSE_KEY_FUNCTIONS } from "./button-actions";
import { replyData, TORMAK_COMMANDS } from "./packet";
import type { TormakMouseSession } from "./session";
import { detectTormakSensorId, parseDongleLighting, parseTormakMouseSettings } from "./settings-record";
import { storedAction, TORMAK_EEPROM } from "./store-map";
import { connectionFacts, versionText } from "./value-codes";

const UNKNOWN_BATTERY: MouseBattery = Object.freeze({ level: null, charging: null, voltage: null });
/**
 * On the cable the battery isn't asked, and these fixed values are reported instead.
 */
const ON_THE_CABLE: MouseBattery = Object.freeze({ level: 100, charging: false, voltage: 0 });

export async function readIdentity(session: TormakMouseSession): Promise<MouseIdentity> {
  // Four random bytes and four zeros. The reply's first four data bytes are passed over; the ids
  // follow them.
  const greeting = new Uint8Array(8);
  crypto.getRandomValues(greeting.subarray(0, 4));
  const [, , , , cid = 0, mid = 0, type = 0] = replyData(
    await session.sendCommand(TORMAK_COMMANDS.handshake, greeting),
  );
  return Object.freeze({ cid, mid, type, ...connectionFacts(type) });
}

export async function readOnline(session: TormakMouseSession): Promise<MouseLink> {
  const [online, ...address] = replyData(await session.sendCommand(TORMAK_COMMANDS.online), 4);
  // The address arrives last byte first: 33 22 11 becomes 11 22 33. `reverse` changes just the
  // array made by the destructuring.
  return Object.freeze({ online: online === 1, address: address.reverse() });
}

export async function readBattery(session: TormakMouseSession): Promise<MouseBattery> {
  const reply = replyData(await session.sendCommand(TORMAK_COMMANDS.battery));
  const [level = 0, charging, high = 0, low = 0] = reply;
  // The voltage has its high byte first: 0x0F and 0x3C make 15 × 256 + 60 = 3900. A level above
  // 100 is cut to 100.
  return Object.freeze({ level: Math.min(100, level), charging: charging === 1, voltage: high * 256 + low });
}

/** Returns the version, or an empty text if the firmware doesn't report it. */
export async function readVersion(session: TormakMouseSession, command: number): Promise<string> {
  const reply = await session.sendCommand(command, [], { allowUnsupported: true });
  const [major = 0, minor = 0] = replyData(reply);
  // With allowUnsupported, a refusal comes back as a reply whose second byte is 1, instead of an
  // error.
  return reply[1] === 1 ? "" : versionText(major, minor);
}

export async function readProfile(session: TormakMouseSession): Promise<number | null> {
  const { capabilities, hardwareProfiles } = session.spec;
  // Null stands for a model without profiles as well as for a firmware that refuses the command.
  // setProfile then declines to switch.
  if (capabilities.hardwareProfiles !== true) return null;
  const reply = await session.sendCommand(TORMAK_COMMANDS.currentProfile, [], { allowUnsupported: true });
  return reply[1] === 1 ? null : clampWhole(replyData(reply)[0], 0, hardwareProfiles - 1);
}

export async function readDongleLighting(session: TormakMouseSession): Promise<DongleLighting> {
  if (session.spec.capabilities.dongleLighting !== true) return absentDongleLighting();
  const optional = optionalReads(session);
  const ask = (command: number) =>
    optional(session.sendCommand(command, [], { allowUnsupported: true }), null);
  return parseDongleLighting(
    await ask(TORMAK_COMMANDS.getDongleRgb),
    await ask(TORMAK_COMMANDS.getDongleRgbBar),
    await ask(TORMAK_COMMANDS.getDongleThreeLed),
  );
}

/** Reads all settings. If an optional one can't be read, it gets a default. */
export async function readSettings(
  session: TormakMouseSession,
  { isSecond = false }: { isSecond?: boolean } = {},
): Promise<MouseSettings> {
  // Remembered before the first exchange, so that a status report at any point of the read shows
  // up in the comparison below.
  const { statusReports } = session;
  const { capabilities, dpiStages, sensorCandidates } = session.spec;
  const optional = optionalReads(session);
  const identity = await session.readIdentity();
  const connection = await session.readOnline();
  if (!connection.online) throw asleepGarrowError();
  const flash = await session.readBaseFlash();
  const sixByteStages = sensorCandidates?.includes("3955")
    ? await optional(session.readEeprom(TORMAK_EEPROM.sensor3955Dpi, 6 * dpiStages), null)
    : null;
  // Has to come before the parsing, since the sensor decides whether the stages are taken from the
  // six-byte blocks.
  session.activeSensorId = detectTormakSensorId(session.spec, flash, sixByteStages);
  const virtualCenter =
    capabilities.virtualCenter === true
      ? await optional(session.readEeprom(TORMAK_EEPROM.virtualCenter, 4), null)
      : null;

  // Read the rest in parallel. The queue alternates between their exchanges.
  const { wired } = identity;
  const ask = (command: number) =>
    optional(session.sendCommand(command, [], { allowUnsupported: true }), null);
  // Version and profile have no fallback for a lost reply: a refusal gives a default, but a
  // timeout ends the whole read. The other requests fall back as long as the same mouse is
  // connected.
  const [advancedActions, battery, deviceVersion, dongleVersion, profile, motor, longDistance, dongle] =
    await Promise.all([
      readAdvancedActions(session, flash),
      wired ? ON_THE_CABLE : optional(session.readBattery(), UNKNOWN_BATTERY),
      session.readVersion(),
      wired ? "" : session.readVersion(TORMAK_COMMANDS.dongleVersion),
      session.readProfile(),
      capabilities.motor === true ? ask(TORMAK_COMMANDS.getMotor) : null,
      !wired && capabilities.longDistance === true ? ask(TORMAK_COMMANDS.getLongDistance) : null,
      wired ? absentDongleLighting() : session.readDongleLighting(),
    ]);

  // If the onboard profile was switched during the read, the first half belongs to one profile and the rest to another.
  if (session.statusReports !== statusReports && !isSecond) return readSettings(session, { isSecond: true });

  // A second read is accepted as it is, even if more status reports came in. Otherwise, a busy
  // mouse could keep this repeating.
  const settings = parseTormakMouseSettings({
    spec: { ...session.spec, sensor: session.activeSensorId },
    flash,
    sensorDpi: session.activeSensorId === "3955" ? sixByteStages : null,
    virtualCenter,
    identity,
    connection,
    battery,
    deviceVersion,
    dongleVersion,
    profile,
    motorResponse: motor,
    longDistanceResponse: longDistance,
    dongleLighting: dongle,
    advancedActions,
  });
  // A copy, so that changes the caller makes to the returned settings don't reach the session's
  // record.
  session.lastSettings = structuredClone(settings);
  session.emit({ type: "settings", settings });
  return settings;
}

async function readAdvancedActions(session: TormakMouseSession, flash: Uint8Array) {
  const optional = optionalReads(session);
  const slots = Array.from({ length: session.spec.buttonCount }, (_, slot) => slot);
  const holds = (slot: number, type: number) => storedAction(flash, slot).type === type;
  // Buttons with other actions yield null without an exchange, so in both lists the index remains
  // the button's slot.
  const [shortcuts, macros] = await Promise.all([
    Promise.all(
      slots.map<Promise<KeyContext[] | null> | null>((slot) =>
        holds(slot, TORMAK_MOUSE_KEY_FUNCTIONS.shortcut) ? optional(session.readShortcut(slot), null) : null,
      ),
    ),
    Promise.all(
      slots.map<Promise<ContextMacro | null> | null>((slot) =>
        holds(slot, TORMAK_MOUSE_KEY_FUNCTIONS.macro) ? optional(session.readMacro(slot), null) : null,
      ),
    ),
  ]);
  return { shortcuts, macros };
}

/**
 * Returns a function that ignores failed reads, unless the mouse was disconnected: the next read could reach another
 * mouse.
 */
function optionalReads(session: TormakMouseSession) {
  const checkDevice = session.sameDevice();
  return async <Value>(read: Promise<Value>, fallback: Value): Promise<Value> => {
    try {
      return await read;
    } catch {
      checkDevice();
      return fallback;
    }
  };
}
