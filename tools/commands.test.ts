/*
 * Tests the decisions behind the project's commands: which Node.js, port, packages, browser and
 * switches to use, and what to tell the user when something fails. Most functions take their
 * surroundings as arguments, such as the platform, the environment or a function that looks for
 * files, so that one computer can play Linux, Windows and macOS. The test of turns is different:
 * it writes a real file and really waits.
 */
import { utimesSync, writeFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import { describe, expect, it } from "vitest";
import { countTests } from "./checks.mjs";
import { findChromium } from "./chromium.mjs";
import { nodeIsNewEnough } from "./command.mjs";
import { withoutSandbox } from "./electron.mjs";
import { installChromium } from "./install-chromium.mjs";
import { installFailure, missingPackages } from "./packages.mjs";
import { portFrom } from "./ports.mjs";
import { downloadProblem } from "./programs.mjs";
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
])("Node.js %s is supported: %s", (version, enough) => {
  // Version 21 has no entry among the oldest minor versions, and 7 >= undefined is false, so it is
  // refused. Version 26 passes by its major number alone.
  expect(nodeIsNewEnough(version)).toBe(enough);
});

it.each([
  [[], 4173],
  [["--port", "4300"], 4300],
  [["--port=4300"], 4300],
  [["4300"], 4300], // some versions of npm only pass this on in PowerShell
  [["--port", "65535"], null], // there would be no second port
  [["--port", "0"], null],
  [["--port"], null],
  [["4300", "x"], null],
])("reads the port from %j", (args, port) => {
  // A null port stands for arguments that must be refused, with a message that shows a correct
  // call.
  if (port) expect(portFrom(args)).toBe(port);
  else expect(() => portFrom(args)).toThrow("npm start -- --port 4300");
});

it("finds packages that are missing or outdated, including those for this kind of computer", () => {
  const wanted = {
    "": {},
    "node_modules/kept": { version: "1.0.0" },
    "node_modules/old": { version: "2.0.0" },
    "node_modules/new": { version: "1.0.0" },
    "node_modules/for-windows": { version: "1.0.0", optional: true, os: ["win32"], cpu: ["x64"] },
    "node_modules/for-alpine": {
      version: "1.0.0",
      optional: true,
      os: ["linux"],
      cpu: ["x64"],
      libc: ["musl"],
    },
    "node_modules/for-debian": {
      version: "1.0.0",
      optional: true,
      os: ["linux"],
      cpu: ["x64"],
      libc: ["glibc"],
    },
    "node_modules/rarely-needed": { version: "1.0.0", optional: true },
  };
  const installed = new Map([
    ["node_modules/kept", "1.0.0"],
    ["node_modules/old", "1.9.0"],
  ]);
  // The lookup returns undefined for a package that isn't installed, and the old version for an
  // outdated one.
  const missing = missingPackages(wanted, (name: string) => installed.get(name), {
    os: "linux",
    cpu: "x64",
    libc: "glibc",
  });
  // The packages for Windows and Alpine don't fit this computer. The rarely needed one is optional
  // and names no system, so its absence isn't reported, while the one for Debian fits and is.
  expect(missing).toEqual(["node_modules/old", "node_modules/new", "node_modules/for-debian"]);
});

