// All that must hold: checks, then every test. Sets up a fresh machine first.

import { spawnSync } from "node:child_process";
import { appendFileSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { check } from "./check.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages, root } from "./packages.mjs";

/** More files than this don't fail for want of time. */
const MOST_SECOND_TRIES = 12;
/** Tests that passed only when they had the machine to themselves. Each line is one of them. */
const secondTries = join(root, "second-tries.log");

// What takes seconds to find out comes before what takes minutes.
ensureChromium();
ensurePackages();
if (!(await check())) process.exit(1);
const { build } = await import("./build.mjs");
await build();

const folder = mkdtempSync(join(tmpdir(), "orvane-tests-"));
const report = join(folder, "report.json");
let status = runTests(process.argv.slice(2));
const failed = status === 0 ? [] : failedTests();
const files = [...new Set(failed.map(({ file }) => file))];
if (files.length > 0 && files.length <= MOST_SECOND_TRIES) {
  console.log(`\nOnce more, with nothing beside them:\n${files.join("\n")}`);
  status = runTests([...files, "--no-file-parallelism"]);
  if (status === 0) noteSecondTries();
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
    env: { ...process.env, ORVANE_WHOLE_RUN: "1" },
  });
  return run.status ?? 1;
}

/**
 * The tests that failed, each with its file. When something else went wrong there are none:
 * no second try mends that.
 * @returns {{ file: string; name: string }[]}
 */
function failedTests() {
  try {
    /** @type {{ testResults: { name: string; status: string; assertionResults: { fullName: string; status: string }[] }[] }} */
    const { testResults } = JSON.parse(readFileSync(report, "utf8"));
    return testResults
      .filter(({ status }) => status === "failed")
      .flatMap(({ name: file, assertionResults }) => {
        const names = assertionResults.filter(({ status }) => status === "failed");
        return names.length > 0
          ? names.map(({ fullName }) => ({ file, name: fullName }))
          : [{ file, name: "(the whole file)" }];
      });
  } catch {
    return [];
  }
}

function noteSecondTries() {
  const day = new Date().toISOString().slice(0, 10);
  const lines = failed.map(({ file, name }) => `${day} ${relative(root, file)}: ${name}\n`);
  appendFileSync(secondTries, lines.join(""));
  console.log(
    `\nThese needed a second try, as ${relative(root, secondTries)} keeps:\n${lines.join("")}`,
  );
}
