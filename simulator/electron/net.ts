/*
 * Sends requests for simulated hosts to real local servers while the app sees the simulated
 * addresses. `end` builds the address and `#send` looks up its host, starts the request and passes
 * on the response. A redirect goes back through `#send` with the new address, so its host is
 * looked up again and the same headers are sent. Results reach the app as events.
 */
import { request as startRequest } from "node:http";
import { EventEmitter } from "./events";

/** The real addresses of simulated hosts: `{ "updates.example": "http://127.0.0.1:5000" }`. */
export type Internet = Record<string, string>;

interface RequestOptions {
  url?: string;
  protocol?: string;
  hostname?: string;
  port?: number | string;
  path?: string;
  headers?: Record<string, string>;
  redirect?: "follow" | "manual" | "error";
}

const MOST_REDIRECTS = 20;

/** Replaces `electron.net`, which sends Chromium's own requests and reports redirects as events. */
export function simulatedNet(internet: Internet) {
  return { request: (options: RequestOptions | string) => new SimulatedRequest(options, internet) };
}

class SimulatedRequest extends EventEmitter {
  readonly #options: RequestOptions;
  readonly #internet: Internet;
  #outgoing: ReturnType<typeof startRequest> | null = null;
  #aborted = false;
  #redirects = 0;

  constructor(options: RequestOptions | string, internet: Internet) {
    super();
    this.#options = typeof options === "string" ? { url: options } : options;
    this.#internet = internet;
  }

  setHeader(name: string, value: string): void {
    this.#options.headers = { ...this.#options.headers, [name]: value };
  }

  end(): void {
    const { url, protocol, hostname, port, path } = this.#options;
    this.#send(url ?? `${protocol ?? "http:"}//${hostname}${port ? `:${port}` : ""}${path ?? "/"}`);
  }

  abort(): void {
    this.#aborted = true;
    this.#outgoing?.destroy();
    this.emit("abort");
  }

  #send(address: string): void {
    const { hostname, pathname, search } = new URL(address);
    const server = Object.hasOwn(this.#internet, hostname) ? this.#internet[hostname] : undefined;
    if (!server) {
      // Emitted later, so that listeners added right after `end` still hear it.
      setImmediate(() => this.emit("error", new Error("net::ERR_NAME_NOT_RESOLVED")));
      return;
    }
    const headers = this.#options.headers ?? {};
    this.#outgoing = startRequest(new URL(pathname + search, server), { headers }, (incoming) => {
      const { statusCode = 0, headers: received } = incoming;
      if (statusCode >= 300 && statusCode < 400 && received.location) {
        // Discards the redirect's body; an unread response would hold on to its connection.
        incoming.resume();
        this.#redirect(statusCode, new URL(received.location, address).href);
        return;
      }
      incoming.on("error", () => !this.#aborted && incoming.emit("aborted"));
      this.emit("response", incoming);
    });
    this.#outgoing.on("error", (error) => !this.#aborted && this.emit("error", error));
    this.#outgoing.end();
  }

  /** Reports a redirect. A listener has to follow it before it returns. */
  #redirect(status: number, address: string): void {
    this.#redirects += 1;
    // The count covers the whole request, so 20 redirects pass and the next one fails.
    if (this.#redirects > MOST_REDIRECTS) {
      this.emit("error", new Error("net::ERR_TOO_MANY_REDIRECTS"));
      return;
    }
    let follow = this.listenerCount("redirect") === 0 && this.#options.redirect !== "manual";
    // Replaced at each redirect, so that a call affects only the current one. `follow` is read
    // right after the event, which is why a later call has no effect.
    this.followRedirect = () => {
      follow = true;
    };
    this.emit("redirect", status, "GET", address, {});
    if (this.#aborted) return;
    if (follow) this.#send(address);
    else this.emit("error", new Error("Redirect was cancelled"));
  }

  followRedirect = () => {};
}
