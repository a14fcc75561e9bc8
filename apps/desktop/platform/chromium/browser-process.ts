// The installed Chromium as our window system. It speaks to us over a pipe that only
// we hold. It ends when that pipe closes, whatever ended us; one that hangs is ended.

import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import type { Socket } from "node:net";
import { dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { WINDOW_CLASS } from "../desktop/window-class.ts";
import { connectWindows } from "../desktop/window-owner.ts";
import type { ForeseenWindow } from "../host.ts";
import { localeForAllNames } from "./browser-locale.ts";
import { DevToolsConnection } from "./devtools.ts";
import { handOver } from "./hand-over.ts";
import { lastWords } from "./last-words.ts";
import { endPredecessor, lockOwner } from "./predecessor.ts";
import { changePreferences, SHARED } from "./preferences.ts";
import type { Spelling } from "./spelling.ts";

export interface BrowserOptions {
  readonly executable: string;
  readonly profileDir: string;
  readonly headless: boolean;
  /** A screen reader is running. */
  readonly isListenedTo?: boolean;
  readonly language: string | undefined;
  readonly spelling?: Spelling;
  /** Where the person's own files go. */
  readonly downloads: string;
  /** Where large bodies wait for the browser. A "*" stands for any name. */
  readonly bodyOrigins: string;
  /** "host:port" of a development page server, all else that the browser reaches by itself. */
  readonly pageServer: string | undefined;
  readonly foreseen?: readonly ForeseenWindow[];
}

export interface Browser {
  readonly connection: DevToolsConnection;
  readonly ended: Promise<void>;
  /** The process as the browser itself knows it, which may live in a box of its own. */
  readonly processId: number;
  /** Opens an application window without browser controls. */
  openAppWindow(url: string): void;
  /** The desktop lets the next window that it brings forward have the focus. */
  takeLeave(token: string): Promise<void>;
}

const quiet = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-quic",
  // What is typed before a page has drawn its first frame is for that page. Most of it would be lost
  // all the same if each document got a view of its own, which is the first of the features below.
  "--allow-pre-commit-input",
  // The fourth would have people asked whether pages may use this machine's network. The next two
  // are pages for the address bar, which nobody sees: without a display they load at each start.
  // Then, a frame without an origin would move to a process of its own, and run there before our
  // script: it could take the focus from whoever types elsewhere. The last puts a button above PDFs
  // that uploads them to an account which this browser never has.
  "--disable-features=RenderDocument,Translate,MediaRouter,LocalNetworkAccessChecks,WebUIOmniboxPopup,WebUIOmniboxAimPopup,IsolateSandboxedIframes,PdfSaveToDrive",
  // Frames that are told so may not take the focus by script, and pages hear when their window moves.
  "--enable-features=BlockingFocusWithoutUserActivation,DesktopPWAsAdditionalWindowingControlsOnMove",
  // Half of what a page or a worker may set aside for new objects, and never gives back: long
  // documents take no longer for it. And the dearest compiler gets only functions that run very
  // often, or it takes a quarter of the time for a long text, which is shown no sooner. Memory is
  // tidied up whenever it has grown by so many percent: otherwise, whoever scrolls through a long
  // text fills three times of what it needs. Where a line of a program stands is written down as the
  // program is compiled: else the first question for it has the whole file read once more.
  "--js-flags=--max-semi-space-size=8 --invocation-count-for-turbofan=600000 --heap-growing-percent=40 --no-enable-lazy-source-positions",
  "--password-store=basic",
  "--hide-crash-restore-bubble",
  // Without it a bar over the page warns of the rules for names below, and of missing keys.
  "--test-type",
  // What comes over the port for bodies comes from this machine, and stays in memory.
  "--disk-cache-size=1",
  // The browser has no network: a proxy that no name leads to takes whatever
  // interception does not see, such as sockets, and media finds no way around it.
  "--proxy-server=http://nowhere.invalid:9",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
];

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  // Before it looks at any of this, the last browser has to be gone.
  const [locale] = await Promise.all([localeForAllNames(), endPredecessor(options.profileDir)]);
  prepareProfile(options);
  try {
    options.spelling?.equip();
  } catch (error) {
    console.warn("[Windows] words won't be checked:", error);
  }
  const { bodyOrigins, pageServer } = options;
  const direct = ["<-loopback>", bodyOrigins, ...(pageServer ? [pageServer] : [])];
  const names = [`MAP ${new URL(bodyOrigins).hostname} 127.0.0.1`, "MAP * ~NOTFOUND"];
  if (pageServer) names.push(`EXCLUDE ${new URL(`http://${pageServer}`).hostname}`);
  const shared = [
    ...quiet,
    `--proxy-bypass-list=${direct.join(";")}`,
    `--host-resolver-rules=${names.join(", ")}`,
    `--user-data-dir=${options.profileDir}`,
    `--class=${WINDOW_CLASS}`,
  ];
  // Chromium refuses to run as root with its sandbox, and only then goes without.
  if (process.getuid?.() === 0) shared.push("--no-sandbox");

  const own = ["--remote-debugging-pipe", "--no-startup-window", "--keep-alive-for-test"];
  // Extensions come through that pipe, and no other way.
  own.push("--enable-unsafe-extension-debugging");
  if (options.headless) own.push("--headless");
  // Else the browser finds out step by step how much a screen reader wants to know, calls the page
  // loaded anew at each, and has it read out three times.
  if (options.isListenedTo) own.push("--force-renderer-accessibility");
  own.push(...languageSwitch(options.language));
  // On Linux the browser reads its language there, and not from its arguments.
  const language = options.language && { LANGUAGE: options.language.replace("-", "_") };
  // Else it leaves them among those of the person's own browser.
  const dumps = { BREAKPAD_DUMP_LOCATION: join(options.profileDir, "Crash Reports") };
  const env = { ...process.env, ...locale, ...language, ...dumps };
  const start = (desktop?: Socket) => startProcess(options, [...shared, ...own], env, desktop);
  const desktop = options.headless ? undefined : await connectWindows();
  // A browser that lives in a box of its own may not get what we hand it. And one that was only
  // starting when its application was killed has taken the profile by now.
  const child = await start(desktop).catch(async () => {
    await endPredecessor(options.profileDir);
    return start();
  });
  const output = child.stdio[4] as Readable;
  const connection = new DevToolsConnection(child.stdio[3] as Writable, output);
  const ended = once(child, "exit").then(() => undefined);
  output.once("close", () => {
    const late = setTimeout(() => child.kill("SIGKILL"), LEAVE_MS);
    void ended.then(() => clearTimeout(late));
  });
  return {
    connection,
    ended,
    processId: lockOwner(options.profileDir)[0] ?? child.pid ?? 0,
    openAppWindow(url) {
      const args = [...shared, `--app=${url}`];
      handOver(options.profileDir, [options.executable, ...args]).catch(() => {
        // Windows has another way for it, which only the browser itself goes.
        // Where the one to tell is gone, it would stay as a browser itself: it ends with that one,
        // or with us, by its pipe.
        const messenger = spawn(options.executable, [...args, "--remote-debugging-pipe"], {
          stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
        });
        messenger.on("error", (error) =>
          console.error("[Windows] no window could be opened:", error),
        );
        void ended.then(() => messenger.kill());
      });
    },
    takeLeave: (token) =>
      handOver(options.profileDir, [options.executable, "--no-startup-window"], token),
  };
}

