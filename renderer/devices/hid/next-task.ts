const waiting: (() => void)[] = [];
let bell: MessagePort | null = null;

/** Resolves in the next task of the event loop. A timer would be slower, and slower still in a hidden page. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    waiting.push(resolve);
    bell ??= createBell();
    bell.postMessage(null);
  });
}

/** Made once: a channel costs more than all that is sent through it. */
function createBell(): MessagePort {
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => waiting.shift()?.();
  return port2;
}
