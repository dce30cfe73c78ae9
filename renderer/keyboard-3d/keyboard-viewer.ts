/*
 * Holds the whole state of a keyboard view and passes itself to the functions of the neighboring
 * modules, which read and write its fields. The methods record what the page wants, even while the
 * view is hidden or suspended, and start loading or drawing only when it can be shown. Calls may
 * come in any order and be repeated, so setters compare with the stored state or leave that to the
 * function they call. Showing, resuming and choosing a layout or finish all lead to init when a
 * model is needed.
 */
import {
  type Box3,
  type BufferGeometry,
  Color,
  type InstancedMesh,
  type Material,
  type Mesh,
  type Object3D,
  type OrthographicCamera,
  Raycaster,
  type Scene,
  type Texture,
  Vector2,
  Vector3,
  type WebGLRenderer,
} from "three";
import type { KeyboardViewer, KeyboardViewerOptions, KeyLegend, KeyScreenBounds } from "../core/state/view";
import type { LayoutRecord } from "../registry/key-records";
import type { KeySelectionGesture } from "../ui/key-drag";
import { clearDepths, setKeyDepth } from "./depths";
import { applySkin } from "./finishes";
import { requestRender, startFrames, stopFrames } from "./frames";
import { resize } from "./framing";
import { maybeActivateIntroKeycaps } from "./intro";
import { mapKeycaps } from "./keycaps";
import { setKeyLabels, setLegendsVisible } from "./legends";
import { mergeLighting } from "./lighting";
import { init, releaseResources, resetModel } from "./load";
import type { KeyboardModelConfig } from "./models/model-config";
import { modelConfigForLayout, modelConfigForSkin, normalizeSkinId } from "./models/model-configs";
import { OV75_CONFIG } from "./models/ov75";
import { getKeyScreenBounds } from "./picking";
import { setCalibrationKeys, setSelected } from "./records";
import { renderLoop } from "./render-loop";
import { LAYOUT_UNAVAILABLE_MESSAGE, setIntroPresentationActive, setRenderReady, setStatus } from "./status";
import type {
  AccentLightingState,
  KeycapRecord,
  LightEvent,
  LightingState,
  SceneLights,
  ViewerState,
} from "./viewer-state";

/** A keyboard of any model as a live 3D model. It compares all updates from the page, and only draws changes. */
export class OV75RiloViewer implements KeyboardViewer, ViewerState {
  readonly options: KeyboardViewerOptions;
  readonly container: HTMLElement;
  readonly canvasHost: HTMLElement;
  readonly statusElement: HTMLElement | null;

  layout: LayoutRecord | null = null;
  modelConfig: KeyboardModelConfig | null = null;
  /**
   * Only a starting value: setLayout replaces it if the layout's model doesn't have this finish.
   */
  skin = OV75_CONFIG.defaultSkin;
  modelLoadToken = 0;
  /**
   * Set while a model is loading. setSkin reads it to avoid treating a running load as a failed
   * one.
   */
  loadingPromise: Promise<ViewerState | null> | null = null;
  ready = false;
  visible = false;
  suspended = false;
  webglUnavailable = false;
  /**
   * Read once, so a later change of the system setting only affects a new viewer.
   */
  readonly reducedMotion = matchMedia("(prefers-reduced-motion: reduce)").matches;

  /**
   * Null means that there are no graphics resources to free or draw with; hiding, suspending and
   * queueFrame test this.
   */
  renderer: WebGLRenderer | null = null;
  scene: Scene | null = null;
  camera: OrthographicCamera | null = null;
  sceneLights: SceneLights | null = null;
  model: Object3D | null = null;
  glowTexture: Texture | null = null;
  underglowTexture: Texture | null = null;
  underglowSquare: BufferGeometry | null = null;
  labelLayer: HTMLElement | null = null;
  resizeObserver: ResizeObserver | null = null;
  selectionGesture: KeySelectionGesture | null = null;
  readonly raycaster = new Raycaster();
  readonly pointer = new Vector2();
  /**
   * Plausible dimensions until frameModel measures the model. It writes into this same vector,
   * which resize then reads.
   */
  readonly modelSize = new Vector3(0.32, 0.04, 0.13);
  readonly viewTarget = new Vector3();
  interiorLinerMesh: Mesh | null = null;
  refractionCubeTexture: Texture | null = null;
  accentLightObject: Mesh | null = null;
  accentLightMaterial: Material | null = null;
  accentLightBloom: Mesh | null = null;

