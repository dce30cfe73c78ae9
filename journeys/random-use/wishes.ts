import type { Comparison } from "./page";

/** What each profile may contain after what the user has done. */

interface Wish {
  /** The values that are right. More than one if a change may have been interrupted. */
  values: unknown[];
  /** The previous values. They are right too if the page reports that a change has failed. */
  former: unknown[];
}

/** Words in the activity log for changes that weren't made. */
const REFUSALS =
  /fail|incomplete|not (taken|saved|kept|changed|verified|activated)|lost|skipped|staged|canceled|paused|unavailable|couldn't|didn't/i;

/** Entries that contain such words, though nothing was refused. Keyboards' pages have them all the time. */
const HARMLESS = /3D view unavailable|SOCD staged/;

const refuses = (logged: readonly string[]) =>
  logged.some((text) => REFUSALS.test(text) && !HARMLESS.test(text));

/** Accepts the former values too. */
function loosen(wish: Wish): void {
  wish.values = [...new Set([...wish.former, ...wish.values])];
}

export class Wishes {
  /** By profile (or by device, for its own settings), then by setting. */
  readonly #wishes = new Map<string, Map<string, Wish>>();
  /** Ids of the profiles that the user hasn't deleted since the last comparison. */
  #kept = new Set<string>();
  /** Changes that may still be under way. */
  #recent: Wish[] = [];

  set(owner: string, setting: string, value: unknown, { isSure }: { isSure: boolean }): void {
    const settings = this.#wishes.get(owner) ?? new Map<string, Wish>();
    this.#wishes.set(owner, settings);
    const wish = settings.get(setting);
    if (!wish) {
      // Other values are unknown until the next comparison.
      if (value === null) settings.set(setting, { values: [null], former: [] });
      return;
    }
    wish.former = [...new Set([...wish.former, ...wish.values])];
    wish.values = isSure ? [value] : [...wish.values, value];
    this.#recent.push(wish);
  }

  /** Accepts any value of the setting until the next comparison. */
  forget(owner: string, setting?: string): void {
    if (setting !== undefined) this.#wishes.get(owner)?.delete(setting);
    else {
      this.#wishes.delete(owner);
      this.#kept.delete(owner);
    }
  }

  /** Expects the same settings in a new profile. It has a name of its own. */
  copy(from: string, to: string): void {
    const settings = [...(this.#wishes.get(from) ?? [])].filter(([name]) => name !== "name");
    this.#wishes.set(to, new Map(settings.map(([name, wish]) => [name, structuredClone(wish)])));
  }

  /** The page may not have made the latest changes. */
  interrupted(): void {
    this.#recent.splice(0).forEach(loosen);
  }

  /** Call this once the page has had enough time for all changes. */
  settled(): void {
    this.#recent = [];
  }

  /** Returns what isn't as the user wants it. */
  compare({ profiles, stored, held, device, logged }: Comparison): string[] {
    const wasRefused = refuses(logged);
    const faults = [...this.#kept].filter((id) => !profiles.includes(id)).map((id) => `${id} is lost`);
    for (const [owner, settings] of this.#wishes) {
      const found = owner === device ? held : stored[owner];
      if (!found) continue;
      for (const [name, { values, former }] of settings) {
        const allowed = wasRefused ? [...values, ...former] : values;
        const value = found[name];
        if (value === null || allowed.includes(null)) continue;
        if (!allowed.includes(value))
          faults.push(`${name} of ${owner} is ${value}, not ${allowed.join(" or ")}`);
      }
    }
    return faults;
  }

  /** Makes the current settings the wanted ones. */
  adopt(
    { profiles, profile, stored, held, device, logged }: Comparison,
    ofDevice: ReadonlySet<string>,
  ): void {
    this.#kept = new Set(profiles);
    // The refused change may be one of a device that isn't open now.
    if (refuses(logged)) for (const settings of this.#wishes.values()) [...settings.values()].forEach(loosen);
    // The profile may take over later what was changed on the device itself.
    const isOpen = (owner: string, name: string) =>
      held[name] === null && this.#wishes.get(owner)?.get(name)?.values.includes(null);
    // A device that was unplugged during a change may have it, and its profile gets it when the device is back.
    const interrupted = (owner: string, values: unknown[] = []) =>
      owner !== profile && owner !== device && values.length > 1 ? values : [];
    const adopt = (owner: string, settings: Record<string, unknown>, isWanted: (name: string) => boolean) => {
      const wishes = new Map<string, Wish>();
      for (const [name, value] of Object.entries(settings)) {
        if (!isWanted(name)) continue;
        const known = this.#wishes.get(owner)?.get(name);
        // What is hidden on the device comes back later.
        if (value === null && known) wishes.set(name, known);
        else {
          const values = [isOpen(owner, name) ? null : value, ...interrupted(owner, known?.values)];
          wishes.set(name, { values: [...new Set(values)], former: [] });
        }
      }
      this.#wishes.set(owner, wishes);
    };
    for (const [id, settings] of Object.entries(stored)) adopt(id, settings, (name) => !ofDevice.has(name));
    adopt(device, held, (name) => ofDevice.has(name));
    this.#recent = [];
  }
}
