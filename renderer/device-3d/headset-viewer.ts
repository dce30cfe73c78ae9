/*
 * Shows the headset as a 3D model whose controls can be pointed at and clicked. The viewer owns a
 * `DeviceView` with the shared state, and `kind()` supplies the headset's own behaviour as
 * callbacks on it. Preparing a model fills `controls`, which picking, screen bounds and
 * highlighting read until the model is discarded. A place in the window goes through `controlAt`
 * to `pick`, which tries an exact hit first and then the nearest control within a margin.
 */
import { HemisphereLight, type Object3D, type Raycaster } from "three";
import {
  OV_CORDA_CONTROLS,
  OV_CORDA_MODEL_OFFSET_X,
  OV_CORDA_MODEL_SCALE,
  OV_CORDA_MODELS,
  OV_CORDA_VIEWS,
} from "../devices/headset/model";
import { type DeviceKind, DeviceView, type Point, type ViewElements } from "./device-view";
import { draw } from "./draw";
import { requestFrame } from "./frames";
import {
  findControls,
  HEADSET_CONTROLS,
  type HeadsetControl,
  type HeadsetControls,
  highlight,
  hitControl,
} from "./headset/controls";
import { isWithin, type ScreenBounds, screenBounds, searchPoints } from "./headset/screen-bounds";
import { controlAt } from "./hover";
import { directionalLight } from "./lights";
import { setSkin } from "./load";
import { release } from "./release";
import { resize } from "./setup";
import { aim, returnToView, setView } from "./turn";
import { setSuspended, setVisible } from "./visibility";

type Finish = keyof typeof OV_CORDA_MODELS;
type HeadsetView = keyof typeof OV_CORDA_VIEWS;

export interface HeadsetViewerOptions extends ViewElements {
  readonly onStatus?: (message: string) => void;
  readonly onViewChange?: (view: string) => void;
  /** Called when a control is clicked. `point` is the click's place in the window. */
  readonly onControlActivate?: (control: string, point: Point) => void;
}

/** Radians per pixel. */
const YAW_GAIN = 0.008;
const PITCH_GAIN = 0.005;
/**
 * Pitch limits in radians. They hold for the target that a drag sets.
 */
const LOWEST_PITCH = -0.42;
const HIGHEST_PITCH = 0.28;
/**
 * Limits of the camera distance. They are absolute, so they are the same in all views.
 */
const NEAREST = 0.34;
const FARTHEST = 0.82;
/** Thin controls are hard to hit. */
const PICK_MARGIN_PIXELS = 12;

/** The headset as a live 3D model. Users can point at its physical controls and click them. */
export class OvCordaViewer {
  private readonly device: DeviceView;
  /**
   * Replaced as a whole when a model is prepared or discarded. While it is empty, picks and bounds
   * give null.
   */
  private controls: HeadsetControls = { meshes: new Map(), glows: [] };
  /** The control or side that is highlighted while the pointer is on no other. */
  private marked: string | null = null;

  constructor(private readonly options: HeadsetViewerOptions) {
    // `kind()` runs before `device` is assigned, so it may use `this.device` only inside functions
    // that are called later.
    this.device = new DeviceView(this.kind(), options, draw);
    this.device.skin = "black";
    this.device.view = "profile";
    // Value and target are equal, so the model starts in its place instead of sliding there.
    this.device.shift.value = -OV_CORDA_MODEL_OFFSET_X;
    this.device.shift.target = -OV_CORDA_MODEL_OFFSET_X;
    aim(this.device, true);
  }

  get view(): string {
    return this.device.view;
  }

  setVisible(visible: boolean): void {
    setVisible(this.device, visible);
  }

  setSuspended(suspended: boolean, options?: { releaseResources?: boolean }): void {
    setSuspended(this.device, suspended, options);
  }

  /** Shows a finish. Unknown finishes are black. */
  setSkin(wanted: string): void {
    // `hasOwn` also refuses inherited names such as "toString", which a plain lookup would find.
    const skin = Object.hasOwn(OV_CORDA_MODELS, wanted) ? wanted : "black";
    if (skin !== this.device.skin) setSkin(this.device, skin);
  }

  /** Turns the model to a view. Returns false if there is no view with that name. */
  setView(view: string, options?: { immediate?: boolean }): boolean {
    return setView(this.device, view, options);
  }

  restoreSelectedView(): void {
    returnToView(this.device);
  }

  /**
   * The name isn't checked: one that matches no control or side lights nothing, and null clears
   * the mark.
   */
  highlightControl(control: string | null): void {
    this.marked = control;
    this.applyHighlight();
  }

  pickControlAt(clientX: number, clientY: number): string | null {
    return controlAt(this.device, clientX, clientY);
  }

  /** Returns the control's place in the window, or null if there is no model or the control is unknown. */
  controlScreenBounds(control: string): ScreenBounds | null {
    const { renderer, camera, modelRoot } = this.device;
    if (!renderer || !camera) return null;
    // The matrices may be older than the latest changes to the pose, because this can be called
    // between two frames. The model's meshes need theirs too, so its children are included.
    modelRoot?.updateWorldMatrix(true, true);
    camera.updateWorldMatrix(true, false);
    return screenBounds(this.controls, control, camera, renderer.domElement);
  }

