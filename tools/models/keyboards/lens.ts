import type { Part, Surface } from "../gltf";
import type { Mesh } from "../mesh";
import { webpTexture } from "../texture";

/**
 * Returns the frosted cover of a light on the case. It is dark enough to be visible on a white case while the light is
 * off. The viewers make lights so bright that every color would turn white, so a gray picture dims the glow.
 */
export async function lens(): Promise<Surface> {
  return {
    color: 0x7a828c,
    roughness: 0.3,
    glowTexture: await webpTexture(
      '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"><rect width="4" height="4" fill="#a8a8a8"/></svg>',
    ),
  };
}

export function lensPart(name: string, mesh: Mesh): Part {
  return { name, meshes: [["Lens", { ...mesh, places: mesh.points.map(() => [0.5, 0.5]) }]] };
}
