/*
 * Opens the studio at two addresses, with and without simulated devices, and checks that the
 * connect button can be used and the status fits the address.
 */
import { describe, expect, it } from "vitest";
import { useStudio } from "./studio";

describe.each([
  ["with own devices", false],
  ["with simulated devices", true],
])("first visit %s", (_name, simulated) => {
  const studio = useStudio({ simulated });

  it.each([
    ["/", "Ready for WebHID"],
    ["/devices", "Sign in to view your devices"],
  ])("opens a usable gate at %s", async (path, status) => {
    const page = await studio.open({ path });
    const connect = page.locator("#gateConnectButton");
    await connect.waitFor({ state: "visible" });
    // The button can be visible before it is enabled, so its state is polled.
    await expect.poll(() => connect.isEnabled()).toBe(true);
    await expect.poll(() => page.locator("#gateStatus").textContent()).toBe(status);
  });
});
