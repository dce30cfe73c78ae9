import { BACKEND_URL, Backend } from "../../simulator/backend/backend";
import type { Computer } from "./computer";
import type { Letter } from "./page/account-server";
import type { ProfileRow } from "./page/profile-copies";

/** What may happen to the next request of a computer. */
export type Mishap = "lose-request" | "lose-answer";

/** Requests of a computer whose clock stands still until they are answered. */
interface Waiting {
  readonly time: number;
  readonly answers: (() => void)[];
}

/**
 * An accounts' server for several computers, whose connections can fail. Time passes alike on all of them, and their
 * requests are answered in the order in which they were sent, so that a run repeats exactly.
 */
export class SharedAccounts {
  readonly computers: Computer[] = [];
  readonly offline = new Set<Computer>();
  /** Computers whose requests the server refuses, with the status of its answers. */
  readonly refused = new Map<Computer, number>();
  /** What identifies each computer's user to the server. */
  readonly #identities = new Map<Computer, Headers>();
  readonly #mishaps = new Map<Computer, Mishap[]>();
  /** What each computer does. */
  readonly #tasks = new Map<Computer, Promise<unknown>>();
  readonly #waiting = new Map<Computer, Waiting>();
  /** What went wrong on a computer while another one waited for it. */
  #failure: unknown;
  #time = 0;
  #backend = new Backend();

  /** Replaces the server with a new one without accounts. */
  reset(): void {
    this.#time = 0;
    this.#backend = new Backend({ now: () => this.#time });
    this.#failure = undefined;
    this.recover();
  }

  /** Makes the next request that changes a profile fail in this way. */
  expect(computer: Computer, mishap: Mishap): void {
    this.#mishaps.set(computer, [...(this.#mishaps.get(computer) ?? []), mishap]);
  }

  /** Ends all problems with the network. */
  recover(): void {
    this.offline.clear();
    this.refused.clear();
    this.#mishaps.clear();
  }

  /** Ends all sessions of a computer's user. Pages notice it when they have to renew theirs. */
  async endSessions(computer: Computer): Promise<void> {
    const headers = this.#identities.get(computer);
    if (headers)
      await this.#backend.fetch(`${BACKEND_URL}/auth/v1/logout?scope=global`, { method: "POST", headers });
  }

  /** Lets hours pass while all computers sleep. */
  async sleep(milliseconds: number): Promise<void> {
    await this.pass();
    const open = this.computers.filter(({ isOpen }) => isOpen);
    await Promise.all(open.map((computer) => computer.do((time) => user.clock.sleep(time), milliseconds)));
  }

  codeFor(address: string): string {
    return this.#backend.mails.findLast(({ to }) => to === address)?.code ?? "";
  }

  /** Returns the profiles of all accounts. */
  profiles(): ProfileRow[] {
    const rows = this.#backend.rows("device_profiles") as readonly unknown[] as readonly ProfileRow[];
    return rows.filter(({ deleted_at }) => !deleted_at);
  }

  /** Returns a text that changes with every change of a profile. */
  revisions(): string {
    return this.profiles()
      .map(({ client_profile_id, revision }) => `${client_profile_id} ${revision}`)
      .join();
  }

  /** Lets time pass on all computers, from the latest time on. */
  async pass(milliseconds = 0): Promise<void> {
    const open = this.computers.filter(({ isOpen }) => isOpen);
    const times = await Promise.all(open.map((computer) => computer.time()));
    const end = Math.max(...times) + milliseconds;
    await Promise.all(this.computers.map((computer) => computer.passUntil(end)));
    if (this.#failure) throw this.#failure;
  }

  /** Runs a task on a computer, after the former one. Its requests may have to wait for the other computers. */
  async during<Result>(computer: Computer, task: () => Promise<Result>): Promise<Result> {
    // The computer may still let time pass for the others.
    while (this.#tasks.has(computer)) await this.#tasks.get(computer)?.catch(() => {});
    const running = task();
    this.#tasks.set(computer, running);
    try {
      return await running;
    } finally {
      this.#tasks.delete(computer);
      this.#continue();
    }
  }

  async answer(computer: Computer, request: Letter): Promise<Letter> {
    await this.#turn(computer, request.time);
    const { url, method, headers, body, time } = request;
    const lost: Letter = { ...request, status: null, body: "" };
    this.#time = Math.max(this.#time, time);
    if (url.includes("/rest/")) this.#identities.set(computer, new Headers(headers));
    const changesProfile = method !== "GET" && url.includes("/device_profiles");
    const mishap = changesProfile ? this.#mishaps.get(computer)?.shift() : undefined;
    if (this.offline.has(computer) || mishap === "lose-request") return lost;
    const refusal = this.refused.get(computer);
    if (refusal) {
      const headers: Letter["headers"] = [["content-type", "application/json"]];
      return { ...request, headers, status: refusal, body: btoa('{"message":"Not now"}') };
    }
    const response = await this.#backend.fetch(url, {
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

  /** Resolves when no computer can send an earlier request. */
  #turn(computer: Computer, time: number): Promise<void> {
    return new Promise((answer) => {
      const { answers = [] } = this.#waiting.get(computer) ?? {};
      this.#waiting.set(computer, { time, answers: [...answers, answer] });
      this.#continue();
    });
  }

  /** Answers the earliest requests, once the other computers have reached the same time. */
  #continue(): void {
    const isBusy = () => [...this.#tasks.keys()].some((computer) => !this.#waiting.has(computer));
    if (isBusy() || this.#waiting.size === 0) return;
    const timeOf = (computer: Computer) => this.#waiting.get(computer)?.time ?? Number.POSITIVE_INFINITY;
    const [first] = this.computers.toSorted((one, other) => timeOf(one) - timeOf(other));
    const { time, answers } = this.#waiting.get(first as Computer) as Waiting;
    const noteFailure = (error: unknown) => {
      this.#failure ??= error;
    };
    for (const other of this.computers)
      if (!this.#waiting.has(other)) void other.passUntil(time).catch(noteFailure);
    if (isBusy()) return;
    this.#waiting.delete(first as Computer);
    for (const answer of answers) answer();
  }
}
