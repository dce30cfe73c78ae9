/*
 * Draws the glows and the refraction surroundings on 2D canvases, so that no pictures have to be
 * loaded. The glows are white and vary only in opacity, which leaves the hue to the material that
 * uses them. The underglow depends on the order of its steps: strokes, then the radial fill, then
 * the mask that softens both. Nothing is cached, so each call creates a new texture.
 */
import {
  CanvasTexture,
  CubeRefractionMapping,
  CubeTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  SRGBColorSpace,
} from "three";

const GLOW_SIZE = 256;
const FACE_SIZE = 96;

type Stops = readonly (readonly [offset: number, opacity: number])[];

/** Opacity from one edge of a light to the other. */
const FADE: Stops = [
  [0, 0],
  [0.05, 0.2],
  [0.13, 1],
  [0.87, 1],
  [0.95, 0.2],
  [1, 0],
];

/** Creates a soft round light, which is drawn behind keys and around the lens on the case. */
export function createGlowTexture(): CanvasTexture {
  const context = canvasContext(GLOW_SIZE);
  const stops: Stops = [
    [0, 0.92],
    [0.22, 0.5],
    [0.55, 0.13],
    [0.82, 0.035],
    [1, 0],
  ];
  // The light ends at radius 124, 4 pixels before the sides of the canvas (256 / 2 = 128), which
  // keeps its square shape invisible. The stop at 0.22 lies at 4 + 0.22 * 120 = 30.4 pixels.
  fillRadially(context, 4, 124, stops);
  return canvasTexture(context);
}

/** Creates the light that is visible around a keycap: a soft rounded outline, nearly empty in the middle. */
export function createUnderglowTexture(): CanvasTexture {
  const context = canvasContext(GLOW_SIZE);
  context.lineJoin = "round";
  context.lineCap = "round";
  // A shadow's opacity is multiplied by that of its stroke, so the first shadow has at most 0.86 *
  // 0.07 = 0.06.
  for (const { inset, corner, width, opacity, shadow, blur } of [
    { inset: 36, corner: 30, width: 30, opacity: 0.07, shadow: 0.86, blur: 48 },
    { inset: 44, corner: 26, width: 18, opacity: 0.11, shadow: 0.86, blur: 28 },
  ]) {
    context.strokeStyle = white(opacity);
    context.lineWidth = width;
    context.shadowColor = white(shadow);
    context.shadowBlur = blur;
    roundedSquare(context, inset, GLOW_SIZE - inset, corner);
    context.stroke();
  }
  // The shadow stays set on the context, so the fill below would cast one too.
  context.shadowBlur = 0;
  // Nothing is added up to radius 18 + 0.62 * 86 = 71. Beyond 104, the last stop continues into
  // the corners until the mask weakens it.
  const stops: Stops = [
    [0, 0],
    [0.62, 0],
    [0.86, 0.045],
    [1, 0.1],
  ];
  fillRadially(context, 18, 104, stops);
  fadeEdges(context);
  return canvasTexture(context);
}

/** Makes a light end softly. Otherwise, a single lit key shows the edges of its texture. */
function fadeEdges(context: CanvasRenderingContext2D): void {
  // Multiplies the existing pixels by the opacity of each fill, first across, then down. Where
  // both are 0.2, 0.04 is left. The mode stays set, so later drawing would act as a mask too.
  context.globalCompositeOperation = "destination-in";
  for (const [x, y] of [
    [GLOW_SIZE, 0],
    [0, GLOW_SIZE],
  ] as const) {
    const fade = context.createLinearGradient(0, 0, x, y);
    for (const [offset, opacity] of FADE) fade.addColorStop(offset, white(opacity));
    context.fillStyle = fade;
    context.fillRect(0, 0, GLOW_SIZE, GLOW_SIZE);
  }
}

