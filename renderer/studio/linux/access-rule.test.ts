/*
 * Checks that the udev rule, the command that installs it and the file offered for download agree,
 * and that the rule covers the keyboards in the registry's request filters. The tables at the end
 * cover the detection of Linux and of access errors.
 */
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { deviceRequestFilters, ILLUMI_VENDOR_ID } from "../../registry";
import {
  isLinuxHidOpenError,
  isLinuxPlatform,
  LINUX_HID_SETUP_COMMAND,
  LINUX_HID_UDEV_RULE,
} from "./access-rule";

test.skipIf(process.platform === "win32")(
  "the set-up command writes the rule file that the page offers for download",
  () => {
    // This sudo runs nothing as root: it copies what tee would get to descriptor 3 and ignores the
    // udevadm calls. The command sends its standard output to /dev/null, so the text needs another
    // way out.
    const shell = `sudo() { if [ "$1" = tee ]; then cat >&3; fi; }\n${LINUX_HID_SETUP_COMMAND}`;
    const written = execFileSync("sh", ["-c", `{ ${shell}\n} 3>&1`], { encoding: "utf8" });
    expect(written).toBe(
      readFileSync(new URL("../../public/linux/50-orvanta-he.rules", import.meta.url), "utf8"),
    );
    // One rule is for the Hall-effect vendor and the rest are one per mechanical identity, so
    // adding an identity changes this number.
    expect(written.match(/^KERNEL=="hidraw\*", /gm)).toHaveLength(15);
  },
);

test("the rule gives access to every keyboard that the studio asks for", () => {
  const hex = (id = 0) => `=="${id.toString(16).padStart(4, "0")}"`;
  const lines = LINUX_HID_UDEV_RULE.split("\n");
  for (const { vendorId, productId } of deviceRequestFilters()) {
    const wanted = vendorId === ILLUMI_VENDOR_ID ? [hex(vendorId)] : [hex(vendorId), hex(productId)];
    expect(lines.some((line) => wanted.every((part) => line.includes(part)))).toBe(true);
  }
});

test.each([
  [{ userAgentData: { platform: "Linux" } }, true],
  [{ userAgent: "Mozilla/5.0 (X11; CrOS x86_64)" }, true],
  [{ platform: "Linux armv8l", userAgent: "Mozilla/5.0 (Linux; Android 14)" }, false],
  [{ platform: "Win32", userAgent: "Mozilla/5.0 (Windows NT 10.0)" }, false],
  [{}, false],
])("%j runs on Linux: %s", (navigatorLike, linux) => {
  expect(isLinuxPlatform(navigatorLike)).toBe(linux);
});

// The pattern's dot doesn't match a line break, so the third message fails.
test.each([
  [new Error("FAILED to open the device."), true],
  [new Error("Failed to open /dev/hidraw3"), true],
  [new Error("Failed to open\n/dev/hidraw3"), false],
  ["FILE_ERROR_ACCESS_DENIED", true],
  [new DOMException("Must be handling a user gesture.", "NotAllowedError"), false],
  [null, false],
])("%s means missing access: %s", (error, missing) => {
  expect(isLinuxHidOpenError(error)).toBe(missing);
});
