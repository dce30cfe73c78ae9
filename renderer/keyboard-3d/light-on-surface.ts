import { Color, CustomBlending, type MeshBasicMaterial, OneFactor, OneMinusSrcAlphaFactor } from "three";
import type { ViewerState } from "./viewer-state";

const WHITE = new Color(1, 1, 1);
/** Luminances that contrast with all caps of a light finish, and of a dark one. */
const INK = 0.16;
const GLOW = 0.42;

/** Returns true for finishes with a light case and light caps. */
export function isLightFinish({ modelConfig, skin }: Pick<ViewerState, "modelConfig" | "skin">): boolean {
  return modelConfig?.skins[skin]?.light === true;
}

/** Returns the nearest color of the same hue that is readable on the caps. */
export function readableOn(light: boolean, color: Color): Color {
  const luminance = 0.2126 * color.r + 0.7152 * color.g + 0.0722 * color.b;
  if (light) return luminance > INK ? color.multiplyScalar(INK / luminance) : color;
  return luminance < GLOW ? color.lerp(WHITE, (GLOW - luminance) / (1 - luminance)) : color;
}

/**
 * Lets a light replace the color of the surface under it, depending on its brightness. A sum of both would turn white on
 * light keyboards, and change its hue where two keys' lights meet.
 */
export function lieOnSurface(material: MeshBasicMaterial): void {
  material.blending = CustomBlending;
  material.blendSrc = OneFactor;
  material.blendDst = OneMinusSrcAlphaFactor;
  material.onBeforeCompile = (shader) => {
    shader.fragmentShader = shader.fragmentShader.replace(
      "#include <premultiplied_alpha_fragment>",
      // The curve makes the gaps around a single lit key nearly as bright as those between two.
      `vec3 light = min(gl_FragColor.rgb, 1.0) * (1.0 - pow(1.0 - min(gl_FragColor.a, 1.0), 3.0));
      gl_FragColor = vec4(light, max(light.r, max(light.g, light.b)));`,
    );
  };
}
