/*
 * Reads a mouse's settings into one record through a session that can't write. The session's two
 * raw senders are replaced before it opens: one lets through and logs only listed read commands,
 * the other always throws. The reads then run one after another and fill the record step by step.
 * A failure in them becomes a status instead of an exception, and the session is disconnected
 * either way.
 */
import { messageOf } from "./errors";
import { hasTormakV2ConfigCollection, isTormakV2Identity, TORMAK_V2_SHORT_REPORT_ID } from "./identity";
import type { HidNavigator } from "./mouse-session";
import { TORMAK_V2_FIRMWARE_MESSAGE, TORMAK_V2_SPEC } from "./tormak-v2";
import { TORMAK_V2_COMMANDS } from "./tormak-v2-protocol/frames";
import { createTormakV2MouseSession } from "./tormak-v2-protocol/session";

/** All read commands, except the one for the access code. */
const READS: readonly number[] = [
  TORMAK_V2_COMMANDS.profile,
  TORMAK_V2_COMMANDS.debounceRelease,
  TORMAK_V2_COMMANDS.sensor,
  TORMAK_V2_COMMANDS.profile1Lighting,
  TORMAK_V2_COMMANDS.profile1Buttons,
  TORMAK_V2_COMMANDS.profile2Lighting,
  TORMAK_V2_COMMANDS.profile2Buttons,
];

/**
 * The optional fields depend on the status. A mismatch has only a message, a full read has all the
 * settings, and a failed read has a message and whatever was read before the error.
 */
export interface TormakV2Capture {
  capturedAt: string;
  purpose: string;
  usb: { vendorId: number; productId: number; productName: string };
  collections: readonly HIDCollectionInfo[];
  sdkCompatible: boolean;
  commands: { reportId: number; bytes: number[] }[];
  status?: "firmware-interface-mismatch" | "settings-read" | "read-failed";
  message?: string;
  hardwareProfile?: number;
  debounce?: number[];
  sensor?: number[];
  profiles?: { profile: number; lighting: number[]; buttons: number[] }[];
}

/** Reads a mouse's stored settings. Never changes them. `pb318-validation.ts` says how to run a capture. */
export async function captureTormakV2Identity(
  device: HIDDevice,
  { navigatorRef = navigator }: { navigatorRef?: HidNavigator } = {},
): Promise<TormakV2Capture> {
  if (!isTormakV2Identity(device)) throw new Error("Select OV TORMAK V2.");
  const { vendorId, productId, productName, collections } = device;
  const capture: TormakV2Capture = {
    capturedAt: new Date().toISOString(),
    purpose: "Read-only USB compatibility and onboard-table capture; not physical feature validation",
    usb: { vendorId, productId, productName },
    collections,
    sdkCompatible: hasTormakV2ConfigCollection(device),
    commands: [],
  };
  if (!capture.sdkCompatible) {
    return { ...capture, status: "firmware-interface-mismatch", message: TORMAK_V2_FIRMWARE_MESSAGE };
  }
  const session = createTormakV2MouseSession({ spec: TORMAK_V2_SPEC, navigatorRef });
  // Keep the session's own method before replacing it. Otherwise the replacement would call
  // itself.
  const send = session.sendShortRaw.bind(session);
  session.sendShortRaw = async (command, values = []) => {
    // A read carries no values other than zeros: [0, 0] passes, [0, 1] throws before anything is
    // logged or sent.
    if (!READS.includes(command) || values.some((value) => value !== 0)) {
      throw new Error("Only documented read preparations are allowed in this diagnostic.");
    }
    // Logged before sending, so a command that gets no answer is in the list too.
    capture.commands.push({ reportId: TORMAK_V2_SHORT_REPORT_ID, bytes: [command, 0, 0, 0, 0] });
    return send(command);
  };
  session.writeLongRaw = async () => {
    throw new Error("Configuration writes are disabled in this diagnostic.");
  };
  try {
    await session.open(device);
    capture.hardwareProfile = await session.readProfileRaw();
    capture.debounce = Array.from(await session.readShortRaw(TORMAK_V2_COMMANDS.debounceRelease));
    capture.sensor = Array.from(await session.readShortRaw(TORMAK_V2_COMMANDS.sensor));
    capture.profiles = [];
    for (const profile of [0, 1]) {
      const lighting = Array.from(await session.readLightingRaw(profile));
      // The entry is added only once both tables have been read, so a failure in between leaves no
      // half-filled profile.
      capture.profiles.push({
        profile,
        lighting,
        buttons: Array.from(await session.readButtonsRaw(profile)),
      });
    }
    capture.status = "settings-read";
  } catch (error) {
    capture.status = "read-failed";
    capture.message = messageOf(error);
  } finally {
    // Also runs if opening failed. An error thrown here would reject the whole capture.
    await session.disconnect();
  }
  return capture;
}
