import type {
  Box3,
  BufferGeometry,
  Color,
  InstancedMesh,
  Material,
  Mesh,
  Object3D,
  OrthographicCamera,
  Raycaster,
  Scene,
  Sprite,
  Texture,
  Vector2,
  Vector3,
  WebGLRenderer,
} from "three";
import type { KeyboardViewerOptions, KeyLegend } from "../core/state/view";
import type { LayoutRecord } from "../registry/key-records";
import type { KeySelectionGesture } from "../ui/key-drag";
import type { KeyboardModelConfig } from "./models/model-config";
import type { SelectionOutline } from "./selection-outline";

/** A keyboard's lighting settings. Steps are the device's own. */
export interface LightingState {
  /** 0 is on. */
  power: number;
  mode: number;
  brightness: number;
  speed: number;
  direction: number;
  /** 1 is the rainbow. */
  fullColor: number;
  /** The key colors are what the keyboard is showing now. */
  liveColors: boolean;
  /** The highest step, or 0 if the device doesn't report it. */
  brightnessMax: number;
  speedMax: number;
  foregroundColor: Color;
  backgroundColor: Color;
}

/** A light on the case: the knob, the logo or an edge. */
export interface AccentLightingState {
  enabled: boolean;
  mode: number;
  brightness: number;
  speed: number;
  /** 1 is the rainbow. */
  colorMode: number;
  brightnessMax: number;
  speedMax: number;
  color: Color;
}

/** A key press that an effect reacts to. */
export interface LightEvent {
  readonly index: number;
  readonly x: number;
  readonly y: number;
  /** Seconds of the lighting clock */
  readonly startedAt: number;
  readonly mode: number;
  readonly seed: number;
}

/** The facts about a key that an effect uses. A lens on the case has the index -1. */
export interface LitPlace {
  readonly index: number;
  readonly logicalX: number;
  readonly logicalY: number;
}

/** The color of a key. `color` is valid until the next call. */
export interface EffectColor {
  readonly color: Color;
  readonly opacity: number;
}

/** A key of the layout with its keycap. */
export interface KeycapRecord extends LitPlace {
  readonly root: Object3D;
  readonly code: string;
  readonly fallbackLabel: string;
  readonly isKnob: boolean;
  /** Height at rest */
  readonly baseY: number;
  readonly baseZ: number;
  readonly baseRotationX: number;
  readonly baseRotationZ: number;
  readonly modelBounds: Box3;

  currentPress: number;
  targetPress: number;
  pressPulse: number;

  introDelay: number;
  introDuration: number;
  introHeight: number;
  introOffset: number;
  introPlanarZ: number;
  introDriftZ: number;
  introTiltX: number;
  introTiltZ: number;
  introPulse: number;
  introSettle: number;
  introGlow: number;

  readonly glow: Sprite;
  readonly outline: SelectionOutline;
  readonly glowScaleX: number;
  readonly glowScaleY: number;

  readonly rgbPosition: Vector3;
  readonly rgbScaleX: number;
  readonly rgbScaleY: number;
  readonly rgbColor: Color;
  rgbOpacity: number;
  rgbRawOpacity: number;
  rgbIntensity: number;
  readonly rgbTargetColor: Color;
  rgbTargetOpacity: number;
  readonly rgbTransitionColor: Color;
  rgbTransitionOpacity: number;
  rgbTransitionStartedAt: number;
  rgbInstance: number;

  authoredLegendMaterials: Material[];
  readonly authoredLegendBaseColor: Color;
  readonly authoredLegendColor: Color;
  authoredLegendOpacity: number;

  /** The keycap's own copies of its materials, which show the highlight. */
  readonly materials: readonly Material[];
  readonly labelNode: HTMLElement | null;
  readonly shineThroughLabelNode: HTMLElement | null;
}

/** The state that all parts of the 3D view share. */
export interface ViewerState {
  readonly options: KeyboardViewerOptions;
  readonly container: HTMLElement;
  readonly canvasHost: HTMLElement;
  readonly statusElement: HTMLElement | null;

  layout: LayoutRecord | null;
  modelConfig: KeyboardModelConfig | null;
  skin: string;
  modelLoadToken: number;
  loadingPromise: Promise<ViewerState | null> | null;
  ready: boolean;
  visible: boolean;
  suspended: boolean;
  webglUnavailable: boolean;
  readonly reducedMotion: boolean;

  // The drawing itself. Null while nothing is allocated
  renderer: WebGLRenderer | null;
  scene: Scene | null;
  camera: OrthographicCamera | null;
  sceneLights: SceneLights | null;
  model: Object3D | null;
  glowTexture: Texture | null;
  underglowTexture: Texture | null;
  underglowSquare: BufferGeometry | null;
  labelLayer: HTMLElement | null;
  resizeObserver: ResizeObserver | null;
  selectionGesture: KeySelectionGesture | null;
  readonly raycaster: Raycaster;
  readonly pointer: Vector2;
  readonly modelSize: Vector3;
  readonly viewTarget: Vector3;
  interiorLinerMesh: Mesh | null;
  refractionCubeTexture: Texture | null;
  accentLightObject: Mesh | null;
  accentLightMaterial: Material | null;
  accentLightBloom: Mesh | null;

  // Keys
  readonly keyRecords: Map<number, KeycapRecord>;
  readonly interactiveMeshes: Mesh[];
  selected: Set<number>;
  /** Selected keys get a frame and keep their own color. */
  outlinesSelection: boolean;
  calibrationKeys: Set<number>;
  keyLabels: Map<number, KeyLegend | string>;
  legendsVisible: boolean;
  labelsNeedUpdate: boolean;
  readonly dirtyLabelRecords: Set<KeycapRecord>;
  readonly depthByIndex: Map<number, { readonly depth: number; readonly maxTravel: number }>;
  readonly pressedKeys: Set<number>;

  // Finish
  skinApplyToken: number;
  /** A texture of the chosen finish couldn't be loaded, so the model still has the previous finish. */
  skinFailed: boolean;
  readonly skinTextureCache: Map<string, Promise<Texture>>;

  // Frames. At most one of the two is pending
  readonly drawFrame: FrameRequestCallback;
  frame: number;
  frameTimer: number;

  // Falling keycaps
  introPending: boolean;
  introReplayPending: boolean;
  introActive: boolean;
  introStartedAt: number;
  hasPlayedIntro: boolean;
  introActivationFrame: number;
  introActivationTimer: number;

  // Light
  lightingState: LightingState;
  accentLightingState: AccentLightingState;
  keyColors: Map<number, Color>;
  /** Start of the lighting clock, which is never reset. */
  readonly rgbStartedAt: number;
  rgbEvents: LightEvent[];
  recentPressTimes: number[];
  lastAutoRippleAt: number;
  rgbGlowMesh: InstancedMesh | null;
  rgbBloomMesh: InstancedMesh | null;
  rgbGlowRecords: KeycapRecord[];
  rgbClipBounds: Box3 | null;
}

export interface SceneLights {
  readonly hemisphere: Object3D & { intensity: number };
  readonly softbox: Object3D & { intensity: number };
  readonly frontFill: Object3D & { intensity: number };
  readonly keyLight: Object3D & { intensity: number };
  readonly rimLight: Object3D & { intensity: number };
}
