import type { Camera, Material, Scene, WebGLRenderer } from "three";
import { DRACOLoader } from "three/addons/loaders/DRACOLoader.js";
import { type GLTF, GLTFLoader } from "three/addons/loaders/GLTFLoader.js";

const DECODER_FOLDER = "./assets/vendor/draco/";
const IDLE_RELEASE_MS = 1000;
const SHADER_POLL_MS = 10;
const SHADER_WAIT_MS = 8000;

let loader: GLTFLoader | null = null;
let decoder: DRACOLoader | null = null;
let activeLoads = 0;
let idleTimer = 0;

/** Loads a model. All views share one decoder, whose workers are kept while models are loaded one after another. */
export async function loadGltf(url: string, { dracoWorkers = 4 } = {}): Promise<GLTF> {
  window.clearTimeout(idleTimer);
  activeLoads++;
  try {
    loader ??= new GLTFLoader();
    if (!decoder) {
      decoder = new DRACOLoader().setDecoderPath(DECODER_FOLDER);
      loader.setDRACOLoader(decoder);
    }
    decoder.setWorkerLimit(dracoWorkers);
    return await loader.loadAsync(url);
  } finally {
    activeLoads--;
    if (!activeLoads) idleTimer = window.setTimeout(releaseDecoder, IDLE_RELEASE_MS);
  }
}

/** Frees the decoder. Its workers use a lot of memory and can't be restarted. */
function releaseDecoder(): void {
  decoder?.dispose();
  decoder = null;
}

/**
 * Prepares a scene's shaders without blocking the page. Returns false if the caller no longer needs them or the drawing
 * context refuses. Shaders that take too long are compiled with the first frame.
 */
export async function compileScene(
  renderer: WebGLRenderer,
  scene: Scene,
  camera: Camera,
  isCurrent: () => boolean = () => true,
): Promise<boolean> {
  try {
    const waiting = renderer.compile(scene, camera);
    const startedAt = performance.now();
    while (isCurrent()) {
      for (const material of waiting) if (isCompiled(renderer, material)) waiting.delete(material);
      if (!waiting.size || performance.now() - startedAt > SHADER_WAIT_MS) return true;
      await new Promise((resolve) => setTimeout(resolve, SHADER_POLL_MS));
    }
  } catch (error) {
    console.warn("3D shaders:", error);
  }
  return false;
}

function isCompiled(renderer: WebGLRenderer, material: Material): boolean {
  const { currentProgram } = renderer.properties.get(material) as {
    currentProgram?: { isReady(): boolean };
  };
  return !currentProgram || currentProgram.isReady();
}
