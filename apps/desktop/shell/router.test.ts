/*
 * Drives the shell's page router through a shell held in memory. A test opens a window, calls
 * channels as its page would, and then looks at what the page was sent or what the core was asked.
 * The order of the steps matters in most of them, because subscribing, navigating and loading anew
 * each change what the router keeps for a page. Console warnings and errors are silenced before
 * each test and restored after it.
 */
import { APP_ORIGIN } from "@orvane/protocol/origins";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HostFile } from "../platform/host-file.ts";
import type { MemoryPage } from "../platform/memory-window.ts";
import { createTestShell } from "./test-shell.ts";

beforeEach(() => {
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => void vi.restoreAllMocks());

/**
 * Reduces what a page was sent to the payloads of its domain events, in the order of page.sent, so
 * that a test can compare them directly.
 */
const heard = (page: MemoryPage) =>
  page.sent
    .filter(({ channel }) => channel === "core:event")
    .map(({ data }) => (data[0] as { topic: string; payload: object }).payload);

// The third address begins with the very characters of APP_ORIGIN, so a plain comparison of
// prefixes would let it through. The null frame has no address at all and must still give a
// readable refusal.
test.each([
  ["a frame inside the page", { url: `${APP_ORIGIN}/index.html`, isMain: false }],
  ["an attachment", { url: `${APP_ORIGIN}/_media/files/a.html`, isMain: true }],
  ["an origin that begins like ours", { url: `${APP_ORIGIN}.evil.example/`, isMain: true }],
  ["a frame that has gone", null],
])("%s reaches neither the core nor the shell", async (_name, frame) => {
  const { openMain, asked } = createTestShell();
  const { page } = openMain();
  // Opening the window may have asked for something already. Emptied here, the list shows only
  // what the refused calls cause.
  asked.length = 0;
  const refused = `Untrusted IPC sender blocked: ${frame?.url ?? "(frame gone)"}`;
  for (const channel of ["core:query", "core:command", "upload:registerFile", "ui:popupMenu"])
    await expect(page.call(channel, ["auth.getBootstrap"], frame)).rejects.toThrow(refused);
  // This channel gives no answer that could be rejected: the router logs the refusal and drops the
  // message, so the empty list is what proves it.
  await page.call("window:close-response", [false], frame);
  expect(asked).toEqual([]);
});

test("events go only to pages that asked for their topic", async () => {
  const { openMain, windowManager, emit, host } = createTestShell();
  const main = openMain().page;
  windowManager.openOrFocusDetached({ targetKey: "group:g", workspaceId: "w", route: "/" });
  const other = host.opened[1]!.page;
  // The prefix has 5 characters, which makes 201 with the 196 that follow: more than a topic may
  // have. Of the three entries in the subscription only "settings" counts.
  const tooLong = `conv:${"x".repeat(196)}` as const;
  await main.call("core:subscribe", [["settings", 7, tooLong]]);
  for (const topic of ["settings", tooLong, "auth"] as const)
    emit(topic, "appearance_changed", { topic });
  await main.call("core:unsubscribe", [["settings"]]);
  emit("settings", "appearance_changed");
  expect(heard(main)).toEqual([{ topic: "settings" }]);
  expect(heard(other)).toEqual([]);
});

test("the latest navigation waits for a page that loads, also when it loads again", async () => {
  const { openMain, navigateMain } = createTestShell();
  const { page } = openMain();
  navigateMain({ workspaceId: "first" });
  navigateMain({ workspaceId: "second" });
  await page.call("core:subscribe", [["navigation", "inbox"]]);
  await page.load(page.url());
  // The load put "second" back in line, since it had only just been sent. This newer one takes its
  // place, so the next subscription delivers "third" alone.
  navigateMain({ workspaceId: "third" });
  expect(heard(page)).toEqual([{ workspaceId: "second" }]);
  await page.call("core:subscribeAndQuery", [["navigation"], "inbox.open", {}]);
  expect(heard(page)).toEqual([{ workspaceId: "second" }, { workspaceId: "third" }]);
  // Its window could only be brought forward by opening it anew.
  await page.load(page.url());
  await page.call("core:subscribe", [["navigation"]]);
  expect(heard(page)).toHaveLength(3);
  expect(heard(page).at(-1)).toEqual({ workspaceId: "third" });
  await page.load(page.url());
  // Nobody listens at this moment, so "fourth" waits. The load that follows must not put the older
  // "third" in front of it.
  navigateMain({ workspaceId: "fourth" });
  await page.load(page.url());
  await page.call("core:subscribe", [["navigation"]]);
  expect(heard(page).at(-1)).toEqual({ workspaceId: "fourth" });
});

test("a step that a page has taken is not taken again when it loads anew", async () => {
  const { openMain, navigateMain } = createTestShell();
  const { page } = openMain();
  await page.call("core:subscribe", [["navigation"]]);
  navigateMain({ workspaceId: "", panel: "toggle_sidebar" });
  await page.load(page.url());
  await page.call("core:subscribe", [["navigation"]]);
  expect(heard(page)).toHaveLength(1);
});

test("a failing step of the shell hides no event from the pages", async () => {
  const { openMain, emit } = createTestShell();
  const { page } = openMain();
  await page.call("core:subscribe", [["shell"]]);
  emit("shell", "shell_updated", { workspaces: "broken" });
  expect(heard(page)).toHaveLength(1);
});

test("the core hears once that a window has closed, under the name it knew", async () => {
  const { openMain, told } = createTestShell();
  const window = openMain();
  // At the latest this query makes the router watch the page and note the name "main", which it
  // still needs once the window is gone.
  await window.page.call("core:query", ["inbox.open"]);
  window.close();
  expect(told.filter(([name]) => name === "windowClosed")).toEqual([["windowClosed", "main"]]);
});

test("a page can't pass off data as a file that somebody gave it", async () => {
  const { openMain } = createTestShell();
  const { page } = openMain();
  // Neither a path as text nor a lookalike object is an instance of HostFile. An instance with an
  // empty path is accepted, but has nothing to register, hence null.
  for (const file of ["/etc/passwd", { kind: "file", path: "/etc/passwd" }])
    await expect(page.call("upload:registerFile", [file])).rejects.toThrow("invalid file path");
  expect(await page.call("upload:registerFile", [new HostFile("")])).toBeNull();
});
