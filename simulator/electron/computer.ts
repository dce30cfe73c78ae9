import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { SimulatedApp } from "./app";

/** A user's computer, with everything that is kept between two starts of Studio. */
export class Computer {
  readonly platform: string;
  readonly folder = mkdtempSync(join(tmpdir(), "studio-computer-"));
  /** The running app for each user data folder. */
  readonly #running = new Map<string, SimulatedApp>();

  constructor(platform = "linux") {
    this.platform = platform;
  }

  /** Returns false if the app is already running. The running one is then notified of the second start. */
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
