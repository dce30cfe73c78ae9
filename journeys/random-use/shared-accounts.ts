import { Backend } from "../../simulator/backend/backend";
import type { Computer } from "./computer";
import type { Letter } from "./page/account-server";

/** What may happen to the next request of a computer. */
export type Mishap = "lose-request" | "lose-answer";

/** An accounts' server for several computers, whose connections can fail. */
export class SharedAccounts {
  readonly offline = new Set<Computer>();
  readonly #mishaps = new Map<Computer, Mishap[]>();
  #time = 0;
  readonly backend = new Backend({ now: () => this.#time });

  /** Lets something happen to the next request that changes a row. */
  expect(computer: Computer, mishap: Mishap): void {
    this.#mishaps.set(computer, [...(this.#mishaps.get(computer) ?? []), mishap]);
  }

  codeFor(address: string): string {
    return this.backend.mails.findLast(({ to }) => to === address)?.code ?? "";
  }

  async answer(computer: Computer, request: Letter): Promise<Letter> {
    const { url, method, headers, body, time } = request;
    const lost: Letter = { ...request, status: null, body: "" };
    this.#time = Math.max(this.#time, time);
    const mishap = method === "GET" ? undefined : this.#mishaps.get(computer)?.shift();
    if (this.offline.has(computer) || mishap === "lose-request") return lost;
    const response = await this.backend.fetch(url, {
      method,
      headers,
      ...(body && { body: Buffer.from(body, "base64") }),
    });
    if (mishap === "lose-answer") return lost;
    const bytes = Buffer.from(await response.arrayBuffer());
    return {
      ...request,
      headers: [...response.headers],
      status: response.status,
      body: bytes.toString("base64"),
    };
  }
}
