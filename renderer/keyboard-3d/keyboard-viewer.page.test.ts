/*
 * Checks that a failed load is repeated when the user asks for it, but not by the page's routine
 * updates. Both loaders are mocked to fail, and the logged errors show when an attempt is over.
 */
import { Group, TextureLoader } from "three";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { expect, onTestFinished, test, vi } from "vitest";
import { releaseResources } from "./load";
import { modelConfigForLayout } from "./models/model-configs";
import { testViewer } from "./test/viewer";

const LAYOUT = { name: "VE75VIRADU", type: "us", product: "VE75VIRADU", width: 1, height: 1, keys: [] };

test("a model that couldn't be loaded is loaded again when the user chooses a finish", async () => {
  const load = vi.spyOn(GLTFLoader.prototype, "loadAsync").mockRejectedValue(new Error("offline"));
  const report = vi.spyOn(console, "error").mockReturnValue();
  const viewer = testViewer();
  onTestFinished(() => {
    releaseResources(viewer);
    vi.restoreAllMocks();
  });
  viewer.setLayout(LAYOUT);
  viewer.setVisible(true);
  // Waits for the end of the attempt, because setSkin takes another path while a load is running.
  await vi.waitFor(() => expect(report).toHaveBeenCalledTimes(1));
  viewer.setSkin("calvane");
  await vi.waitFor(() => expect(report).toHaveBeenCalledTimes(2));
  // The page passes the finish with every update.
  viewer.setSkin("calvane");
  // The finish is neither new nor a retry, so the count stays at two.
  expect(load).toHaveBeenCalledTimes(2);
  viewer.setSkin("calvane", { retry: true });
  expect(load).toHaveBeenCalledTimes(3);
});

test("a finish whose texture couldn't be loaded can be chosen again", async () => {
  const load = vi.spyOn(TextureLoader.prototype, "loadAsync").mockRejectedValue(new Event("error"));
  const report = vi.spyOn(console, "error").mockReturnValue();
  onTestFinished(() => void vi.restoreAllMocks());
  const viewer = testViewer();
  // Sets by hand what a finished load would leave behind, so that setSkin goes straight to
  // applying the finish. The empty group suffices because the texture fails before any material is
  // styled.
  viewer.layout = LAYOUT;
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
