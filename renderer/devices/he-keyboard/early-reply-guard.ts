import type { HeProtocol } from "./sdk-types";

/** Time after which an early reply is dropped, because nothing is waiting for it. */
const EARLY_REPLY_MAX_AGE_MS = 1000;

interface EarlyReplies {
  sending: number;
  early: Map<string, { values: unknown[]; at: number }>;
}

/** Marks the protocol object, which may outlive this copy of the module. */
type GuardedProtocol = HeProtocol & { __ovEarlyReplyGuard?: EarlyReplies };

/**
 * Keeps replies that arrive too early. The SDK starts to listen for some replies only after it has sent the
 * command, and the keyboard may answer before that. Without this, the request would wait for its time-out.
 */
export function installEarlyReplyGuard(protocol: HeProtocol | undefined): void {
  const guarded = protocol as GuardedProtocol | undefined;
  if (!guarded || guarded.__ovEarlyReplyGuard) return;
  if (![guarded.sendCommand, guarded.emit, guarded.once].every((member) => typeof member === "function"))
    return;

  const replies: EarlyReplies = { sending: 0, early: new Map() };
  guarded.__ovEarlyReplyGuard = replies;
  const sendCommand = guarded.sendCommand.bind(guarded);
  const emit = guarded.emit.bind(guarded);
  const once = guarded.once.bind(guarded);

  guarded.sendCommand = async (...command) => {
    replies.early.clear();
    replies.sending += 1;
    try {
      return await sendCommand(...command);
    } finally {
      replies.sending -= 1;
    }
  };

  guarded.emit = (name, ...values) => {
    if (replies.sending > 0 && !hasListener(guarded, name)) {
      replies.early.set(name, { values, at: performance.now() });
    }
    return emit(name, ...values);
  };

  guarded.once = (name, handler, ...rest) => {
    const reply = typeof handler === "function" ? replies.early.get(name) : undefined;
    if (reply) replies.early.delete(name);
    if (!reply || performance.now() - reply.at > EARLY_REPLY_MAX_AGE_MS) return once(name, handler, ...rest);
    queueMicrotask(() => handler(...(reply.values as never[])));
    return () => {};
  };
}

function hasListener({ eventListeners }: HeProtocol, name: string): boolean {
  // If an SDK stores its listeners elsewhere, events are passed on unchanged.
  if (typeof eventListeners?.get !== "function") return true;
  return Boolean(eventListeners.get(name)?.length);
}
