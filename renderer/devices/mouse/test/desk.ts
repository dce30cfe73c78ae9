import { expect, onTestFinished, vi } from "vitest";
import { Bench } from "../../../../simulator/bench";
import { timerClock } from "../../../../simulator/clock";
import type { Face, Models, PlugOptions } from "../../../../simulator/firmware";
import type { DeviceHandle } from "../../../../simulator/handle";
import { MODELS } from "../../../../simulator/models";
import type { MouseEvent, MouseSession } from "../mouse-session";

/** Returns the bytes of a text like "04 34 01". */
export function bytes(hex: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(hex.match(/[0-9A-F]{2}/g) ?? [], (pair) => Number.parseInt(pair, 16));
}

/** Skips all waiting times, in order. A mouse that sleeps for fifteen seconds then costs the test no time. */
export function skipWaiting(): void {
  vi.useFakeTimers();
  vi.setTimerTickMode("nextTimerAsync");
  onTestFinished(() => void vi.useRealTimers());
}

export interface Desk<Session> {
  bench: Bench;
  mouse: DeviceHandle;
  session: Session;
  /** Types of the session's events so far. */
  events: string[];
}

export interface DeskOptions extends PlugOptions {
  models?: Models;
}

/**
 * Opens a session with a simulated mouse that the page may use. Fails the test at the end if the mouse reported a
 * fault.
 */
export async function deskWith<Session extends MouseSession>(
  modelKey: string,
  create: (navigatorRef: { hid: HID }, mouse: DeviceHandle) => Session,
  { models = MODELS, ...options }: DeskOptions = {},
): Promise<Desk<Session>> {
  skipWaiting();
  const bench = new Bench({ models, clock: timerClock() });
  const mouse = await bench.plug(modelKey, { granted: true, ...options });
  const session = create({ hid: bench.hid }, mouse);
  const events: string[] = [];
  session.subscribe(({ type }: MouseEvent) => events.push(type));
  onTestFinished(() => expect(mouse.violations()).toEqual([]));
  return { bench, mouse, session, events };
}

/**
 * Returns the mouse with other names, or without some of its interfaces. `change` returns the differences, or false to
 * leave an interface out.
 */
export function disguised(modelKey: string, change: (face: Face) => Partial<Face> | false): Models {
  const model = MODELS[modelKey];
  if (!model) throw new Error(`No simulated mouse is called "${modelKey}".`);
  return {
    [modelKey]: {
      ...model,
      create(board, options) {
        const firmware = model.create(board, options);
        const faces = firmware.faces().flatMap((face) => {
          const changed = change(face);
          return changed ? [{ ...face, ...changed }] : [];
        });
        return Object.assign(firmware, { faces: () => faces });
      },
    },
  };
}
