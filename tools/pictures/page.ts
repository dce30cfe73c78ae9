import {
  BackSide,
  Box3,
  BoxGeometry,
  Color,
  DirectionalLight,
  DoubleSide,
  FloatType,
  HalfFloatType,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
  OrthographicCamera,
  PerspectiveCamera,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  ShaderMaterial,
  SRGBColorSpace,
  type Texture,
  TextureLoader,
  Vector3,
  WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import { DRACOLoader } from "three/addons/loaders/DRACOLoader.js";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { lightRays, radians } from "./light";
import type { Photo, Shot, ShotFinish } from "./shot";

declare global {
  interface Window {
    photograph(shot: Shot): Promise<Photo>;
  }
}

const LAMPS_AT_ONCE = 4;
const SHADOW_SIZE = 2048;

const loader = new GLTFLoader().setDRACOLoader(
  new DRACOLoader().setDecoderPath("/node_modules/three/examples/jsm/libs/draco/gltf/"),
);
const renderer = new WebGLRenderer({ alpha: true, antialias: false });
renderer.shadowMap.enabled = true;
renderer.setClearColor(0x000000, 0);

window.photograph = async (shot) => {
  const { scene: model } = await loader.loadAsync(shot.model);
  pose(model, shot);
  isolate(model, shot.isolated ?? {});
  await dress(model, shot.finish ?? {});
  const { camera, width, height } = framed(model, shot);
  const pixels = expose(model, camera, width, height, shot.passes ?? 96);
  return { width, height, pixels: base64(developed(pixels, shot.exposure ?? 1)) };
};

function pose(model: Object3D, { poses = [], hidden = [] }: Shot): void {
  for (const name of hidden) named(model, name).visible = false;
  for (const { node, move, turn, colour } of poses) {
    const part = named(model, node);
    if (move) part.position.add(new Vector3(...move));
    if (turn) part.rotation.set(...(turn.map(radians) as [number, number, number]));
    if (colour !== undefined)
      part.traverse((mesh) => {
        if (!(mesh instanceof Mesh)) return;
        mesh.material = mesh.material.clone();
        mesh.material.color.set(colour);
      });
  }
  model.updateMatrixWorld(true);
}

/** Gives meshes a material of their own, named so that a finish can colour them alone. */
function isolate(model: Object3D, names: Readonly<Record<string, string>>): void {
  for (const [node, name] of Object.entries(names)) {
    const part = model.getObjectByName(node);
    if (!(part instanceof Mesh)) continue;
    part.material = part.material.clone();
    part.material.name = name;
  }
}

function named(model: Object3D, name: string): Object3D {
  const part = model.getObjectByName(name);
  if (!part) throw new Error(`The model has no part called "${name}".`);
  return part;
}

async function dress(model: Object3D, { textures = {}, materials = {} }: ShotFinish): Promise<void> {
  const loaded = new Map<string, Texture>();
  for (const [name, url] of Object.entries(textures)) {
    const texture = await new TextureLoader().loadAsync(url);
    texture.colorSpace = SRGBColorSpace;
    texture.flipY = false;
    loaded.set(name, texture);
  }
  const room = surroundings();
  model.traverse((part) => {
    if (!(part instanceof Mesh) || !(part.material instanceof MeshStandardMaterial)) return;
    const material = part.material;
    part.castShadow = part.receiveShadow = true;
    const { color, emissive, ...values } = materials[material.name] ?? {};
    if (color !== undefined) material.color = new Color(color);
    if (emissive !== undefined) material.emissive = new Color(emissive);
    Object.assign(material, values);
    material.map = loaded.get(material.name) ?? material.map;
    if (material.map) material.map.anisotropy = 8;
    material.vertexColors = false; // the lamps cast real shadows here
    material.envMap = room;
    material.envMapIntensity = 0.22 + 2.4 * material.metalness;
    material.needsUpdate = true;
    if (material.transparent) hideBehind(part);
  });
}

/** Milky plastic shows what lies inside it, but not the keycap behind it. */
function hideBehind(part: Mesh): void {
  const veil = new Mesh(part.geometry, new MeshBasicMaterial({ colorWrite: false }));
  veil.renderOrder = 1;
  part.renderOrder = 2;
  part.add(veil);
}

let room: Texture | undefined;

/** What smooth and metal parts mirror: a dark room with two soft boxes. */
function surroundings(): Texture {
  if (room) return room;
  const scene = new Scene();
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
    panel.rotation.x = Math.PI / 2;
    scene.add(panel);
  }
  room = new PMREMGenerator(renderer).fromScene(scene, 0.03).texture;
  return room;
}

