const ANSWER_WITHIN_MS = 10_000;

/**
 * Waits for the account server, but only for a limited time, because the start and connecting keyboards wait
 * for it too. `giveUp` is called if the time is over.
 */
export async function withTimeout<T>(answer: PromiseLike<T>, giveUp = () => {}): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      fail(new Error("The account server didn't answer. Try again later."));
      giveUp();
    }, ANSWER_WITHIN_MS);
  });
  try {
    return await Promise.race([answer, silence]);
  } finally {
    clearTimeout(timer);
  }
}
