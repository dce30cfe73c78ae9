import type { Page } from "playwright";

/**
 * Copies the active profile and switches to the copy. Only signed-in users can have a second profile, so this signs in
 * first.
 */
export async function addSecondProfile(page: Page, address = "mara@player.example"): Promise<void> {
  await page.locator("#profileSelectButton").click();
  await page.getByRole("menuitem", { name: "New profile" }).click();
  await signIn(page, address);
  await page.locator("#profileSelectLabel").getByText("Profile 2").waitFor();
}

export async function chooseProfile(page: Page, name: string): Promise<void> {
  await page.locator("#profileSelectButton").click();
  await page.getByRole("menuitemradio", { name: new RegExp(`^${name}`) }).click();
  await page.locator("#profileSelectLabel").getByText(name).waitFor();
}

/** Fills in the open sign-in dialog, with the code from the simulated mail. */
export async function signIn(page: Page, address: string): Promise<void> {
  await page.getByLabel("Email address").fill(address);
  await page.getByRole("button", { name: "Email me a code" }).click();
  const mail = page.frameLocator('[title="Simulated devices"]').getByText(`Mail to ${address.toLowerCase()}`);
  await page.getByLabel("Verification code").fill((await mail.innerText()).slice(-6));
  await page.getByRole("button", { name: "Verify & continue" }).click();
}