  readonly keyRecords = new Map<number, KeycapRecord>();
  readonly interactiveMeshes: Mesh[] = [];
  selected = new Set<number>();
  outlinesSelection = false;
  calibrationKeys = new Set<number>();
  keyLabels = new Map<number, KeyLegend | string>();
  legendsVisible = true;
  labelsNeedUpdate = false;
  readonly dirtyLabelRecords = new Set<KeycapRecord>();
  readonly depthByIndex = new Map<number, { depth: number; maxTravel: number }>();
  readonly pressedKeys = new Set<number>();

  /**
   * Goes up with each call of applySkin, which compares it after waiting to find out whether it is
   * still the latest.
   */
  skinApplyToken = 0;
  skinFailed = false;
  readonly skinTextureCache = new Map<string, Promise<Texture>>();

  /**
   * An arrow function keeps hold of the viewer when requestAnimationFrame calls it.
   */
  readonly drawFrame = (now: number) => renderLoop(this, now);
  /**
   * Ids of the pending frame and timer, where 0 means none. While either is set, queueFrame adds
   * no other.
   */
  frame = 0;
  frameTimer = 0;

  /**
   * Pending means that the caps are lifted and wait; active means that the fall has started.
   * Activation switches from one to the other.
   */
  introPending = false;
  introReplayPending = false;
  introActive = false;
  introStartedAt = 0;
  hasPlayedIntro = false;
  introActivationFrame = 0;
  introActivationTimer = 0;

  lightingState: LightingState = {
    power: 0,
    mode: 0,
    brightness: 3,
    speed: 3,
    direction: 0,
    fullColor: 1,
    liveColors: false,
    brightnessMax: 0,
    speedMax: 0,
    foregroundColor: new Color(0xff5a1f),
    backgroundColor: new Color(0x050505),
  };
  accentLightingState: AccentLightingState = {
    enabled: false,
    mode: 4,
    brightness: 0,
    speed: 0,
    colorMode: 0,
    brightnessMax: 85,
    speedMax: 4,
    color: new Color(0xff5a1f),
  };
  keyColors = new Map<number, Color>();
  readonly rgbStartedAt = performance.now();
  rgbEvents: LightEvent[] = [];
  recentPressTimes: number[] = [];
  lastAutoRippleAt = 0;
  rgbGlowMesh: InstancedMesh | null = null;
  rgbBloomMesh: InstancedMesh | null = null;
  rgbGlowRecords: KeycapRecord[] = [];
  rgbClipBounds: Box3 | null = null;

  constructor(options: KeyboardViewerOptions) {
    this.options = options;
    this.container = options.container;
    // Without a canvas element of its own, the view takes its size from the whole container.
    this.canvasHost = this.container.querySelector<HTMLElement>(".keyboard-3d-canvas") ?? this.container;
    this.statusElement = this.container.querySelector<HTMLElement>("[data-3d-status]");
    setRenderReady(this, false);
    setIntroPresentationActive(this, false);
  }

  /** Sets the layout. Loads another model if necessary. For the same model, only the keys are assigned again. */
  setLayout(layout: LayoutRecord): void {
    const config = modelConfigForLayout(layout);
    // Compares by identity, so an equal layout in a new object still assigns the keys again.
    const isNewRecord = layout !== this.layout;
    this.layout = layout;
    if (config) this.skin = normalizeSkinId(this.skin, config);
    // A layout without a model has no config, which differs from any loaded one, so the old model
    // goes too.
    if (this.modelConfig && this.modelConfig.layoutName !== config?.layoutName) resetModel(this);
    if (this.model && isNewRecord) mapKeycaps(this);
    // While hidden, the layout is only remembered; setVisible loads it later.
    if (!this.visible) return;
    if (!config) setStatus(this, LAYOUT_UNAVAILABLE_MESSAGE);
    else if (!this.suspended) void init(this);
  }

