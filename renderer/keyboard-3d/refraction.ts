/*
 * Swaps the materials that the model's refraction settings name for Phong materials that bend an
 * environment image. The settings are looked up by material name, so names must be final before
 * this runs. The environment texture belongs to the viewer and is freed before a new one is made.
 */
import { type Material, MeshPhongMaterial, type MeshStandardMaterial } from "three";
import { materialSkinBase } from "./keycap-materials";
import type { RefractionProfile } from "./models/model-config";
import { meshesOf } from "./originals";
import { createRefractionEnvironment } from "./textures";
import type { ViewerState } from "./viewer-state";

/** Gives transparent keycaps materials that refract the light behind them. */
export function prepareRefractionMaterials(viewer: ViewerState): void {
  const profiles = viewer.modelConfig?.refraction?.materials;
  if (!viewer.model || !profiles) return;
  disposeRefraction(viewer);
  const environment = createRefractionEnvironment();
  viewer.refractionCubeTexture = environment;

  // Meshes that share a material must also share its replacement, so each source is converted once
  // and then found here.
  const replacements = new Map<Material, MeshPhongMaterial>();
  const replaced = (material: Material): Material => {
    const profile = profiles[material.name];
    if (!profile) return material;
    const known = replacements.get(material);
    if (known) return known;
    const replacement = refractingMaterial(material as MeshStandardMaterial, profile);
    replacement.envMap = environment;
    materialSkinBase(replacement);
    replacements.set(material, replacement);
    return replacement;
  };
  for (const mesh of meshesOf(viewer.model)) {
    const { material } = mesh;
    mesh.material = Array.isArray(material) ? material.map(replaced) : replaced(material);
  }
  // Sources are freed only after all meshes have been changed. Disposing of a material leaves its
  // textures alone, which matters because the replacements still use them.
  for (const source of replacements.keys()) source.dispose();
}

export function disposeRefraction(viewer: ViewerState): void {
  viewer.refractionCubeTexture?.dispose();
  viewer.refractionCubeTexture = null;
}

/**
 * Copies the properties that both kinds of material have. Roughness and metalness have no
 * counterpart in a Phong material, so shininess, specular and reflectivity from the profile
 * determine the gloss instead. The name is kept, so lookups by material name still find the
 * replacement.
 */
function refractingMaterial(source: MeshStandardMaterial, profile: RefractionProfile): MeshPhongMaterial {
  const { refractionRatio, reflectivity, shininess, specular } = profile;
  const material = new MeshPhongMaterial({
    name: source.name,
    color: source.color,
    map: source.map,
    alphaMap: source.alphaMap,
    aoMap: source.aoMap,
    aoMapIntensity: source.aoMapIntensity,
    lightMap: source.lightMap,
    lightMapIntensity: source.lightMapIntensity,
    emissive: source.emissive,
    emissiveIntensity: source.emissiveIntensity,
    emissiveMap: source.emissiveMap,
    bumpMap: source.bumpMap,
    bumpScale: source.bumpScale,
    normalMap: source.normalMap,
    normalMapType: source.normalMapType,
    normalScale: source.normalScale,
    displacementMap: source.displacementMap,
    displacementScale: source.displacementScale,
    displacementBias: source.displacementBias,
    opacity: source.opacity,
    transparent: source.transparent,
    alphaTest: source.alphaTest,
    depthTest: source.depthTest,
    depthWrite: source.depthWrite,
    vertexColors: source.vertexColors,
    flatShading: source.flatShading,
    fog: source.fog,
    toneMapped: source.toneMapped,
    dithering: source.dithering,
    premultipliedAlpha: source.premultipliedAlpha,
    refractionRatio,
    reflectivity,
    shininess,
    specular,
  });
  // A deep copy, so that changes to one material's data don't reach the other. It throws if the
  // data contains something that can't be cloned, such as a function.
  material.userData = structuredClone(source.userData);
  return material;
}
