import type { net } from "electron";

interface RequestOptions {
  cache?: "no-store";
  headers?: Record<string, string>;
  signal?: AbortSignal;
}

/** Sends a GET request. The response's `url` is the final address after all redirects. */
export type Fetch = (url: string, options?: RequestOptions) => Promise<Response>;

/** Statuses of responses without a body. */
const BODILESS = new Set([204, 205, 304]);

/**
 * Creates a `fetch` that reports where redirects lead. Electron's own `net.fetch` doesn't, and callers that only trust
 * one host need to know it.
 */
export function createFetch({ request }: Pick<typeof net, "request">): Fetch {
  return (url, { cache, headers, signal } = {}) =>
    new Promise((resolve, reject) => {
      let lastUrl = url;
      let body: ReadableStreamDefaultController<Uint8Array> | null = null;
      const outgoing = request({ url, headers, cache, credentials: "omit" });
      const fail = (error: unknown) => {
        reject(error);
        body?.error(error);
        body = null;
      };
      const abort = () => {
        outgoing.abort();
        fail(signal?.reason);
      };
      if (signal?.aborted) return abort();
      signal?.addEventListener("abort", abort, { once: true });

      outgoing.on("redirect", (_status, _method, redirectUrl) => {
        lastUrl = redirectUrl;
        outgoing.followRedirect(); // Electron requires this before the listener returns
      });
      outgoing.on("error", fail);
      outgoing.on("response", (incoming) => {
        const stream = new ReadableStream<Uint8Array>({
          start(controller) {
            body = controller;
          },
          cancel() {
            body = null;
            outgoing.abort();
          },
        });
        incoming.on("data", (chunk) => body?.enqueue(chunk));
        incoming.on("end", () => {
          signal?.removeEventListener("abort", abort);
          body?.close();
          body = null;
        });
        incoming.on("error", fail);
        incoming.on("aborted", () => fail(new Error("The connection was closed.")));
        try {
          const response = new Response(BODILESS.has(incoming.statusCode) ? null : stream, {
            status: incoming.statusCode,
            headers: Object.entries(incoming.headers).map(([name, value]) => [name, String(value)]),
          });
          Object.defineProperty(response, "url", { value: lastUrl });
          resolve(response);
        } catch (error) {
          outgoing.abort();
          fail(error); // invalid status or header
        }
      });
      outgoing.end();
    });
}

/** Returns the body's bytes. If there are more than allowed, stops reading and calls `tooLarge`. */
export async function readLimited(
  response: Response,
  limit: number,
  tooLarge: () => never,
): Promise<Uint8Array<ArrayBuffer>> {
  if (Number(response.headers.get("content-length")) > limit) {
    response.body?.cancel().catch(() => {});
    tooLarge();
  }
  const chunks: Uint8Array[] = [];
  let size = 0;
  const reader = response.body?.getReader();
  for (;;) {
    const { value } = (await reader?.read()) ?? {};
    if (!value) break;
    size += value.length;
    if (size > limit) {
      reader?.cancel().catch(() => {});
      tooLarge();
    }
    chunks.push(value);
  }
  return new Uint8Array(Buffer.concat(chunks));
}
