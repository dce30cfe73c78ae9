import { type Camera, type Object3D, Vector3 } from "three";
import type { Anchor } from "./anchors";

export interface HotspotEvents {
  describe(control: string): string;
  activated(control: string, point: { x: number; y: number }): void;
  /** Called with the control that the user points at, or null when that ends. */
  pointed(control: string | null): void;
  focused(control: string | null): void;
}

interface Hotspot {
  readonly button: HTMLButtonElement;
  readonly anchor: Anchor;
  transform: string;
  shown: boolean | null;
}

/** Smallest cosine between a visible dot's direction and the camera's. */
const LEAST_FACING = 0.18;

/** The dots over a model. The keyboard and screen readers use them as its buttons. */
export class Hotspots {
  private hotspots = new Map<string, Hotspot>();

  constructor(
    private readonly layer: HTMLElement | null,
    private readonly events: HotspotEvents,
  ) {}

  /** Shows dots for these controls. The next frame places them. */
  show(anchors: ReadonlyMap<string, Anchor>): void {
    if (!this.layer) return;
    this.hotspots = new Map(
      [...anchors].map(([control, anchor]) => [
        control,
        { button: this.createButton(control), anchor, transform: "", shown: null },
      ]),
    );
    this.layer.replaceChildren(...[...this.hotspots.values()].map(({ button }) => button));
  }

  private createButton(control: string): HTMLButtonElement {
    const button = document.createElement("button");
    button.type = "button";
    button.className = "mouse-hotspot";
    button.dataset.mouseHotspot = control;
    button.ariaLabel = this.events.describe(control);
    const dot = document.createElement("span");
    dot.ariaHidden = "true";
    button.append(dot);
    button.addEventListener("click", () => {
      const { left, top, width, height } = button.getBoundingClientRect();
      this.events.activated(control, { x: left + width / 2, y: top + height / 2 });
    });
    button.addEventListener("pointerenter", () => this.events.pointed(control));
    button.addEventListener("pointerleave", () => this.events.pointed(null));
    button.addEventListener("focus", () => this.events.focused(control));
    button.addEventListener("blur", () => this.events.focused(null));
    return button;
  }

  refreshLabels(): void {
    for (const [control, { button }] of this.hotspots) button.ariaLabel = this.events.describe(control);
  }

  mark(highlighted: string | null, selected: string | null): void {
    for (const [control, { button }] of this.hotspots) {
      button.classList.toggle("is-hovered", control === highlighted);
      button.classList.toggle("is-selected", control === selected);
    }
  }

  /**
   * Moves each dot to its point on the model, and hides those that face away. Only changes the page where necessary.
   */
  place(model: Object3D, camera: Camera, width: number, height: number): void {
    for (const hotspot of this.hotspots.values()) {
      const { button, anchor } = hotspot;
      const point = anchor.point.clone().applyMatrix4(model.matrixWorld);
      const normal = anchor.normal.clone().transformDirection(model.matrixWorld);
      const facing = normal.dot(new Vector3().subVectors(camera.position, point).normalize());
      const { x, y, z } = point.project(camera);
      const left = Math.round((x + 1) * width) / 2;
      const top = Math.round((1 - y) * height) / 2;
      const transform = `translate(${left}px, ${top}px)`;
      if (transform !== hotspot.transform) button.style.transform = transform;
      hotspot.transform = transform;
      const shown = facing > LEAST_FACING && z < 1;
      if (shown === hotspot.shown) continue;
      hotspot.shown = shown;
      button.classList.toggle("is-hidden", !shown);
      button.tabIndex = shown ? 0 : -1;
    }
  }
}
