/** Listeners in the order in which they were added. If one is added twice, it runs once. */
export class ListenerSet<Value> {
  readonly #listeners = new Set<(value: Value) => void>();

  get size(): number {
    return this.#listeners.size;
  }

  /** Adds the listener and returns the function that removes it. */
  add(listener: (value: Value) => void): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  /**
   * Calls every listener. If one throws, the error is reported as uncaught, as with the page's own events.
   * Neither the other listeners nor the caller are affected.
   */
  emit(value: Value): void {
    for (const listener of [...this.#listeners]) {
      if (!this.#listeners.has(listener)) continue;
      try {
        listener(value);
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }

  clear(): void {
    this.#listeners.clear();
  }
}

/** Sets of listeners by event name. `Events` defines each event's value. */
export class NamedListeners<Events extends object> {
  readonly #sets = new Map<keyof Events, ListenerSet<never>>();

  on<Name extends keyof Events>(name: Name, listener: (value: Events[Name]) => void): () => void {
    return this.#set(name).add(listener);
  }

  emit<Name extends keyof Events>(name: Name, value: Events[Name]): void {
    this.#set(name).emit(value);
  }

  clear(): void {
    this.#sets.clear();
  }

  #set<Name extends keyof Events>(name: Name): ListenerSet<Events[Name]> {
    let set = this.#sets.get(name) as ListenerSet<Events[Name]> | undefined;
    if (!set) {
      set = new ListenerSet<Events[Name]>();
      this.#sets.set(name, set as unknown as ListenerSet<never>);
    }
    return set;
  }
}
