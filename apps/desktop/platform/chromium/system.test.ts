/*
 * Checks how the regional format is read from the environment, and when a display counts as gone.
 * Each test stubs the variables it needs, and they are put back after it. The display tests ask
 * the same question before and after the server ends.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { hasDisplayServer, startTestDisplay } from "../desktop/test-display.ts";
import { isDisplayGone, regionalFormat } from "./system.ts";

afterEach(() => vi.unstubAllEnvs());

test.runIf(process.platform === "linux").each([
  [{ LANG: "en_US.UTF-8", LC_TIME: "en_GB.UTF-8" }, "en-GB"],
  [{ LANG: "en_US.UTF-8", LC_TIME: "en_GB", LC_ALL: "de_DE@euro" }, "de-DE"],
  [{ LANG: "es_ES.UTF-8" }, "es-ES"],
  [{ LANG: "C.UTF-8" }, undefined],
])("a system with %j writes dates as in %s", (set, expected) => {
  // Empty values hide what the machine itself has set, and the code passes over them as if they
  // were unset.
  const others = { LC_ALL: "", LC_TIME: "", LC_NUMERIC: "", LANG: "" };
  for (const [name, value] of Object.entries({ ...others, ...set })) vi.stubEnv(name, value);
  expect(regionalFormat()).toBe(expected);
});

test.runIf(process.platform === "linux")(
  "a Wayland desktop is gone once nobody answers",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "orvane-wayland-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    // Without this an X11 display of the machine could still answer, and one answer is enough.
    vi.stubEnv("DISPLAY", "");
    vi.stubEnv("XDG_RUNTIME_DIR", folder);
    vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
    const desktop = createServer();
    await once(desktop.listen(join(folder, "wayland-0")), "listening");
    expect(await isDisplayGone()).toBe(false);
    desktop.close();
    expect(await isDisplayGone()).toBe(true);
  },
);

test.runIf(hasDisplayServer)("an X11 desktop is gone once nobody answers", async () => {
  vi.stubEnv("WAYLAND_DISPLAY", "");
  const display = await startTestDisplay();
  const { DISPLAY } = process.env;
  expect(await isDisplayGone()).toBe(false);
  display.end();
  vi.stubEnv("WAYLAND_DISPLAY", "");
  // Named again after its end: with neither variable set, `isDisplayGone` would answer false.
  vi.stubEnv("DISPLAY", DISPLAY);
  await vi.waitFor(async () => expect(await isDisplayGone()).toBe(true));
});
