/*
 * Checks that a port passes reads and writes on to its source for the listed keys only, and that
 * it refuses a repeated key.
 */
import { expect, test } from "vitest";
import { createStatePort } from "./state-port";

test("a port reads and writes its own fields of the state, and no others", () => {
  const state = { layer: "default", selected: new Set<number>(), secret: 1 };
  const port = createStatePort(state, ["selected", "layer"]);
  expect(Object.keys(port)).toEqual(["selected", "layer"]);
  state.layer = "fn";
  expect(port.layer).toBe("fn");
  port.layer = "default";
  port.selected.add(3);
  expect(state).toMatchObject({ layer: "default", selected: new Set([3]) });

  // The cast lets the test use keys that the port's type forbids.
  const anything = port as unknown as Record<string, unknown>;
  expect(anything.secret).toBeUndefined();
  // The port is sealed, so strict mode throws when a property is added or deleted.
  expect(() => {
    anything.secret = 2;
  }).toThrow(TypeError);
  expect(() => delete anything.layer).toThrow(TypeError);
  expect(state).toMatchObject({ secret: 1, layer: "default" });
});

test("a port can't have the same key twice", () => {
  expect(() => createStatePort({ a: 1 }, ["a", "a"])).toThrow(TypeError);
});
