/** The lowest build of Windows with any equalizer of the headset. */
export const WINDOWS_EQUALIZER_MIN_BUILD = 17_763;

/** Build of "10.0.22631"; 0 when the text doesn't tell. */
export function windowsBuild(release: string): number {
  const [build = 0] = /^\d+/.exec(release.split(".")[2] ?? "") ?? [];
  return Number(build);
}

export function windowsEqualizerSupported(release: string): boolean {
  const build = windowsBuild(release);
  return build === 0 || build >= WINDOWS_EQUALIZER_MIN_BUILD;
}
