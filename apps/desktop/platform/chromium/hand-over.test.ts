/*
 * Checks that arguments reach a browser already running on a profile, through the socket in its
 * profile directory. The first test listens on that socket itself and reads the raw message. The
 * other two run a real browser on a test display, both through startTestBrowser, which registers
 * its own cleanup.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findChromium } from "../../../../scripts/chromium.mjs";
import { hasDisplayServer, startTestDisplay } from "../desktop/test-display.ts";
import { startBrowser } from "./browser-process.ts";
import { handOver } from "./hand-over.ts";

test.skipIf(process.platform === "win32")("a busy browser is asked once", async () => {
  const profileDir = mkdtempSync(join(tmpdir(), "orvane-hand-over-"));
  const heard: string[] = [];
  // Nothing is written back: Node ends this side once the client has ended, and that close lets
  // handOver settle.
  const server = createServer((socket) => socket.on("data", (text) => heard.push(`${text}`)));
  onTestFinished(() => {
    server.close();
    rmSync(profileDir, { recursive: true, force: true });
  });
  await new Promise<void>((done) => server.listen(join(profileDir, "SingletonSocket"), done));
  await handOver(profileDir, ["--app=https://example.org"]);
  // NUL bytes part the fields, and the first ".*" takes the working directory. The end stays open
  // because an activation token may follow.
  await vi.waitFor(() => expect(heard.join()).toMatch(/^START\0.*\0--app=https:\/\/example.org/));
});

async function startTestBrowser() {
  const display = await startTestDisplay();
  const profileDir = mkdtempSync(join(tmpdir(), "orvane-hand-over-"));
  const executable = findChromium() ?? "chromium";
  const running = await startBrowser({
    executable,
    profileDir,
    headless: false,
    language: undefined,
    downloads: profileDir,
    bodyOrigins: "http://*.body.localhost:9",
    pageServer: undefined,
  });
  const { browser } = running.connection;
  const end = async () => {
    // Telling doesn't wait, so the end is awaited apart. A second call finds that promise already
    // settled.
    browser.tell("Browser.close");
    await running.ended;
  };
  onTestFinished(async () => {
    // The browser goes before its display, and the profile last, when nothing should write to it
    // any more.
    await end();
    display.end();
    rmSync(profileDir, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  });
  return { ...running, browser, end, profileDir, executable };
}

test.runIf(hasDisplayServer)("a window that comes too late leaves no browser behind", async () => {
  const { openAppWindow, end } = await startTestBrowser();
  const programs = () =>
    process.getActiveResourcesInfo().filter((kind) => kind === "ProcessWrap").length;
  const before = programs();
  await end();
  openAppWindow("data:text/html,late");
  // One turn of the event loop, so that a process started too late would show in the count.
  await new Promise(setImmediate);
  // Only the display is left.
  await vi.waitFor(() => expect(programs()).toBe(before - 1), 10_000);
});

// Without a display it takes nothing.
test.runIf(hasDisplayServer)("the browser that runs opens the window", async () => {
  const { browser, takeLeave, profileDir, executable } = await startTestBrowser();
  // Only the first page counts, as a promise settles once: one opened by takeLeave would fail the
  // check of the address.
  const opened = new Promise((resolve) =>
    browser.on("Target.targetCreated", ({ targetInfo }) => {
      if (targetInfo.type === "page") resolve(targetInfo.url);
    }),
  );
  await browser.call("Target.setDiscoverTargets", { discover: true });
  // That opens nothing.
  await takeLeave("token");
  await handOver(profileDir, [executable, "--app=data:text/html,here"]);
  expect(await opened).toBe("data:text/html,here");
  // The missing path makes realpathSync throw inside the promise's executor, which turns into a
  // rejection.
  await expect(handOver(join(profileDir, "none"), [])).rejects.toThrow("ENOENT");
});
