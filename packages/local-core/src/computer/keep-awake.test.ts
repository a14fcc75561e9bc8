/*
 * Checks how the state of the power supply is read from a folder, and how the helper program is
 * started, ended and found unusable. Both tests write into one temporary folder: the first makes a
 * subfolder for each case, the second puts a shell script there under the helper's name and
 * searches only that folder.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type { LocalCore } from "../core.ts";
import { isPluggedIn, KeepAwake } from "./keep-awake.ts";

const folder = mkdtempSync(join(tmpdir(), "orvane-awake-"));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ["no battery", {}, true],
  ["a battery alone", { BAT0: { type: "Battery" } }, false],
  ["its cable in", { BAT0: { type: "Battery" }, AC: { type: "Mains", online: "1" } }, true],
  ["its cable out", { BAT0: { type: "Battery" }, AC: { type: "Mains", online: "0" } }, false],
])("a computer with %s is plugged in: %s", (name, supplies, expected) => {
  // Without supplies nothing is made, so the folder of "no battery" is missing: the failed listing
  // counts as no battery, hence plugged in.
  for (const [supply, facts] of Object.entries(supplies)) {
    mkdirSync(join(folder, name, supply), { recursive: true });
    for (const [fact, value] of Object.entries(facts))
      writeFileSync(join(folder, name, supply, fact), `${value}\n`);
  }
  expect(isPluggedIn(join(folder, name))).toBe(expected);
});

test.skipIf(process.platform !== "linux")(
  "the system's program runs while it is wanted, and no longer",
  async () => {
    const begun = join(folder, "begun");
    // The new file proves that it ran; `read` then holds it until its input closes.
    const script = `#!/bin/sh\n: > ${begun}\nread line\n`;
    writeFileSync(join(folder, "systemd-inhibit"), script, { mode: 0o755 });
    const state = new Map<string, string>();
    const core = {
      state: (key: string) => state.get(key),
      setState: (key: string, value: string | null) => state.set(key, value ?? ""),
    } as unknown as LocalCore;
    expect(new KeepAwake(core, { PATH: "" }).isOn).toBeNull();
    const awake = new KeepAwake(core, { PATH: folder });
    awake.set(true);
    awake.follow();
    // Where this runs on a battery, it has nothing to do.
    if (isPluggedIn()) await vi.waitFor(() => expect(existsSync(begun)).toBe(true));
    // This only stores the wish; `follow` acts on it.
    awake.set(false);
    awake.follow();
    expect(awake.isOn).toBe(false);
    awake.stop();

    // Where the system takes no such wishes, it isn't offered.
    writeFileSync(join(folder, "systemd-inhibit"), "#!/bin/sh\nexit 1\n");
    // With the wish off, only the trial runs, and its exit code 1 turns `isOn` from false to null.
    awake.start();
    await vi.waitFor(() => expect(awake.isOn).toBeNull());
  },
);
