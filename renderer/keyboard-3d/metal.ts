import type { ModelMaterial } from "./keycap-materials";

const LEAST_METALNESS = 0.3;
const MOST_ROUGHNESS = 0.5;

type Vector = readonly [x: number, y: number, z: number];

/** Panels of light around the keyboard: brightness, center and two half sides, in meters. */
const PANELS: readonly (readonly [power: number, center: Vector, across: Vector, along: Vector])[] = [
  [5, [-0.2, 0.4, -0.2], [0.15, 0, 0.08], [-0.08, 0, 0.15]], // above the far left corner
  [1.6, [0, 0.16, 0.5], [0.3, 0, 0], [0, 0.1, 0]], // in front
  [1.2, [-0.5, 0.12, 0], [0, 0, 0.2], [0, 0.14, 0]], // on the left
];

/**
 * Lets metal reflect a small studio, without which it looks like gray plastic. Reflections depend on the position: an
 * environment map would give a flat frame a single color, because the camera sees all of it from the same direction.
 */
export function reflectStudio(material: ModelMaterial): void {
  const { metalness = 0, roughness = 1 } = material;
  if (metalness < LEAST_METALNESS || roughness > MOST_ROUGHNESS) return;
  material.onBeforeCompile = (shader) => {
    shader.fragmentShader = shader.fragmentShader
      .replace("void main() {", `${PANEL_LIGHT}\nvoid main() {`)
      .replace("#include <lights_fragment_end>", `#include <lights_fragment_end>\n${REFLECTION}`);
  };
}

const PANEL_LIGHT = `
float panelLight(vec3 from, vec3 ray, vec3 center, vec3 across, vec3 along, float blur) {
  vec3 front = cross(across, along);
  float away = dot(center - from, front) / dot(ray, front);
  if (!(away > 0.0 && away < 5.0)) return 0.0;
  vec3 spot = from + away * ray - center;
  vec2 place = abs(vec2(dot(spot, across) / dot(across, across), dot(spot, along) / dot(along, along)));
  vec2 lit = 1.0 - smoothstep(1.0 - blur, 1.0 + blur, place);
  return lit.x * lit.y;
}`;

const vec3 = (vector: Vector) => `vec3(${vector.map((value) => value.toFixed(3))})`;

/** Adds the panels' light, and a little from the table below for sides that face it. */
const REFLECTION = `{
  vec3 ray = inverseTransformDirection(reflect(-geometryViewDir, geometryNormal), viewMatrix);
  vec3 from = cameraPosition + (vec4(-vViewPosition, 0.0) * viewMatrix).xyz;
  float blur = 0.1 + material.roughness;
  float studio = 0.7 * smoothstep(-0.4, 0.6, -ray.y);
  ${PANELS.map(([power, ...panel]) => `studio += ${power.toFixed(1)} * panelLight(from, ray, ${panel.map(vec3)}, blur);`).join("\n  ")}
  reflectedLight.indirectSpecular += studio * material.specularColorBlended;
}`;
