import { Group, TextureLoader } from "three";
import { expect, onTestFinished, test, vi } from "vitest";
import { modelConfigForLayout } from "./models/model-configs";
import { testViewer } from "./test/viewer";

test("a finish whose texture couldn't be loaded can be chosen again", async () => {
  const load = vi.spyOn(TextureLoader.prototype, "loadAsync").mockRejectedValue(new Event("error"));
  const report = vi.spyOn(console, "error").mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  const viewer = testViewer();
  viewer.layout = { name: "VE75VIRADU", type: "us", product: "VE75VIRADU", width: 1, height: 1, keys: [] };
  viewer.modelConfig = modelConfigForLayout(viewer.layout) ?? null;
  viewer.model = new Group();
  viewer.ready = true;

  viewer.setSkin("calvane");
  await vi.waitFor(() => expect(report).toHaveBeenCalledTimes(1));
  // The page passes the finish with every update. That doesn't mean that the user chose it.
  viewer.setSkin("calvane");
  expect(load).toHaveBeenCalledTimes(1);
  viewer.setSkin("calvane", { retry: true });
  await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(2));
});
