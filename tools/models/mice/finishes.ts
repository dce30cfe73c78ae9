import type { Surface } from "../gltf";

export type MouseFinish = "black" | "white";

/**
 * Returns the surfaces that all mice share. The viewers' lights are strong, so a white surface must be light gray to
 * show any shading.
 */
export function mouseSurfaces(finish: MouseFinish) {
  const white = finish === "white";
  return {
    Shell: white ? { colour: 0xa6a49e, roughness: 0.5 } : { colour: 0x1d1d1e, roughness: 0.5 },
    "Side keys": white ? { colour: 0x969490, roughness: 0.4 } : { colour: 0x121213, roughness: 0.32 },
    Core: { colour: 0x0c0c0c, roughness: 0.85 },
    Base: white ? { colour: 0x8f8d88, roughness: 0.7 } : { colour: 0x161617, roughness: 0.75 },
    Feet: white ? { colour: 0x2a2a2a, roughness: 0.45 } : { colour: 0x8c8c8a, roughness: 0.4 },
    Glass: { colour: 0x050506, roughness: 0.12 },
    Key: white ? { colour: 0x2c2c2d, roughness: 0.5 } : { colour: 0x77777a, roughness: 0.45 },
    Rubber: { colour: 0x131313, roughness: 0.85 },
    Metal: { colour: 0x8d8d90, roughness: 0.32, metalness: 0.35 },
    Print: white ? { colour: 0x5f5d59, roughness: 0.6 } : { colour: 0x6c6c6c, roughness: 0.6 },
    /** A small light that is on. */
    Lamp: { colour: 0x8a8a88, roughness: 0.35, glow: 0xff5a1f },
  } satisfies Record<string, Surface>;
}
