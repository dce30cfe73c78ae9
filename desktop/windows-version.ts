/** Lowest Windows build that supports any equalizer of the headset. */
export const WINDOWS_EQUALIZER_MIN_BUILD = 17_763;

/** Returns the build from a version such as "10.0.22631", or 0 if it has none. */
export function windowsBuild(release: string): number {
  const [build = 0] = /^\d+/.exec(release.split(".")[2] ?? "") ?? [];
  return Number(build);
}

export function windowsEqualizerSupported(release: string): boolean {
  const build = windowsBuild(release);
  return build === 0 || build >= WINDOWS_EQUALIZER_MIN_BUILD;
}
