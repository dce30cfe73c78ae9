/*
 * Turns a keyboard's configuration into the demands that its model file must meet. `keyboardNames`
 * collects plain names of nodes and materials, and its `further` callback runs the checks that
 * need the document itself: cap positions, room for the light and name patterns. These checks
 * return messages, and an empty list means no fault. The position and light checks share
 * `keycaps`, so they agree on which nodes are caps.
 */
import type { Document, Node } from "@gltf-transform/core";
import { getBounds } from "@gltf-transform/core";
import { pairKeycaps } from "../../../renderer/keyboard-3d/keycap-pairs";
import type { KeyboardModelConfig } from "../../../renderer/keyboard-3d/models/model-config";
import { layoutFile } from "../../layouts/layout-file";
import { LAYOUT_MODELS } from "../../layouts/models";
import { loadedName, type ModelNames } from "../check";

/** Largest distance in meters between the center of a key and that of its cap. */
const NEAR = 0.002;

/**
 * Returns the names that the 3D view looks up in a model file for one finish. `config` is the finish's own
 * configuration.
 */
export function keyboardNames(config: KeyboardModelConfig, skin: string): ModelNames {
  // A finish without an entry adds no textures or materials to the list.
  const { textures, materials } = config.skins[skin] ?? {};
  const isolated = config.isolatedMaterialNames ?? {};
  // These names come from the configuration itself, so the file needn't contain them. They are
  // filtered out of `materials` below.
  const made = Object.values(isolated);
  return {
    nodes: [
      config.keycapGroupName,
      config.knobObjectName,
      config.rgb?.clipObjectName,
      config.interiorLiner?.referenceObjectName,
      ...(config.hiddenObjectNames ?? []),
    ].filter((name) => name !== undefined),
    single: [config.accentLight?.objectName, ...Object.keys(isolated)].filter((name) => name !== undefined),
    materials: [textures, materials, config.refraction?.materials]
      .flatMap((record) => Object.keys(record ?? {}))
      .filter((name) => !made.includes(name)),
    further: (document) => [
      ...keycapFaults(document, config),
      ...lightFaults(document, config),
      ...legendFaults(document, config),
    ],
  };
}

/** Returns keys of the layout without a cap at their position. */
function keycapFaults(document: Document, config: KeyboardModelConfig): string[] {
  const layout = LAYOUT_MODELS.find(({ key }) => key === config.layoutName);
  if (!layout) return [`no layout is called "${config.layoutName}"`];
  // The knob has no keycap, so its key must go before the counts are compared.
  const keys = layoutFile(layout)
    .keys.map(({ code, x, y, width, height }) => ({
      code,
      x: Number(x),
      y: Number(y),
      width: Number(width),
      height: Number(height),
    }))
    .filter(({ code }) => code !== (config.knobKeyCode ?? "RotaryKnob"));
  // Keeps both the node's origin and the center of its bounds. The distance check below uses the
  // center, which doesn't depend on where the origin is.
  const caps = keycaps(document, config).map((node) => {
    const { min, max } = getBounds(node);
    const [x, , z] = node.getWorldTranslation();
    return { x, z, middleX: (min[0] + max[0]) / 2, middleZ: (min[2] + max[2]) / 2 };
  });
  // Pairing needs equal counts. With a cap missing, wrong pairs would only add misleading
  // messages.
  if (caps.length !== keys.length) return [`${caps.length} keycaps for ${keys.length} keys`];
  const [left, top] = [Math.min(...keys.map((key) => key.x)), Math.min(...keys.map((key) => key.y))];
  const right = Math.max(...keys.map((key) => key.x + key.width));
  const bottom = Math.max(...keys.map((key) => key.y + key.height));
  return pairKeycaps(keys, caps, config.mapKeysByPosition ?? false)
    .filter(([key, cap]) => {
      // A layout pixel is 0.0005 m, and the origin is the middle of all keys. If the keys span 0
      // to 570 pixels, a key at 0 with a width of 38 has its center at (19 - 285) * 0.0005 =
      // -0.133 m. A neighbor's cap would be 0.019 m away, far more than `NEAR`.
      const x = (key.x + key.width / 2 - (left + right) / 2) * 0.0005;
      const z = (key.y + key.height / 2 - (top + bottom) / 2) * 0.0005;
      return Math.hypot(cap.middleX - x, cap.middleZ - z) > NEAR;
    })
    .map(([{ code }]) => `${code} gets another key's cap`);
}

/** Checks the case. It limits the light under the keys and must not push it sideways or below the caps. */
function lightFaults(document: Document, config: KeyboardModelConfig): string[] {
  const { clipObjectName = "", clipInset = 0, clipBelowTop = 0 } = config.rgb ?? {};
  const clip = document
    .getRoot()
    .listNodes()
    .find((node) => loadedName(node) === clipObjectName);
  // `keyboardNames` lists this node too, so its absence is reported there and not twice.
  if (!clip) return [];
  const room = getBounds(clip);
  const caps = keycaps(document, config).map((node) => getBounds(node));
  // Axes 0 and 2 are the horizontal ones. Each cap must stay `clipInset` away from the edges of
  // the clip's bounds.
  const inside = caps.every(({ min, max }) =>
    [0, 2].every(
      (axis) =>
        (min[axis] ?? 0) >= (room.min[axis] ?? 0) + clipInset &&
        (max[axis] ?? 0) <= (room.max[axis] ?? 0) - clipInset,
    ),
  );
  // This is the underside of the highest cap. The light's upper limit must be above it. Without
  // caps it is -Infinity and both checks pass, but `keycapFaults` then reports the count.
  const foot = Math.max(...caps.map(({ min }) => min[1]));
  return [
    ...(inside ? [] : [`"${clipObjectName}" doesn't enclose the keycaps`]),
    ...(room.max[1] - clipBelowTop > foot
      ? []
      : [`"${clipObjectName}" is too low for the light under the keys`]),
  ];
}

function keycaps(document: Document, config: KeyboardModelConfig): Node[] {
  const group = document
    .getRoot()
    .listNodes()
    .find((node) => loadedName(node) === config.keycapGroupName);
  // Only direct children count, so parts nested in a cap, such as a lid, aren't taken for caps. A
  // missing group gives an empty list.
  return (group?.listChildren() ?? []).filter((node) => {
    const name = loadedName(node);
    return !config.hiddenObjectNames?.includes(name) && (config.keycapObjectPattern?.test(name) ?? true);
  });
}

function legendFaults(
  document: Document,
  { authoredLegends, keycapDecalUvBounds }: KeyboardModelConfig,
): string[] {
  const nodes = document.getRoot().listNodes().map(loadedName);
  const materials = document
    .getRoot()
    .listMaterials()
    .map((material) => material.getName());
  // A pattern that the configuration doesn't set is skipped. For the others, a single matching
  // name is enough.
  return [
    [authoredLegends?.objectNamePattern, nodes, "node"] as const,
    [authoredLegends?.materialNamePattern, materials, "material"] as const,
    [keycapDecalUvBounds?.materialNamePattern, materials, "material"] as const,
  ]
    .filter(([pattern, names]) => pattern && !names.some((name) => pattern.test(name)))
    .map(([pattern, , kind]) => `no ${kind} matches ${pattern}`);
}
