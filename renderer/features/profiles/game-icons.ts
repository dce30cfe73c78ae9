/** Games that a profile can be for. Each has a picture in the page's assets. */
export const GAME_PROFILE_ICONS = Object.freeze(
  [
    { id: "league-of-legends", label: "League of Legends" },
    { id: "counter-strike-2", label: "Counter-Strike 2" },
    { id: "valorant", label: "VALORANT" },
    { id: "dota-2", label: "Dota 2" },
    { id: "fortnite", label: "Fortnite" },
    { id: "overwatch-2", label: "Overwatch 2" },
    { id: "rainbow-six-siege", label: "Rainbow Six Siege" },
    { id: "rocket-league", label: "Rocket League" },
    { id: "apex-legends", label: "Apex Legends" },
    { id: "pubg-battlegrounds", label: "PUBG: Battlegrounds" },
    { id: "warzone", label: "Call of Duty: Warzone" },
    { id: "marvel-rivals", label: "Marvel Rivals" },
    { id: "deadlock", label: "Deadlock" },
    { id: "starcraft-2", label: "StarCraft II" },
  ].map((icon) => Object.freeze({ ...icon, src: `./assets/profile-icons/games/${icon.id}.webp` })),
);

export type GameProfileIcon = (typeof GAME_PROFILE_ICONS)[number];

export const GAME_PROFILE_ICON_BY_ID: ReadonlyMap<string, GameProfileIcon> = new Map(
  GAME_PROFILE_ICONS.map((icon) => [icon.id, icon]),
);

/** Name of the member with a profile's game icon in its cloud copy. */
export const PROFILE_AVATAR_PRESET_PAYLOAD_KEY = "_ov_profile_avatar_preset";

/** Returns the id of a game icon, or "". Use it for every id that was stored or downloaded. */
export function normalizedProfileAvatarPreset(value: unknown): string {
  const id = String(value ?? "").trim();
  return GAME_PROFILE_ICON_BY_ID.has(id) ? id : "";
}
