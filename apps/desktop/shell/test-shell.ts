// The shell's managers on a window host in memory, with a core that records what it
// is asked and answers as the test says.

import type { CoreEventKind, CoreTopic, DomainEvent } from "@orvane/protocol/core-events";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { MemoryHost } from "../platform/memory-host.ts";
import { ArtifactSandboxPool, type PdfDownload } from "./artifacts/view-pool.ts";
import { ViewSite } from "./artifacts/view-site.ts";
import type { CoreHost } from "./core/core-host.ts";
import { ChosenPictures } from "./files/outside-files.ts";
import { GlobalShortcutRegistry } from "./quick-ask-shortcut.ts";
import { CrashReports } from "./reports/crash-reports.ts";
import { TrustedUrls } from "./schemes/trusted-urls.ts";
import { DomainEvents } from "./start/domain-events.ts";
import { joinDesktop } from "./start/join-desktop.ts";
import { joinPages } from "./start/join-pages.ts";
import { silentCore } from "./test-core.ts";
import { testFolder } from "./test-folder.ts";
import { UpdateController } from "./updates/update-controller.ts";
import type { Updater } from "./updates/updater.ts";
import { WindowManager } from "./windows/window-manager.ts";
import { WindowStateStore } from "./windows/window-state.ts";

export interface TestShellOptions {
  /**
   * The test passes its own host when it has to set the system, paths or packaging first;
   * otherwise it gets a fresh one from the result.
   */
  readonly host?: MemoryHost;
  /** Answers by the name of the query or command. All others succeed with no data. */
  readonly answers?: Readonly<Record<string, unknown>>;
  readonly updater?: Updater;
  readonly dataDir?: string;
  readonly fetchMedia?: CoreHost["fetchMedia"];
}

/**
 * What the core says before anyone signs in. An answer of the test under the same name replaces
 * the whole entry, since the merge is shallow.
 */
const signedOut: Readonly<Record<string, unknown>> = {
  "auth.getBootstrap": { accounts: [], active_account_key: null, shell: null },
};

/**
 * Defaults are worked out on each call, so two shells share neither host nor folder unless the
 * test passes them. Without a `dataDir` this must run inside a test, because `testFolder` hooks
 * its cleanup to the one that is running.
 */
export function createTestShell({
  host = new MemoryHost(),
  answers = {},
  updater: releases,
  fetchMedia = async () => null,
  dataDir = testFolder(),
}: TestShellOptions = {}) {
  // Questions and commands land here together, in the order they were asked, with the window and
  // trace they came from.
  const asked: { name: string; args: unknown; windowId: string; traceId: string }[] = [];
  // One row for each notice: the method's name, then its arguments as they came.
  const told: unknown[][] = [];
  const events = new DomainEvents();
  // Serves queries and commands alike. `{ error: e }` comes back as `{ ok: false, error: e }`,
  // while `{ a: 1 }` becomes `{ ok: true, rev: 7, data: { a: 1 } }`.
  const answer: CoreHost["query"] = async (context, name, args) => {
    asked.push({ name, args, ...context });
    const given = { ...signedOut, ...answers }[name];
    // The mere presence of an `error` key makes it a failure, so successful data can't have one at
    // its top level. A null answer is a success with `{}` as data.
    const failed = typeof given === "object" && given !== null && "error" in given;
    return (
      failed ? { ok: false, ...given } : { ok: true, rev: 7, data: given ?? {} }
    ) as CoreResult;
  };
  // `silentCore` is spread first, so that the members below win over its own.
  const core: CoreHost = {
    ...silentCore,
    fetchMedia,
    query: answer,
    command: answer,
    // `void` drops the new length that `push` returns.
    receiveFile: (...args) => void told.push(["receiveFile", ...args]),
    windowClosed: (...args) => void told.push(["windowClosed", ...args]),
    windowFocused: (...args) => void told.push(["windowFocused", ...args]),
    notificationOpened: (...args) => void told.push(["notificationOpened", ...args]),
  };

  const windowManager = new WindowManager({
    app: host.app,
    windows: host.windows,
    stateStore: new WindowStateStore(dataDir),
    bridgeScript: "/bridge.js",
    onLastWindowClosed: () => host.app.quit(),
  });
  const globalKeys = new GlobalShortcutRegistry({
    businessDataDir: dataDir,
    os: host.app.os,
    globalKeys: host.globalKeys,
    onQuickAsk: () => void windowManager.toggleQuickAsk(),
  });
  // Stays undefined unless the test brings an updater.
  const updater = new UpdateController({ app: host.app, updater: releases });
  const links: string[] = [];
  const downloads: PdfDownload[] = [];
  const sandboxPool = new ArtifactSandboxPool({
    views: host.views,
    site: new ViewSite({
      rendererDistDir: dataDir,
      pageServer: undefined,
      fetchMedia,
      drawings: { drawOnce: async () => undefined },
    }),
    regionalFormat: () => "en-GB",
    openLink: (_window, _guest, url) => void links.push(url),
    onDownloadPdf: async (download) => void downloads.push(download),
  });
  const chosenPictures = new ChosenPictures();
  const crashReports = new CrashReports(null, "/home");
  const managers = {
    host,
    core,
    events,
    crashReports,
    windowManager,
    globalKeys,
    updater,
    sandboxPool,
    chosenPictures,
  };
  // The order matters: the desktop is joined from the managers and the finished pages, and it
  // appears before the test gets hold of anything.
  const pages = joinPages(managers, new TrustedUrls());
  const identity = { name: "Orvane", isForDevelopers: false };
  const desktop = joinDesktop(managers, pages, { ...identity, website: "https://orvane.app" });
  desktop.appear();

  /** What the core tells, with as much of the payload as the test is about. */
  const emit = (topic: CoreTopic, kind: CoreEventKind, payload: object = {}) =>
    events.handle({ rev: 1, topic, kind, payload } as DomainEvent);
  // Finds the window by its kernel id, as the host may have opened others. It throws when there is
  // none, so callers need no check of their own.
  const openMain = () => {
    windowManager.openOrFocusMain();
    const window = host.opened.find(({ page }) => windowManager.kernelWindowId(page) === "main");
    if (!window) throw new Error("No main window");
    return window;
  };
  const { leave } = desktop;
  return { ...managers, ...pages, links, downloads, asked, told, dataDir, emit, openMain, leave };
}