/** On a Mac the system chooses the language of each program, unless it is told there. */
function languageSwitch(tag: string | undefined): string[] {
  if (!tag) return [];
  return process.platform === "darwin" ? ["-AppleLanguages", `(${tag})`] : [`--lang=${tag}`];
}

function prepareProfile({ profileDir, downloads, foreseen = [] }: BrowserOptions): void {
  forgetSessions(profileDir);
  // A browser that may run in the background has an icon of its own in the panel, whose "Exit"
  // would end every window of ours.
  const inBackground = { background_mode: { enabled: false } };
  changePreferences(profileDir, (kept) => ({ ...kept, ...inBackground }), SHARED);
  changePreferences(profileDir, (kept) => {
    const { browser, ...others } = {
      download: { prompt_for_download: true, default_directory: downloads },
      // Our pages tell of a saved file themselves.
      download_bubble: { partial_view_enabled: false },
      credentials_enable_service: false,
      autofill: { profile_enabled: false, credit_card_enabled: false },
      translate: { enabled: false },
      ...kept,
    };
    const places = Object.fromEntries(foreseen.map(placementOf));
    return { ...others, browser: { ...browser, app_window_placement: places } };
  });
}

/**
 * The browser writes down what stands in every field, so that it could open its tabs once more. We
 * open our windows ourselves: a file in the place of each folder leaves it none to write to.
 */
function forgetSessions(profileDir: string): void {
  for (const name of ["Sessions", "Sessions_Encrypted"]) {
    const folder = join(profileDir, "Default", name);
    if (statSync(folder, { throwIfNoEntry: false })?.isFile()) continue;
    rmSync(folder, { recursive: true, force: true });
    mkdirSync(dirname(folder), { recursive: true });
    writeFileSync(folder, "");
  }
}

/** The browser looks for a window's place under the address of its page. */
function placementOf({ url, x, y, width, height, isMaximized = false }: ForeseenWindow) {
  const { hostname, pathname } = new URL(url);
  const edges = { left: x, top: y, right: x + width, bottom: y + height };
  return [`${hostname}_${pathname}`, { ...edges, maximized: isMaximized }] as const;
}

/** The browser has this long to put things away once its pipe is gone. */
const LEAVE_MS = 2000;

async function startProcess(
  { executable }: BrowserOptions,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
  desktop: Socket | undefined,
): Promise<ChildProcess> {
  const child = spawn(executable, args, {
    env: desktop ? { ...env, WAYLAND_SOCKET: "5" } : env,
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe", ...(desktop ? [desktop] : [])],
  });
  desktop?.destroy();
  const words = lastWords(child.stderr as Readable);
  const answer = await firstAnswer(child);
  if (answer === "speaks") return child;
  // What it said last may still be on its way. Its helpers can hold that pipe open for longer.
  await new Promise((resolve) => setTimeout(resolve, 100));
  throw new BrowserStartError(executable, answer === "ended" ? words() : answer.message);
}

/** Tells of the browser's own reason, which the person may be able to do something about. */
class BrowserStartError extends Error {
  readonly code = "BROWSER_DID_NOT_START";
  readonly reason: string;

  constructor(executable: string, said: string) {
    const reason = said || `${executable} ended at once.`;
    super(`${executable} did not start: ${reason}`);
    this.reason = reason;
    // The lines that led here are the same whatever the browser lacks.
    this.stack = this.message;
  }
}

function firstAnswer(child: ChildProcess): Promise<"speaks" | "ended" | Error> {
  const input = child.stdio[3] as Writable;
  const output = child.stdio[4] as Readable;
  input.on("error", () => undefined);
  return new Promise((resolve) => {
    child.once("error", resolve);
    child.once("exit", () => resolve("ended"));
    output.once("readable", () => resolve(output.readableLength > 0 ? "speaks" : "ended"));
    // The connection counts its own calls from 1 and passes this answer over.
    input.write(`${JSON.stringify({ id: 0, method: "Browser.getVersion" })}\0`);
  });
}
