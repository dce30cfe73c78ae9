import type { DeviceInfo, GameLockRules } from "./sdk-types";

/** Rules to write. A missing rule keeps its value, which isn't the same as turning it off. */
export type WinLockRequest = Partial<GameLockRules>;

export type HostPlatform = "windows" | "macos" | "linux" | "other";

interface PlatformCopy {
  readonly badge: string;
  readonly systemKey: string;
  readonly altTabHint: string;
  readonly altF4Hint: string;
}

const PLATFORM_COPY: Readonly<Record<HostPlatform, PlatformCopy>> = {
  windows: {
    badge: "Windows",
    systemKey: "Windows key",
    altTabHint: "Blocks Windows app switching",
    altF4Hint: "Blocks closing the active window",
  },
  macos: {
    badge: "macOS",
    systemKey: "Command key",
    altTabHint: "Blocks Option+Tab, not Command+Tab",
    altF4Hint: "Blocks Option+F4, not Command+Q",
  },
  linux: {
    badge: "Linux",
    systemKey: "Super key",
    altTabHint: "Blocks Alt+Tab where the desktop uses it",
    altF4Hint: "Blocks the common close-window shortcut",
  },
  other: {
    badge: "This computer",
    systemKey: "System key",
    altTabHint: "Blocks the exact Alt+Tab combination",
    altF4Hint: "Blocks the exact Alt+F4 combination",
  },
};

/** Patterns for the platforms' names. The first match is used. */
const PLATFORM_NAMES: readonly (readonly [platform: HostPlatform, names: RegExp])[] = [
  ["windows", /windows|win32|win64/i],
  ["macos", /macos|macintosh|macintel|iphone|ipad|ipod/i],
  ["other", /android/i],
  ["linux", /linux|x11/i],
];

export interface NavigatorLike {
  readonly platform?: string;
  readonly userAgent?: string;
  readonly userAgentData?: { readonly platform?: string };
}

export function detectGameLockPlatform(navigator: NavigatorLike = {}): HostPlatform {
  const texts = [navigator.userAgentData?.platform, navigator.platform, navigator.userAgent];
  const text = texts.filter(Boolean).join(" ");
  return PLATFORM_NAMES.find(([, names]) => names.test(text))?.[0] ?? "other";
}

/** Returns false for Macs, on which the keyboard stores the rules but doesn't block anything. */
export function gameLockPlatformSupported(platform: string): boolean {
  return platform !== "macos";
}

export function gameLockPlatformCopy(platform: string): PlatformCopy {
  return PLATFORM_COPY[Object.hasOwn(PLATFORM_COPY, platform) ? (platform as HostPlatform) : "other"];
}

export interface GameLockCapabilities {
  /** True if the keyboard has reported its features. */
  readonly ready: boolean;
  /** True if the latch is on that the user switches with Fn + Win. */
  readonly gameLockActive: boolean;
  readonly rolloverSwitch: boolean;
}

export function gameLockCapabilities(info: DeviceInfo | null = null): GameLockCapabilities {
  const known = info ?? {};
  return {
    ready: "lockKeyEnable" in known || "isAllAnd6KeySwitch" in known,
    gameLockActive: known.lockKeyEnable === true,
    rolloverSwitch: known.isAllAnd6KeySwitch === true,
  };
}

const SHORTCUT_KEYS = ["lockWin", "lockShiftTab", "lockAltTab", "lockAltF4"] as const;

/**
 * Returns the rules in settings from a keyboard, a profile or the page. Keyboards name the six-key limit
 * `is6KeyMode`.
 */
export function supportedWinLockSettings(settings: unknown = {}): WinLockRequest {
  const given = (typeof settings === "object" && settings !== null ? settings : {}) as Record<
    string,
    unknown
  >;
  const request: WinLockRequest = {};
  for (const name of SHORTCUT_KEYS) if (name in given) request[name] = Boolean(given[name]);
  const sixKey = "is6Key" in given ? "is6Key" : "is6KeyMode";
  if (sixKey in given) request.is6Key = Boolean(given[sixKey]);
  return request;
}

/** Returns one bit for each rule, in the keyboard's order. The six-key limit is sent separately. */
export function encodeWinLockFlags(rules: WinLockRequest): number {
  const bits = [rules.lockWin, rules.lockShiftTab, rules.lockAltF4, rules.lockAltTab];
  return bits.reduce((flags: number, isSet, bit) => flags | (Number(Boolean(isSet)) << bit), 0);
}

/** Returns the first rule that isn't as expected. */
export function winLockSettingsMismatch(
  expected: WinLockRequest = {},
  actual: WinLockRequest = {},
): [rule: keyof GameLockRules, value: boolean] | null {
  const rules = Object.entries(expected) as [keyof GameLockRules, boolean][];
  return rules.find(([name, value]) => Boolean(value) !== Boolean(actual[name])) ?? null;
}

interface VerifiedWrite {
  readonly desired: WinLockRequest;
  write(desired: WinLockRequest): Promise<unknown>;
  read(): Promise<WinLockRequest>;
}

/**
 * Writes the rules and returns those that the keyboard has afterwards. Throws if they aren't the requested
 * ones.
 */
export async function writeWinLockVerified({ desired, write, read }: VerifiedWrite): Promise<WinLockRequest> {
  await write(desired);
  const held = await read();
  const [refused] = winLockSettingsMismatch(desired, held) ?? [];
  if (refused) throw new Error(`${refused} did not pass firmware read-back.`);
  return held;
}