it.each([
  [
    "npm http fetch GET attempt 1 failed with EAI_AGAIN\nnpm error Exit handler never called!",
    /no connection/,
  ],
  ["npm error code EACCES\nnpm error syscall mkdir", /can't be written to/],
  ["npm error code EPERM\nnpm error syscall unlink", /Close the studio in other windows/, "win32"],
  [
    "npm error code ETARGET\nnpm error No matching version found for x@9",
    /No matching version found for x@9$/,
  ],
  ["", /npm gave no reason$/],
])("says why the packages could not be installed", (output, sentence, system: string = "linux") => {
  // The system matters for the EPERM case, which passes win32 as its third value. The others fall
  // back to linux.
  expect(installFailure(output, system as NodeJS.Platform)).toMatch(sentence);
});

it("lets commands write one after the other, and doesn't wait for one that has ended", async () => {
  const steps: string[] = [];
  const write = (name: string) =>
    inTurn(async () => {
      // Each name is pushed before and after a pause. If two turns overlapped, the list would
      // begin with first, second instead of first, first.
      steps.push(name);
      await pause(20);
      steps.push(name);
    });
  await Promise.all([write("first"), write("second")]);
  // Leaves a turn file behind as an ended command would, with a time in 1970, so that the third
  // turn must take it over.
  writeFileSync(TURN, "");
  utimesSync(TURN, 0, 0);
  await write("third");
  expect(steps).toEqual(["first", "first", "second", "second", "third", "third"]);
});

describe("counting tests", () => {
  // Returns a reader instead of a report, because countTests calls it itself and treats an
  // exception as a missing report.
  const report = (numPassedTests: number, numFailedTests: number) => () => ({
    numPassedTests,
    numFailedTests,
  });
  // With exit code 1 and no failed test, the count is raised to 1, so that the run can't look
  // successful.
  it.each([
    ["all passed", 0, report(5, 0), { passed: 5, failed: 0 }],
    ["two failed", 1, report(3, 2), { passed: 3, failed: 2 }],
    ["a file didn't load", 1, report(5, 0), { passed: 5, failed: 1 }],
    [
      "the test runner crashed",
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
  // Stands in for starting any program, so nothing is started or installed here.
  const nothingRuns = () => false;
  await expect(installChromium({ env: { PATH: "" }, run: nothingRuns })).rejects.toThrow("Install one");
  await expect(installChromium({ env: { CHROMIUM: "/gone" }, run: nothingRuns })).rejects.toThrow(
    "Can't start /gone",
  );
});

/**
 * The folders in the search list are written with forward slashes. The Windows join turns them
 * into the backslashes expected here.
 */
const EDGE = "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe";
const MAC_CHROME = "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome";

it.each<[NodeJS.Platform, NodeJS.ProcessEnv, string[], string | undefined]>([
  ["linux", { PATH: "/bin:/usr/bin" }, ["/usr/bin/google-chrome"], "/usr/bin/google-chrome"],
  ["win32", { PATH: "C:\\", "PROGRAMFILES(X86)": "C:\\Program Files (x86)" }, [EDGE], EDGE],
  ["darwin", { PATH: "/bin", HOME: "/Users/jane" }, [MAC_CHROME, `/Users/jane${MAC_CHROME}`], MAC_CHROME],
  ["darwin", { CHROMIUM: "/my/own" }, [MAC_CHROME], "/my/own"],
  ["darwin", { PATH: "/bin" }, [], undefined],
])("finds the browser on %s", (platform, env, files, found) => {
  // On Windows, PROGRAMFILES is unset and dropped, and Chrome is tried before Edge is found. On
  // macOS both copies of Chrome exist, and the one for all users precedes the one in HOME. A path
  // in CHROMIUM is returned without a look at the files.
  expect(findChromium(env, { platform, exists: (file: string) => files.includes(file) })).toBe(found);
});

it.each([
  [
    "Error: getaddrinfo ENOTFOUND github.com\n    at lookup (node:dns:1)",
    "Connect to the internet and try again.",
  ],
  [
    "RequestError: …\nError: Checksum mismatch\n    at validate (x.js:1)\n",
    "The reason: Error: Checksum mismatch",
  ],
])("mentions the internet only if there is no connection: %j", (output, sentence) => {
  // The second output has two error lines and a stack trace. Only the line with the checksum is
  // quoted.
  expect(downloadProblem(output)).toBe(sentence);
});

it.each([
  ["linux", 0, true, ["--no-sandbox"]],
  ["linux", 1000, false, ["--no-sandbox"]], // this system doesn't let users create namespaces
  ["linux", 1000, true, []],
  ["darwin", 501, false, []],
] as const)(
  "starts Electron on %s for user %i (namespaces: %s) with %j",
  (platform, user, allowed, switches) => {
    // User 0 is root and gets the switch even though the trial run succeeds. For user 1000 on
    // Linux, the result of that run decides.
    expect(withoutSandbox({ platform, user, run: () => allowed })).toEqual(switches);
  },
);
