/** Listeners in the order they were added; one that is added twice runs once. */
export class ListenerSet<Value> {
  readonly #listeners = new Set<(value: Value) => void>();

  get size(): number {
    return this.#listeners.size;
  }

  /** Adds the listener and gives the function that removes it again. */
  add(listener: (value: Value) => void): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  /**
   * Calls every listener at once. One that throws surfaces as an uncaught error, as with the page's own events: it
   * disturbs neither the others nor the device session that has something to tell.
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

/** Listener sets by event name. `Events` gives each name's value. */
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
