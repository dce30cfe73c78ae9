/*
 * Prepares materials and reflections for the product pictures. surroundings renders a small
 * artificial room into an environment texture, the kind that dress takes as its room. dress then
 * changes the model's materials in place, matching textures and values to them by material name.
 */
import {
  BackSide,
  BoxGeometry,
  Color,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  SRGBColorSpace,
  type Texture,
  TextureLoader,
  type WebGLRenderer,
} from "three";
import type { ShotFinish } from "./shot";

/** Applies a finish to a model, by the names of its materials. `shaded` keeps the model's own shades. */
export async function dress(
  model: Object3D,
  { textures = {}, materials = {} }: ShotFinish,
  room: Texture,
  address: (path: string) => string,
  shaded: boolean,
): Promise<void> {
  // All textures are loaded before the model is touched, so a failed load leaves it unchanged.
  const loaded = new Map<string, Texture>();
  for (const [name, url] of Object.entries(textures)) {
    const texture = await new TextureLoader().loadAsync(address(url));
    texture.colorSpace = SRGBColorSpace;
    // glTF texture coordinates start at the top left, so the usual flip would turn the picture
    // upside down.
    texture.flipY = false;
    loaded.set(name, texture);
  }
  model.traverse((part) => {
    if (!(part instanceof Mesh) || !(part.material instanceof MeshStandardMaterial)) return;
    const material = part.material;
    // Colors are taken out because Object.assign would replace the material's Color objects with
    // plain values.
    const { color, emissive, ...values } = materials[material.name] ?? {};
    if (color !== undefined) material.color = new Color(color);
    if (emissive !== undefined) material.emissive = new Color(emissive);
    Object.assign(material, values);
    material.map = loaded.get(material.name) ?? material.map;
    if (material.map) material.map.anisotropy = 16;
    material.vertexColors = shaded;
    material.envMap = room;
    // Read after the finish is applied, so its metalness counts: 0 gives 0.15, 1 gives 1.65.
    material.envMapIntensity = 0.15 + 1.5 * material.metalness;
  });
}

/** Returns the surroundings that smooth and metal parts reflect: a dark room with two soft lights. */
export function surroundings(renderer: WebGLRenderer): Texture {
  const scene = new Scene();
  // The capture happens inside the box, where only back faces are visible.
  scene.add(
    new Mesh(new BoxGeometry(10, 10, 10), new MeshBasicMaterial({ color: 0x50504e, side: BackSide })),
  );
  for (const [x, y, z, width, depth, light] of [
    [-3, 4.6, -2, 4, 3, 9],
    [2, 4.6, 3, 3, 2, 4],
  ] as const) {
    const panel = new Mesh(
      new PlaneGeometry(width, depth),
      new MeshBasicMaterial({ color: new Color(light, light, light), side: DoubleSide }),
    );
    panel.position.set(x, y, z);
    // Lays the panel flat, just below the ceiling at height 5.
    panel.rotation.x = Math.PI / 2;
    scene.add(panel);
  }
  return new PMREMGenerator(renderer).fromScene(scene, 0.03).texture;
}
