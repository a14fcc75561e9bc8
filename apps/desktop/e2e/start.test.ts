/*
 * Starts the whole application as a process of its own and checks how it comes up, ends and
 * recovers: after kills, after the death of its browser or a page, by links, and beside a second
 * start. The tests get their instances from one helper, which notes them in a shared list; the
 * hook after each test empties it. What the page should show is waited for by scripts run inside
 * it. Where a test needs what an earlier run left, it passes that run's data folder on to the next
 * start.
 */
import { execFileSync, spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { Application, type StartOptions } from "./application.ts";

/**
 * Kept outside the tests, so that a test which fails halfway still has its processes stopped. The
 * hook takes all entries out at once, and the next test begins with an empty list.
 */
const running: Application[] = [];
const start = (options?: StartOptions) => {
  const application = Application.start(options);
  running.push(application);
  return application;
};
afterEach(async () => {
  // Several may share one folder.
  const started = running.splice(0);
  // Every stop is awaited before the first discard, so that no process still runs in a folder
  // which it shares with the one discarded.
  await Promise.all(started.map((application) => application.stop()));
  for (const application of started) await application.discard();
});

test("the page talks to the core, and only those who asked hear of changes", async () => {
  const application = start();
  await application.until("window.orvane");
  expect(await application.evaluate("orvane.query('auth.getBootstrap', {})")).toMatchObject({
    ok: true,
    data: { accounts: [] },
  });
  const code = "orvane.command('auth.setPendingInviteCode', { code: 'abc' })";
  expect(await application.evaluate(code)).toMatchObject({
    ok: true,
    data: { code: "abc" },
  });

  const detached = "{ targetKey: 'group:g', workspaceId: 'w', route: '/conv/group%3Ag' }";
  const opened = () => application.evaluate(`orvane.command('window.openDetached', ${detached})`);
  // The same target asked for twice gives the same window: the second call must not open a third
  // one, which the count of two below confirms.
  expect(await opened()).toMatchObject({ data: { windowId: "wc:2" } });
  expect(await opened()).toMatchObject({ data: { windowId: "wc:2" } });
  await application.until("window.orvane", 1);
  expect(await application.windows()).toHaveLength(2);

  // The promise ends in true, so that evaluate returns once the subscription stands. A change made
  // earlier could go unheard.
  const listen = (topic: string) =>
    `window.heard = []; orvane.subscribe(['${topic}'], (event) => heard.push(event.kind)).then(() => true)`;
  await application.evaluate(listen("settings"));
  await application.evaluate(listen("auth"), 1);
  await application.evaluate("orvane.command('settings.setAppearance', { locale: 'ja' })");
  expect(await application.evaluate("heard")).toEqual(["language_changed"]);
  // The second window listens to another topic. It is read after the first has its event, and must
  // have got nothing.
  expect(await application.evaluate("heard", 1)).toEqual([]);
});

test("killed at any moment, it leaves no browser behind and starts again", async () => {
  let application = start();
  // Milliseconds from one start to its kill. At 0 the process has hardly begun; the later moments
  // catch it further on. Five are killed in the same folder, and the sixth start has to work with
  // whatever they left.
  for (const moment of [0, 60, 250, 600, 1200]) {
    await new Promise((resolve) => setTimeout(resolve, moment));
    await application.stop("SIGKILL");
    application = start({ dataDir: application.dataDir });
  }
  await application.until("orvane.query('auth.getBootstrap', {}).then((answer) => answer.ok)");
  const state = join(application.dataDir, "app.orvane.desktop.dev", "v2", "window-state.json");
  // A kill may come before the state was ever written, so a missing file is fine. One that exists
  // has to be whole JSON, not the half of a write.
  if (existsSync(state)) expect(() => JSON.parse(readFileSync(state, "utf8"))).not.toThrow();
});

/** The browser's lock in its profile names its process. */
const browserOf = ({ dataDir }: Application) => {
  // The lock is a symbolic link, and its target is a text to read rather than a file to open:
  // "host-4711" gives 4711.
  const lock = join(dataDir, "app.orvane.desktop.dev", "chromium", "SingletonLock");
  return Number(/\d+$/.exec(readlinkSync(lock))?.[0]);
};

test("a browser that dies comes back with its windows, and the third death in a row is told", async () => {
  const application = start();
  await application.until("window.orvane");
  const detached = "{ targetKey: 'group:g', workspaceId: 'w', route: '/conv/group%3Ag' }";
  await application.evaluate(`orvane.command('window.openDetached', ${detached})`);
  await application.until("window.orvane", 1);
  const before = (await application.windows()).map(({ id, url }) => [id, url]);
  for (let death = 1; death <= 2; death += 1) {
    // A mark on the page's global object goes with the page. Without it, the wait below could be
    // met by the page from before the kill.
    await application.evaluate("window.isOld = true");
    process.kill(browserOf(application), "SIGKILL");
    await application.until("window.orvane && !window.isOld");
    await application.until("orvane.query('auth.getBootstrap', {}).then(({ ok }) => ok)", 1);
    // The windows come back under the same ids and addresses, and in the same order.
    expect((await application.windows()).map(({ id, url }) => [id, url])).toEqual(before);
  }
  process.kill(browserOf(application), "SIGKILL");
  await application.ended();
  expect(application.output.join("")).toContain("Orvane had to close");
});

test("a page whose process dies loads again by itself, and has the keys that it had", async () => {
  const application = start();
  await application.until("window.orvane && document.hasFocus()");
  await application.evaluate("window.isOld = true");
  // Not awaited, since a page that has crashed may never answer the call that crashed it.
  void application.protocol("Page.crash").catch(() => undefined);
  await application.until("window.orvane && !window.isOld && document.hasFocus()");
});

test("a browser that hangs on from an earlier run is ended by the next", async () => {
  const first = start();
  await first.until("window.orvane");
  const browser = browserOf(first);
  // A stopped process keeps its profile and its lock but can't react to anything, not even to the
  // end of the application that started it.
  process.kill(browser, "SIGSTOP");
  await first.stop("SIGKILL");
  const second = start({ dataDir: first.dataDir });
  await second.until("window.orvane");
  expect(browserOf(second)).not.toBe(browser);
});

test("nobody reads its output any more: it goes on, and a crash stands in the log, once", async () => {
  const application = start({ env: { ORVANE_STAGE: "dev" } });
  await application.until("window.orvane");
  // Closes the reading ends of both pipes, so that whatever the application prints from here on
  // fails to be written.
  for (const output of [application.child.stdout, application.child.stderr]) output?.destroy();
  const folder = join(application.dataDir, "app.orvane.desktop.dev");
  // A folder stands where the file should go, so that each attempt to save the choice fails.
  mkdirSync(join(folder, "v2", "shortcuts.json"));
  // A choice that can't be kept is worth a warning, each time.
  const choose = "orvane.command('system.setQuickAskShortcut', { enabled: false })";
  for (let count = 0; count < 4; count += 1)
    expect(await application.evaluate(choose)).toMatchObject({ ok: false });
  // The page takes the focus when it has drawn itself, and an open menu closes then.
  await application.until("document.activeElement?.closest('main')");
  // The last items are those of a development build; the third from below crashes it.
  const logs = join(folder, "logs");
  // F10 opens the first menu and three steps right lead to the fourth. The first ArrowUp goes to
  // the last item, so the third one reaches the third from below.
  const keys = ["F10", "ArrowRight", "ArrowRight", "ArrowRight", "ArrowUp", "ArrowUp", "ArrowUp"];
  for (const key of [...keys, "Enter"]) await application.press(key).catch(() => undefined);
  await application.ended();
  // A crash ends with 1, where an ordinary end gives 0.
  expect(application.child.exitCode).toBe(1);
  const written = readdirSync(logs).map((name) => readFileSync(join(logs, name), "utf8"));
  expect(written.join("").match(/ERROR main: uncaught: /g)).toHaveLength(1);
});

test("a link that starts the application is followed, and Ctrl+Q ends it from an open menu", async () => {
  const args = ["orvane-desktop-dev://app/w/W?settings=profile"];
  const application = start({ args });
  await application.until("window.orvane");
  await application.evaluate(
    "places = []; orvane.subscribe(['navigation'], ({ payload }) => places.push(payload)).then(() => 1)",
  );
  // The subscription was made after the start, so this holds only if the link's navigation is not
  // lost before a page listens.
  await application.until("places.length === 1");
  expect(await application.evaluate("places[0].settingsTab")).toBe("profile");
  // The page takes the focus when it has drawn itself, and an open menu closes then.
  await application.until("document.activeElement?.closest('main')");
  await application.press("F10");
  // The 2 stands for Ctrl. The application may be gone before it answers, so the call is neither
  // awaited nor allowed to fail the test.
  void application.press("q", 2).catch(() => undefined);
  await application.ended();
  expect(application.child.exitCode).toBe(0);
});

test("a start without a place for its data says so to the person", async () => {
  // No folder can be made below a device file.
  const application = start({ env: { XDG_CONFIG_HOME: "/dev/null" } });
  await application.ended();
  expect(application.output.join("")).toContain("Orvane can't start");
});

test("a second start hands over to the first and ends", async () => {
  const first = start();
  await first.until("window.orvane");
  const second = start({ dataDir: first.dataDir });
  // The listener is added in the same turn as the start, so an early exit can't be missed.
  await new Promise((resolve) => second.child.once("exit", resolve));
  expect(second.child.exitCode).toBe(0);
  expect(await first.windows()).toHaveLength(1);
});

/**
 * spawnSync reports a program that can't be run in error instead of throwing, so the test is
 * skipped where xdg-open isn't installed.
 */
const opensLinks = process.platform === "linux" && !spawnSync("xdg-open", ["--version"]).error;
test.runIf(opensLinks)("a link that the system opens leads into the application", async () => {
  const application = start();
  await application.until("window.orvane");
  await application.evaluate(
    "places = []; orvane.subscribe(['navigation'], ({ payload }) => places.push(payload)).then(() => 1)",
  );
  const { dataDir: HOME } = application;
  const registered = () => existsSync(join(HOME, "mimeapps.list"));
  // The application registers its links without holding up its start, so a page that is ready
  // doesn't mean that the entry is written.
  await vi.waitFor(() => expect(registered()).toBe(true), 30_000);
  // People's applications have windows; a start with a display would end one that has none.
  const instance = join(HOME, "app.orvane.desktop.dev", "instance.json");
  const facts = JSON.parse(readFileSync(instance, "utf8"));
  writeFileSync(instance, JSON.stringify({ ...facts, hasDisplay: true }));
  // Its scripts ask for the name of a display, and never for the display.
  const env = { PATH: process.env.PATH, HOME, XDG_CONFIG_HOME: HOME, DISPLAY: ":0" };
  // HOME is the test's folder, so that the lookup finds the entry which the application wrote
  // there, not those of the person running the tests.
  execFileSync("xdg-open", ["orvane-desktop-dev://app/w/W?settings=profile"], { env });
  await application.until("places.length === 1");
  expect(await application.evaluate("places")).toEqual([
    { workspaceId: "W", settingsTab: "profile" },
  ]);
});