  /** Returns a point of the window where a click hits the control, or null if there is none. */
  controlClientPoint(control: string): Point | null {
    const bounds = this.controlScreenBounds(control);
    if (!bounds) return null;
    const reaches = ({ x, y }: Point) => this.pickControlAt(x, y) === control;
    // Tries the projected center, then 25 points across the rectangle, and takes the first that
    // picks this control. If another control wins at all of them, the center is returned all the
    // same. Null means that there are no bounds.
    return [bounds.center, ...searchPoints(bounds)].find(reaches) ?? bounds.center;
  }

  resize(): void {
    resize(this.device);
  }

  destroy(): void {
    setVisible(this.device, false);
    release(this.device);
  }

  private applyHighlight(): void {
    // The control under the pointer wins over the marked one. Changed materials become visible
    // only when a frame is drawn, hence the request.
    highlight(this.controls, this.device.hovered ?? this.marked);
    requestFrame(this.device);
  }

  private pick(raycaster: Raycaster, point: Point): HeadsetControl | null {
    // The exact hit comes first, so that a neighbour's margin can't take a click that lands on a
    // control.
    return hitControl(this.controls, raycaster) ?? this.nearestControl(point);
  }

  /** Returns the nearest control that the point just misses. */
  private nearestControl(point: Point): HeadsetControl | null {
    let nearest: HeadsetControl | null = null;
    let least = Number.POSITIVE_INFINITY;
    for (const control of HEADSET_CONTROLS) {
      const bounds = this.controlScreenBounds(control);
      // The margin widens the rectangle on all sides. With a right edge at 120, a point at x = 131
      // still counts, but one at 133 doesn't.
      if (!bounds || !isWithin(bounds, point, PICK_MARGIN_PIXELS)) continue;
      const distance = Math.hypot(bounds.center.x - point.x, bounds.center.y - point.y);
      // Distances are measured to the centers, not the edges. If two are equal, the earlier
      // control in `HEADSET_CONTROLS` stays.
      if (distance < least) [nearest, least] = [control, distance];
    }
    return nearest;
  }

  private kind(): DeviceKind {
    const { options } = this;
    const preset = (view: string) => OV_CORDA_VIEWS[view as HeadsetView];
    return {
      fieldOfView: 31,
      leastAspect: 1.15,
      spring: { stiffness: 72, damping: 10.5 },
      returnMs: 1400,
      wheel: { gain: 0.00035, returnAfterMs: 180 },
      viewAttribute: "cordaView",
      exposure: () => 1.08,
      lights: createLights,
      prepareCanvas(canvas) {
        canvas.role = "img";
        canvas.ariaLabel = "Interactive OV Corda model. Drag to rotate or select a physical control.";
      },

      file(skin) {
        // The cast relies on the constructor and `setSkin`, which let only known finishes through.
        const { label, url } = OV_CORDA_MODELS[skin as Finish];
        return { url, loadingText: `Loading OV Corda ${label}` };
      },
      fitSize: () => OV_CORDA_MODEL_SCALE,
      hasView: (view) => Object.hasOwn(OV_CORDA_VIEWS, view),
      preset,
      limitDistance: (distance) => Math.min(Math.max(distance, NEAREST), FARTHEST),
      // Adds the step to the target, not to the current value, so movement isn't lost while the
      // spring lags behind. Yaw is unlimited. A pitch target of 0.2 and a step of 40 pixels give
      // 0.4, which is cut to 0.28; 10 pixels back then give 0.23 at once.
      turn: (_x, _y, step) => {
        const { pitch, yaw } = this.device.pose;
        return {
          yaw: yaw.target + step.x * YAW_GAIN,
          pitch: Math.min(Math.max(pitch.target + step.y * PITCH_GAIN, LOWEST_PITCH), HIGHEST_PITCH),
        };
      },

      prepareModel: (model) => {
        // This also gives the parts their own materials and records their normal look, so it must
        // run before anything is highlighted.
        this.controls = findControls(model);
        this.applyHighlight();
      },
      modelShown() {},
      modelDiscarded: () => {
        this.controls = { meshes: new Map(), glows: [] };
      },

      controlAt: (raycaster, point) => this.pick(raycaster, point),
      describe: (control) => OV_CORDA_CONTROLS[control as HeadsetControl].label,
      // `device.hovered` already holds the new control when this is called.
      hoverChanged: () => this.applyHighlight(),
      activated: (control, point) => options.onControlActivate?.(control, point),
      clickedNothing() {},
      viewChanged: (view) => options.onViewChange?.(view),
      statusChanged: (message) => options.onStatus?.(message),

      beforeDrawing() {},
      afterDrawing() {},
      isAnimated: () => false,
    };
  }
}

function createLights(): Object3D[] {
  return [
    new HemisphereLight(0xe8efff, 0x14100f, 2.1),
    directionalLight(0xfff4e8, 4.2, [0.7, 1.1, 1.3]),
    directionalLight(0xb7c3ff, 1.8, [-1.1, 0.35, -0.5]),
    directionalLight(0xffffff, 0.9, [0.4, -0.3, 0.8]),
  ];
}
