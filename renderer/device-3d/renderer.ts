import { ACESFilmicToneMapping, SRGBColorSpace, WebGLRenderer } from "three";

const MAX_PIXEL_RATIO = 1.75;

/** Sharper pictures cost more than they show. */
export function pixelRatio(): number {
  return Math.min(devicePixelRatio || 1, MAX_PIXEL_RATIO);
}

/** Draws on a transparent canvas. Null: this computer can't draw 3D. */
export function createRenderer(): WebGLRenderer | null {
  const canvas = document.createElement("canvas");
  // Asked for here, because the library reports a computer without WebGL as an error.
  const context = canvas.getContext("webgl2", {
    alpha: true,
    antialias: true,
    powerPreference: "high-performance",
  });
  if (!context) return null;
  const renderer = new WebGLRenderer({ canvas, context });
  renderer.outputColorSpace = SRGBColorSpace;
  renderer.toneMapping = ACESFilmicToneMapping;
  renderer.setClearColor(0x000000, 0);
  renderer.setPixelRatio(pixelRatio());
  return renderer;
}
