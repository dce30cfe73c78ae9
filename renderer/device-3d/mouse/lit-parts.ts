import { Box3, type Color, type Mesh } from "three";
import { hasPrefix } from "../../devices/mouse/viewer-controls";
import { type GlowingMaterial, glowingMaterials, type Look, ownMaterials } from "../materials";
import { type Effect, type LitPlace, sample } from "./effects";
import { after } from "./shader-stage";

/** A mesh of the model with its position. */
export interface PlacedMesh {
  readonly mesh: Mesh;
  /** In the model's own coordinates. */
  readonly box: Box3;
}

/** A part of the mouse that shows its lighting. */
export interface LitPart extends LitPlace {
  readonly control: string | undefined;
  /** The part is a frosted cover with the light below it. */
  readonly diffuses: boolean;
  readonly materials: readonly LitMaterial[];
}

interface LitMaterial {
  readonly material: GlowingMaterial;
  readonly color: Color;
  readonly emissive: Color;
  readonly emissiveIntensity: number;
  /** The original look, if the part can be highlighted. */
  readonly look: Look | undefined;
  /** If 1, the texture only defines where the part glows, not in which color. */
  readonly mono: { value: number };
}

const EMITTER_GAIN = 1.25;
const DIFFUSER_GAIN = 0.85;
/** Darkens a cover, so that the light below keeps its color. */
const LIT_COVER = 0.3;

export function findLitParts(
  meshes: readonly PlacedMesh[],
  { emitters, diffusers }: { emitters: readonly string[]; diffusers: readonly string[] },
  controls: ReadonlyMap<Mesh, string>,
  looks: ReadonlyMap<GlowingMaterial, Look>,
): LitPart[] {
  const whole = new Box3();
  for (const { box } of meshes) whole.union(box);
  const depth = Math.max(whole.max.z - whole.min.z, 1e-6);
  const parts = new Map<Mesh, LitPart>();
  for (const [prefixes, diffuses] of [[emitters, false] as const, [diffusers, true] as const]) {
    for (const { mesh, box } of meshes) {
      if (parts.has(mesh) || !prefixes.some((prefix) => hasPrefix(mesh.name, prefix))) continue;
      const control = controls.get(mesh);
      if (control === undefined) ownMaterials(mesh);
      parts.set(mesh, {
        control,
        diffuses,
        phase: ((box.min.z + box.max.z) / 2 - whole.min.z) / depth,
        index: parts.size,
        materials: glowingMaterials(mesh).map((material) => ({
          material,
          color: material.color.clone(),
          emissive: material.emissive.clone(),
          emissiveIntensity: material.emissiveIntensity,
          look: looks.get(material),
          mono: material.emissiveMap ? addMonoSwitch(material) : { value: 0 },
        })),
      });
    }
  }
  return [...parts.values()];
}

/**
 * Shows the lighting at a given time, or the parts' own look without one. A highlighted control keeps its highlight.
 */
export function lightParts(
  parts: readonly LitPart[],
  effect: Effect | null,
  time: number,
  highlighted: string | null,
): void {
  for (const part of parts) {
    const light = effect && sample(effect, part, time / 1000);
    const gain = part.diffuses ? DIFFUSER_GAIN : EMITTER_GAIN;
    for (const { material, look, mono, ...own } of part.materials) {
      mono.value = light ? 1 : 0;
      const emissive = light?.color ?? own.emissive;
      const intensity = light ? light.intensity * gain : own.emissiveIntensity;
      const shade = light && part.diffuses ? LIT_COVER : 1;
      if (look) {
        look.color?.copy(own.color).multiplyScalar(shade);
        look.emissive.copy(emissive);
        look.emissiveIntensity = intensity;
        if (part.control === highlighted) continue;
      }
      material.color.copy(own.color).multiplyScalar(shade);
      material.emissive.copy(emissive);
      material.emissiveIntensity = intensity;
    }
  }
}

const GREY_SURFACE = /* glsl */ `
  vec3 monoGrey = vec3(0.12 * max(diffuseColor.r, max(diffuseColor.g, diffuseColor.b)));
  diffuseColor.rgb = mix(diffuseColor.rgb, monoGrey, mono);
`;

const EMISSION = /* glsl */ `
  #ifdef USE_EMISSIVEMAP
    vec3 monoTexel = texture2D(emissiveMap, vEmissiveMapUv).rgb;
    vec3 monoGlow = vec3(max(monoTexel.r, max(monoTexel.g, monoTexel.b)));
    totalEmissiveRadiance *= mix(monoTexel, monoGlow, mono);
  #endif
`;

/** Adds a switch that replaces a texture's colors with the lighting's. */
function addMonoSwitch(material: GlowingMaterial): { value: number } {
  const mono = { value: 0 };
  material.onBeforeCompile = (shader) => {
    shader.uniforms.mono = mono;
    shader.fragmentShader = after(
      shader.fragmentShader.replace("void main() {", "uniform float mono;\nvoid main() {"),
      "map_fragment",
      GREY_SURFACE,
    ).replace("#include <emissivemap_fragment>", EMISSION);
  };
  material.customProgramCacheKey = () => "mouse-rgb-mono-1";
  return mono;
}
