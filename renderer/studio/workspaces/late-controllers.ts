import { familyForModel, isMechanicalFamily } from "../../registry";
import type { FeatureControllers } from "../core/controllers";

/** Most people don't have all kinds of devices, so these come with the first one of theirs. */
type Late = Pick<FeatureControllers, "gamepad" | "headset" | "mechanical" | "mouse">;

export interface LateControllers {
  /**
   * Brings what drives the model's pages. To be awaited before such a model comes on the page or is connected; fails
   * when its file can't be had.
   */
  ensureControllerForModel(modelKey: string): Promise<void>;
  readonly controllers: Readonly<Partial<Late>>;
}

function controllerOf(modelKey: string): keyof Late | null {
  const family = familyForModel(modelKey);
  if (isMechanicalFamily(family)) return "mechanical";
  if (family === "headset") return "headset";
  if (family === "he-keyboard") return "gamepad";
  return family === "tormak-mouse" ? "mouse" : null;
}

export function createLateControllers(
  load: { [Name in keyof Late]: () => Promise<Late[Name]> },
): LateControllers {
  const controllers: Partial<Late> = {};
  const loading = new Map<keyof Late, Promise<unknown>>();

  return {
    controllers,

    async ensureControllerForModel(modelKey) {
      const name = controllerOf(modelKey);
      if (!name || controllers[name]) return;
      const running =
        loading.get(name) ??
        load[name]()
          .then((controller) => Object.assign(controllers, { [name]: controller }))
          .finally(() => loading.delete(name));
      loading.set(name, running);
      await running;
    },
  };
}
