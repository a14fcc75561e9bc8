/*
 * Checks what page, tray and snapshot make of an updater's events. The updater is a fake: a test
 * fires its events by hand through say, and its check and quitAndInstall only record that they
 * were called. Time is faked as well, so hours of scheduled checks pass at once. The last cases
 * need no shell and try the reading of release notes alone.
 */
import { Signal } from "@orvane/protocol/signal";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestShell } from "../test-shell.ts";
import { normalizeReleaseNotes } from "./release-notes.ts";
import type { UpdaterEvent } from "./updater.ts";

// The fake clock has to be there before a test creates its shell, or the shell's timers would run
// on the real one.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function createReleases() {
  const events = new Signal<[UpdaterEvent]>();
  // It resolves without firing anything, so a state changes through a release only when the test
  // says so.
  const check = vi.fn(async () => undefined);
  return {
    say: (event: UpdaterEvent) => events.fire(event),
    check,
    quitAndInstall: vi.fn(),
    onEvent: events.on,
  };
}
const downloaded = { kind: "downloaded", version: "2.0.0", notes: null } as const;

test("a release is offered by page and tray, installed once, and offered again after a failure", async () => {
  const releases = createReleases();
  const { openMain, host } = createTestShell({ updater: releases });
  const { page } = openMain();
  const install = () => page.call("core:command", ["system.installUpdate", {}]);
  const offers = () => host.trayMenu?.some(({ label }) => label === "Restart to Update (2.0.0)");
  expect(await install()).toMatchObject({
    error: { code: "UPDATE_INSTALL_UNAVAILABLE", message: "Update is not ready to install" },
  });
  await page.call("core:subscribe", [["updater"]]);
  // These notes are JSON as text. The 3 isn't a string and is dropped, which leaves "Faster".
  releases.say({ kind: "available", version: "2.0.0", notes: '{"en":["Faster",3]}' });
  releases.say({ kind: "progress", percent: 12.5 });
  // This event carries no notes and no percentage, yet the state keeps the earlier notes and goes
  // from 12.5 to 100.
  releases.say(downloaded);
  expect(page.sent.at(-1)?.data).toMatchObject([
    {
      kind: "update_state_changed",
      payload: { status: "downloaded", download_percent: 100, release_notes: { en: ["Faster"] } },
    },
  ]);
  expect(offers()).toBe(true);
  expect(await install()).toMatchObject({ data: { restarting: true } });
  // The first request is still under way, so a second is turned down.
  expect(await install()).toMatchObject({ ok: false });
  // An error withdraws the offer from the tray, and its message answers the next request until the
  // release is reported again.
  releases.say({ kind: "error", error: new Error("disk full") });
  expect(offers()).toBe(false);
  expect(await install()).toMatchObject({ error: { message: "disk full" } });
  releases.say(downloaded);
  expect(await install()).toMatchObject({ ok: true });
});

test.each([
  [new TypeError("terminated"), "Can't connect. Check your network and try again."],
  [new SyntaxError("Unexpected token"), "Can't connect. Check your network and try again."],
  [
    Object.assign(new Error("write"), { code: "ENOSPC" }),
    "The disk is full. Make some room, then try again.",
  ],
])("a download that breaks off by a %s says what can be done", (error, message) => {
  const releases = createReleases();
  const { updater } = createTestShell({ updater: releases });
  // The raw texts of these errors would help nobody, so the snapshot carries advice instead. The
  // plain "disk full" error in the test above keeps its own words.
  releases.say({ kind: "error", error });
  expect(updater.getSnapshot()).toMatchObject({ status: "error", error_message: message });
});

test("scheduled checks pause while a release is there; people may ask any time", async () => {
  const releases = createReleases();
  const { updater, openMain } = createTestShell({ updater: releases });
  const window = openMain();
  updater.startScheduledChecks();
  window.focus();
  window.focus();
  // Starting the schedule and focusing twice make a single check between them; the next comes when
  // ten seconds have passed.
  expect(releases.check).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(10_000);
  expect(releases.check).toHaveBeenCalledTimes(2);
  releases.say(downloaded);
  // Four hours and another focus bring no further check once a release is downloaded.
  vi.advanceTimersByTime(240 * 60_000);
  window.focus();
  expect(releases.check).toHaveBeenCalledTimes(2);
  await updater.checkForUpdates(true);
  expect(releases.check).toHaveBeenCalledTimes(3);
});

test("a development build never looks for releases", async () => {
  const { updater } = createTestShell();
  const states: string[] = [];
  updater.onStateChanged(({ status }) => states.push(status));
  // Without an updater, neither the schedule nor an unasked check changes the state. Only a
  // person's own request gets an answer, which is "idle".
  updater.startScheduledChecks();
  vi.advanceTimersByTime(10_000);
  await updater.checkForUpdates();
  expect(states).toEqual([]);
  await updater.checkForUpdates(true);
  expect(states).toEqual(["idle"]);
  // Its people are told that, and not that they have the newest version.
  expect(updater.getSnapshot().has_feed).toBe(false);
});

test.each([
  [" Plain words ", { en: ["Plain words"] }],
  ['["a"]', { en: ['["a"]'] }],
  [{ en: ["a"], ja: "b" }, { en: ["a"] }],
  ["  ", null],
  [undefined, null],
])("notes %j", (notes, lines) => expect(normalizeReleaseNotes(notes)).toEqual(lines));
