/*
 * Reads and writes SOCD rules in two pages of ten four-byte records, and switches the feature on
 * and off. A null rule stands for an unused slot and is sent as four zeros.
 */
import type { SocdRule } from "../settings";
import { type Commands, exactly, records, within } from "./command";

const RULES_A_PAGE = 10;
const RULE = 4;
const LAST_MODE = 3;

export const socd: Commands = {
  128: {
    run: ({ settings: { socd } }) => ({
      pages: [0, 1].map((page) => rulesOf(socd.rules, page).flatMap(ruleBytes)),
    }),
  },
  129: { run: ({ settings }) => [Number(settings.socd.on)] },
  0: {
    takes: exactly(RULES_A_PAGE * RULE),
    run: ({ settings }, data, page) => {
      // Parsing and the page check come before the splice, so a throw leaves the rules as they
      // were. Page 1 replaces entries 10 to 19 with as many new ones, which keeps the other page's
      // positions.
      const rules = records(data, RULE).map(parseRule);
      within(page, 0, 1, "SOCD page");
      settings.socd.rules.splice(page * RULES_A_PAGE, RULES_A_PAGE, ...rules);
    },
  },
  1: {
    takes: exactly(1),
    run: ({ settings }, [on]) => {
      settings.socd.on = within(on, 0, 1, "SOCD power") === 1;
    },
  },
};

function rulesOf(rules: readonly (SocdRule | null)[], page: number): readonly (SocdRule | null)[] {
  return rules.slice(page * RULES_A_PAGE, (page + 1) * RULES_A_PAGE);
}

function ruleBytes(rule: SocdRule | null): number[] {
  return rule ? [1, rule.mode, ...rule.keys] : [0, 0, 0, 0];
}

function parseRule([used, mode, key1 = 0, key2 = 0]: Uint8Array): SocdRule | null {
  return within(used, 0, 1, "SOCD slot's use") === 0
    ? null
    : { mode: within(mode, 0, LAST_MODE, "SOCD mode"), keys: [key1, key2] };
}