  /**
   * Sets the finish. If it has its own model file, that is loaded. Otherwise, the finish is applied to the current
   * model. `retry` means that the user has chosen it, so that whatever failed to load is loaded again.
   */
  setSkin(skin: string, { retry = false } = {}): void {
    const config = modelConfigForLayout(this.layout) ?? this.modelConfig ?? OV75_CONFIG;
    // Normalized before the comparison, so that two ids for the same finish don't count as a
    // change.
    const next = normalizeSkinId(skin, config);
    const isNew = next !== this.skin;
    // Several finishes can share a model file. This has to be worked out before the current finish
    // is overwritten below.
    const isSameModel =
      modelConfigForSkin(config, this.skin).modelUrl === modelConfigForSkin(config, next).modelUrl;
    const isShown = this.visible && !this.suspended;
    this.skin = next;
    // No model is there and none is on its way: either nothing was loaded yet or the last attempt
    // failed.
    if (!this.ready && !this.loadingPromise) {
      // The page passes the finish with every update, which mustn't load a model that failed again and again.
      if (isShown && (isNew || retry)) void init(this);
    } else if (!isSameModel) {
      // Also discards a load that is still running for the other file.
      resetModel(this);
      if (isShown) void init(this);
    } else if (this.ready && (isNew || (retry && this.skinFailed))) {
      void applySkin(this, { animateIntro: true });
    }
  }

  /** Shows or hides the view. A hidden view frees its graphics memory. */
  setVisible(visible: boolean): void {
    const wasVisible = this.visible;
    this.visible = visible;
    if (!visible) {
      if (this.renderer) releaseResources(this);
      return;
    }
    if (!modelConfigForLayout(this.layout)) {
      setStatus(this, LAYOUT_UNAVAILABLE_MESSAGE);
      return;
    }
    // Runs on repeated calls as well, unlike the resizing below, which is only for a view that was
    // hidden.
    if (!this.suspended) void init(this);
    maybeActivateIntroKeycaps(this);
    if (wasVisible) return;
    this.labelsNeedUpdate = true;
    // The host may have changed its size while the view was hidden.
    resize(this);
    startFrames(this);
  }

  setSuspended(suspended: boolean, { releaseResources: release = false } = {}): void {
    // Set before the frames are stopped, so that queueFrame turns down requests from now on.
    this.suspended = suspended;
    if (suspended) {
      stopFrames(this);
      // Without the release option, the model stays in memory and the view can resume without
      // loading it again.
      if (release && this.renderer) releaseResources(this);
      return;
    }
    if (!this.visible || !modelConfigForLayout(this.layout)) return;
    void init(this);
    // stopFrames may have cancelled a planned start of the intro, so a fall that is still pending
    // gets another chance here.
    maybeActivateIntroKeycaps(this);
    requestRender(this);
  }

  /**
   * Inside the method, the bare name is the imported function, so this doesn't call itself. The
   * same goes for the other methods that share a name with their helper.
   */
  setSelected(indices: Iterable<number>, options?: { force?: boolean }): void {
    setSelected(this, indices, options);
  }

  setSelectionOutlined(outlined: boolean): void {
    if (outlined === this.outlinesSelection) return;
    this.outlinesSelection = outlined;
    // The keys are the same as before and only their look changes, so the update has to be forced.
    setSelected(this, this.selected, { force: true });
  }

  setCalibrationKeys(indices: Iterable<number>): void {
    setCalibrationKeys(this, indices);
  }

  getKeyScreenBounds(
    indices: Iterable<number> = this.selected,
    options?: { padding?: number },
  ): Map<number, KeyScreenBounds> {
    return getKeyScreenBounds(this, indices, options);
  }

  setKeyLabels(legends: ReadonlyMap<number, KeyLegend>): void {
    setKeyLabels(this, legends);
  }

  setLegendsVisible(visible: boolean): void {
    setLegendsVisible(this, visible);
  }

  /**
   * Leaving out the key colors passes an empty map, not the colors from the last call.
   */
  setLightingState(
    lighting: object | null,
    keyColors: ReadonlyMap<number, unknown> = new Map(),
    accent: object | null = null,
  ): void {
    if (mergeLighting(this, lighting, keyColors, accent)) requestRender(this);
  }

  setKeyDepth(index: number, depth: number, maxTravel?: number): void {
    setKeyDepth(this, index, depth, maxTravel);
  }

  clearDepths(): void {
    clearDepths(this);
  }
}