function framed(model: Object3D, { camera, scale, size }: Shot) {
  const box = new Box3().setFromObject(model);
  const aim = camera.aim ? new Vector3(...camera.aim) : box.getCenter(new Vector3());
  const away = new Vector3(0, 0, camera.distance ?? 2)
    .applyAxisAngle(new Vector3(1, 0, 0), -radians(camera.up))
    .applyAxisAngle(new Vector3(0, 1, 0), radians(camera.right));
  const eye = camera.angle
    ? new PerspectiveCamera(camera.angle, 1, 0.01, 5)
    : new OrthographicCamera(-1, 1, 1, -1, 0.01, 5);
  eye.position.copy(aim).add(away);
  eye.lookAt(aim);
  eye.rotateZ(radians(camera.roll ?? 0));
  eye.updateMatrixWorld(true);
  if (eye instanceof PerspectiveCamera) {
    const [width, height] = size ?? [1000, 600];
    eye.aspect = width / height;
    eye.updateProjectionMatrix();
    return { camera: eye, width, height };
  }
  const seen = outline(model, eye);
  const pixels = scale ?? 2000;
  const [width, height] = [seen.max.x - seen.min.x, seen.max.y - seen.min.y].map(
    (length) => Math.ceil(length * pixels) + 4,
  ) as [number, number];
  const middle = seen.getCenter(new Vector3());
  eye.left = middle.x - width / pixels / 2;
  eye.right = middle.x + width / pixels / 2;
  eye.bottom = middle.y - height / pixels / 2;
  eye.top = middle.y + height / pixels / 2;
  eye.updateProjectionMatrix();
  return { camera: eye, width, height };
}

/** The model's bounds as the camera sees them. */
function outline(model: Object3D, camera: OrthographicCamera): Box3 {
  const seen = new Box3();
  const point = new Vector3();
  model.traverseVisible((part) => {
    if (!(part instanceof Mesh)) return;
    const positions = part.geometry.getAttribute("position");
    for (let place = 0; place < positions.count; place++) {
      point.fromBufferAttribute(positions, place).applyMatrix4(part.matrixWorld);
      seen.expandByPoint(point.applyMatrix4(camera.matrixWorldInverse));
    }
  });
  return seen;
}

