const ANSWER_WITHIN_MS = 10_000;

/**
 * The studio's start and a keyboard that connects wait for the account, but not for a server that has gone silent.
 * `giveUp` is called when the answer is no longer awaited.
 */
export async function withTimeout<T>(answer: PromiseLike<T>, giveUp = () => {}): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      fail(new Error("Your account's server didn't answer."));
      giveUp();
    }, ANSWER_WITHIN_MS);
  });
  try {
    return await Promise.race([answer, silence]);
  } finally {
    clearTimeout(timer);
  }
}
