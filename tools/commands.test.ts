import { utimesSync, writeFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import { describe, expect, it } from "vitest";
import { countTests } from "./checks.mjs";
import { nodeIsNewEnough } from "./command.mjs";
import { installChromium } from "./install-chromium.mjs";
import { installFailure, missingPackages } from "./packages.mjs";
import { portFrom } from "./ports.mjs";
import { inTurn, TURN } from "./turns.mjs";

it.each([
  ["v18.20.4", false],
  ["v20.18.3", false],
  ["v20.19.0", true],
  ["v21.7.0", false],
  ["v22.11.0", false],
  ["v22.12.0", true],
  ["v23.4.0", false],
  ["v26.0.0", true],
])("Node.js %s will do: %s", (version, enough) => {
  expect(nodeIsNewEnough(version)).toBe(enough);
});

it.each([
  [[], 4173],
  [["--port", "5000"], 5000],
  [["--port=5000"], 5000],
  [["--port", "65535"], null], // the second address would have none
  [["--port", "0"], null],
  [["--port"], null],
  [["5000"], null],
])("reads the port from %j", (args, port) => {
  if (port) expect(portFrom(args)).toBe(port);
  else expect(() => portFrom(args)).toThrow("--port 5000");
});

it("finds packages that are missing or outdated, and leaves out those of other systems", () => {
  const wanted = {
    "": {},
    "node_modules/kept": { version: "1.0.0" },
    "node_modules/old": { version: "2.0.0" },
    "node_modules/new": { version: "1.0.0" },
    "node_modules/for-windows": { version: "1.0.0", optional: true },
  };
  const installed = new Map([
    ["node_modules/kept", "1.0.0"],
    ["node_modules/old", "1.9.0"],
  ]);
  expect(missingPackages(wanted, (name: string) => installed.get(name))).toEqual([
    "node_modules/old",
    "node_modules/new",
  ]);
});

it.each([
  ["npm error code ENOTFOUND\nnpm error errno ENOTFOUND\nnpm error network request failed", /no connection/],
  ["npm error code EACCES\nnpm error syscall mkdir", /can't be written to/],
  [
    "npm error code ETARGET\nnpm error No matching version found for x@9",
    /No matching version found for x@9$/,
  ],
  ["", /npm gave no reason$/],
])("says why the packages could not be installed", (output, sentence) => {
  expect(installFailure(output)).toMatch(sentence);
});

it("lets commands write one after the other, and doesn't wait for one that was killed", async () => {
  const steps: string[] = [];
  const write = (name: string) =>
    inTurn(async () => {
      steps.push(name);
      await pause(20);
      steps.push(name);
    });
  await Promise.all([write("first"), write("second")]);
  writeFileSync(TURN, "");
  utimesSync(TURN, 0, 0);
  await write("third");
  expect(steps).toEqual(["first", "first", "second", "second", "third", "third"]);
});

describe("counting tests", () => {
  const report = (numPassedTests: number, numFailedTests: number) => () => ({
    numPassedTests,
    numFailedTests,
  });
  it.each([
    ["all passed", 0, report(5, 0), { passed: 5, failed: 0 }],
    ["two failed", 1, report(3, 2), { passed: 3, failed: 2 }],
    ["a file didn't load", 1, report(5, 0), { passed: 5, failed: 1 }],
    [
      "the runner died",
      1,
      () => {
        throw new Error("no report");
      },
      { passed: 0, failed: 1 },
    ],
  ])("%s", (_name, exitCode, read, counts) => {
    expect(countTests(exitCode, read)).toEqual(counts);
  });
});

it("says what to do when there is no Chromium and none can be installed", async () => {
  const nothingRuns = () => false;
  await expect(installChromium({ env: { PATH: "" }, run: nothingRuns })).rejects.toThrow("Install it");
  await expect(installChromium({ env: { CHROMIUM: "/gone" }, run: nothingRuns })).rejects.toThrow(
    "names /gone",
  );
});
