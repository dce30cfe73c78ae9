import {
  Box3,
  FloatType,
  HalfFloatType,
  Mesh,
  type Object3D,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  ShaderMaterial,
  Sphere,
  SpotLight,
  type Texture,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import type { View } from "./camera";
import { type Light, lightRays, type Ray } from "./light";

const LAMPS_AT_ONCE = 4;

/**
 * Draws a model many times and adds the pictures up. Each time the lights are at other positions and the picture is
 * shifted within a pixel, which makes shadows soft and edges smooth. Returns the light of each pixel from the top left
 * corner: red, green, blue, opacity.
 */
export function exposed(
  renderer: WebGLRenderer,
  model: Object3D,
  { camera, width, height, shift }: View,
  light: Light,
  passes: number,
): Float32Array {
  const scene = new Scene();
  scene.add(model);
  const ball = new Box3().setFromObject(model).getBoundingSphere(new Sphere());
  const lamps = Array.from({ length: LAMPS_AT_ONCE }, () => lampFor(ball, Math.max(width, height)));
  for (const lamp of lamps) scene.add(lamp, lamp.target);

  const frame = new WebGLRenderTarget(width, height, { type: HalfFloatType });
  const sum = adder(renderer, width, height);
  const rays = lightRays(light, passes);
  const rounds = Math.ceil(rays.length / LAMPS_AT_ONCE);
  for (let round = 0; round < rounds; round++) {
    lamps.forEach((lamp, place) => {
      // Neighboring rays are used in different rounds, so that every round has light from all sides.
      const ray = rays[place * rounds + round];
      lamp.visible = Boolean(ray);
      if (!ray) return;
      aim(lamp, ray, ball);
      lamp.intensity *= rounds;
    });
    const [x, y] = [(round * 0.7549) % 1, (round * 0.5698) % 1].map(
      (part, axis) => part - 0.5 + (shift[axis] ?? 0),
    );
    camera.setViewOffset(width, height, x ?? 0, y ?? 0, width, height);
    renderer.setRenderTarget(frame);
    renderer.clear();
    renderer.render(scene, camera);
    sum.add(frame.texture);
  }
  frame.dispose();
  for (const lamp of lamps) lamp.dispose();
  return sum.read().map((value) => value / rounds);
}

function lampFor({ center }: Sphere, pixels: number): SpotLight {
  const lamp = new SpotLight();
  lamp.castShadow = true;
  lamp.decay = 2;
  const size = pixels > 1200 ? 2048 : 1024;
  lamp.shadow.mapSize.set(size, size);
  lamp.shadow.normalBias = 0.0004;
  lamp.shadow.bias = -0.0003;
  lamp.target.position.copy(center);
  return lamp;
}

/** Moves a light to a position and makes it just wide enough for the whole model. */
function aim(lamp: SpotLight, { from, power }: Ray, { center, radius }: Sphere): void {
  const distance = from.length();
  lamp.position.copy(from).add(center);
  lamp.angle = Math.asin(Math.min(0.98, radius / distance));
  lamp.intensity = power * distance ** 2;
  const { camera } = lamp.shadow;
  camera.near = Math.max(0.02, distance - radius);
  camera.far = distance + radius;
  camera.updateProjectionMatrix();
}

/**
 * Adds up pictures in full precision. It alternates between two targets, because one can't be read while it is written.
 */
function adder(renderer: WebGLRenderer, width: number, height: number) {
  let sum = new WebGLRenderTarget(width, height, { type: FloatType, depthBuffer: false });
  let next = sum.clone();
  const material = new ShaderMaterial({
    uniforms: { sum: { value: null }, frame: { value: null } },
    vertexShader: "varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0.0, 1.0); }",
    fragmentShader: `uniform sampler2D sum; uniform sampler2D frame; varying vec2 at;
      void main() { gl_FragColor = texture2D(sum, at) + texture2D(frame, at); }`,
    depthTest: false,
    depthWrite: false,
  });
  const sheet = new Scene().add(new Mesh(new PlaneGeometry(2, 2), material));
  const eye = new OrthographicCamera(-1, 1, 1, -1, 0, 1);
  return {
    add(frame: Texture): void {
      material.uniforms.sum = { value: sum.texture };
      material.uniforms.frame = { value: frame };
      renderer.setRenderTarget(next);
      renderer.render(sheet, eye);
      [sum, next] = [next, sum];
    },
    read(): Float32Array {
      const pixels = new Float32Array(width * height * 4);
      renderer.readRenderTargetPixels(sum, 0, 0, width, height, pixels);
      sum.dispose();
      next.dispose();
      material.dispose();
      return fromTheTop(pixels, width * 4);
    },
  };
}

function fromTheTop(pixels: Float32Array, row: number): Float32Array {
  const turned = new Float32Array(pixels.length);
  for (let at = 0; at < pixels.length; at += row) {
    turned.set(pixels.subarray(at, at + row), pixels.length - row - at);
  }
  return turned;
}
