import { ACESFilmicToneMapping, SRGBColorSpace, WebGLRenderer } from "three";

/** Draws on a transparent canvas. Null: this computer can't draw 3D. */
export function createRenderer(powerPreference: WebGLPowerPreference): WebGLRenderer | null {
  const canvas = document.createElement("canvas");
  // Asked for here, because the library reports a computer without WebGL as an error.
  const context = canvas.getContext("webgl2", { alpha: true, antialias: true, powerPreference });
  if (!context) return null;
  const renderer = new WebGLRenderer({ canvas, context });
  renderer.outputColorSpace = SRGBColorSpace;
  renderer.toneMapping = ACESFilmicToneMapping;
  renderer.setClearColor(0x000000, 0);
  return renderer;
}
