/*
 * Starts browsers through startBrowser and looks at what they leave on disk. One test puts a shell
 * script in the browser's place, which fails when it is handed a connection and becomes Chromium
 * otherwise. The other opens a page, quits and looks into the profile.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findChromium } from "../../../../scripts/chromium.mjs";
import { startBrowser } from "./browser-process.ts";

test.runIf(process.platform === "linux")(
  "KDE's connection is handed to the browser, and one that can't take it starts without",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "orvane-box-"));
    const desktop = createServer().listen(join(folder, "wayland-0"));
    const executable = join(folder, "browser");
    // With WAYLAND_SOCKET set, the script notes whether that descriptor is a socket and exits, so
    // startProcess throws and startBrowser tries again without the connection. The second time
    // exec puts Chromium in the script's own process, which keeps the pipes that the shell speaks
    // through.
    const script = `#!/bin/sh
      if [ "$WAYLAND_SOCKET" ]; then
        test -S "/proc/self/fd/$WAYLAND_SOCKET" && echo connected > ${folder}/told
        exit 1
      fi
      unset WAYLAND_DISPLAY
      exec "${findChromium()}" --headless "$@"`;
    writeFileSync(executable, script, { mode: 0o755 });
    vi.stubEnv("XDG_CURRENT_DESKTOP", "KDE");
    vi.stubEnv("XDG_RUNTIME_DIR", folder);
    vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
    const { connection, ended } = await startBrowser({
      executable,
      profileDir: join(folder, "profile"),
      headless: false,
      language: undefined,
      downloads: folder,
      bodyOrigins: "http://*.body.localhost:9",
      pageServer: undefined,
    });
    onTestFinished(async () => {
      vi.unstubAllEnvs();
      connection.browser.tell("Browser.close");
      await ended;
      desktop.close();
      rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
    });
    // The script wrote this in its first run, which was over before the second began.
    expect(readFileSync(join(folder, "told"), "utf8")).toBe("connected\n");
    expect(await connection.browser.call("Browser.getVersion")).toHaveProperty("product");
  },
);

test("the browser keeps no record of its windows, nor of what stands in their fields", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-sessions-"));
  onTestFinished(() =>
    rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }),
  );
  const { connection, ended } = await startBrowser({
    executable: findChromium() ?? "chromium",
    profileDir: folder,
    headless: true,
    language: undefined,
    downloads: folder,
    bodyOrigins: "http://*.body.localhost:9",
    pageServer: undefined,
  });
  await connection.browser.call("Target.createTarget", { url: "data:text/html,<input>" });
  connection.browser.tell("Browser.close");
  await ended;
  const kept = readdirSync(join(folder, "Default"), { withFileTypes: true });
  // The prefix covers both names that forgetSessions blocks. Its own empty files may stay: only a
  // folder would hold records.
  const records = kept.filter((entry) => entry.isDirectory() && entry.name.startsWith("Sessions"));
  expect(records).toEqual([]);
});
