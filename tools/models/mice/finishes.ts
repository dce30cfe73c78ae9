import type { Surface } from "../gltf";

export type MouseFinish = "black" | "white";

/**
 * Returns the surfaces that all mice share. The viewers' lights are strong, so a white surface must be light gray to
 * show any shading.
 */
export function mouseSurfaces(finish: MouseFinish) {
  const white = finish === "white";
  return {
    Shell: white ? { color: 0xa6a49e, roughness: 0.5 } : { color: 0x1d1d1e, roughness: 0.5 },
    "Side keys": white ? { color: 0x969490, roughness: 0.4 } : { color: 0x121213, roughness: 0.32 },
    Core: { color: 0x0c0c0c, roughness: 0.85 },
    Base: white ? { color: 0x8f8d88, roughness: 0.7 } : { color: 0x161617, roughness: 0.75 },
    Feet: white ? { color: 0x2a2a2a, roughness: 0.45 } : { color: 0x8c8c8a, roughness: 0.4 },
    Glass: { color: 0x050506, roughness: 0.12 },
    Key: white ? { color: 0x2c2c2d, roughness: 0.5 } : { color: 0x77777a, roughness: 0.45 },
    Rubber: { color: 0x131313, roughness: 0.85 },
    Metal: { color: 0x8d8d90, roughness: 0.32, metalness: 0.35 },
    Print: white ? { color: 0x5f5d59, roughness: 0.6 } : { color: 0x6c6c6c, roughness: 0.6 },
    /** A small light that is on. */
    Lamp: { color: 0x8a8a88, roughness: 0.35, glow: 0xff5a1f },
  } satisfies Record<string, Surface>;
}
