/*
 * Carries out commands that act on the mouse or its receiver directly, not through an address in
 * the store: onboard profile, motor, long distance, receiver lights, pairing and the OLED picture.
 * The setters first check that the model has the feature, then send the command through the
 * session. Except for the picture, they read the result back, so the caller learns what the device
 * holds. Profile changes, pairing and pictures also take a check from sameDevice at the start, and
 * stop if the mouse is replaced meanwhile.
 */
import { clampByte, clampWhole, spans } from "../../hid/bytes";
import { pause } from "../../hid/pause";
import { TormakProtocolError } from "../errors";
import type { DongleLighting, MotorSettings } from "../mouse-settings";
import { DATA_BYTES, replyData, TORMAK_COMMANDS } from "./packet";
import type { TormakMouseSession } from "./session";
import { parseMotor } from "./settings-record";
import { encodeMotor, garrowColorBytes } from "./value-codes";

const PAIRED = 3;
const PAIRING_FAILED = 2;
const OLED_PAGE_PAUSE = 5;

/** Fills up the data bytes. Commands for features always send all of them. */
function fullData(bytes: readonly number[]): number[] {
  // A longer input is cut to its first ten bytes, which setOledPicture relies on.
  return Array.from({ length: DATA_BYTES }, (_, index) => bytes[index] ?? 0);
}

export async function setProfile(session: TormakMouseSession, index: number): Promise<number> {
  session.requireCapability("hardwareProfiles", "onboard profile switching");
  // The number is there after a settings read in which the firmware reported its profile. Without
  // it, a switch couldn't be confirmed by the readback below.
  if (typeof session.lastSettings?.hardwareProfile !== "number") {
    throw new TormakProtocolError("Onboard profile support has not been verified.");
  }
  const checkDevice = session.sameDevice();
  const profile = clampWhole(index, 0, session.spec.hardwareProfiles - 1);
  await session.sendCommand(TORMAK_COMMANDS.setProfile, [profile]);
  checkDevice();
  if ((await session.readProfile()) !== profile) {
    throw new TormakProtocolError("Hardware profile readback did not match the requested slot.");
  }
  return profile;
}

export async function setMotor(
  session: TormakMouseSession,
  motor: Omit<MotorSettings, "supported">,
): Promise<MotorSettings> {
  session.requireCapability("motor", "haptic motor controls");
  await session.sendCommand(TORMAK_COMMANDS.setMotor, encodeMotor(motor));
  return parseMotor(await session.sendCommand(TORMAK_COMMANDS.getMotor));
}

export async function setLongDistance(session: TormakMouseSession, enabled: boolean): Promise<boolean> {
  session.requireCapability("longDistance", "long-distance mode");
  await session.sendCommand(TORMAK_COMMANDS.setLongDistance, fullData([enabled ? 1 : 0]));
  const [held] = replyData(await session.sendCommand(TORMAK_COMMANDS.getLongDistance));
  if (Boolean(held) !== Boolean(enabled)) {
    throw new TormakProtocolError("Long-distance mode readback did not match.");
  }
  return Boolean(enabled);
}

export async function setDongle4kLighting(
  session: TormakMouseSession,
  { mode, colors }: Omit<DongleLighting["fourK"], "supported">,
) {
  session.requireCapability("dongleLighting", "receiver lighting");
  // Three lights of three color bytes, with the mode in front, are exactly ten bytes, so no
  // filling is needed. A missing color is sent as black.
  const lights = [0, 1, 2].flatMap((light) => garrowColorBytes(colors?.[light] ?? "#000000"));
  await session.sendCommand(TORMAK_COMMANDS.setDongleRgb, [clampByte(mode), ...lights]);
  return (await session.readDongleLighting()).fourK;
}

export async function setDongleBarLighting(
  session: TormakMouseSession,
  { mode, color, speed, brightness, time }: Omit<DongleLighting["bar"], "supported">,
) {
  session.requireCapability("dongleLighting", "receiver lighting");
  const levels = [speed, brightness, time].map(clampByte);
  await session.sendCommand(
    TORMAK_COMMANDS.setDongleRgbBar,
    fullData([clampByte(mode), ...garrowColorBytes(color), ...levels]),
  );
  return (await session.readDongleLighting()).bar;
}

export async function setDongleLedMode(session: TormakMouseSession, index: number, mode: number) {
  session.requireCapability("dongleLighting", "receiver lighting");
  const { threeLed } = await session.readDongleLighting();
  // The command carries the modes of all three lights, so the other two are read first and sent
  // back unchanged. Input out of range is clamped: light 5 becomes 2.
  const modes = threeLed.modes.with(clampWhole(index, 0, 2), clampWhole(mode, 0, 3));
  await session.sendCommand(TORMAK_COMMANDS.setDongleThreeLed, fullData(modes));
  return (await session.readDongleLighting()).threeLed;
}

export async function enterPairing(session: TormakMouseSession, cid: number): Promise<true> {
  // The receiver expects a length of 2, although the id is the third data byte.
  await session.sendCommand(TORMAK_COMMANDS.enterPairing, [0, 0, clampByte(cid)], { length: 2 });
  return true;
}

export async function readPairingState(session: TormakMouseSession): Promise<number> {
  return clampWhole(replyData(await session.sendCommand(TORMAK_COMMANDS.pairingState))[0], 0, 3);
}

export async function pair(
  session: TormakMouseSession,
  cid: number,
  { timeoutMs, intervalMs }: { timeoutMs?: number; intervalMs?: number },
): Promise<true> {
  const checkDevice = session.sameDevice();
  await session.enterPairing(cid);
  // Zero or a missing timeout means 30 seconds, and 200 ms is raised to a full second. The
  // deadline is checked before the pause, so the last query can come after it.
  const deadline = performance.now() + Math.max(1000, timeoutMs || 30_000);
  while (performance.now() <= deadline) {
    await pause(Math.max(100, intervalMs || 500));
    // The mouse may have been swapped during the pause. Without this check, another receiver's
    // state would be taken for this one's.
    checkDevice();
    const state = await session.readPairingState();
    if (state === PAIRED) return true;
    if (state === PAIRING_FAILED) throw new TormakProtocolError("Receiver pairing failed.");
  }
  throw new TormakProtocolError("Receiver pairing timed out.");
}

export async function setOledPicture(session: TormakMouseSession, bytes: ArrayLike<number>): Promise<number> {
  session.requireCapability("oled", "an OLED display");
  if (!bytes?.length) throw new RangeError("The OLED payload is empty.");
  const checkDevice = session.sameDevice();
  const picture = Array.from(bytes);
  // 25 bytes make the offsets 0, 10 and 20, sent as pages 1 to 3, the last one filled up with five
  // zeros.
  for (const [page, { offset }] of spans(picture.length, DATA_BYTES).entries()) {
    checkDevice();
    await session.sendCommand(TORMAK_COMMANDS.setOledPicture, fullData(picture.slice(offset)), {
      address: page + 1,
    });
    await pause(OLED_PAGE_PAUSE);
  }
  return picture.length;
}
