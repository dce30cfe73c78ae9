import type { Page } from "playwright";

/** Fills the dialog that is open, with the code that the simulated account's mail brings. */
export async function signIn(page: Page, address: string): Promise<void> {
  await page.getByLabel("Email address").fill(address);
  await page.getByRole("button", { name: "Email me a code" }).click();
  const mail = page.frameLocator('[title="Simulated devices"]').getByText(`Mail to ${address.toLowerCase()}`);
  await page.getByLabel("Verification code").fill((await mail.innerText()).slice(-6));
  await page.getByRole("button", { name: "Verify & continue" }).click();
}
