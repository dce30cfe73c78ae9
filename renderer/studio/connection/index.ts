/*
 * Joins the separately created parts of connection handling into one object. They get the same
 * studio, so they work on the same state and can reach each other through its page functions.
 */
import type { Studio } from "../../core/page";
import { type Connection, createConnection } from "./connect-device";
import { createHidTabLock, type HidTabLock } from "./hid-tab-lock";
import { createReconnection, type Reconnection } from "./reconnect";
import { type ConnectionRequests, createConnectionRequests } from "./requests";
import { createSessionEnd, type SessionEnd } from "./session-end";

export type Connections = HidTabLock & Connection & ConnectionRequests & SessionEnd & Reconnection;

/** Creates the functions that connect, disconnect and reconnect keyboards. */
export function createConnections(studio: Studio, locks?: Pick<LockManager, "request">): Connections {
  // Kept out of the returned object and passed to createConnection instead.
  const { handleMechanicalKeyboardDisconnect, ...sessionEnd } = createSessionEnd(studio);
  return {
    ...createHidTabLock(studio, locks),
    ...createConnection(studio, handleMechanicalKeyboardDisconnect),
    ...createConnectionRequests(studio),
    ...sessionEnd,
    ...createReconnection(studio),
  };
}
