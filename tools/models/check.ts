import type { Document, Mesh as ModelMesh, Node } from "@gltf-transform/core";
import { KHRDracoMeshCompression } from "@gltf-transform/extensions";
import { validateBytes } from "gltf-validator";
import { modelReader } from "./gltf";
import { solidFaults } from "./solid-check";

const MOST_BYTES = 1_500_000;
const MOST_TRIANGLES = 250_000;

/** Names that the viewers look up in a model file. */
export interface ModelNames {
  readonly nodes?: readonly string[];
  /** Nodes whose mesh must have a single surface. A viewer treats several surfaces as a group, which it can't light. */
  readonly single?: readonly string[];
  readonly materials?: readonly string[];
  /** Returns other faults that only this kind of product can have. */
  readonly further?: (document: Document) => string[];
}

/** Returns everything that a viewer couldn't handle in a model file, one sentence each. */
export async function modelFaults(file: Uint8Array, names: readonly ModelNames[]): Promise<string[]> {
  const reader = await modelReader();
  const document = await reader.readBinary(file);
  const nodes = document.getRoot().listNodes();
  const triangles = nodes.reduce((sum, node) => sum + faceCount(node.getMesh()), 0);
  const faults = [
    ...(await formatFaults(file)),
    ...(file.length > MOST_BYTES ? [`${file.length} bytes are too many`] : []),
    ...(triangles > MOST_TRIANGLES ? [`${triangles} triangles are too many`] : []),
    ...(new Set(nodes.map(loadedName)).size < nodes.length ? ["two nodes share a name"] : []),
    ...names.flatMap((wanted) => nameFaults(document, wanted)),
    ...nodes.flatMap((node) => solidFaults(node.getMesh()).map((fault) => `"${node.getName()}" ${fault}`)),
    // This comes last, because it removes the compression: the validator can't read compressed meshes.
    ...(await formatFaults(await reader.writeBinary(uncompressed(document)))),
  ];
  return [...new Set(faults)];
}

function nameFaults(
  document: Document,
  { nodes = [], single = [], materials = [], further }: ModelNames,
): string[] {
  const found = new Map(
    document
      .getRoot()
      .listNodes()
      .map((node) => [loadedName(node), node]),
  );
  const surfaces = new Set(
    document
      .getRoot()
      .listMaterials()
      .map((material) => material.getName()),
  );
  return [
    ...[...nodes, ...single].filter((name) => !found.has(name)).map((name) => `no node is called "${name}"`),
    ...materials.filter((name) => !surfaces.has(name)).map((name) => `no material is called "${name}"`),
    ...single
      .filter((name) => (found.get(name)?.getMesh()?.listPrimitives().length ?? 1) !== 1)
      .map((name) => `"${name}" must have one surface`),
    ...(further?.(document) ?? []),
  ];
}

async function formatFaults(file: Uint8Array): Promise<string[]> {
  const { issues } = await validateBytes(file, {
    maxIssues: 0,
    ignoredIssues: ["UNSUPPORTED_EXTENSION", "UNUSED_OBJECT"],
  });
  return issues.messages
    .filter(({ severity }) => severity === 0)
    .slice(0, 10)
    .map(({ message, pointer }) => `${message} (${pointer})`);
}

function uncompressed(document: Document): Document {
  for (const extension of document.getRoot().listExtensionsUsed()) {
    if (extension instanceof KHRDracoMeshCompression) extension.dispose();
  }
  return document;
}

/** Returns a node's name as the page's loader changes it. */
export function loadedName(node: Node): string {
  return node
    .getName()
    .replace(/\s/g, "_")
    .replace(/[[\].:/]/g, "");
}

function faceCount(mesh: ModelMesh | null): number {
  return (mesh?.listPrimitives() ?? []).reduce(
    (sum, primitive) => sum + (primitive.getIndices()?.getCount() ?? 0) / 3,
    0,
  );
}
