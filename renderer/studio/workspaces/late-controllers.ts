import type { FeatureControllers } from "../../core/controllers";
import { familyForModel, isMechanicalFamily } from "../../registry";

/** Controllers that load with the first device of their kind, because most users don't have all kinds. */
type Late = Pick<FeatureControllers, "gamepad" | "headset" | "mechanical" | "mouse">;

export interface LateControllers {
  /**
   * Loads the controller and the styles of the model's pages. Await it before the model is shown or connected. Throws if
   * a file can't be loaded.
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
