import type { Color, Material, MeshStandardMaterial } from "three";
import type { MaterialOverride } from "./models/model-config";

/** A material of any kind. Each kind has only some of these fields. */
export type ModelMaterial = Material &
  Partial<
    Pick<
      MeshStandardMaterial,
      | "map"
      | "color"
      | "emissive"
      | "roughness"
      | "metalness"
      | "envMapIntensity"
      | "emissiveIntensity"
      | "normalMap"
      | "roughnessMap"
      | "metalnessMap"
      | "emissiveMap"
    >
  >;

/** A material's look in the model file. */
export interface SkinBase {
  readonly map: ModelMaterial["map"];
  readonly color: Color | null;
  readonly emissive: Color | null;
  readonly values: Omit<MaterialOverride, "color" | "emissive">;
}

/** The look that a keycap's own material returns to when its highlight ends. */
export interface KeycapBase {
  readonly color: Color | null;
  readonly emissive: Color | null;
  emissiveIntensity: number;
}

const VALUES = [
  "opacity",
  "transparent",
  "alphaTest",
  "depthTest",
  "depthWrite",
  "roughness",
  "metalness",
  "envMapIntensity",
  "emissiveIntensity",
] as const;

// Not stored in the materials' user data, because copying a material turns colors there into numbers.
const skinBases = new WeakMap<Material, SkinBase>();
const keycapBases = new WeakMap<Material, KeycapBase>();

/** Returns a material's look from the first call, for as long as the material exists. */
export function materialSkinBase(material: ModelMaterial): SkinBase {
  const known = skinBases.get(material);
  if (known) return known;
  const values = VALUES.flatMap((name) => (material[name] === undefined ? [] : [[name, material[name]]]));
  const base: SkinBase = {
    map: material.map ?? null,
    color: material.color?.clone() ?? null,
    emissive: material.emissive?.clone() ?? null,
    values: Object.fromEntries(values),
  };
  skinBases.set(material, base);
  return base;
}

/** Returns a copy for one key, so that its highlight doesn't affect others. Finishes treat it like the original. */
export function cloneKeycapMaterial(material: Material): Material {
  const copy: ModelMaterial = material.clone();
  copy.onBeforeCompile = material.onBeforeCompile;
  skinBases.set(copy, materialSkinBase(material));
  keycapBases.set(copy, {
    color: copy.color?.clone() ?? null,
    emissive: copy.emissive?.clone() ?? null,
    emissiveIntensity: copy.emissiveIntensity ?? 0,
  });
  return copy;
}

/** Returns the original look of a keycap's own material. Other materials have none. */
export function keycapBase(material: Material): KeycapBase | undefined {
  return keycapBases.get(material);
}
