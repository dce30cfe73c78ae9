/*
 * Shows a mouse as a 3D model with clickable buttons, and with dots that offer the same controls
 * to the keyboard. The viewer owns a `DeviceView` for the scene and pose, and `kind()` connects it
 * to the configuration, the dots and the lighting. Hovering, pointing and selecting are kept
 * apart, and `active()` picks the one to highlight. Changes of state go through `applyHighlight`,
 * which requests a frame; while frames are drawn, `beforeDrawing` calls it again with the time to
 * make the highlight pulse.
 */
import { type Camera, HemisphereLight, type Object3D, type Raycaster } from "three";
import type { MouseLightingPreview, MouseViewerConfig } from "../devices/mouse/viewer-config";
import { hasPrefix } from "../devices/mouse/viewer-controls";
import { type DeviceKind, DeviceView, type ViewElements, type ViewPreset } from "./device-view";
import { draw } from "./draw";
import { requestFrame } from "./frames";
import { directionalLight } from "./lights";
import { loadModel, setSkin } from "./load";
import { changes, type Effect, effectOf } from "./mouse/effects";
import { highlight, POINTED_AT, pulse, SELECTED } from "./mouse/highlight";
import { Hotspots } from "./mouse/hotspots";
import { lightParts } from "./mouse/lit-parts";
import { type MouseModel, prepareMouseModel } from "./mouse/mouse-model";
import { pickControl } from "./mouse/picking";
import { cancelLoad, discardModel, release } from "./release";
import { resize } from "./setup";
import { settle } from "./springs";
import { aim, returnToView, setView } from "./turn";
import { setSuspended, setVisible } from "./visibility";

/** The place of a click in the window, and whether it was on the model or on the control's dot. */
export interface ActivationPoint {
  readonly x: number;
  readonly y: number;
  readonly source: "model" | "hotspot";
}

export interface MouseViewerOptions extends ViewElements {
  readonly hotspotLayer?: HTMLElement | null;
  readonly config?: MouseViewerConfig | null;
  readonly onStatus?: (message: string) => void;
  readonly onViewChange?: (view: string) => void;
  readonly onControlActivate?: (control: string, point: ActivationPoint) => void;
  readonly onControlHover?: (control: string | null) => void;
  readonly onEmptyClick?: () => void;
  readonly describeControl?: (control: string) => string;
}

const DEFAULT_SKIN = "black";
const DEFAULT_VIEW = "overview";
/**
 * Used if there is no configuration, or if it has no views.
 */
const DEFAULT_PRESET: ViewPreset = {
  rotation: { x: 0.6, y: 0.6 },
  cameraDistance: 0.6,
  cameraY: 0,
  lookAtY: 0,
};
/** Radians per pixel. */
const YAW_GAIN = 0.007;
const PITCH_GAIN = 0.005;
/** Shortest distance, relative to the view's own. */
const NEAREST = 0.82;
/**
 * For a view with a distance of 0.6, the two factors allow 0.492 to 0.708.
 */
const FARTHEST = 1.18;

/** A mouse as a live 3D model. Users can point at its buttons and click them. One viewer shows all models. */
export class MouseModelViewer {
  /**
   * Without a configuration there is nothing to show, and `setVisible` keeps the viewer hidden.
   */
  private config: MouseViewerConfig | null;
  private readonly device: DeviceView;
  private readonly hotspots: Hotspots;
  /**
   * Set when a model is prepared, and null again once it is discarded.
   */
  private mouse: MouseModel | null = null;
  /** The control that the user points at in a list or on its dot. */
  private pointed: string | null = null;
  /**
   * Kept when the finish changes, so the new model shows the same selection. Another configuration
   * clears it.
   */
  private selected: string | null = null;
  private lighting: Effect | null = null;

