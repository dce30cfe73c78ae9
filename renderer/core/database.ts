/** Runs a task on the database's records, and resolves once the disk has its changes. */
export type Transact = <Result>(
  mode: IDBTransactionMode,
  ask: (records: IDBObjectStore) => IDBRequest<Result>,
) => Promise<Result>;

interface Description {
  readonly name: string;
  /** Name of the only kind of records. */
  readonly records: string;
  /** The member that identifies a record. */
  readonly keyPath: string;
  /** What the database is for, in error messages. */
  readonly purpose: string;
}

/** Returns access to a database of the browser. It is opened when it is needed. */
export function createDatabase({ name, records, keyPath, purpose }: Description): Transact {
  let opening: Promise<IDBDatabase> | null = null;

  /** Opens the database, also again after a failure or after the browser has closed it. */
  function open(): Promise<IDBDatabase> {
    const forget = () => {
      opening = null;
    };
    if (!opening) {
      opening = openDatabase(forget);
      opening.catch(forget);
    }
    return opening;
  }

  function openDatabase(closed: () => void): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => request.result.createObjectStore(records, { keyPath });
      request.onerror = () => reject(request.error);
      request.onblocked = () => reject(new Error(`${purpose} database is blocked by another tab.`));
      request.onsuccess = () => {
        const database = request.result;
        database.onclose = closed;
        // Another tab wants to delete the database.
        database.onversionchange = () => {
          database.close();
          closed();
        };
        resolve(database);
      };
    });
  }

  return async (mode, ask) => {
    const database = await open();
    return new Promise((resolve, reject) => {
      // Confirmed changes must survive a power cut.
      const transaction = database.transaction(records, mode, { durability: "strict" });
      const request = ask(transaction.objectStore(records));
      transaction.commit(); // at once, because the page may be closing
      transaction.oncomplete = () => resolve(request.result);
      transaction.onabort = () =>
        reject(transaction.error ?? new Error(`${purpose} database transaction was aborted.`));
    });
  };
}
