import type { Studio } from "../../../../core/page";
import { nextTask } from "../../../../devices/hid/next-task";

/** Submits a form of the account or clicks one of its buttons, and waits until that is done. */
export async function press({ state }: Pick<Studio, "state">, control: HTMLElement): Promise<void> {
  if (control instanceof HTMLFormElement) {
    control.dispatchEvent(new SubmitEvent("submit", { cancelable: true }));
  } else {
    control.click();
  }
  // Don't wait with timers: tests replace the clock.
  while (state.auth.busy) await nextTask();
}

/** Signs in with the code that the server has sent. Returns false if the address or the code is wrong. */
export async function signIn(
  studio: Pick<Studio, "state" | "dom">,
  { mails }: { mails: readonly { code: string }[] },
  email: string,
): Promise<boolean> {
  const { state, dom } = studio;
  dom.profileAuthEmail.value = email;
  const sent = mails.length;
  await press(studio, dom.profileEmailForm);
  if (mails.length === sent) return false;
  dom.profileAuthOtp.value = mails.at(-1)?.code ?? "";
  await press(studio, dom.profileOtpForm);
  return state.auth.user !== null;
}
