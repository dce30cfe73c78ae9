import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runTool } from "./run-tool.mjs";

/** All checks, in order. Each returns how many of its checks passed and failed. */
const STEPS = [
  ["Types", () => single(runTool("tsc", ["--noEmit"]))],
  ["Lint", () => single(runTool("biome", ["check", "--diagnostic-level=error", "."]))],
  ["Unit tests", () => tests("node", "browser")],
  ["Journeys", () => tests("journeys")],
];

export async function runChecks() {
  const total = { passed: 0, failed: 0 };
  for (const [name, run] of STEPS) {
    console.log(`\n${name}`);
    const { passed, failed } = await run();
    total.passed += passed;
    total.failed += failed;
  }
  return total;
}

async function single(exitCode) {
  const failed = (await exitCode) === 0 ? 0 : 1;
  return { passed: 1 - failed, failed };
}

async function tests(...projects) {
  const folder = mkdtempSync(join(tmpdir(), "studio-tests-"));
  const report = join(folder, "report.json");
  const clean = () => rmSync(folder, { recursive: true, force: true });
  process.once("exit", clean); // Ctrl+C ends the process before anything below runs
  try {
    const exitCode = await runTool("vitest", [
      "run",
      ...projects.flatMap((project) => ["--project", project]),
      "--reporter=default",
      "--reporter=json",
      `--outputFile.json=${report}`,
    ]);
    return countTests(exitCode, () => JSON.parse(readFileSync(report, "utf8")));
  } finally {
    process.off("exit", clean);
    clean();
  }
}

/**
 * Returns the numbers from the test runner's own report. A run can also fail without a failed test: if a file doesn't
 * load, an error occurs outside of any test, or there is no report. That counts as one failure.
 */
export function countTests(exitCode, readReport) {
  let passed = 0;
  let failed = 0;
  try {
    const report = readReport();
    passed = report.numPassedTests;
    failed = report.numFailedTests;
  } catch {
    return { passed: 0, failed: 1 };
  }
  return { passed, failed: exitCode === 0 ? failed : Math.max(1, failed) };
}
