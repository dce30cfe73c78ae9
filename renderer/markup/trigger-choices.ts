/**
 * Makes the buttons for trigger presets and trigger modes from two tables. Both preset lists come
 * from the same data and differ only in their CSS class. Each entry of `TRIGGER_CHOICES` is a
 * function that returns HTML when called.
 */
const PRESETS = [
  ["Hairline", "0.8", "0.2"],
  ["Balanced", "1.5", "0.5"],
  ["Stable", "2.2", "0.8"],
] as const;

const MODES = [
  [0, "Normal"],
  [12, "Single RT"],
  [13, "Dual RT"],
] as const;

/**
 * The numbers are strings so that the text and the data attributes show them exactly as written in
 * the table.
 */
function presets(className: string): string {
  return PRESETS.map(
    ([name, travel, distance]) =>
      `<button type="button" class="${className}" data-travel-mm="${travel}" data-reset-mm="${distance}">
  ${name} <small>${travel} / ${distance}</small>
</button>`,
  ).join("\n");
}

/** Choices that the trigger panel and the tuner next to the key both have. */
export const TRIGGER_CHOICES = {
  "trigger-presets": () => presets("trigger-preset"),
  "tuner-presets": () => presets("trigger-tune-preset"),
  "trigger-modes": () =>
    MODES.map(
      ([mode, name]) =>
        `<button type="button" class="trigger-mode-choice" role="radio" aria-checked="false" data-trigger-mode="${mode}">${name}</button>`,
    ).join("\n"),
};
