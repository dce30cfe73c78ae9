import { memoryStore, type Store } from "../store";
import { Accounts, type AccountsMemory, type Mail } from "./accounts";
import { json, Refusal } from "./failure";
import { Files } from "./files";
import { answerQuery } from "./queries";
import { type Row, Tables } from "./tables";

export const BACKEND_URL = "https://backend.orvanta.example";
export const BACKEND_KEY = "sb_publishable_simulated_studio";

/** A function between a request and its answer. It may wait, change something, or fail. */
export type Delay = (answer: () => Promise<Response>) => Promise<Response>;

interface Options {
  /** Keeps accounts and rows. Without one, they exist as long as the backend. */
  store?: Store;
  onMail?: (mail: Mail) => void;
  /** Returns the server's time in milliseconds since the epoch. */
  now?: () => number;
}

const MEMORY = "backend";

interface Memory {
  accounts: AccountsMemory;
  rows: Tables["memory"];
  files: Files["memory"];
}

/**
 * Simulates the account server for its own client library: sign-in, tables, pictures and the function that
 * deletes an account. Use `fetch` instead of the network.
 */
export class Backend {
  readonly #store: Store;
  readonly #accounts: Accounts;
  readonly #tables: Tables;
  readonly #files = new Files((userId) => [
    `${userId}/account/avatar`,
    ...this.#tables
      .select("device_profiles", userId, ({ deleted_at }) => !deleted_at)
      .map((row) => [userId, row.peripheral_type, row.model_key, row.client_profile_id, "avatar"].join("/")),
  ]);
  readonly #delays: { of: (request: Request) => boolean; delay: Delay }[] = [];
  /** Resolves when the latest request is answered, because the backend answers them one after the other. */
  #turn: Promise<unknown> = Promise.resolve();
  /** Method, path and query of each request so far. */
  readonly requests: string[] = [];

  constructor({ store = memoryStore(), onMail = () => {}, now = () => Date.now() }: Options = {}) {
    this.#store = store;
    this.#accounts = new Accounts(onMail, now);
    this.#tables = new Tables(now, (userId) => this.#accounts.userWithId(userId) !== undefined);
    this.#remember();
  }

  /** Loads the memory, which all windows of a browser share. */
  #remember(): void {
    const memory = this.#store.read(MEMORY) as Memory | undefined;
    if (!memory) return;
    this.#accounts.memory = memory.accounts;
    this.#tables.memory = memory.rows;
    this.#files.memory = memory.files;
  }

  #keep(): void {
    const memory: Memory = {
      accounts: this.#accounts.memory,
      rows: this.#tables.memory,
      files: this.#files.memory,
    };
    this.#store.write(MEMORY, memory);
  }

  /** All sent e-mails, the latest last. */
  get mails(): readonly Mail[] {
    return this.#accounts.mails;
  }

  /** Returns the rows of all accounts. */
  rows(table: string): readonly Row[] {
    return this.#tables.memory[table] ?? [];
  }

  /** Applies `delay` to the next request that matches. */
  next(of: (request: Request) => boolean, delay: Delay): void {
    this.#delays.push({ of, delay });
  }

  /** Returns the address to which Google's page sends the user after choosing an account. */
  returnFromGoogle(address: string): string {
    const back = this.#accounts.returnFromGoogle(new URL(address));
    this.#keep();
    return back;
  }

  readonly fetch = async (input: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
    const request = new Request(input, init);
    this.requests.push(`${request.method} ${request.url.slice(BACKEND_URL.length)}`);
    const index = this.#delays.findIndex(({ of }) => of(request));
    const [found] = index < 0 ? [] : this.#delays.splice(index, 1);
    const answer = () => {
      const response = this.#turn.then(() => this.#answer(request));
      this.#turn = response.catch(() => {});
      return response;
    };
    return found ? found.delay(answer) : answer();
  };

  async #answer(request: Request): Promise<Response> {
    const { pathname, searchParams } = new URL(request.url);
    const [, service = "", , ...rest] = pathname.split("/");
    this.#remember();
    try {
      const response = await this.#route(request, service, rest.join("/"), searchParams);
      if (request.method !== "GET") this.#keep();
      return response;
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const { status, code, message } = error;
      return json({ code, error_code: code, message, msg: message, statusCode: String(status) }, status);
    }
  }

  async #route(request: Request, service: string, path: string, query: URLSearchParams): Promise<Response> {
    if (service === "auth") return this.#accounts.answer(request, path, query);
    const userId = this.#accounts.userIdOf(request);
    if (service === "rest") return answerQuery(this.#tables, request, path, query, userId);
    if (service === "storage") {
      return this.#files.answer(request, path.replace(/^object\//, ""), query.get("token") ?? "", userId);
    }
    if (service === "functions" && path === "delete-account") {
      const { confirmation } = await request.json();
      const user = this.#accounts.userWithId(userId);
      if (!user) throw new Refusal(401, "unauthorized", "Sign in first.");
      if (confirmation !== "DELETE") throw new Refusal(400, "unconfirmed", "Type DELETE to confirm.");
      this.#accounts.forget(user);
      this.#tables.forget(user.id);
      this.#files.forget(user.id);
      return json({ deleted: true });
    }
    throw new Refusal(404, "not_found", "There is no such service.");
  }
}
