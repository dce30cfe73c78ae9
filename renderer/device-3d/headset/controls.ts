import { Color, Mesh, type Object3D, type Raycaster } from "three";
import { OV_CORDA_CONTROLS, OV_CORDA_SIDES } from "../../devices/headset/model";
import { type GlowingMaterial, glowingMaterials, ownMaterials } from "../materials";

export type HeadsetControl = keyof typeof OV_CORDA_CONTROLS;

/** The parts of a loaded model that can be clicked or highlighted. */
export interface HeadsetControls {
  readonly meshes: ReadonlyMap<Object3D, HeadsetControl>;
  readonly glows: readonly Glow[];
}

type HeadsetSide = keyof typeof OV_CORDA_SIDES;

interface Glow {
  readonly part: HeadsetControl | HeadsetSide;
  readonly material: GlowingMaterial;
  readonly emissive: Color;
  readonly intensity: number;
}

const HIGHLIGHT = new Color(0xff4f18);
const HIGHLIGHT_INTENSITY = 0.55;

export const HEADSET_CONTROLS = Object.keys(OV_CORDA_CONTROLS) as HeadsetControl[];
const SIDES = Object.keys(OV_CORDA_SIDES) as HeadsetSide[];

export function findControls(model: Object3D): HeadsetControls {
  const meshes = new Map<Object3D, HeadsetControl>();
  const glows: Glow[] = [];
  model.traverse((object) => {
    if (!(object instanceof Mesh)) return;
    const control = controlOf(object);
    if (control) meshes.set(object, control);
    const part = control ?? SIDES.find((side) => OV_CORDA_SIDES[side].includes(object.name));
    if (!part) return;
    // Other parts may use the same materials, but must not be highlighted too.
    ownMaterials(object);
    for (const material of glowingMaterials(object)) {
      const { emissive, emissiveIntensity } = material;
      glows.push({ part, material, emissive: emissive.clone(), intensity: emissiveIntensity });
    }
  });
  return { meshes, glows };
}

/** Returns the control that a part belongs to: the first one whose name matches, from the part upwards. */
function controlOf(object: Object3D | null): HeadsetControl | undefined {
  if (!object) return undefined;
  const isOwn = (control: HeadsetControl) =>
    OV_CORDA_CONTROLS[control].meshPrefixes.some((prefix) => object.name.startsWith(prefix));
  return HEADSET_CONTROLS.find(isOwn) ?? controlOf(object.parent);
}

/** Highlights one control or side, and restores the look of all others. */
export function highlight({ glows }: HeadsetControls, lit: string | null): void {
  for (const { part, material, emissive, intensity } of glows) {
    const isLit = part === lit;
    material.emissive.copy(isLit ? HIGHLIGHT : emissive);
    material.emissiveIntensity = isLit ? HIGHLIGHT_INTENSITY : intensity;
  }
}

/** Returns the control that a ray hits. Controls are small, so they can also be hit behind other parts. */
export function hitControl({ meshes }: HeadsetControls, raycaster: Raycaster): HeadsetControl | null {
  const [nearest] = raycaster.intersectObjects([...meshes.keys()], false);
  return (nearest && meshes.get(nearest.object)) ?? null;
}
