import { EventEmitter } from "node:events";

/** An event of Electron that listeners can prevent. */
export interface Refusable {
  readonly defaultPrevented: boolean;
  preventDefault(): void;
}

function refusable<Facts extends object>(facts = {} as Facts): Facts & Refusable {
  let prevented = false;
  return Object.defineProperty(
    {
      ...facts,
      preventDefault: () => {
        prevented = true;
      },
    },
    "defaultPrevented",
    {
      get: () => prevented,
    },
  ) as Facts & Refusable;
}

/** Emits the event. Returns true if a listener prevented it. */
export function refused(
  emitter: EventEmitter,
  name: string,
  facts: object = {},
  ...args: unknown[]
): boolean {
  const event = refusable(facts);
  emitter.emit(name, event, ...args);
  return event.defaultPrevented;
}

/**
 * Wraps an object so that any use after its destruction throws, except `isDestroyed`. Electron does the same.
 */
export function untouchableOnceDestroyed<Target extends { isDestroyed(): boolean }>(target: Target): Target {
  return new Proxy(target, {
    get(object, name) {
      if (name !== "isDestroyed" && object.isDestroyed()) throw new TypeError("Object has been destroyed");
      const value = Reflect.get(object, name, object);
      return typeof value === "function" ? value.bind(object) : value;
    },
  });
}

export { EventEmitter };
