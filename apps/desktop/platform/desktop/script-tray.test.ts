/*
 * Runs the real menu bar script in a Node child process, against a small imitation of the Mac
 * objects it uses. Menus go to the child's input as lines of JSON; the imitation hands them to the
 * script's "hear:" method, and picks an enabled item titled like "Quit (…Q)" as soon as a menu is
 * set. The item's id comes back on the child's output, where the tray looks up its click.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { scriptTray } from "./script-tray.ts";

/** So much of a Mac as the script meets there. The person chooses the item that names its keys. */
const mac = `
const methods = {};
const ignore = () => undefined;
const input = {
  get readInBackgroundAndNotify() {
    const tell = (data) => {
      process.stdin.removeAllListeners().pause();
      methods["hear:"]({ userInfo: { objectForKey: () => data } });
    };
    process.stdin.once("data", tell).once("end", () => tell("")).resume();
  },
};
const menu = () => {
  const entries = [];
  return { setAutoenablesItems: ignore, addItem: (entry) => entries.push(entry), entries };
};
const button = { setImage: ignore, setToolTip: ignore };
const setMenu = ({ entries }) => {
  const chosen = entries.find(({ title }) => /^Quit \\(.+Q\\)$/.test(title));
  if (chosen?.isEnabled) methods["choose:"](chosen);
};
globalThis.ObjC = {
  import: ignore,
  registerSubclass: ({ methods: given }) => {
    for (const name in given) methods[name] = given[name].implementation;
  },
};
globalThis.$ = Object.assign((text) => ({ dataUsingEncoding: () => text }), {
  NSApplication: {
    sharedApplication: { setActivationPolicy: ignore, run: ignore, terminate: () => process.exit() },
  },
  NSImage: { alloc: { initWithContentsOfFile: () => ({ setSize: ignore, setTemplate: ignore }) } },
  NSMakeSize: ignore,
  NSStatusBar: { systemStatusBar: { statusItemWithLength: () => ({ button, setMenu }) } },
  NSFileHandle: {
    fileHandleWithStandardInput: input,
    fileHandleWithStandardOutput: { writeData: (text) => process.stdout.write(text) },
  },
  NSString: { alloc: { initWithDataEncoding: (data) => ({ js: String(data) }) } },
  NSMenu: { alloc: { get init() { return menu(); } } },
  NSMenuItem: {
    separatorItem: {},
    alloc: {
      initWithTitleActionKeyEquivalent: (title) => ({
        title,
        setTarget: ignore,
        setTag(tag) { this.tag = tag; },
        setEnabled(isEnabled) { this.isEnabled = isEnabled; },
      }),
    },
  },
  OrvaneMenuBar: { alloc: { init: {} } },
  NSNotificationCenter: { defaultCenter: { addObserverSelectorNameObject: ignore } },
});
const [script, image] = process.argv.slice(2);
require("node:vm").runInThisContext(require("node:fs").readFileSync(script, "utf8"));
run([image]);
`;

test("an icon in a Mac's menu bar shows each menu, and its items act until it goes", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-tray-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const scripts = join(import.meta.dirname, "..", "..", "resources", "tray");
  // The tray looks for the script in the picture's folder, so both paths must share one. The
  // picture itself is never written, as the imitation ignores its path.
  copyFileSync(join(scripts, "menu-bar.js"), join(folder, "menu-bar.js"));
  writeFileSync(join(folder, "mac.cjs"), mac);
  const tray = scriptTray([process.execPath, join(folder, "mac.cjs"), "menu-bar.js"]);
  const icon = tray.create(join(folder, "icon.png"), true);
  const [first, second] = [vi.fn(), vi.fn()];
  const quit = { label: "Quit", accelerator: "CommandOrControl+Q" };
  icon?.setMenu([{ label: "Öffnen 中" }, { ...quit, enabled: false, click: first }]);
  // Ids are positions in the template: the separator takes 0, so Quit answers with 1.
  icon?.setMenu([{ type: "separator" }, { ...quit, click: second }]);
  // The answer comes from another process, so this has to poll.
  await vi.waitFor(() => expect(second).toHaveBeenCalledOnce());
  expect(first).not.toHaveBeenCalled();
  // Closing the input reaches the script as empty data.
  icon?.destroy();
});
