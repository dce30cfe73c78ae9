/*
 * Follows one of two simulated lamps and logs what the follower receives, then measures the
 * feature report that the lamp declares.
 */
import { expect, test } from "vitest";
import { Bench } from "../../../simulator/bench";
import { DIM, LAMPS, READ } from "../../../simulator/test/lamp";
import { followDevice, nestedCollections, openHidDevice, reportLength } from "./hid-device";

test("a session gets the reports of its own device, until that is unplugged or no longer followed", async () => {
  const bench = new Bench({ models: LAMPS });
  const lamp = await bench.plug("LAMP", { granted: true });
  const other = await bench.plug("LAMP", { granted: true });
  const [, device] = await bench.hid.getDevices();
  if (!device) throw new Error("The lamp isn't allowed.");
  const log: unknown[] = [];
  const follower = {
    report: ({ reportId, bytes }: { reportId: number; bytes: Uint8Array }) => log.push([reportId, ...bytes]),
    removed: () => log.push("removed"),
  };
  const letGo = followDevice(bench.hid, device, follower);
  // Each call to followDevice registers handlers of its own, so without this every report would be
  // logged twice.
  letGo();
  followDevice(bench.hid, device, follower);
  await openHidDevice(device);
  await openHidDevice(device);
  await device.sendReport(1, Uint8Array.of(DIM, 40));
  await device.sendReport(1, Uint8Array.of(READ));
  await expect.poll(() => log).toHaveLength(2);
  // Both lamps are unplugged, but only one is followed, so "removed" must appear once.
  other.unplug();
  lamp.unplug();
  await bench.plug("LAMP");
  // The leading 1 is the report id. The answer to READ carries the 40 that DIM set.
  expect(log).toEqual([[1, DIM, 40], [1, READ, 40], "removed"]);

  const reports = nestedCollections(device.collections).flatMap(({ featureReports = [] }) => featureReports);
  // Bits are summed over the report's items and rounded up, so 17 to 24 bits give 3 bytes.
  expect(reports.map(reportLength)).toEqual([3]);
});
