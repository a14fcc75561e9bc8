import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { openOutside } from "./open-outside.mjs";

const folder = mkdtempSync(join(tmpdir(), "orvane-open-"));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

test.skipIf(process.platform === "win32")(
  "a program that refuses is followed by the next, and one that stays open keeps nobody waiting",
  async () => {
    const opened = join(folder, "opened");
    const program = (name: string, script: string) => {
      writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
      return join(folder, name);
    };
    program("xdg-open", `echo "$1" >> '${opened}'; exec sleep 30`);
    program("open", `echo "$2" >> '${opened}'; exec sleep 30`);
    vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
    vi.stubEnv("BROWSER", program("refuses", "exit 3"));
    const startedAt = performance.now();
    await openOutside("https://example.com/");
    expect(performance.now() - startedAt).toBeLessThan(25_000);
    expect(existsSync(opened) && readFileSync(opened, "utf8")).toBe("https://example.com/\n");
  },
);
