/*
 * Runs the window manager in a test shell whose windows live in memory, and covers remembered
 * places, account changes, close requests and the Quick Ask panel. The clock is faked for every
 * test, so time limits are passed by moving it forward. Tests play the part of the page and the
 * person: they call the bridge as a page would, fire `readyToShow`, and press or release the close
 * key.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { windowClass } from "../../platform/desktop/window-class.ts";
import type { MemoryWindow } from "../../platform/memory-window.ts";
import { testFolder } from "../test-folder.ts";
import { createTestShell } from "../test-shell.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const group = { targetKey: "group:g", workspaceId: "w", route: "/conv/group%3Ag" };
/**
 * Opens a detached window and finds it among the opened ones, where its type offers what only
 * tests use, such as `moveTo` and `sent`.
 */
const detach = ({ windowManager, host }: ReturnType<typeof createTestShell>, key = "group:g") => {
  const window = windowManager.openOrFocusDetached({ ...group, targetKey: key });
  return host.opened.find((opened) => opened === window) as MemoryWindow;
};

test("a conversation has one window, which opens where it stood", () => {
  const shell = createTestShell();
  const window = detach(shell);
  expect(detach(shell)).toBe(window);
  window.moveTo({ x: 300, y: 200, width: 700, height: 600 });
  // The bounds reported in full screen must not replace the place that the window had before.
  window.setFullScreen(true);
  window.moveTo({ x: 0, y: 0, width: 1920, height: 1080 });
  vi.advanceTimersByTime(250);
  window.close();
  // A new shell on the same data folder stands for the next start of the application.
  const later = detach(createTestShell({ dataDir: shell.dataDir }));
  expect(later.bounds()).toEqual({ x: 300, y: 200, width: 700, height: 600 });
});

test("a window that is opened again is told which conversation it is for", async () => {
  const shell = createTestShell();
  const { page } = detach(shell);
  await page.call("core:subscribe", [["navigation"]]);
  // The second call finds the window open, so it goes through `focusDetached`, which tells the
  // page its own conversation again.
  detach(shell);
  expect(page.sent.at(-1)?.data).toMatchObject([
    { kind: "navigate_to", payload: { convStreamId: "group:g" } },
  ]);
});

test("the windows of an account close when it signs out, and the application stays", async () => {
  // Only a2 is still signed in, so the window of a1 has to go.
  const bootstrap = { accounts: [{ account_key: "a2" }], active_account_key: "a2", shell: null };
  const shell = createTestShell({ answers: { "auth.getBootstrap": bootstrap } });
  const open = (accountKey: string, targetKey: string) =>
    shell.windowManager.openOrFocusDetached({ ...group, accountKey, targetKey });
  const [gone, stays] = [open("a1", "group:g"), open("a2", "group:h")];
  shell.emit("auth", "auth_state_changed", { state: "signed_in" });
  await vi.waitFor(() => expect(gone.isDestroyed()).toBe(true));
  expect(stays.isDestroyed()).toBe(false);
  // No main window was open. The manager opens one before it destroys the others, so that the
  // application doesn't end with its last window.
  expect(shell.windowManager.getMainWindow()).not.toBeNull();
});

test("the browser keeps each kind of window apart, and a desktop takes all for one program's", () => {
  const { host, windowManager } = createTestShell();
  const foresee = vi.spyOn(host.windows, "foresee");
  windowManager.foresee();
  const foreseen = foresee.mock.calls[0]?.[0] ?? [];
  const names = foreseen.map(({ url }) => url.replace("https://", "").replace("/", "_/"));
  // The three paths differ, which keeps their places apart, yet all turn into the same name once
  // `*`, `:` and `/` become `_`.
  expect(new Set(names).size).toBe(3);
  // The class is compared as it is under Wayland; the variable is put back when the test ends.
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  onTestFinished(() => void vi.unstubAllEnvs());
  for (const name of names)
    expect(`chrome-${name.replace(/[*:/]/g, "_")}-Default`).toBe(windowClass());
  // Even the smallest screen has room for their title bars.
  for (const { height } of foreseen) expect(height).toBeLessThanOrEqual(600);
});

