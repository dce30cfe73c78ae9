import type { Camera, Group, Object3D, PerspectiveCamera, Raycaster, Scene, WebGLRenderer } from "three";
import type { compileScene, loadGltf } from "../keyboard-3d/model-loader";
import { type Force, restingAt, type Spring } from "./springs";

/** The position of the camera and the rotation of the model, in radians. */
export interface ViewPreset {
  readonly rotation: { readonly x: number; readonly y: number };
  readonly cameraDistance: number;
  readonly cameraY: number;
  readonly lookAtY: number;
}

/** A point in pixels. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface ViewElements {
  /** The element whose classes show the view's state. */
  readonly container: HTMLElement;
  readonly canvasHost: HTMLElement;
  readonly status?: HTMLElement | null;
  readonly tooltip?: HTMLElement | null;
  /** Returns the address of the finish's picture, for computers that can't draw 3D. */
  readonly picture?: (skin: string) => string;
  /** Source of the models. By default, their files. */
  readonly models?: ModelSource;
}

export interface ModelSource {
  readonly loadGltf: typeof loadGltf;
  readonly compileScene: typeof compileScene;
}

export interface ModelFile {
  readonly url: string;
  readonly loadingText: string;
}

/** Settings and functions of one device. The 3D views of all devices share the rest. */
export interface DeviceKind {
  readonly fieldOfView: number;
  /**
   * Width of the stage, relative to its height, at which the widest view just fits. On a narrower stage, everything is
   * smaller.
   */
  readonly leastAspect: number;
  readonly spring: Force;
  /** Time after which a released model is exactly in its view again, in milliseconds. */
  readonly returnMs: number;
  readonly wheel: { readonly gain: number; readonly returnAfterMs: number };
  /** Name of the container's data attribute for the view. */
  readonly viewAttribute: string;
  exposure(): number;
  lights(): Object3D[];
  prepareCanvas(canvas: HTMLCanvasElement): void;

  /** Returns the model file of a finish, or nothing while there is no device to show. */
  file(skin: string): ModelFile | undefined;
  /** Returns the model's largest extent in the scene. */
  fitSize(): number;
  hasView(view: string): boolean;
  preset(view: string): ViewPreset;
  /** Limits the camera's distance, so that the wheel can't zoom too far. */
  limitDistance(distance: number): number;
  /** Returns the model's rotation after a drag of so many pixels. `step` is the last movement. */
  turn(x: number, y: number, step: Point): { yaw: number; pitch: number };

  /** Prepares a model that is in the scene, before its shaders are compiled. */
  prepareModel(model: Object3D, url: string): void;
  modelShown(): void;
  modelDiscarded(): void;

  /** Returns the control that a ray hits. `point` is the pointer's place in the window. */
  controlAt(raycaster: Raycaster, point: Point): string | null;
  describe(control: string): string;
  hoverChanged(control: string | null): void;
  activated(control: string, point: Point): void;
  clickedNothing(): void;
  viewChanged(view: string): void;
  statusChanged(message: string): void;

  beforeDrawing(time: number): void;
  afterDrawing(camera: Camera): void;
  /** Returns true if something changes without moving. Such changes are drawn less often. */
  isAnimated(): boolean;
}

export interface Drag {
  readonly pointerId: number;
  readonly startX: number;
  readonly startY: number;
  /** The pointer's place at the last movement that counted. */
  x: number;
  y: number;
  moved: boolean;
}

/** The state that the parts of a device's 3D view share. */
export class DeviceView {
  skin = "";
  view = "";

  visible = false;
  /** The window isn't visible. */
  suspended = false;
  /** The finish's model is loaded, compiled and visible. */
  ready = false;
  /** This computer can't draw 3D. */
  unavailable = false;
  contextLost = false;

  // Null while nothing is allocated
  renderer: WebGLRenderer | null = null;
  scene: Scene | null = null;
  camera: PerspectiveCamera | null = null;
  /** Turns with the view and with drags. */
  modelRoot: Group | null = null;
  model: Object3D | null = null;
  modelUrl = "";
  canvasEvents: AbortController | null = null;
  sizeObserver: ResizeObserver | null = null;

  loadToken = 0;
  loadingUrl = "";
  /** The shaders of a new model are being compiled. Drawing it now would wait for them. */
  revealPending = false;
  /** A model from memory is visible again, but hasn't been drawn yet. */
  showPending = false;
  hiddenReleaseTimer = 0;

  readonly pose = {
    pitch: restingAt(0),
    yaw: restingAt(0),
    distance: restingAt(0),
    height: restingAt(0),
    lookAt: restingAt(0),
  } satisfies Record<string, Spring>;
  /** Moves the model aside. */
  readonly shift = restingAt(0);
  shiftStartedAt = 0;
  returnTimer = 0;
  /** Time at which the model began to turn to its view, or 0 if it isn't turning. */
  returnStartedAt = 0;
  drag: Drag | null = null;
  hovered: string | null = null;
  readonly reducedMotion = matchMedia("(prefers-reduced-motion: reduce)").matches;

  // At most one of the two is pending
  frame = 0;
  frameTimer = 0;
  /** The pending frame directly follows the previous one. */
  frameContinues = false;
  lastFrameAt = 0;
  /** Measured time between the display's frames, in milliseconds. */
  frameInterval = 1000 / 60;

  constructor(
    readonly kind: DeviceKind,
    readonly elements: ViewElements,
    /** Draws a frame. */
    readonly draw: (view: DeviceView, time: number) => void,
  ) {}
}

export function setStatus({ elements, kind }: DeviceView, message: string): void {
  if (elements.status) {
    elements.status.textContent = message;
    elements.status.hidden = !message;
  }
  kind.statusChanged(message);
}
