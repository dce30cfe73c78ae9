import { familyForModel, isMechanicalFamily } from "../../peripherals";
import type { MechanicalController } from "../core/controllers";

export interface MechanicalLoading {
  /**
   * Brings what drives a mechanical keyboard's pages. To be awaited before such a model comes on the page; fails when
   * its file can't be had.
   */
  ensureControllerForModel(modelKey: string): Promise<void>;
  mechanicalController(): MechanicalController | undefined;
}

/** Most people have no such keyboard, so its controller comes with the first one. */
export function createMechanicalLoading(load: () => Promise<MechanicalController>): MechanicalLoading {
  let controller: MechanicalController | undefined;
  let loading: Promise<void> | null = null;

  return {
    mechanicalController: () => controller,

    async ensureControllerForModel(modelKey) {
      if (controller || !isMechanicalFamily(familyForModel(modelKey))) return;
      loading ??= load()
        .then((loaded) => {
          controller = loaded;
        })
        .finally(() => {
          loading = null;
        });
      await loading;
    },
  };
}
