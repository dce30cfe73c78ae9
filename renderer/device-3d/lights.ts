import { DirectionalLight } from "three";

/** Returns a light that shines from a point towards the model. */
export function directionalLight(
  color: number,
  intensity: number,
  place: [number, number, number],
): DirectionalLight {
  const light = new DirectionalLight(color, intensity);
  light.position.set(...place);
  return light;
}