// Sizes that are out of range or no numbers give way to the default of 920 by 720. A width of 324
// is merely too small and rises to the minimum of 560, while the height of 500 is above its
// minimum of 480 and stays.
test.each([
  [
    { x: 0, y: 0, width: 1e9, height: -5 },
    { width: 920, height: 720 },
  ],
  [
    { x: "0", y: null, width: "700", height: null },
    { width: 920, height: 720 },
  ],
  [
    { x: 0, y: 0, width: 324, height: 500 },
    { width: 560, height: 500 },
  ],
])("a window opens in a size that it can have when the file says %j", (state, size) => {
  const dataDir = testFolder();
  writeFileSync(join(dataDir, "window-state.json"), JSON.stringify({ "detached:group:g": state }));
  expect(detach(createTestShell({ dataDir })).options).toMatchObject(size);
});

test("a page that stays silent closes after its time; one that acts stays", async () => {
  const shell = createTestShell();
  const silent = detach(shell, "group:silent");
  const acting = detach(shell, "group:acting");
  for (const window of [silent, acting]) shell.windowManager.requestClose(window);
  // True says that the page has used the request for itself, which cancels its timer.
  await acting.page.call("window:close-response", [true]);
  // The limit is 300 ms: at 299 the silent window still stands, and one more closes it.
  vi.advanceTimersByTime(299);
  expect(silent.isDestroyed()).toBe(false);
  vi.advanceTimersByTime(1);
  expect([silent.isDestroyed(), acting.isDestroyed()]).toEqual([true, false]);
});

test("a held close key closes one window, not one after the other", async () => {
  const shell = createTestShell();
  const window = detach(shell);
  const press = () => shell.windowManager.requestClose(window, true);
  press();
  await window.page.call("window:close-response", [true]);
  // Forty repeats at 30 ms make 1,200 ms, twice as long as a hold lasts by itself. The window
  // survives only because each repeat renews the hold.
  for (let repeat = 0; repeat < 40; repeat += 1) {
    vi.advanceTimersByTime(30);
    window.page.heldChord?.repeated();
    press();
  }
  // Were a request from the repeats still pending, it would run out here and close the window.
  vi.advanceTimersByTime(300);
  expect(window.isDestroyed()).toBe(false);
  // Letting go ends the hold, so the next press asks the page again, and its silence closes the
  // window after 300 ms.
  window.page.heldChord?.keyUp();
  press();
  vi.advanceTimersByTime(300);
  expect(window.isDestroyed()).toBe(true);
});

test("the Quick Ask panel is made unseen, and takes the focus once it can take keys", () => {
  const { windowManager, host } = createTestShell();
  windowManager.prepareQuickAsk();
  // A second call finds the panel and makes no other.
  windowManager.prepareQuickAsk();
  const [panel, ...others] = host.opened as [MemoryWindow];
  expect([others, panel.isVisible(), panel.options.startsHidden]).toEqual([[], false, true]);
  expect(windowManager.toggleQuickAsk()).toBe(true);
  // The toggle already answers true, but the panel waits for `readyToShow` before it is shown and
  // focused.
  expect(panel.page.isFocused()).toBe(false);
  panel.readyToShow.fire();
  expect([panel.isVisible(), panel.page.isFocused()]).toEqual([true, true]);
});

test("a second press on the Quick Ask keys counts before there is anything to see", () => {
  const { windowManager, host } = createTestShell();
  const press = () => windowManager.toggleQuickAsk();
  // The panel isn't visible yet, so the second press is told apart by the panel being awaited, and
  // it takes the wish back.
  expect([press(), press()]).toEqual([true, false]);
  const [panel] = host.opened as [MemoryWindow];
  panel.readyToShow.fire();
  expect(panel.isVisible()).toBe(false);
  // An odd number of presses leaves the panel wanted. Several callbacks may wait by now; the first
  // that runs clears the awaited panel, and the others do nothing.
  expect([press(), press(), press()]).toEqual([true, false, true]);
  panel.readyToShow.fire();
  expect(panel.isVisible()).toBe(true);
  expect(press()).toBe(false);
});

test("a hidden Quick Ask panel keeps no application alive", () => {
  const shell = createTestShell();
  const main = shell.openMain();
  // The first press makes the panel and the second puts it away, so it exists unseen while the
  // main window closes.
  shell.windowManager.toggleQuickAsk();
  shell.windowManager.toggleQuickAsk();
  expect(shell.host.exitCode).toBeNull();
  main.close();
  expect(shell.host.exitCode).toBe(0);
});