  constructor(private readonly options: MouseViewerOptions) {
    this.config = options.config ?? null;
    // The callbacks use `this.device`, which is assigned further down, so they must not be called
    // before the constructor ends.
    this.hotspots = new Hotspots(options.hotspotLayer ?? null, {
      describe: (control) => this.describe(control),
      activated: (control, point) => options.onControlActivate?.(control, { ...point, source: "hotspot" }),
      pointed: (control) => {
        this.point(control);
        options.onControlHover?.(control);
      },
      // Focus highlights the control but isn't reported as hovering.
      focused: (control) => this.point(control),
    });
    this.device = new DeviceView(this.kind(), options, draw);
    this.startOver();
  }

  get view(): string {
    return this.device.view;
  }

  get controls(): MouseViewerConfig["controls"] {
    return this.config?.controls ?? {};
  }

  /**
   * Falls back step by step: the wanted view, the default view, the first view, and then the
   * built-in preset. The result is never undefined, so callers needn't check.
   */
  viewPreset(view: string): ViewPreset {
    const { views = {}, defaultView = "" } = this.config ?? {};
    return views[view] ?? views[defaultView] ?? Object.values(views)[0] ?? DEFAULT_PRESET;
  }

  /** Shows another mouse. The previous model is freed at once. */
  setConfig(config: MouseViewerConfig | null): void {
    // Compares identity, so an equal copy counts as another mouse and is loaded again.
    if (config === this.config) return;
    this.config = config;
    this.selected = null;
    // The load is cancelled first, so that it can't deliver the old mouse's model after the
    // discard.
    cancelLoad(this.device);
    discardModel(this.device);
    this.startOver();
    // Loads nothing while the viewer is hidden, because `loadModel` checks that itself.
    if (config) void loadModel(this.device);
    else {
      setVisible(this.device, false);
      release(this.device);
    }
  }

  private startOver(): void {
    const { device, config } = this;
    device.skin = this.knownSkin(device.skin);
    device.view = config?.defaultView ?? DEFAULT_VIEW;
    aim(device, true);
  }

  /**
   * Keeps a finish that this mouse has. Otherwise it returns the configured default, or black
   * without a configuration.
   */
  private knownSkin(skin: string): string {
    return this.config?.models[skin] ? skin : (this.config?.defaultSkin ?? DEFAULT_SKIN);
  }

  setVisible(visible: boolean): void {
    // Otherwise a control that was pointed at before could still be lit when the viewer is shown
    // again.
    if (!visible) this.point(null);
    setVisible(this.device, visible && !!this.config);
  }

  setSuspended(suspended: boolean, options?: { releaseResources?: boolean }): void {
    setSuspended(this.device, suspended, options);
  }

  setSkin(skin: string): void {
    // Passed on even if the finish is the same, so that a failed load can be repeated. The
    // function called here skips needless loads.
    setSkin(this.device, this.knownSkin(skin));
  }

  setView(view: string, options?: { immediate?: boolean }): boolean {
    return setView(this.device, view, options);
  }

  restoreSelectedView(): void {
    returnToView(this.device);
  }

  /** Returns the view that shows the control best. */
  viewForControl(control: string): string {
    // An unknown control gives the current view, so turning to the result changes nothing.
    return this.controls[control]?.view ?? this.view;
  }

  /** Moves the model aside, to make room for a popover. */
  setFocusShift(shift = 0): void {
    const spring = this.device.shift;
    // NaN and infinite values would spoil the spring, so they count as no shift.
    spring.target = Number.isFinite(shift) ? shift : 0;
    this.device.shiftStartedAt = performance.now();
    if (this.device.reducedMotion) settle(spring);
    requestFrame(this.device);
  }

  setLighting(preview: MouseLightingPreview | null): void {
    this.lighting = preview && effectOf(preview);
    requestFrame(this.device);
  }

  highlightControl(control: string | null): void {
    this.point(this.knownControl(control));
  }

  setSelectedControl(control: string | null): void {
    this.selected = this.knownControl(control);
    this.applyHighlight();
  }

  /**
   * Names that this mouse doesn't have become null, so they clear the highlight or selection
   * instead of staying in it.
   */
  private knownControl(control: string | null): string | null {
    return control !== null && this.controls[control] ? control : null;
  }

