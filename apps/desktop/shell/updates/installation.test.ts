import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { testFolder } from "../test-folder.ts";
import { Installation } from "./installation.ts";
import { tryNextRelease } from "./try-release.ts";

afterEach(() => void vi.restoreAllMocks());

/** Versions 1.0.0, which runs, and 1.1.0, whose program is the given script. */
function install(script: string) {
  const folder = testFolder();
  for (const [version, text] of Object.entries({ "1.0.0": "", "1.1.0": script })) {
    const shell = join(folder, "versions", version, "app", "shell");
    mkdirSync(shell, { recursive: true });
    writeFileSync(join(shell, "package.json"), "{}");
    writeFileSync(join(shell, "start.js"), text);
  }
  writeFileSync(join(folder, "current"), "1.0.0\n");
  const of = (version: string) => new Installation(join(folder, "versions", version));
  return { folder, old: of("1.0.0"), newer: of("1.1.0") };
}

const showWindow = `require("fs").writeFileSync(__dirname + "/../../../../current", "1.1.0");`;

test.each<[string, string, { code?: number; current: string; next?: string; refused?: string }]>([
  ["shows its window, and ends later", showWindow, { code: 0, current: "1.1.0", next: "1.1.0" }],
  [
    "shows its window, and crashes later",
    `${showWindow} process.exit(3)`,
    { code: 3, current: "1.1.0", next: "1.1.0" },
  ],
  [
    "hands its link to an application that runs",
    "process.exit(process.argv[2] === 'link' ? 0 : 9)",
    { code: 0, current: "1.0.0", next: "1.1.0" },
  ],
  [
    "is ended by the person",
    "process.kill(process.pid, 'SIGTERM')",
    { code: 1, current: "1.0.0", next: "1.1.0" },
  ],
  ["fails at once", "process.exit(1)", { current: "1.0.0", refused: "1.1.0" }],
  [
    "crashes at once",
    "process.kill(process.pid, 'SIGSEGV')",
    { current: "1.0.0", refused: "1.1.0" },
  ],
  ["hangs", "setInterval(() => {}, 1000)", { current: "1.0.0", refused: "1.1.0" }],
])("a newer release that %s", async (name, script, expected) => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { old } = install(script);
  old.choose("1.1.0");
  // Only what hangs is to be ended, and not what a busy machine is slow to start.
  const code = await tryNextRelease(old, ["link"], name === "hangs" ? 500 : undefined);
  const { current, next, refused } = old;
  expect({ code, current, next: next?.version, refused: refused?.version }).toEqual({
    code: undefined,
    next: undefined,
    refused: undefined,
    ...expected,
  });
});

test("a release that people had to end three times is tried no more", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { old } = install("process.kill(process.pid, 'SIGKILL')");
  old.choose("1.1.0");
  const now = Date.now();
  const codes: unknown[] = [];
  for (const minute of [1, 2, 3, 4]) {
    vi.spyOn(Date, "now").mockReturnValue(now + minute * 60_000);
    codes.push(await tryNextRelease(old, []));
  }
  expect(codes).toEqual([1, 1, 1, undefined]);
  expect(old.refused?.version).toBe("1.1.0");
});

test("a start beside a release at work hands over its link, and ends no try", async () => {
  const { old } = install("process.exit(process.argv[2] === 'link' ? 0 : 9)");
  const atWork = { version: "1.1.0", tries: 3, firstTryAt: 1, lastTryAt: 1, busyId: process.pid };
  old.keepTrying(atWork);
  expect(await tryNextRelease(old, ["link"])).toBe(0);
  expect(old.next).toEqual(atWork);
});

test("the version that has shown its window stays, and only what nobody runs is cleared away", async () => {
  const { folder, old, newer } = install("");
  old.choose("1.1.0");
  expect(newer.isTried).toBe(true);
  newer.settle();
  expect(readFileSync(join(folder, "current"), "utf8")).toBe("1.1.0\n");
  expect([newer.isTried, newer.next]).toEqual([false, undefined]);
  const versions = () => readdirSync(join(folder, "versions"));
  mkdirSync(join(folder, "versions", ".new-999999999"));
  writeFileSync(join(folder, "current.999999999"), "1.");
  await newer.clear(() => false);
  expect(versions()).toEqual(["1.0.0", "1.1.0"]);
  await newer.clear(() => true);
  expect(versions()).toEqual(["1.1.0"]);
  expect(readdirSync(folder)).toEqual(["current", "versions"]);
});
