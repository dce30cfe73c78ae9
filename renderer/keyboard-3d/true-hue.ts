import type { Material } from "three";

const KEEP_HUE = "gl_FragColor.rgb /= max(1.0, max(gl_FragColor.r, max(gl_FragColor.g, gl_FragColor.b)));";

/** Shows a light in the very colour it was given: tone mapping pales it, and a channel above 1 turns its hue. */
export function keepHue(material: Material): void {
  material.toneMapped = false;
  material.onBeforeCompile = (shader) => {
    shader.fragmentShader = shader.fragmentShader.replace("#include <tonemapping_fragment>", KEEP_HUE);
  };
}
