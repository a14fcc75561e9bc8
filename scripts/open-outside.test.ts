/*
 * Checks in which order programs are tried, with shell scripts in place of the real ones. They lie
 * in a fresh folder at the front of PATH, so they are found before the machine's own, and note
 * there the argument they got for the test to read.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openOutside, revealOutside } from "./open-outside.mjs";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvane-open-"));
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

function program(name: string, script: string): string {
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return join(folder, name);
}

test.skipIf(process.platform === "win32")(
  "a program that refuses is followed by the next, and one that stays open keeps nobody waiting",
  async () => {
    const opened = join(folder, "opened");
    program("xdg-open", `echo "$1" >> '${opened}'; exec sleep 30`);
    // Here `--` comes first, so the address is the second argument.
    program("open", `echo "$2" >> '${opened}'; exec sleep 30`);
    vi.stubEnv("BROWSER", program("refuses", "exit 3"));
    const startedAt = performance.now();
    await openOutside("https://example.com/");
    // The opener sleeps for 30 seconds: less than 25 means its end wasn't awaited.
    expect(performance.now() - startedAt).toBeLessThan(25_000);
    // Scripts append, so a second opener would leave a second line.
    expect(existsSync(opened) && readFileSync(opened, "utf8")).toBe("https://example.com/\n");
  },
);

test.runIf(process.platform === "linux").each([
  ["chooses the file", 0, "array:string:file:///home/ada/Plans%2C%20old/%231.txt\n"],
  ["shows its folder, on a desktop that can't choose", 1, "/home/ada/Plans, old\n"],
])("showing a file %s", async (_what, code, expected) => {
  const told = join(folder, "told");
  // The file is the sixth argument, after four for the manager and the method; exit code 1 leads
  // on to xdg-open with the folder.
  program("dbus-send", `[ ${code} = 0 ] && echo "$6" > '${told}'; exit ${code}`);
  program("xdg-open", `echo "$1" > '${told}'`);
  await revealOutside("/home/ada/Plans, old/#1.txt");
  expect(readFileSync(told, "utf8")).toBe(expected);
});
