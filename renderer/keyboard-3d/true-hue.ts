import type { Material } from "three";

const KEEP_HUE = "gl_FragColor.rgb /= max(1.0, max(gl_FragColor.r, max(gl_FragColor.g, gl_FragColor.b)));";

/**
 * Shows a light in exactly its own color. Tone mapping would make it paler, and channels above 1 would change its hue.
 */
export function keepHue(material: Material): void {
  material.toneMapped = false;
  material.onBeforeCompile = (shader) => {
    shader.fragmentShader = shader.fragmentShader.replace("#include <tonemapping_fragment>", KEEP_HUE);
  };
}
