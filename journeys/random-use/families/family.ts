import type { ProfileData } from "../../../renderer/core/state/profiles";
import type { PlugOptions } from "../../../simulator/firmware";
import type { Hands } from "../page/hands";

/** A setting that a user can change, and where it is kept. Add a line for a new one. */
export interface Setting {
  /** The section in the device's rail. */
  readonly at: string;
  /** The options, with their value in profile and device. Undefined if choosing it doesn't change the setting yet. */
  readonly options: Readonly<Record<string, unknown>>;
  /** Changes it with the page's controls. Its section is open. */
  choose(hands: Hands, option: string): void | Promise<void>;
  /** Returns what the page shows, or undefined if it doesn't show the setting at the moment. */
  // biome-ignore lint/suspicious/noExplicitAny: each firmware has its own memory
  shown?(hands: Hands, memory: any): unknown;
  stored(data: ProfileData): unknown;
  // biome-ignore lint/suspicious/noExplicitAny: each firmware has its own memory
  held(memory: any, model: string): unknown;
  /** Other settings that change with it. */
  readonly sets?: Readonly<Record<string, unknown>>;
  /** True if profiles only record it, because it belongs to the device. */
  readonly ofDevice?: boolean;
}

export interface Family {
  /** Models that are used at random, with the name that the page shows and the ways to connect them. */
  readonly models: Readonly<Record<string, { title: string; links?: readonly PlugOptions[] }>>;
  settings(modelKey: string): Readonly<Record<string, Setting>>;
  /** Faults of its devices. */
  readonly faults: readonly string[];
  /** Buttons on the device itself, with the settings that they change. */
  readonly presses?: Readonly<Record<string, readonly string[]>>;
  /** Returns the model whose page is open with its device connected, or "". Not needed for keyboards. */
  shownModel?(hands: Hands): string;
  /** Shows each section's settings completely before they are read, for example by ending a selection. */
  tidy?(hands: Hands, section: string): void | Promise<void>;
}
