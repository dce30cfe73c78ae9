import { type Mesh, Vector3 } from "three";
import { DRACOLoader } from "three/addons/loaders/DRACOLoader.js";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";

/** Runs in the studio's page. Loads a model with the page's own decoder and measures one part of it. */
export async function measurePart(model: string, part: string): Promise<number[]> {
  const decoder = new DRACOLoader().setDecoderPath("./assets/vendor/draco/");
  const { scene } = await new GLTFLoader().setDRACOLoader(decoder).loadAsync(model);
  const { geometry } = scene.getObjectByName(part) as Mesh;
  geometry.computeBoundingBox();
  return (geometry.boundingBox?.getSize(new Vector3()).toArray() ?? []).map((side) =>
    Math.round(side * 1000),
  );
}
