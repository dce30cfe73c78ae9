/*
 * Tests sealing and opening profile files together: the sections must survive the round trip, and
 * a file that can't be used must be refused with a message that tells the user why.
 */
import { expect, test } from "vitest";
import { openFile, sealFile } from "./sealed-file";

/**
 * The second section is longer than 65,535 bytes, so its length needs more than two bytes, and the
 * last one is empty.
 */
const sections = new Map([
  [1, Uint8Array.of(1, 2, 3)],
  [200, new Uint8Array(70_000).fill(7)],
  [3, new Uint8Array()],
]);

test("a file has the same content when it is opened, with and without a password", async () => {
  expect(await openFile(await sealFile(sections))).toEqual(sections);
  const secret = await sealFile(sections, "päss");
  expect(await openFile(secret, "päss")).toEqual(sections);
  // The long run of sevens would show up here if the content were stored unencrypted.
  expect(Buffer.from(secret).includes(Buffer.alloc(50, 7))).toBe(false);
});

test("files that can't be trusted are refused with the reason", async () => {
  const plain = await sealFile(sections);
  const secret = await sealFile(sections, "right");
  const changed = plain.slice();
  // Byte 20 lies inside the second section, so the header stays valid and only the digest reveals
  // the change.
  changed[20] = 99;
  const newer = plain.slice();
  // Byte 4 is the format's number, which is compared before the digest, so this isn't reported as
  // damage.
  newer[4] = 2;
  const refusals: [Uint8Array<ArrayBuffer>, string, string][] = [
    [new Uint8Array(), "", "not a hardware profile file"],
    [new TextEncoder().encode('{"profile": "of another kind, long enough to be one"}'), "", "not a hardware"],
    [newer, "", "that this version can read"],
    [changed, "", "damaged"],
    [plain.slice(0, -1), "", "damaged"],
    [secret, "", "Enter its password"],
    [secret, "wrong", "password is wrong"],
  ];
  for (const [file, password, reason] of refusals) {
    await expect(openFile(file, password)).rejects.toThrow(reason);
  }
});
