/*
 * Finds the actions that a key can get, for the short list in the bar and for the panel with its
 * categories. Both start from `remapLibrary` and compare the trimmed, lower-case query with the
 * same search text, so they agree on what matches. They differ without a query: the bar offers
 * recent and popular actions, while the panel follows its chosen category. Nothing is stored here;
 * the results depend on the state passed in.
 */
import type { StudioState } from "../../core/state";
import type { MappedKey } from "../../core/state/keys";
import { getActionLabel } from "../keys/labels";
import { keyIdentity, type LibraryKey, remapLibrary } from "../keys/library";

type Library = Pick<StudioState, "fixedGroups">;
type Recents = Pick<StudioState, "recentRemapCodes">;

/**
 * Apart from `all` and `quick`, which have their own rules, an id must equal a group's name in
 * lower case, or its category stays empty.
 */
export const REMAP_CATEGORIES = [
  { id: "all", label: "All" },
  { id: "quick", label: "Popular" },
  { id: "default", label: "Keyboard" },
  { id: "expand", label: "Function" },
  { id: "special", label: "Special" },
  { id: "keyboardlight", label: "Lighting" },
] as const;

const QUICK_REMAP_CODES: ReadonlySet<string> = new Set(
  `Escape Tab Backspace Enter Space ControlLeft ShiftLeft AltLeft MetaLeft ArrowLeft ArrowUp ArrowRight ArrowDown
  Delete MediaPlayPause MediaTrackPrevious MediaTrackNext AudioVolumeMute AudioVolumeUp AudioVolumeDown BrowserBack
  BrowserForward FullListLight BrightnessAdd BrightnessSub`.split(/\s+/),
);

const GROUP_LABELS: Readonly<Record<string, string>> = {
  default: "Keyboard",
  expand: "Function & control",
  special: "Special actions",
  keyboardlight: "Lighting",
};

const SUGGESTIONS = 8;

/**
 * A group without a label of its own shows its name unchanged, and a missing or empty name becomes
 * `Keys`.
 */
function groupLabel(name: string | undefined): string {
  return GROUP_LABELS[(name ?? "").toLowerCase()] ?? (name || "Keys");
}

/** Returns the group that an action belongs to. Keys of the numeric keypad have the same names as others. */
export function actionPlace({ code, groupName }: Pick<MappedKey, "code" | "groupName">): string {
  return code?.startsWith("Numpad") ? "Numeric keypad" : groupLabel(groupName);
}

function remapMatchesCategory({ code, groupName }: LibraryKey, category: string): boolean {
  if (category === "quick") return QUICK_REMAP_CODES.has(code);
  return category === "all" || groupName.toLowerCase() === category;
}

/** Returns the actions that the panel offers: all matches of the query, or the category if there is none. */
export function filteredRemapKeys(
  state: Library & Pick<StudioState, "remapPalette">,
  query = state.remapPalette.query,
): LibraryKey[] {
  // A query of spaces alone counts as none, so the category applies again.
  const wanted = normalized(query);
  return remapLibrary(state).filter((key) =>
    wanted ? searchText(key).includes(wanted) : remapMatchesCategory(key, state.remapPalette.group),
  );
}

/**
 * Returns the best few actions: recently used and popular ones until the user types, then names that begin with the
 * text first.
 */
export function remapCommandChoices(state: Library & Recents, query: string): LibraryKey[] {
  const wanted = normalized(query);
  const recent = state.recentRemapCodes;
  const score = (key: LibraryKey, position: number): number => {
    // Recent actions score by their place, and popular ones from 20 up, so a recent place below 20
    // comes first. With Paste and Tab as recents, they get 0 and 1, and a popular action at
    // position 0 gets 20.
    if (!wanted) return recent.includes(key.code) ? recent.indexOf(key.code) : 20 + position;
    if (getActionLabel(key).toLowerCase().startsWith(wanted)) return 0;
    // A match elsewhere still counts but comes last: `vol` is inside AudioVolumeMute, not at its
    // start. Equal scores keep the library's order, because the sort is stable.
    return key.code.toLowerCase().startsWith(wanted) ? 1 : 2;
  };
  const choices = new Map<string, LibraryKey>();
  const scored = remapLibrary(state)
    .filter((key) =>
      wanted
        ? searchText(key).includes(wanted)
        : recent.includes(key.code) || QUICK_REMAP_CODES.has(key.code),
    )
    .map((key, position) => ({ key, score: score(key, position) }))
    .sort((one, other) => one.score - other.score);
  // Runs after the sort, so the best entry of several with the same identity is kept. The limit
  // comes later, so duplicates don't use up places.
  for (const { key } of scored) if (!choices.has(keyIdentity(key))) choices.set(keyIdentity(key), key);
  return [...choices.values()].slice(0, SUGGESTIONS);
}

/** Returns the recently used actions and then the library's groups, each with the actions that match. */
export function remapKeyGroups(
  state: Library & Recents & Pick<StudioState, "remapPalette">,
): { title: string; keys: LibraryKey[] }[] {
  const { group, query } = state.remapPalette;
  const choices = filteredRemapKeys(state, query);
  const library = remapLibrary(state);
  // Recent actions would ignore the query and the narrower categories, so they are left out there.
  // A code that the library doesn't have is dropped by the empty array.
  const recent =
    normalized(query) || !["all", "quick"].includes(group)
      ? []
      : state.recentRemapCodes.flatMap((code) => library.find((key) => key.code === code) ?? []);
  // A recent action also stays in its own group. Groups without a match disappear, title included.
  return [
    { title: "Recently used", keys: recent },
    ...state.fixedGroups.map(({ name }) => ({
      title: groupLabel(name),
      keys: choices.filter(({ groupName }) => groupName === name),
    })),
  ].filter(({ keys }) => keys.length > 0);
}

/**
 * Includes the place and the group's label, so a keypad key is found both by `numeric keypad` and
 * by the name of its group.
 */
function searchText(key: LibraryKey): string {
  return [key.name, key.code, actionPlace(key), groupLabel(key.groupName)].join(" ").toLowerCase();
}

function normalized(query: string): string {
  return query.trim().toLowerCase();
}
