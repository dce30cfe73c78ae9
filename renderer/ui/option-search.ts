/** Names of the Print Screen key on keyboards. Users may type any of them. */
const PRINT_SCREEN_ALIASES = "prtsc prtscn printscr printscreen";

export interface SearchableOption {
  text: string;
  value: string;
  disabled: boolean;
}

/**
 * Returns the option that matches the typed text: one that equals it, or else one that begins with it, or else one that
 * contains it.
 */
export function findTypedOption<Option extends SearchableOption>(
  options: readonly Option[],
  typed: string,
): Option | undefined {
  const query = normalize(typed);
  if (!query) return undefined;
  const candidates = options
    .filter((option) => !option.disabled)
    .map((option) => ({ option, words: searchWords(option) }));
  const match =
    candidates.find(({ option }) => normalize(option.text) === query) ??
    candidates.find(({ words }) => words.some((word) => word.startsWith(query))) ??
    candidates.find(({ words }) => words.join(" ").includes(query));
  return match?.option;
}

/**
 * Returns the next option after `start` that can be chosen, wrapping around. `start` is -1 if no option is
 * marked.
 */
export function findEnabledOption<Option extends { disabled: boolean }>(
  options: readonly Option[],
  start: number,
  direction: 1 | -1,
): Option | undefined {
  const count = options.length;
  let index = start >= 0 && start < count ? start : direction === 1 ? -1 : count;
  for (let step = 0; step < count; step++) {
    index = (index + direction + count) % count;
    if (!options[index]?.disabled) return options[index];
  }
  return undefined;
}

function searchWords({ text, value }: SearchableOption): string[] {
  const word = normalize(`${text} ${value}`);
  const printScreen = word.includes("prtsc") || word.includes("printscreen");
  return printScreen ? [word, ...PRINT_SCREEN_ALIASES.split(" ")] : [word];
}

function normalize(text: string): string {
  return text.toLowerCase().replace(/[^a-z0-9]+/g, "");
}
