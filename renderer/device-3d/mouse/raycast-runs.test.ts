/*
 * Casts 25 rays at a knot before and after `raycastInRuns` replaces the mesh's raycast, and
 * expects equal hits from under a quarter of the triangle tests.
 */
import { DoubleSide, Mesh, MeshBasicMaterial, Ray, Raycaster, TorusKnotGeometry, Vector3 } from "three";
import { afterEach, expect, test, vi } from "vitest";
import { raycastInRuns } from "./raycast-runs";

afterEach(() => void vi.restoreAllMocks());

test.each([["with shared corners"], ["with corners of their own"]])(
  "a ray hits the same triangles %s, and only a few are tested",
  (corners) => {
    const knot = new TorusKnotGeometry(1, 0.3, 150, 12);
    // The knot has 3600 triangles either way, so 57 runs with the last one partly filled.
    // `toNonIndexed` removes the index, which makes the runs count positions instead.
    const geometry = corners.startsWith("with shared") ? knot : knot.toNonIndexed();
    const mesh = new Mesh(geometry, new MeshBasicMaterial({ side: DoubleSide }));
    mesh.position.set(0.2, 0.1, 0);
    mesh.rotation.set(0.3, 0.5, 0);
    mesh.updateMatrixWorld();
    const hits = () =>
      Array.from({ length: 25 }, (_, ray) => {
        const from = new Vector3((ray % 5) * 0.6 - 1.2, Math.floor(ray / 5) * 0.6 - 1.2, 5);
        return new Raycaster(from, new Vector3(0.01, 0.02, -1).normalize())
          .intersectObject(mesh)
          .map(({ faceIndex, distance }) => [faceIndex, distance]);
      });
    const lookedAt = vi.spyOn(Ray.prototype, "intersectTriangle");
    const plain = hits();
    const before = lookedAt.mock.calls.length;
    lookedAt.mockClear();
    raycastInRuns(mesh);
    expect(hits()).toEqual(plain);
    // Two empty lists would be equal too, so the rays must really hit something.
    expect(plain.flat().length).toBeGreaterThan(20);
    expect(lookedAt.mock.calls.length).toBeLessThan(before / 4);
    // A range left on the last run would draw only that piece of the mesh.
    expect(geometry.drawRange).toEqual({ start: 0, count: Number.POSITIVE_INFINITY });
  },
);
