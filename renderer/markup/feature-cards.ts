import { FEATURE_SCENES } from "./feature-scenes";

const CARDS = [
  [
    "trigger",
    "zap",
    "Rapid Trigger",
    "Tune every press.",
    "See live travel and tune actuation down to 0.1 mm.",
  ],
  ["lighting", "sun", "Per-key lighting", "Light it your way.", "Pick a color. Apply it to any key."],
  ["gamepad", "gamepad-2", "Gamepad", "Analog becomes input.", "Map travel to sticks and triggers."],
  [
    "typing",
    "text-cursor-input",
    "Typing test",
    "Practice with pressure.",
    "Track speed, accuracy and switch travel.",
  ],
  [
    "profiles",
    "user-round",
    "Profiles",
    "Your setups, one click away.",
    "Save a board for work, play, or both.",
  ],
  ["cleanup", "sparkles", "Clean up mode", "Pause every key.", "Clean safely while the board stays powered."],
  [
    "keymap",
    "keyboard",
    "Keymap + 3D",
    "Every layer, exactly yours.",
    "Remap on a board that looks like your board.",
  ],
] as const;

/** The feature showcase of the landing page: each card is a strip until it opens. */
export function featureCards(): string {
  return CARDS.map(
    (
      [name, icon, kicker, title, line],
      place,
    ) => `<article class="feature-card feature-card--${name}${place ? "" : " is-feature-active"}">
  <div class="feature-strip" aria-hidden="true"><!-- icon ${icon} --><span>${title}</span></div>
  <div class="feature-open">
    <div class="feature-scene" aria-hidden="true">${FEATURE_SCENES[name]?.() ?? ""}</div>
    <p class="feature-kicker">${kicker}</p>
    <h3>${title}</h3>
    <p>${line}</p>
  </div>
</article>`,
  ).join("\n");
}
