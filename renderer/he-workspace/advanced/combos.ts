/*
 * Binds one key to a chord built from up to three selects. The chosen codes become library keys,
 * which must pass a validity check before the keyboard is touched. The write then runs inside
 * bindKeysVerified: its callback sends the combo and returns the codes for the page's key map. The
 * result decides whether the active profile is saved.
 */
import type { Studio } from "../../core/page";
import { comboKeysInvalidReason } from "../../devices/he-keyboard/advanced-remaps";
import { hidCodeOf } from "../../devices/he-keyboard/numbers";
import { findKeyByCode } from "../keys/library";
import { toSdkKey } from "../keys/sdk-keys";
import { COMBO } from "./bindings";
import { bindingTarget } from "./target";

export interface Combos {
  /** Makes the selected key press the chosen keys together. */
  applyComboKey(): Promise<boolean>;
}

export function createCombos(studio: Studio): Combos {
  const { state, dom, page } = studio;

  return {
    async applyComboKey() {
      const target = bindingTarget(studio, "Combo skipped", "Select one key first.");
      if (!target) return false;
      const codes = [dom.comboKey1, dom.comboKey2, dom.comboKey3].map(({ value }) => value);
      // A code without a library key drops out and later ones move up: if the second finds
      // nothing, the third becomes the second key.
      const keys = codes.flatMap((code) => findKeyByCode(state, code) ?? []);
      const reason = comboKeysInvalidReason(keys);
      if (reason) {
        page.core.log("Combo skipped", reason);
        return false;
      }

      const { key, layer } = target;
      const name = keys.map((key) => key.name || key.code).join("+");
      // Places without a key become 0, so a combo of two keys fills hidCode and code3 and leaves
      // code4 at 0.
      const [hidCode = 0, code3 = 0, code4 = 0] = keys.map(hidCodeOf);
      const bound = await page.keymap.bindKeysVerified("Combo key", layer, async (manager) => {
        const sdk = page.core.sdkExports();
        await manager.setComboKey({
          keyIndex: key.index,
          keys: keys.map((key) => toSdkKey(sdk, key)),
          layer,
        });
        return [{ index: key.index, mapping: { code1: COMBO, hidCode, code3, code4, name } }];
      });
      page.heWorkspace.renderKeyboard();
      if (bound) page.profiles?.saveActiveProfile();
      return bound;
    },
  };
}
