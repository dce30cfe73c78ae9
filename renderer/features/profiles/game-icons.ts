/** The games that a profile can stand for. Each has its picture among the page's assets. */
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

/** The member under which a profile's game icon travels in its cloud copy. */
export const PROFILE_AVATAR_PRESET_PAYLOAD_KEY = "_ov_profile_avatar_preset";

/** The id of a game icon, or nothing. Whatever reads a stored or downloaded one passes it through here. */
export function normalizedProfileAvatarPreset(value: unknown): string {
  const id = String(value ?? "").trim();
  return GAME_PROFILE_ICON_BY_ID.has(id) ? id : "";
}
