import { onTestFinished } from "vitest";
import type { ViewElements } from "../device-view";

export interface Stage extends Required<Record<keyof Omit<ViewElements, "models" | "picture">, HTMLElement>> {
  isReady(): boolean;
  /** Moves, presses or releases the mouse on the model. */
  point(type: "pointermove" | "pointerdown" | "pointerup", x: number, y: number, buttons?: number): void;
  /** Presses at a point, and releases after `distance` pixels. */
  click(x: number, y: number, distance?: number): void;
}

/** Creates the elements of a 3D view in the window's upper left corner, for tests. */
export function openStage(width = 400, height = 300): Stage {
  const create = (style: string) => {
    const element = document.createElement("div");
    element.style.cssText = `position: absolute; ${style}`;
    return element;
  };
  const container = create(`left: 0; top: 0; width: ${width}px; height: ${height}px`);
  const canvasHost = create("inset: 0");
  const status = create("pointer-events: none");
  const tooltip = create("pointer-events: none");
  container.append(canvasHost, status, tooltip);
  document.body.append(container);
  onTestFinished(() => container.remove());

  const point: Stage["point"] = (type, x, y, buttons = 0) => {
    const where = { clientX: x, clientY: y, button: 0, buttons, pointerId: 7, pointerType: "mouse" };
    canvasHost.querySelector("canvas")?.dispatchEvent(new PointerEvent(type, where));
  };
  return {
    container,
    canvasHost,
    status,
    tooltip,
    point,
    isReady: () => container.classList.contains("is-ready"),
    click(x, y, distance = 0) {
      point("pointerdown", x, y, 1);
      if (distance) point("pointermove", x + distance, y, 1);
      point("pointerup", x + distance, y);
    },
  };
}