  refreshHotspotLabels(): void {
    this.hotspots.refreshLabels();
  }

  /** Returns the control's place in the window, or null if the model doesn't have it. */
  controlClientPoint(control: string): { x: number; y: number } | null {
    const { renderer, camera } = this.device;
    const anchor = this.mouse?.anchors.get(control);
    if (!anchor || !this.mouse || !renderer || !camera) return null;
    this.mouse.root.updateWorldMatrix(true, false);
    camera.updateWorldMatrix(true, false);
    // The anchor is relative to the mouse's root. It is cloned because both calls change the
    // vector in place, and the stored anchor must stay as it is.
    const { x, y } = anchor.point.clone().applyMatrix4(this.mouse.root.matrixWorld).project(camera);
    const { left, top, width, height } = renderer.domElement.getBoundingClientRect();
    return { x: left + ((x + 1) / 2) * width, y: top + ((1 - y) / 2) * height };
  }

  resize(): void {
    resize(this.device);
  }

  destroy(): void {
    setVisible(this.device, false);
    release(this.device);
  }

  private describe(control: string): string {
    // Uses `||`, so that an empty description falls back to the label and then to the control's
    // name.
    return this.options.describeControl?.(control) || this.controls[control]?.label || control;
  }

  private point(control: string | null): void {
    this.pointed = control;
    this.applyHighlight();
  }

  /**
   * Returns the control to highlight: first the one under the pointer on the model, then in lists and on dots, then the
   * selected one.
   */
  private active(): string | null {
    return this.device.hovered ?? this.pointed ?? this.selected;
  }

  /**
   * Without a time, this follows a change of state: it sets full strength, marks the dots and
   * requests a frame. With a time, it is part of drawing and only updates the pulse on the model.
   */
  private applyHighlight(time?: number): void {
    const active = this.active();
    const { hovered, reducedMotion } = this.device;
    // A control that is both selected and pointed at gets the strength for pointing.
    const isPointedAt = active !== null && (active === hovered || active === this.pointed);
    const strength = time === undefined || reducedMotion ? 1 : pulse(time);
    if (this.mouse) highlight(this.mouse, active, (isPointedAt ? POINTED_AT : SELECTED) * strength);
    // The dots don't pulse, and `isAnimated` tells whether more frames are needed.
    if (time !== undefined) return;
    this.hotspots.mark(active, this.selected);
    requestFrame(this.device);
  }

