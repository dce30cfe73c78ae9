/*
 * Tests that applying a finish changes the materials of a small model completely, or not at all. A
 * hand-made viewer wears one finish after another, and snapshots of its two materials are
 * compared. The cases are a normal change, two quick changes, and a picture that fails to load.
 */
import { BoxGeometry, Color, Group, Mesh, MeshStandardMaterial, Texture, TextureLoader } from "three";
import { expect, test, vi } from "vitest";
import { applySkin } from "./finishes";
import { cloneKeycapMaterial, keycapBase } from "./keycap-materials";
import type { KeyboardModelConfig } from "./models/model-config";
import type { ViewerState } from "./viewer-state";

/**
 * "red" sets many properties, "blue" only a color and "plain" none, so anything left over from an
 * earlier finish becomes visible.
 */
const config: KeyboardModelConfig = {
  layoutName: "TEST",
  label: "Test",
  defaultSkin: "plain",
  skins: {
    plain: { id: "plain", label: "Plain" },
    red: {
      id: "red",
      label: "Red",
      textures: { Cap: "red.webp" },
      materials: { Cap: { color: 0xff0000, emissive: 0x110000, opacity: 0.5, transparent: true } },
    },
    blue: { id: "blue", label: "Blue", materials: { Cap: { color: 0x0000ff } } },
    torn: { id: "torn", label: "Torn", textures: { Cap: "torn.webp" }, materials: { Cap: { color: 0 } } },
  },
};

/** Two meshes with the same material. The second is a keycap with its own copy. */
function dressed() {
  const own = new Texture();
  const cap = new MeshStandardMaterial({ name: "Cap", map: own, color: 0x808080, roughness: 0.4 });
  const copy = cloneKeycapMaterial(cap) as MeshStandardMaterial;
  const picture = new Texture();
  // Only the fields this test needs are filled in, hence the cast. The picture for "red" is
  // already in the cache, so wearing it needs no download.
  const viewer = {
    modelConfig: config,
    skin: "plain",
    skinApplyToken: 0,
    model: new Group().add(...[cap, copy].map((material) => new Mesh(new BoxGeometry(), material))),
    skinTextureCache: new Map([["red.webp", Promise.resolve(picture)]]),
    statusElement: { hidden: true, textContent: "", classList: { toggle() {} } },
    keyRecords: new Map(),
    rgbGlowRecords: [],
    lightingState: { power: 1, foregroundColor: new Color(), backgroundColor: new Color() },
  } as unknown as ViewerState;
  return {
    viewer,
    own,
    picture,
    wear: (skin: string) => {
      viewer.skin = skin;
      return applySkin(viewer);
    },
    // Colors are copied out as numbers, so a snapshot doesn't change when the materials do later.
    looks: () =>
      [cap, copy].map(({ map, color, emissive, opacity, transparent, roughness }) => ({
        map,
        color: color.getHex(),
        emissive: emissive.getHex(),
        opacity,
        transparent,
        roughness,
      })),
    // Reads the glow stored as the keycap's base, which has to follow the finish as well.
    rest: () => keycapBase(copy)?.emissive?.getHex(),
  };
}

test("a finish also changes the keycaps, and the next one replaces all of it", async () => {
  const { wear, looks, rest, picture } = dressed();
  const before = looks();
  await wear("red");
  const red = { map: picture, color: 0xff0000, emissive: 0x110000, opacity: 0.5, transparent: true };
  expect(looks()).toEqual([red, red].map((look) => ({ ...look, roughness: 0.4 })));
  expect(rest()).toBe(0x110000);
  await wear("blue");
  await wear("plain");
  expect(looks()).toEqual(before);
  expect(rest()).toBe(0);
});

test("if two finishes are chosen quickly, only the second is applied", async () => {
  const { wear, looks, own } = dressed();
  // Both calls start before any promise can continue, so the second choice is made while the first
  // is still pending.
  await Promise.all([wear("red"), wear("blue")]);
  expect(looks()[0]).toMatchObject({ map: own, color: 0x0000ff, opacity: 1 });
});

test("a finish without its texture reports an error and changes nothing until it can be loaded", async () => {
  const { viewer, wear, looks } = dressed();
  await wear("blue");
  const before = looks();
  const picture = new Texture<HTMLImageElement>();
  // The spy sits on the prototype, so it also catches loaders created elsewhere.
  const load = vi.spyOn(TextureLoader.prototype, "loadAsync");
  load.mockRejectedValueOnce(new Event("error")).mockResolvedValueOnce(picture);
  await wear("torn");
  expect(looks()).toEqual(before);
  expect(viewer.statusElement?.textContent).toBe("Torn skin failed: its picture couldn't be loaded");
  // The same finish is tried again. This works only if the failed load isn't kept for reuse, and
  // success also clears the message.
  await wear("torn");
  expect([looks()[0]?.map, viewer.statusElement?.textContent]).toEqual([picture, ""]);
});
