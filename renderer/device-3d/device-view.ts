import type { Camera, Group, Object3D, PerspectiveCamera, Raycaster, Scene, WebGLRenderer } from "three";
import type { compileScene, loadGltf } from "../keyboard-3d/model-loader";
import { type Force, restingAt, type Spring } from "./springs";

/** Where the camera stands and how the model is turned. Radians. */
export interface ViewPreset {
  readonly rotation: { readonly x: number; readonly y: number };
  readonly cameraDistance: number;
  readonly cameraY: number;
  readonly lookAtY: number;
}

/** In pixels. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface ViewElements {
  /** Carries the view's state as classes. */
  readonly container: HTMLElement;
  readonly canvasHost: HTMLElement;
  readonly status?: HTMLElement | null;
  readonly tooltip?: HTMLElement | null;
  /** Address of the finish's picture, for computers that can't draw 3D. */
  readonly picture?: (skin: string) => string;
  /** Where models come from, if not from their files. */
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

/** What one device brings to the design that the 3D views of all devices share. */
export interface DeviceKind {
  readonly fieldOfView: number;
  /** Width of the stage for its height, at which the widest view just fits. A narrower one shows everything smaller. */
  readonly leastAspect: number;
  readonly spring: Force;
  /** So long after it was let go, the model stands exactly in its view. */
  readonly returnMs: number;
  readonly wheel: { readonly gain: number; readonly returnAfterMs: number };
  /** Name of the container's data attribute with the view. */
  readonly viewAttribute: string;
  exposure(): number;
  lights(): Object3D[];
  prepareCanvas(canvas: HTMLCanvasElement): void;

  /** Of the finish; nothing while there is no device to show. */
  file(skin: string): ModelFile | undefined;
  /** The model's largest extent in the scene. */
  fitSize(): number;
  hasView(view: string): boolean;
  preset(view: string): ViewPreset;
  /** Keeps the wheel from leaving the model. */
  limitDistance(distance: number): number;
  /** Where a drag that has gone so many pixels turns the model; `step` is what came last. */
  turn(x: number, y: number, step: Point): { yaw: number; pitch: number };

  /** The model has been placed; its shaders are compiled next. */
  prepareModel(model: Object3D, url: string): void;
  modelShown(): void;
  modelDiscarded(): void;

  /** The point is where on the window the ray starts. */
  controlAt(raycaster: Raycaster, point: Point): string | null;
  describe(control: string): string;
  hoverChanged(control: string | null): void;
  activated(control: string, point: Point): void;
  clickedNothing(): void;
  viewChanged(view: string): void;
  statusChanged(message: string): void;

  beforeDrawing(time: number): void;
  afterDrawing(camera: Camera): void;
  /** Something changes without moving, which is drawn less often. */
  isAnimated(): boolean;
}

export interface Drag {
  readonly pointerId: number;
  readonly startX: number;
  readonly startY: number;
  /** Where it was when it last counted. */
  x: number;
  y: number;
  moved: boolean;
}

/** What the parts of a device's 3D view share. */
export class DeviceView {
  skin = "";
  view = "";

  visible = false;
  /** The window is out of sight. */
  suspended = false;
  /** The model of the finish is loaded, compiled and shown. */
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
  /** Shaders of a new model are being compiled, and drawing it would wait for them. */
  revealPending = false;
  /** A kept model is visible again and hasn't been drawn yet. */
  showPending = false;
  hiddenReleaseTimer = 0;

  readonly pose = {
    pitch: restingAt(0),
    yaw: restingAt(0),
    distance: restingAt(0),
    height: restingAt(0),
    lookAt: restingAt(0),
  } satisfies Record<string, Spring>;
  /** Slides the model aside. */
  readonly shift = restingAt(0);
  shiftStartedAt = 0;
  returnTimer = 0;
  /** When the model began to turn to its view; 0 when it doesn't. */
  returnStartedAt = 0;
  drag: Drag | null = null;
  hovered: string | null = null;
  readonly reducedMotion = matchMedia("(prefers-reduced-motion: reduce)").matches;

  // At most one of the two is pending
  frame = 0;
  frameTimer = 0;
  /** The pending frame follows the one before it. */
  frameContinues = false;
  lastFrameAt = 0;
  /** Milliseconds, as the display has shown so far. */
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
