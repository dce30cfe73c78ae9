const waiting: (() => void)[] = [];
let bell: MessagePort | null = null;

/** Resolves in the next task of the event loop. Timers are slower, especially in a hidden page. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    waiting.push(resolve);
    bell ??= createBell();
    bell.postMessage(null);
  });
}

/** Creates the channel once, because that takes longer than all messages through it. */
function createBell(): MessagePort {
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => waiting.shift()?.();
  return port2;
}
