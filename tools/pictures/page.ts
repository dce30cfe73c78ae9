/*
 * Draws one shot in the browser and hands back its pixels as text. A call loads the model, poses
 * it, dresses it in its finish, merges it, frames it, and then exposes and develops the picture.
 * The loader, the renderer and the surroundings are created once and shared by all shots.
 */
import { WebGLRenderer } from "three";
import { DRACOLoader } from "three/addons/loaders/DRACOLoader.js";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { framed } from "./camera";
import { developed } from "./develop";
import { dress, surroundings } from "./dress";
import { exposed } from "./expose";
import { merged } from "./merge";
import { pose } from "./pose";
import type { Photo, Shot } from "./shot";

declare global {
  interface Window {
    photograph(shot: Shot): Promise<Photo>;
  }
}

const loader = new GLTFLoader().setDRACOLoader(
  new DRACOLoader().setDecoderPath("/node_modules/three/examples/jsm/libs/draco/gltf/"),
);
const renderer = new WebGLRenderer({ alpha: true, antialias: false });
renderer.shadowMap.enabled = true;
renderer.setClearColor(0x000000, 0);
const room = surroundings(renderer);

window.photograph = async (shot) => {
  const { scene } = await loader.loadAsync(fileAddress(shot.model));
  // Posing comes before the finish, because it gives isolated parts the material names that a
  // finish can refer to.
  pose(scene, shot);
  await dress(scene, shot.finish ?? {}, room, fileAddress, shot.shaded ?? false);
  const model = merged(scene);
  const view = framed(model, shot);
  const light = exposed(renderer, model, view, shot.light ?? "product", shot.passes ?? 96);
  const { width, height } = view;
  return { width, height, pixels: base64(developed(light, shot.exposure)) };
};

/** Returns the address of a file. Shots use the same paths as the studio's page. */
function fileAddress(path: string): string {
  // "./assets/a.webp" becomes "/renderer/public/assets/a.webp" on this origin, while a complete
  // address, such as a data URL, stays as it is.
  return new URL(path, `${location.origin}/renderer/public/`).href;
}

function base64(bytes: Uint8Array): string {
  let text = "";
  // Each byte becomes an argument of the call, and engines limit their number. 100,000 bytes take
  // four rounds, the last with 1,696.
  for (let at = 0; at < bytes.length; at += 32768) {
    text += String.fromCharCode(...bytes.subarray(at, at + 32768));
  }
  return btoa(text);
}
