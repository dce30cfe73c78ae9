import type { Color, Material, MeshStandardMaterial } from "three";
import type { MaterialOverride } from "./models/model-config";

/** A material of any kind: which of these fields it has depends on the kind. */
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

/** The look that the model file gave a material. */
export interface SkinBase {
  readonly map: ModelMaterial["map"];
  readonly color: Color | null;
  readonly emissive: Color | null;
  readonly values: Omit<MaterialOverride, "color" | "emissive">;
}

/** What a keycap's own copy of a material returns to when its highlight ends. */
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

// Not in the materials' user data: a copy of a material turns colours in there into numbers.
const skinBases = new WeakMap<Material, SkinBase>();
const keycapBases = new WeakMap<Material, KeycapBase>();

/** Taken when first asked for, then the same for as long as the material lives. */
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

/** A copy for one key, so that its highlight stays its own. Finishes treat it like the original. */
export function cloneKeycapMaterial(material: Material): Material {
  const copy: ModelMaterial = material.clone();
  skinBases.set(copy, materialSkinBase(material));
  keycapBases.set(copy, {
    color: copy.color?.clone() ?? null,
    emissive: copy.emissive?.clone() ?? null,
    emissiveIntensity: copy.emissiveIntensity ?? 0,
  });
  return copy;
}

/** Only copies made for a keycap have one. */
export function keycapBase(material: Material): KeycapBase | undefined {
  return keycapBases.get(material);
}
