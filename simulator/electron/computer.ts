import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { SimulatedApp } from "./app";

/** A person's computer: what stays there between two starts of the studio. */
export class Computer {
  readonly platform: string;
  readonly folder = mkdtempSync(join(tmpdir(), "studio-computer-"));
  /** One running app for each folder of user data. */
  readonly #running = new Map<string, SimulatedApp>();

  constructor(platform = "linux") {
    this.platform = platform;
  }

  /** False when the app already runs: then the running one is told how it was started again. */
  takeLock(app: SimulatedApp): boolean {
    const folder = app.getPath("userData");
    const running = this.#running.get(folder);
    if (!running) this.#running.set(folder, app);
    else if (running !== app) running.startedAgain(app.argv);
    return this.#running.get(folder) === app;
  }

  ended(app: SimulatedApp): void {
    for (const [folder, running] of this.#running) if (running === app) this.#running.delete(folder);
  }

  throwAway(): void {
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
