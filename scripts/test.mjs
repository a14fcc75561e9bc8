// All that must hold: checks, then every test. Sets up a fresh machine first.

import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { check } from "./check.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages, root } from "./packages.mjs";

/** More files than this don't fail for want of time. */
const MOST_SECOND_TRIES = 4;

// What takes seconds to find out comes before what takes minutes.
ensureChromium();
ensurePackages();
if (!(await check())) process.exit(1);
const { build } = await import("./build.mjs");
await build();

const folder = mkdtempSync(join(tmpdir(), "orvane-tests-"));
const report = join(folder, "report.json");
let status = runTests(process.argv.slice(2));
const failed = status === 0 ? [] : failedFiles();
if (failed.length > 0 && failed.length <= MOST_SECOND_TRIES) {
  console.log(`\nOnce more, with nothing beside them:\n${failed.join("\n")}`);
  status = runTests([...failed, "--no-file-parallelism"]);
}
rmSync(folder, { recursive: true, force: true });
process.exit(status);

/** @param {string[]} args */
function runTests(args) {
  const vitest = join(root, "node_modules", "vitest", "vitest.mjs");
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  rmSync(report, { force: true });
  const run = spawnSync(process.execPath, [vitest, "run", ...reporters, ...args], {
    cwd: root,
    stdio: "inherit",
  });
  return run.status ?? 1;
}

/**
 * The files with tests that failed; none when something else went wrong, which no second try mends.
 * @returns {string[]}
 */
function failedFiles() {
  try {
    /** @type {{ testResults: { name: string; status: string }[] }} */
    const { testResults } = JSON.parse(readFileSync(report, "utf8"));
    return testResults.filter((file) => file.status === "failed").map((file) => file.name);
  } catch {
    return [];
  }
}
