import type { PageClock } from "./clock";

/** A request or an answer on its way between a page and the accounts' server, which runs outside of the browser. */
export interface Letter {
  url: string;
  method: string;
  headers: [string, string][];
  /** Null for a lost answer. */
  status: number | null;
  /** Base64 */
  body: string;
  /** The computer's time in milliseconds since the epoch. */
  time: number;
}

declare global {
  /** Set if several computers share an accounts' server. */
  var askAccounts: ((request: Letter) => Promise<Letter>) | undefined;
  /** Returns the code in the newest mail to an address. */
  var readMail: ((address: string) => Promise<string>) | undefined;
}

/** Time on the page's clock for a request or an answer. */
const WAY_MS = 40;
const SLOW = "random-use:slow-network";

/** Makes each request and each answer take this time, until the network is fast again. */
export function slowDown(milliseconds = WAY_MS): void {
  localStorage.setItem(SLOW, String(milliseconds));
}

function toBase64(bytes: ArrayBuffer): string {
  return btoa(Array.from(new Uint8Array(bytes), (byte) => String.fromCharCode(byte)).join(""));
}

function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}

/** Sends the page's requests for its account to the server that all computers share, instead of a simulated one. */
export function reachAccounts(address: string, clock: PageClock): void {
  const way = () =>
    new Promise((resolve) => setTimeout(resolve, Number(localStorage.getItem(SLOW) ?? WAY_MS)));
  let latest = globalThis.fetch;

  async function ask(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const request = new Request(input, init);
    const body = toBase64(await clock.wait(request.arrayBuffer()));
    const { url, method, headers } = request;
    await way();
    const letter: Letter = { url, method, headers: [...headers], status: 0, body, time: clock.time() };
    const answer = await clock.wait((globalThis.askAccounts as NonNullable<typeof askAccounts>)(letter));
    await way();
    init?.signal?.throwIfAborted();
    const { status } = answer;
    if (status === null) throw new TypeError("Failed to fetch");
    const isEmpty = [204, 205, 304].includes(status);
    return new Response(isEmpty ? null : fromBase64(answer.body), { status, headers: answer.headers });
  }

  /** Returns a `fetch` that sends account requests to the shared server, and all others to `next`. */
  const before =
    (next: typeof fetch): typeof fetch =>
    (input, init) => {
      const url = input instanceof Request ? input.url : String(input);
      return globalThis.askAccounts && url.startsWith(address) ? ask(input, init) : next(input, init);
    };
  Object.defineProperty(globalThis, "fetch", {
    configurable: true,
    get: () => before(latest),
    // The simulated devices replace `fetch` too, to offer their own accounts' server.
    set(next: typeof fetch) {
      latest = next;
    },
  });
}
