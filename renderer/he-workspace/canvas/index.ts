/*
 * Binds the canvas's input once, on creation, then merges the methods of the key grid and the
 * responsive layout into one object.
 */
import type { Studio } from "../../core/page";
import { bindCanvas } from "./controls";
import { createKeyGrid, type KeyGrid } from "./grid";
import { createResponsiveLayout, type ResponsiveLayout } from "./responsive-layout";

export interface Canvas extends KeyGrid, ResponsiveLayout {}

/** The keyboard in 2D. */
export function createCanvas(studio: Studio): Canvas {
  bindCanvas(studio);
  return { ...createKeyGrid(studio), ...createResponsiveLayout(studio) };
}
