/*
 * Combines three groups of functions into one object for the page. Their names don't overlap, so
 * no spread overwrites another.
 */
import type { Studio } from "../../core/page";
import { type ChooserBeacons, createChooserBeacons } from "./chooser-beacons";
import { type ConnectionStatus, createConnectionStatus } from "./connection-status";
import { bindGate } from "./controls";
import { createGate, type Gate } from "./gate";

export type GateRoom = Gate & ChooserBeacons & ConnectionStatus;

/** Creates the functions of the welcome page and binds its buttons. */
export function createGateRoom(studio: Studio): GateRoom {
  // The click handlers look up page.connection when they run, so binding can come first.
  bindGate(studio);
  return { ...createGate(studio), ...createChooserBeacons(studio), ...createConnectionStatus(studio) };
}
