export interface TypingSample {
  /** Seconds since the start */
  t: number;
  wpm: number;
  raw: number;
  accuracy: number;
  errors: number;
}

/** The typing test's state, shared with its controller. Times are from the page's monotonic clock. */
export interface TypingState {
  mode: "time" | "words" | "quote" | "zen" | "custom";
  /** Length of a time test in seconds */
  duration: number;
  wordCount: number;
  quoteSize: "short" | "medium" | "long";
  punctuation: boolean;
  numbers: boolean;
  target: string;
  typed: string;
  status: "idle" | "running" | "finished";
  startedAt: number;
  /** When the clock was paused; 0 while it runs */
  pausedAt: number;
  endedAt: number;
  samples: TypingSample[];
  timerFrame: number | null;
  restartArmed: boolean;
  restartArmedTimer: ReturnType<typeof setTimeout> | null;
  /** From 0 to 1 */
  pressure: number;
  pressureFrame: number | null;
  lastPressureAt: number;
  lastKey: string;
  customText: string;
}

export function createTypingTestState(): TypingState {
  return {
    mode: "time",
    duration: 30,
    wordCount: 25,
    quoteSize: "medium",
    punctuation: false,
    numbers: false,
    target: "",
    typed: "",
    status: "idle",
    startedAt: 0,
    pausedAt: 0,
    endedAt: 0,
    samples: [],
    timerFrame: null,
    restartArmed: false,
    restartArmedTimer: null,
    pressure: 0,
    pressureFrame: null,
    lastPressureAt: 0,
    lastKey: "Ready",
    customText: "rapid trigger makes every key feel immediate and clean",
  };
}
