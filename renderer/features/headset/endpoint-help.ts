/*
 * Gives the advice for a Windows audio endpoint that can't be used, worded for playback or the
 * microphone. A table maps each reason to a function that puts the endpoint's name into the
 * sentence.
 */
import type { AudioFlow } from "../../core/desktop-bridge";

const HELP: Readonly<Record<string, (endpoint: string) => string>> = {
  "endpoint-disabled": (endpoint) =>
    `OV Corda ${endpoint} is disabled. Enable it in Windows Sound settings, then check again.`,
  "endpoint-unplugged": disconnected,
  "endpoint-disconnected": disconnected,
  "endpoint-missing": (endpoint) =>
    `Windows has no OV Corda ${endpoint} device. Reconnect the USB dongle. If it is connected, install or repair the audio driver.`,
  "endpoint-unavailable": (endpoint) =>
    `Windows found OV Corda ${endpoint} but could not open it. Reconnect the dongle; if this continues, repair the audio driver and restart Windows.`,
};

/**
 * Shared by two reasons. As a function declaration it is hoisted, so the table above can already
 * use it.
 */
function disconnected(endpoint: string): string {
  return `Windows reports OV Corda ${endpoint} as disconnected. Reconnect the USB dongle, then check again.`;
}

/** Returns what the user can do if Windows can't use the headset for this `reason`. Empty for unknown reasons. */
export function endpointHelp(reason = "", flow: AudioFlow = "render"): string {
  // "endpoint-disabled" with the default flow gives "OV Corda playback is disabled…". Flows other
  // than "render" say "microphone".
  return HELP[reason]?.(flow === "render" ? "playback" : "microphone") ?? "";
}
