/*
 * Lights a box-shaped region of a surface by adding code to the material's built-in shader. The
 * vertex stage passes on each point and normal in the model's coordinates, and the fragment stage
 * turns them into a mask that drives a tint and a glow. `addRegionLight` gives the shader the same
 * uniform objects that `show` and `hide` write to, so a highlight changes without a new compile.
 */
import { Color, type Matrix4, Vector3 } from "three";
import { type MouseRegion, UP } from "../../devices/mouse/viewer-config";
import { LEAST_FACING } from "../../devices/mouse/viewer-controls";
import type { GlowingMaterial } from "../materials";
import { after } from "./shader-stage";

export const ACCENT = new Color(0xff5a1f);
const GLOW = new Color(0xfff0dc);

/** Lights one part of a surface that several buttons share. */
export interface RegionLight {
  show(region: MouseRegion, strength: number): void;
  hide(): void;
}

const VERTEX = /* glsl */ `
  regionPoint = (regionFrame * vec4(position, 1.0)).xyz;
  regionNormal = mat3(regionFrame) * normal;
`;

/**
 * `inside` is the distance to the nearer face on each axis, and negative outside the box. The mask
 * fades in over `regionSoftness` along x and z, but is cut off hard along y. With a least facing
 * of 0.5, it is 0 up to a cosine of 0.38 and 1 from 0.58. `regionLight` and `regionPaleness` are
 * globals because the tint sets them and the emission reads them later in `main`.
 */
const DECLARATIONS = /* glsl */ `
  uniform vec3 regionMin;
  uniform vec3 regionMax;
  uniform vec3 regionFacing;
  uniform float regionLeastFacing;
  uniform float regionSoftness;
  uniform float regionStrength;
  uniform vec3 regionTint;
  uniform vec3 regionGlow;
  varying vec3 regionPoint;
  varying vec3 regionNormal;

  float regionLight = 0.0;
  float regionPaleness = 0.0;

  float regionMask() {
    if (regionStrength <= 0.0) return 0.0;
    vec3 inside = min(regionPoint - regionMin, regionMax - regionPoint);
    float facing = dot(normalize(regionNormal), regionFacing);
    return smoothstep(0.0, regionSoftness, inside.x) * smoothstep(0.0, regionSoftness, inside.z)
      * step(0.0, inside.y) * smoothstep(regionLeastFacing - 0.12, regionLeastFacing + 0.08, facing);
  }
`;

// A glow is hardly visible on a pale surface, so that gets a tint instead.
const TINT = /* glsl */ `
  regionLight = regionStrength * regionMask();
  regionPaleness = smoothstep(0.12, 0.4, min(diffuseColor.r, min(diffuseColor.g, diffuseColor.b)));
  diffuseColor.rgb = mix(diffuseColor.rgb, regionTint, clamp(1.5 * regionPaleness * regionLight, 0.0, 1.0));
`;

/**
 * A dark surface with paleness 0 gets the full glow, and a pale one with paleness 1 keeps 30% of
 * it.
 */
const EMISSION = /* glsl */ `
  totalEmissiveRadiance += regionGlow * regionLight * (1.0 - 0.7 * regionPaleness);
`;

/** Adds a region light to a material. `frame` converts the mesh's coordinates to the model's. */
export function addRegionLight(material: GlowingMaterial, frame: Matrix4, softness: number): RegionLight {
  const uniforms = {
    regionFrame: { value: frame },
    regionMin: { value: new Vector3() },
    regionMax: { value: new Vector3() },
    regionFacing: { value: new Vector3().set(...UP) },
    regionLeastFacing: { value: LEAST_FACING },
    regionSoftness: { value: softness },
    regionStrength: { value: 0 },
    regionTint: { value: ACCENT },
    regionGlow: { value: GLOW },
  };
  material.onBeforeCompile = (shader) => {
    // This copies references to the value holders. Replacing a holder later, instead of changing
    // its `value`, would cut the shader off from `show` and `hide`.
    Object.assign(shader.uniforms, uniforms);
    shader.vertexShader = after(
      shader.vertexShader.replace(
        "void main() {",
        "uniform mat4 regionFrame;\nvarying vec3 regionPoint;\nvarying vec3 regionNormal;\nvoid main() {",
      ),
      "begin_vertex",
      VERTEX,
    );
    const fragment = shader.fragmentShader.replace("void main() {", `${DECLARATIONS}\nvoid main() {`);
    shader.fragmentShader = after(after(fragment, "color_fragment", TINT), "emissivemap_fragment", EMISSION);
  };
  // The library reuses compiled programs by this key. One key for all these materials works
  // because the added code is the same for each; whatever differs between them has to go through a
  // uniform.
  material.customProgramCacheKey = () => "mouse-region-highlight-4";
  return {
    show({ min, max, facing = UP, minFacing = LEAST_FACING }, strength) {
      uniforms.regionMin.value.set(...min);
      uniforms.regionMax.value.set(...max);
      // The mask compares a cosine, so the direction needs length 1. The defaults also replace the
      // direction and limit of the region shown before.
      uniforms.regionFacing.value.set(...facing).normalize();
      uniforms.regionLeastFacing.value = minFacing;
      uniforms.regionStrength.value = strength;
    },
    hide() {
      // The region's box stays set, but a strength of 0 ends the mask early and leaves the surface
      // unchanged.
      uniforms.regionStrength.value = 0;
    },
  };
}
