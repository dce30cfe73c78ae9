/*
 * Sets up and removes the parts that updateAccentLight colors: a lens mesh, found in the model by
 * its configured name, and a glowing plane laid over it. Setup stores both on the viewer state and
 * then has them colored once. Without a matching lens, the fields stay null.
 */
import { AdditiveBlending, Box3, DoubleSide, Mesh, MeshBasicMaterial, PlaneGeometry, Vector3 } from "three";
import { updateAccentLight } from "./accent-light";
import { materialSkinBase } from "./keycap-materials";
import type { AccentLight } from "./models/model-config";
import { meshMaterials } from "./scene-preparation";
import { keepHue } from "./true-hue";
import type { ViewerState } from "./viewer-state";

const DRAWN_AFTER_THE_MODEL = 1;

/** Finds the lens of the light on the case, and puts a soft light over it. */
export function prepareAccentLight(viewer: ViewerState): void {
  // A repeated call would otherwise leave the previous bloom in the scene. This also clears the
  // fields, so that an early return below leaves no outdated lens.
  disposeAccentLight(viewer);
  const light = viewer.modelConfig?.accentLight;
  const lens = light?.objectName && viewer.model?.getObjectByName(light.objectName);
  if (!light || !(lens instanceof Mesh)) return;
  const material = meshMaterials(lens)[0];
  if (!material) return;
  materialSkinBase(material);
  keepHue(material);
  viewer.accentLightObject = lens;
  viewer.accentLightMaterial = material;
  if (light.bloom !== false) {
    viewer.accentLightBloom = createBloom(viewer, lens, light);
    viewer.scene?.add(viewer.accentLightBloom);
  }
  updateAccentLight(viewer);
}

function createBloom({ glowTexture }: ViewerState, lens: Mesh, light: AccentLight): Mesh {
  const { bloomScaleX = 3, bloomScaleY = 1.25, lift = 0 } = light;
  const bloom = new Mesh(
    new PlaneGeometry(1, 1),
    new MeshBasicMaterial({
      map: glowTexture,
      transparent: true,
      opacity: 0,
      depthWrite: false,
      blending: AdditiveBlending,
      side: DoubleSide,
      toneMapped: false,
    }),
  );
  // The box is in world coordinates, which suits a bloom that is added to the scene and not to the
  // lens.
  const box = new Box3().setFromObject(lens);
  const size = box.getSize(new Vector3());
  box.getCenter(bloom.position).setY(box.max.y + lift);
  bloom.rotation.x = -Math.PI / 2;
  // After the rotation, the plane's own Y runs along the world's Z, hence size.z. The minimums
  // keep the glow of small lenses visible: with the default scales, 0.01 by 0.004 gives 0.03 by
  // 0.018, because 0.004 * 1.25 is only 0.005.
  bloom.scale.set(Math.max(0.006, size.x * bloomScaleX), Math.max(0.018, size.z * bloomScaleY), 1);
  bloom.renderOrder = DRAWN_AFTER_THE_MODEL;
  bloom.visible = false;
  return bloom;
}

/** Removes the light over the lens. The lens itself belongs to the model. */
export function disposeAccentLight(viewer: ViewerState): void {
  const bloom = viewer.accentLightBloom as Mesh<PlaneGeometry, MeshBasicMaterial> | null;
  bloom?.removeFromParent();
  bloom?.geometry.dispose();
  // This leaves the material's map alone, so glowTexture remains usable for the next bloom.
  bloom?.material.dispose();
  viewer.accentLightBloom = null;
  viewer.accentLightObject = null;
  viewer.accentLightMaterial = null;
}