/** Surroundings that transparent keycaps refract: a dark photo studio with soft boxes. */
const ENVIRONMENT = [
  { start: "#111720", end: "#566575", softBox: "rgba(234, 244, 255, 0.82)" },
  { start: "#0c1017", end: "#38424e", softBox: "rgba(255, 222, 194, 0.64)" },
  { start: "#586675", end: "#151b24", softBox: "rgba(255, 255, 255, 0.92)" },
  { start: "#090c12", end: "#252d38", softBox: "rgba(181, 208, 235, 0.5)" },
  { start: "#131923", end: "#485665", softBox: "rgba(240, 247, 255, 0.78)" },
  { start: "#0d1118", end: "#303a45", softBox: "rgba(255, 229, 207, 0.58)" },
];

/**
 * The entries follow the order of a cube texture's faces: +x, -x, +y, -y, +z, -z. The third, with
 * the strongest soft box, is therefore +y.
 */
export function createRefractionEnvironment(): CubeTexture {
  const faces = ENVIRONMENT.map(({ start, end, softBox }, face) => {
    const context = canvasContext(FACE_SIZE);
    const odd = face % 2 === 1;
    const middle = FACE_SIZE / 2;

    const wall = context.createLinearGradient(0, 0, FACE_SIZE, FACE_SIZE);
    wall.addColorStop(0, start);
    wall.addColorStop(1, end);
    context.fillStyle = wall;
    context.fillRect(0, 0, FACE_SIZE, FACE_SIZE);

    // The small circle lies within the large one on each face, so the gradient covers the whole
    // square.
    const lamp = context.createRadialGradient(odd ? 24 : 70, face < 3 ? 28 : 62, 3, middle, middle, 62);
    lamp.addColorStop(0, softBox);
    lamp.addColorStop(0.22, white(0.2));
    lamp.addColorStop(1, white(0));
    context.fillStyle = lamp;
    context.fillRect(0, 0, FACE_SIZE, FACE_SIZE);

    context.fillStyle = white(0.48);
    context.fillRect(odd ? 13 : 73, 8, 9, 80);
    context.fillStyle = white(0.11);
    context.fillRect(8, face % 3 === 0 ? 68 : 17, 80, 5);
    return context.canvas;
  });
  const texture = new CubeTexture(faces, CubeRefractionMapping);
  texture.colorSpace = SRGBColorSpace;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.magFilter = LinearFilter;
  // Unlike `CanvasTexture`, `CubeTexture` doesn't request its upload by itself.
  texture.needsUpdate = true;
  return texture;
}

function canvasContext(size: number): CanvasRenderingContext2D {
  const canvas = document.createElement("canvas");
  canvas.width = size;
  canvas.height = size;
  return canvas.getContext("2d") as CanvasRenderingContext2D;
}

function canvasTexture({ canvas }: CanvasRenderingContext2D): CanvasTexture {
  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  return texture;
}

function white(opacity: number): string {
  return `rgba(255, 255, 255, ${opacity})`;
}

function fillRadially(context: CanvasRenderingContext2D, inner: number, outer: number, stops: Stops): void {
  const middle = GLOW_SIZE / 2;
  const gradient = context.createRadialGradient(middle, middle, inner, middle, middle, outer);
  for (const [offset, opacity] of stops) gradient.addColorStop(offset, white(opacity));
  context.fillStyle = gradient;
  context.fillRect(0, 0, GLOW_SIZE, GLOW_SIZE);
}

/**
 * Only builds the path, which the caller strokes. A corner may be at most half a side long.
 */
function roundedSquare(context: CanvasRenderingContext2D, from: number, to: number, corner: number): void {
  context.beginPath();
  context.moveTo(from + corner, from);
  context.lineTo(to - corner, from);
  context.quadraticCurveTo(to, from, to, from + corner);
  context.lineTo(to, to - corner);
  context.quadraticCurveTo(to, to, to - corner, to);
  context.lineTo(from + corner, to);
  context.quadraticCurveTo(from, to, from, to - corner);
  context.lineTo(from, from + corner);
  context.quadraticCurveTo(from, from, from + corner, from);
  context.closePath();
}
