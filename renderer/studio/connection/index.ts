import type { Studio } from "../core/page";
import { type Connection, createConnection } from "./connect-device";
import { createHidTabLock, type HidTabLock } from "./hid-tab-lock";
import { createReconnection, type Reconnection } from "./reconnect";
import { createSessionEnd, type SessionEnd } from "./session-end";

export type Connections = HidTabLock & Connection & SessionEnd & Reconnection;

/** How a keyboard's session begins, ends and comes back. */
export function createConnections(studio: Studio, locks?: Pick<LockManager, "request">): Connections {
  const { handleMechanicalKeyboardDisconnect, ...sessionEnd } = createSessionEnd(studio);
  return {
    ...createHidTabLock(studio, locks),
    ...createConnection(studio, handleMechanicalKeyboardDisconnect),
    ...sessionEnd,
    ...createReconnection(studio),
  };
}