  private kind(): DeviceKind {
    const { options } = this;
    return {
      fieldOfView: 30,
      leastAspect: 0.75,
      spring: { stiffness: 64, damping: 10 },
      returnMs: 1600,
      wheel: { gain: 0.00025, returnAfterMs: 220 },
      viewAttribute: "mouseViewState",
      exposure: () => this.config?.exposure ?? 1.05,
      lights: createLights,
      // Hide the canvas from the keyboard and screen readers, which use the dots.
      prepareCanvas(canvas) {
        canvas.className = "mouse-viewer-canvas";
        canvas.tabIndex = -1;
        canvas.ariaHidden = "true";
      },

      file: (skin) => {
        // An unknown finish gives the first model. If there are no models the result is undefined,
        // and `loadModel` stops.
        const model = this.config?.models[skin] ?? Object.values(this.config?.models ?? {})[0];
        return model && { url: model.url, loadingText: `Loading ${this.config?.label} ${model.label}` };
      },
      // Uses `||`, because a size of 0 would shrink the model to nothing.
      fitSize: () => this.config?.fitSize || 0.3,
      hasView: (view) => !!this.config && Object.hasOwn(this.config.views, view),
      preset: (view) => this.viewPreset(view),
      limitDistance: (distance) => {
        const { cameraDistance } = this.viewPreset(this.view);
        return Math.min(Math.max(distance, NEAREST * cameraDistance), FARTHEST * cameraDistance);
      },
      // The result starts from the view's own rotation, not from the current pose, so `x` and `y`
      // must cover the whole drag so far. The limits are distances from that rotation.
      turn: (x, y) => {
        const { rotation } = this.viewPreset(this.view);
        const { yaw, pitch } = this.config?.dragLimits ?? { yaw: 0.6, pitch: 0.32 };
        return {
          yaw: rotation.y + softLimit(x * YAW_GAIN, yaw),
          pitch: rotation.x + softLimit(y * PITCH_GAIN, pitch),
        };
      },

      prepareModel: (model, url) => {
        if (!this.config) return;
        hideMeshes(model, this.config.hiddenMeshPrefixes ?? []);
        this.mouse = prepareMouseModel(model, this.config, url);
        // The new model has its normal look, so the current highlight must be applied again.
        this.applyHighlight();
      },
      modelShown: () => {
        // The dots wait until the model is ready, so they don't float over an empty canvas. New
        // dots also need their marks, hence the next call.
        this.hotspots.show(this.mouse?.anchors ?? new Map());
        this.applyHighlight();
      },
      modelDiscarded: () => {
        this.mouse = null;
        // The dots disappear with the model, so none of them can be pointed at any more. The
        // selection stays.
        this.pointed = null;
        this.hotspots.show(new Map());
      },

      controlAt: (raycaster: Raycaster) => this.mouse && pickControl(this.mouse, raycaster),
      describe: (control) => this.describe(control),
      hoverChanged: (control) => {
        this.applyHighlight();
        options.onControlHover?.(control);
      },
      activated: (control, point) => options.onControlActivate?.(control, { ...point, source: "model" }),
      clickedNothing: () => options.onEmptyClick?.(),
      viewChanged: (view) => options.onViewChange?.(view),
      statusChanged: (message) => options.onStatus?.(message),

      beforeDrawing: (time) => {
        // Skipped if nothing is active, because the last change of state has already restored the
        // normal look.
        if (this.active() !== null) this.applyHighlight(time);
        lightParts(this.mouse?.lights ?? [], this.lighting, time, this.active());
      },
      afterDrawing: (camera: Camera) => {
        const { clientWidth, clientHeight } = options.canvasHost;
        // The dots are page elements, so they have to be moved after the model in each drawn
        // frame.
        if (this.mouse) this.hotspots.place(this.mouse.root, camera, clientWidth, clientHeight);
      },
      // The pulse needs frames while a control is active, unless reduced motion holds it at full
      // strength. Lighting needs them only if the model has lights and the effect changes over
      // time.
      isAnimated: () =>
        (this.active() !== null && !this.device.reducedMotion) ||
        (!!this.mouse?.lights.length && !!this.lighting && changes(this.lighting)),
    };
  }
}

/** Limits a value smoothly. The result never reaches the limit. */
function softLimit(value: number, limit: number): number {
  // Small values pass almost unchanged, and larger ones flatten out. A drag of 100 pixels is 0.7
  // radians of yaw; with a limit of 0.6 the result is about 0.49. The sign is kept, so both
  // directions behave alike.
  return Math.sign(value) * limit * Math.tanh(Math.abs(value) / limit);
}

function hideMeshes(model: Object3D, prefixes: readonly string[]): void {
  model.traverse((object) => {
    // Hiding an object hides its children too. The model has already been measured at this point,
    // so hidden meshes still count towards its size.
    if (prefixes.some((prefix) => hasPrefix(object.name, prefix))) object.visible = false;
  });
}

function createLights(): Object3D[] {
  // The directional lights aim at the origin, where the model is centered, so their positions set
  // only the direction and not the brightness.
  return [
    new HemisphereLight(0xeef2ff, 0x1a1412, 1.9),
    directionalLight(0xfff3e6, 3.8, [0.6, 1.2, 1.1]),
    directionalLight(0xff5a1f, 2.6, [-1.2, 0.4, -0.7]),
    directionalLight(0x7d94ff, 1.2, [0.5, -0.4, 0.9]),
    directionalLight(0xffffff, 1.1, [0, 1.6, 0.2]),
  ];
}
