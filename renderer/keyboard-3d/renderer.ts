import { ACESFilmicToneMapping, SRGBColorSpace, WebGLRenderer } from "three";

/** Creates a renderer with a transparent canvas. Returns null if this computer can't draw 3D. */
export function createRenderer(powerPreference: WebGLPowerPreference): WebGLRenderer | null {
  const canvas = document.createElement("canvas");
  // Get the context here, because the library logs an error on computers without WebGL.
  const context = canvas.getContext("webgl2", { alpha: true, antialias: true, powerPreference });
  if (!context) return null;
  const renderer = new WebGLRenderer({ canvas, context });
  renderer.outputColorSpace = SRGBColorSpace;
  renderer.toneMapping = ACESFilmicToneMapping;
  renderer.setClearColor(0x000000, 0);
  return renderer;
}