/** Draws the scene many times, each time lit from other spots and shifted within a pixel, and adds it all up. */
function expose(
  model: Object3D,
  camera: PerspectiveCamera | OrthographicCamera,
  width: number,
  height: number,
  passes: number,
): Float32Array {
  const scene = new Scene();
  scene.add(model);
  const ball = new Box3()
    .setFromObject(model)
    .getBoundingSphere({ center: new Vector3(), radius: 0 } as never);
  const lamps = Array.from({ length: LAMPS_AT_ONCE }, () => {
    const lamp = new DirectionalLight();
    lamp.castShadow = true;
    lamp.shadow.mapSize.set(SHADOW_SIZE, SHADOW_SIZE);
    lamp.shadow.normalBias = 0.0004;
    lamp.shadow.bias = -0.0003;
    Object.assign(lamp.shadow.camera, {
      left: -ball.radius,
      right: ball.radius,
      top: ball.radius,
      bottom: -ball.radius,
      near: 0.1,
      far: 1.9,
    });
    lamp.target.position.copy(ball.center);
    scene.add(lamp, lamp.target);
    return lamp;
  });

  const frame = new WebGLRenderTarget(width, height, { type: HalfFloatType });
  let sum = new WebGLRenderTarget(width, height, { type: FloatType, depthBuffer: false });
  let next = sum.clone();
  const adder = new ShaderMaterial({
    uniforms: { sum: { value: null }, frame: { value: null } },
    vertexShader: "varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0.0, 1.0); }",
    fragmentShader:
      "uniform sampler2D sum; uniform sampler2D frame; varying vec2 at; void main() { gl_FragColor = texture2D(sum, at) + texture2D(frame, at); }",
    depthTest: false,
    depthWrite: false,
  });
  const sheet = new Scene();
  sheet.add(new Mesh(new PlaneGeometry(2, 2), adder));
  const flat = new OrthographicCamera(-1, 1, 1, -1, 0, 1);

  const rays = lightRays(passes);
  const rounds = Math.ceil(rays.length / LAMPS_AT_ONCE);
  for (let round = 0; round < rounds; round++) {
    lamps.forEach((lamp, place) => {
      // Neighbouring rays go into different rounds, so that every round is lit from all sides.
      const ray = rays[place * rounds + round];
      lamp.visible = Boolean(ray);
      if (!ray) return;
      lamp.position.copy(ray.from).add(ball.center);
      lamp.intensity = ray.power * rounds;
    });
    const [x, y] = [(0.5 + round * 0.7549) % 1, (0.5 + round * 0.5698) % 1];
    camera.setViewOffset(width, height, x - 0.5, y - 0.5, width, height);
    renderer.setRenderTarget(frame);
    renderer.clear();
    renderer.render(scene, camera);
    adder.uniforms.sum = { value: sum.texture };
    adder.uniforms.frame = { value: frame.texture };
    renderer.setRenderTarget(next);
    renderer.render(sheet, flat);
    [sum, next] = [next, sum];
  }
  const pixels = new Float32Array(width * height * 4);
  renderer.readRenderTargetPixels(sum, 0, 0, width, height, pixels);
  for (const target of [frame, sum, next]) target.dispose();
  for (const lamp of lamps) lamp.dispose();
  return flipped(
    pixels.map((value) => value / rounds),
    width,
  );
}

/** Rows from the top. */
function flipped(pixels: Float32Array, width: number): Float32Array {
  const rows = pixels.length / width / 4;
  const turned = new Float32Array(pixels.length);
  for (let row = 0; row < rows; row++) {
    turned.set(pixels.subarray(row * width * 4, (row + 1) * width * 4), (rows - 1 - row) * width * 4);
  }
  return turned;
}

/** Light to bytes: colours freed from the empty ground, highlights rolled off. */
function developed(pixels: Float32Array, exposure: number): Uint8Array {
  const bytes = new Uint8Array(pixels.length);
  const colour = new Color();
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = Math.min(1, pixels[at + 3] ?? 0);
    if (alpha < 0.002) continue;
    const [red = 0, green = 0, blue = 0] = [0, 1, 2].map((channel) =>
      rolledOff(((pixels[at + channel] ?? 0) / alpha) * exposure),
    );
    colour.setRGB(red, green, blue).convertLinearToSRGB();
    bytes.set(
      [colour.r, colour.g, colour.b, alpha].map((value) => Math.round(value * 255)),
      at,
    );
  }
  return bytes;
}

function rolledOff(light: number): number {
  const knee = 0.55;
  if (light <= knee) return light;
  const rest = 1 - knee;
  return knee + rest * (1 - Math.exp(-(light - knee) / rest));
}

function base64(bytes: Uint8Array): string {
  let text = "";
  for (let at = 0; at < bytes.length; at += 32768) {
    text += String.fromCharCode(...bytes.subarray(at, at + 32768));
  }
  return btoa(text);
}
