/*
 * Lays out a small store with two versions in a temporary folder and lets short scripts play the
 * newer release. `choose` names the candidate, `tryNextRelease` starts it, and the outcome is read
 * from the exit code and from the files `current`, `next` and `refused`. An undefined code means
 * that the old version has to go on by itself, and its `settle` then decides about the candidate.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { testFolder } from "../test-folder.ts";
import { Installation } from "./installation.ts";
import { tryNextRelease } from "./try-release.ts";

afterEach(() => void vi.useRealTimers().restoreAllMocks());

/** Versions 1.0.0, which runs, and 1.1.0, whose program is the given script. */
function install(script: string) {
  const folder = testFolder();
  for (const [version, text] of Object.entries({ "1.0.0": "", "1.1.0": script })) {
    const shell = join(folder, "versions", version, "app", "shell");
    mkdirSync(shell, { recursive: true });
    // Node takes the nearest package.json to tell the kind of module. This one names none, so the
    // scripts can use `require`, whatever lies in the folders above.
    writeFileSync(join(shell, "package.json"), "{}");
    writeFileSync(join(shell, "start.js"), text);
  }
  writeFileSync(join(folder, "current"), "1.0.0\n");
  // Both objects read the same files anew on each access, so what one writes the other sees at
  // once.
  const of = (version: string) => new Installation(join(folder, "versions", version));
  return { folder, old: of("1.0.0"), newer: of("1.1.0") };
}

/**
 * Plays the part of `settle` in the child: four folders up from `versions/1.1.0/app/shell` is the
 * store itself. It leaves `next` in place, which is why the cases that use it still expect one.
 */
const showWindow = `require("fs").writeFileSync(__dirname + "/../../../../current", "1.1.0");`;

// What a case leaves out is expected to be undefined.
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
  // The old version shows its window instead. The candidate has been tried by then, so `settle`
  // moves it from `next` to `refused`.
  if (code === undefined) old.settle();
  const { current, next, refused } = old;
  expect({ code, current, next: next?.version, refused: refused?.version }).toEqual({
    code: undefined,
    next: undefined,
    refused: undefined,
    ...expected,
  });
});

test("a release that people had to end three times is tried no more", async () => {
  const { old } = install("process.kill(process.pid, 'SIGKILL')");
  old.choose("1.1.0");
  const codes: unknown[] = [];
  // One start after the other, as each counts on the tries that the last one wrote. The fourth
  // gives no code, because the release isn't started any more.
  for (let start = 0; start < 4; start += 1) codes.push(await tryNextRelease(old, []));
  expect(codes).toEqual([1, 1, 1, undefined]);
  old.settle();
  expect([old.next, old.refused?.version]).toEqual([undefined, "1.1.0"]);
});

test("a release that fails while the old one can't show a window either is tried again", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { old } = install("process.exit(1)");
  old.choose("1.1.0");
  const begin = Date.now();
  // Nobody calls `settle` here, so the failed try is counted but the release isn't refused.
  expect(await tryNextRelease(old, [])).toBeUndefined();
  expect(old.next).toMatchObject({ version: "1.1.0", tries: 1 });
  // What it made of the store is taken back at once.
  expect(old.failedTry?.from).toBeGreaterThanOrEqual(begin);
});

test("a release that says it is at work is left alone, however often people click again", async () => {
  // Just the timeouts of this process are faked. The child keeps its real interval, and the clock
  // goes on.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // Started with a link, the script ends at once, as if it had handed it over. Otherwise it
  // reports itself busy and stays until a file named `done` lies beside it.
  const { folder, old, newer } = install(`
    if (process.argv[2] === "link") process.exit(0);
    process.send("busy");
    setInterval(() => require("fs").existsSync(__dirname + "/done") && process.exit(0), 20);`);
  old.choose("1.1.0");
  // Not awaited, because it resolves when the release ends, which is the last thing to happen
  // here.
  const first = tryNextRelease(old, []);
  // Nothing would end it any more.
  await vi.waitUntil(() => vi.getTimerCount() === 0, 30_000);
  const codes = [];
  for (let click = 0; click < 4; click += 1) codes.push(await tryNextRelease(old, ["link"]));
  // The old version takes the last ones to the release that is at work.
  expect(codes).toEqual([0, 0, undefined, undefined]);
  newer.settle();
  writeFileSync(join(folder, "versions", "1.1.0", "app", "shell", "done"), "");
  expect(await first).toBe(0);
  expect(old).toMatchObject({ current: "1.1.0", next: undefined, refused: undefined });
});

test("a release that an earlier version started says in the file that it is at work", () => {
  const { folder, old, newer } = install("");
  old.choose("1.1.0");
  const { pid } = process;
  vi.stubGlobal("process", Object.create(process, { connected: { value: false } }));
  newer.showBusy();
  vi.unstubAllGlobals();
  const next: unknown = JSON.parse(readFileSync(join(folder, "next"), "utf8"));
  expect(next).toMatchObject({ version: "1.1.0", busyId: pid });
});

test("the version that has shown its window stays, and only what nobody runs is cleared away", async () => {
  const { folder, old, newer } = install("");
  old.choose("1.1.0");
  expect(newer.isTried).toBe(true);
  newer.settle();
  expect(readFileSync(join(folder, "current"), "utf8")).toBe("1.1.0\n");
  expect([newer.isTried, newer.next]).toEqual([false, undefined]);
  const versions = () => readdirSync(join(folder, "versions"));
  // Both leftovers carry a process number that is taken to belong to nobody, so they count as
  // abandoned.
  mkdirSync(join(folder, "versions", ".new-999999999"));
  writeFileSync(join(folder, "current.999999999"), "1.");
  // Every lock is reported as held, so 1.0.0 stays. The unfinished folder goes all the same, as no
  // lock is asked about for it.
  await newer.clear(() => false);
  expect(versions()).toEqual(["1.0.0", "1.1.0"]);
  await newer.clear(() => true);
  expect(versions()).toEqual(["1.1.0"]);
  expect(readdirSync(folder)).toEqual(["current", "versions"]);
});
