import { ColorUtils, Document, type Material, type Node, NodeIO, type Texture } from "@gltf-transform/core";
import { EXTTextureWebP, KHRDracoMeshCompression } from "@gltf-transform/extensions";
import draco from "draco3dgltf";
import type { Mesh, Point } from "./mesh";
import { shaded } from "./normals";

/** Precision of positions: each mesh is divided into 2 to the power of this steps. */
export const POSITION_BITS = 14;

export interface Surface {
  readonly color: number; // 0xRRGGBB
  readonly roughness?: number;
  readonly metalness?: number;
  readonly opacity?: number; // below 1 it is transparent
  readonly glow?: number; // 0xRRGGBB
  /** A WebP picture. It is multiplied by the color. */
  readonly texture?: Uint8Array;
  /** A WebP picture of the glow. It is multiplied by the glow's color. */
  readonly glowTexture?: Uint8Array;
}

/** A node of the model. Each mesh becomes a primitive with its own surface. */
export interface Part {
  readonly name: string;
  readonly at?: Point;
  readonly meshes?: readonly (readonly [surface: string, mesh: Mesh])[];
  readonly parts?: readonly Part[];
}

export interface Model {
  readonly surfaces: Readonly<Record<string, Surface>>;
  readonly parts: readonly Part[];
}

/**
 * Returns a binary glTF file. It is compressed with Draco and not optimized otherwise: the viewers find keys and
 * buttons by name and position, so nodes must not be moved, joined or renumbered.
 */
export async function gltfFile(model: Model): Promise<Uint8Array> {
  const document = new Document();
  document.createBuffer();
  document
    .createExtension(KHRDracoMeshCompression)
    .setRequired(true)
    .setEncoderOptions({
      method: KHRDracoMeshCompression.EncoderMethod.EDGEBREAKER,
      encodeSpeed: 0,
      decodeSpeed: 3,
      quantizationBits: { POSITION: POSITION_BITS, NORMAL: 10, TEX_COORD: 12, COLOR: 8 },
    });
  const materials = new Map(
    Object.entries(model.surfaces).map(([name, surface]) => [name, material(document, name, surface)]),
  );
  const scene = document.createScene();
  document.getRoot().setDefaultScene(scene);
  for (const part of model.parts) scene.addChild(node(document, materials, part));
  return (await modelReader()).writeBinary(document);
}

/** Creates a reader and writer for compressed files. */
export async function modelReader(): Promise<NodeIO> {
  return new NodeIO().registerExtensions([KHRDracoMeshCompression, EXTTextureWebP]).registerDependencies({
    "draco3d.decoder": await draco.createDecoderModule(),
    "draco3d.encoder": await draco.createEncoderModule(),
  });
}

function node(document: Document, materials: ReadonlyMap<string, Material>, part: Part): Node {
  const made = document
    .createNode(part.name)
    .setTranslation((part.at ?? [0, 0, 0]).map(metres) as [number, number, number]);
  if (part.meshes?.length) {
    // The mesh has no name. If it had its node's, the loader would rename one of them.
    const mesh = document.createMesh();
    for (const [surface, shape] of part.meshes)
      mesh.addPrimitive(primitive(document, materials, surface, shape));
    made.setMesh(mesh);
  }
  for (const child of part.parts ?? []) made.addChild(node(document, materials, child));
  return made;
}

function primitive(
  document: Document,
  materials: ReadonlyMap<string, Material>,
  surface: string,
  shape: Mesh,
) {
  const { points, normals, faces, places, light } = shaded(shape);
  const found = materials.get(surface);
  if (!found) throw new Error(`The model has no surface called "${surface}".`);
  const accessor = (type: "VEC2" | "VEC3" | "SCALAR", values: Float32Array | Uint32Array) =>
    document
      .createAccessor()
      .setType(type)
      .setArray(values)
      .setBuffer(document.getRoot().listBuffers()[0] ?? null);
  const made = document
    .createPrimitive()
    .setMaterial(found)
    .setIndices(accessor("SCALAR", new Uint32Array(faces.flat())))
    .setAttribute("POSITION", accessor("VEC3", new Float32Array(points.flat().map(metres))))
    .setAttribute("NORMAL", accessor("VEC3", new Float32Array(normals.flat())));
  if (places) {
    made.setAttribute("TEXCOORD_0", accessor("VEC2", new Float32Array(places.flat())));
  }
  if (light) {
    const shades = new Uint8Array(light.flatMap((value) => Array(3).fill(Math.round(value * 255))));
    made.setAttribute(
      "COLOR_0",
      document
        .createAccessor()
        .setType("VEC3")
        .setNormalized(true)
        .setArray(shades)
        .setBuffer(document.getRoot().listBuffers()[0] ?? null),
    );
  }
  return made;
}

function material(document: Document, name: string, surface: Surface): Material {
  const [red = 1, green = 1, blue = 1] = ColorUtils.hexToFactor(surface.color, []);
  const made = document
    .createMaterial(name)
    .setBaseColorFactor([red, green, blue, surface.opacity ?? 1])
    .setRoughnessFactor(surface.roughness ?? 0.7)
    .setMetallicFactor(surface.metalness ?? 0);
  if (surface.opacity !== undefined) made.setAlphaMode("BLEND");
  if (surface.glow !== undefined) made.setEmissiveFactor(ColorUtils.hexToFactor(surface.glow, [0, 0, 0]));
  if (surface.texture) made.setBaseColorTexture(texture(document, surface.texture));
  if (surface.glowTexture) made.setEmissiveTexture(texture(document, surface.glowTexture));
  return made;
}

function metres(millimeters: number): number {
  return millimeters / 1000;
}

/** Returns the texture of a picture. Surfaces with the same picture share one. */
function texture(document: Document, picture: Uint8Array): Texture {
  const known = document
    .getRoot()
    .listTextures()
    .find((other) => other.getImage() === picture);
  if (known) return known;
  document.createExtension(EXTTextureWebP).setRequired(true);
  return document.createTexture().setImage(picture).setMimeType("image/webp");
}
