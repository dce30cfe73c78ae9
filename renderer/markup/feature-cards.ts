/** Cards of the landing page: file name of the picture, icon of the strip, and texts. */
const CARDS = [
  {
    name: "trigger",
    picture: "live-depth",
    icon: "zap",
    kicker: "Rapid Trigger",
    title: "Tune every press.",
    line: "See live travel and tune actuation down to 0.1 mm.",
  },
  {
    name: "lighting",
    picture: "per-key-lighting",
    icon: "sun",
    kicker: "Per-key lighting",
    title: "Light it your way.",
    line: "Pick a color. Apply it to any key.",
  },
  {
    name: "gamepad",
    picture: "gamepad",
    icon: "gamepad-2",
    kicker: "Gamepad",
    title: "Analog becomes input.",
    line: "Map travel to sticks and triggers.",
  },
  {
    name: "typing",
    picture: "typing-test",
    icon: "text-cursor-input",
    kicker: "Typing test",
    title: "Practice with pressure.",
    line: "Track speed, accuracy and switch travel.",
  },
  {
    name: "profiles",
    picture: "profiles",
    icon: "user-round",
    kicker: "Profiles",
    title: "Your setups, one click away.",
    line: "Save a board for work, play, or both.",
  },
  {
    name: "cleanup",
    picture: "cleanup-mode",
    icon: "sparkles",
    kicker: "Clean up mode",
    title: "Pause every key.",
    line: "Clean safely while the board stays powered.",
  },
  {
    name: "keymap",
    picture: "keymap",
    icon: "keyboard",
    kicker: "Keymap + 3D",
    title: "Every layer, exactly yours.",
    line: "Remap on a board that looks like your board.",
  },
] as const;

export type FeaturePicture = (typeof CARDS)[number]["picture"];

/**
 * Size of a picture in pixels of the page, on the widest card. Narrower cards crop it. The files have twice as many
 * pixels.
 */
export const FEATURE_PICTURE_SIZE = { width: 1164, height: 384 } as const;

export function featurePicture(name: FeaturePicture): string {
  return `./assets/feature-showcase/${name}.webp`;
}

/** Returns the feature cards of the landing page. Each card is a strip until it opens. */
export function featureCards(): string {
  const { width, height } = FEATURE_PICTURE_SIZE;
  return CARDS.map(
    (
      { name, picture, icon, kicker, title, line },
      place,
    ) => `<div class="feature-card feature-card--${name}${place ? "" : " is-feature-active"}">
  <div class="feature-strip" aria-hidden="true"><!-- icon ${icon} --><span>${title}</span></div>
  <div class="feature-open">
    <img src="${featurePicture(picture)}" alt="" width="${width}" height="${height}" loading="lazy" />
    <p class="feature-kicker">${kicker}</p>
    <h3>${title}</h3>
    <p>${line}</p>
  </div>
</div>`,
  ).join("\n");
}
