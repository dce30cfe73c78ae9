/*
 * Turns the definition of a mouse into a model in two steps. mouseParts carves the solids, adds
 * texture positions, prints and the label, and bakes the result, without needing a finish.
 * mouseModel then pairs finished parts with the surfaces of one finish, so the same parts can
 * serve several models.
 */
import type { Model, Part, Surface } from "../gltf";
import type { Place, Point } from "../mesh";
import { baked } from "../sculpt/bake";
import { carved, type Piece } from "../sculpt/pieces";
import { ROOM } from "./blank";
import { type MouseFinish, mouseSurfaces } from "./finishes";
import { type Sticker, stickerPart, stickerSurface } from "./label";

/** Everything that defines a mouse: its parts as solids, its prints and its own surfaces. */
export interface Mouse {
  pieces(): Piece[];
  prints?(): Part[];
  readonly sticker: Pick<Sticker, "name" | "lines"> & { readonly at: number; readonly ground: number };
  surfaces?(finish: MouseFinish): Promise<Record<string, Surface>> | Record<string, Surface>;
  /** Functions that return the texture position of a point, by surface. */
  readonly places?: Readonly<Record<string, (point: Point) => Place>>;
}

export async function mouseParts(mouse: Mouse): Promise<Part[]> {
  const { at, ground } = mouse.sticker;
  const parts = [
    ...(await carved(mouse.pieces(), ROOM)).map((part) => mapped(part, mouse.places ?? {})),
    ...(mouse.prints?.() ?? []),
    stickerPart("Label", at, ground),
  ];
  return baked(parts, ["FEET", "LABEL"]);
}

export async function mouseModel(mouse: Mouse, parts: readonly Part[], finish: MouseFinish): Promise<Model> {
  const surfaces = mouseSurfaces(finish);
  // Later entries win, so a mouse's own surfaces replace shared ones of the same name. The label
  // is still drawn with the shared Base and Print colors.
  return {
    surfaces: {
      ...surfaces,
      Label: await stickerSurface({ ...mouse.sticker, paper: surfaces.Base, ink: surfaces.Print }),
      ...(await mouse.surfaces?.(finish)),
    },
    parts,
  };
}

function mapped(part: Part, places: NonNullable<Mouse["places"]>): Part {
  const meshes = part.meshes?.map(([surface, mesh]) => {
    // A surface without a function keeps its mesh unchanged.
    const place = places[surface];
    return [surface, place ? { ...mesh, places: mesh.points.map(place) } : mesh] as const;
  });
  return { ...part, ...(meshes && { meshes }) };
}
