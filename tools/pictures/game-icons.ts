import { webpTexture } from "../models/texture";

interface GameIcon {
  readonly tile: string;
  /** Shapes on a grid of 48 by 48. They are in the ink color unless they set their own. */
  readonly shapes: string;
}

const INK = "#fbf8f2";
const line = (path: string, width = 3.4) =>
  `<path d="${path}" fill="none" stroke="${INK}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
const filled = (path: string, opacity = 1) => `<path d="${path}" fill="${INK}" fill-opacity="${opacity}"/>`;
const ring = (x: number, y: number, radius: number, width = 3.4) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="none" stroke="${INK}" stroke-width="${width}"/>`;
const dot = (x: number, y: number, radius: number, opacity = 1) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${INK}" fill-opacity="${opacity}"/>`;

/** Icons for the games that a profile can be for. They show what players do in the game, not how it is sold. */
const GAME_ICONS: Readonly<Record<string, GameIcon>> = {
  // Three lanes between two bases.
  "league-of-legends": {
    tile: "#1f5f7a",
    shapes: `${line("M13 35V13h22M13 35h22V13M13 35 35 13")}${dot(13, 35, 5)}${dot(35, 13, 5)}`,
  },
  // A crosshair on its target.
  "counter-strike-2": {
    tile: "#a8482f",
    shapes: `${ring(24, 24, 9.5)}${line("M24 7v9M24 32v9M7 24h9M32 24h9")}${dot(24, 24, 2)}`,
  },
  // Smoke that blocks a path.
  valorant: {
    tile: "#a84a7c",
    shapes: `${dot(16, 28, 9, 0.62)}${dot(32, 28, 9, 0.62)}${dot(24, 19, 9.5)}${line("M9 40h30", 3)}`,
  },
  // An eye that watches the map.
  "dota-2": {
    tile: "#7a5636",
    shapes: `${line("M24 28v13M18 41h12")}${line("M8 18c8-11 24-11 32 0-8 11-24 11-32 0z")}${dot(24, 18, 4)}`,
  },
  // A ramp built against a wall.
  fortnite: {
    tile: "#6a4bc4",
    shapes: `${filled("M9 39v-7h7v-7h7v-7h7v21z")}${line("M37 9v28", 4)}`,
  },
  // A cart that the team escorts.
  "overwatch-2": {
    tile: "#4478a8",
    shapes: `${filled("M9 16h22a3 3 0 0 1 3 3v11H6V19a3 3 0 0 1 3-3z")}${dot(13, 34, 4)}${dot(27, 34, 4)}${line("M38 17l5 6-5 6")}`,
  },
  // A breach in a wall.
  "rainbow-six-siege": {
    tile: "#3d4a57",
    shapes: `${filled("M8 9h14v7H8zM26 9h14v7H26zM8 20h7l3 7H8zM40 20h-8l-2 7h10zM8 31h9l-2 8H8zM40 31H30l3 8h7z")}`,
  },
  // A ball with its trail.
  "rocket-league": {
    tile: "#1d6fc2",
    shapes: `${ring(30, 19, 10)}${filled("M30 14l5 3.6-1.9 5.9h-6.2L25 17.6z")}${line("M17 25 8 34M21 31l-7 7M14 19l-5 5")}`,
  },
  // Three players who dive together.
  "apex-legends": {
    tile: "#8f3f58",
    shapes: `${line("M17 27l7 11 7-11", 4)}${line("M7 14l6 9.5 6-9.5M29 14l6 9.5 6-9.5", 3.4)}${line("M24 9v11", 2.6)}`,
  },
  // A crate on its parachute.
  "pubg-battlegrounds": {
    tile: "#b3742a",
    shapes: `${filled("M8 21a16 13 0 0 1 32 0c-3-2.4-7.6-2.4-10.7 0-3-2.4-7.6-2.4-10.6 0-3.1-2.4-7.7-2.4-10.7 0z")}${line("M9 22l11 9M39 22l-11 9M24 22v8", 2)}${filled("M18 30h12v10H18z")}`,
  },
  // The closing circle.
  warzone: {
    tile: "#4c6b3c",
    shapes: `${ring(24, 24, 16, 2.6)}${ring(26, 22, 8.5, 4)}${dot(26, 22, 2.6)}`,
  },
  // An explosion.
  "marvel-rivals": {
    tile: "#d4a414",
    shapes: `${filled("M24 5l4.3 9.4 9.3-4.6-2.4 10.1L44 24l-8.8 4.1 2.4 10.1-9.3-4.6L24 43l-4.3-9.4-9.3 4.6 2.4-10.1L4 24l8.8-4.1-2.4-10.1 9.3 4.6z")}<path d="M26.5 14 17 26h6l-1.5 9L31 23h-6z" fill="#d4a414"/>`,
  },
  // A lock.
  deadlock: {
    tile: "#2f7a63",
    shapes: `${line("M16 22v-5a8 8 0 0 1 16 0v5", 4)}${filled("M13 21h22a2 2 0 0 1 2 2v15a2 2 0 0 1-2 2H13a2 2 0 0 1-2-2V23a2 2 0 0 1 2-2z")}<path d="M24 26a3.2 3.2 0 0 1 1.8 5.8L27 36h-6l1.2-4.2A3.2 3.2 0 0 1 24 26z" fill="#2f7a63"/>`,
  },
  // Crystals to mine.
  "starcraft-2": {
    tile: "#2b4fa3",
    shapes: `${filled("M24 6l6 9v20l-6 5-6-5V15z")}${filled("M14 19v15l2 4-7-4v-9zM34 15v19l-2 4 8-5V23z", 0.62)}`,
  },
};

/** Returns every icon with its path, as the studio's page uses it. */
export function gameIcons(): Promise<(readonly [path: string, picture: Uint8Array])[]> {
  return Promise.all(
    Object.entries(GAME_ICONS).map(async ([id, { tile, shapes }]) => {
      const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="192" height="192" viewBox="0 0 48 48"><rect width="48" height="48" fill="${tile}"/>${shapes}</svg>`;
      return [`./assets/profile-icons/games/${id}.webp`, await webpTexture(drawing)] as const;
    }),
  );
}
