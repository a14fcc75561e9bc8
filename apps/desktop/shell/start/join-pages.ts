// Joins the pages with the core and with the shell's managers.

import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import type { Page, WindowHost } from "../../platform/host.ts";
import type { ArtifactSandboxPool } from "../artifacts/view-pool.ts";
import { connectCommands } from "../connect-computer.ts";
import type { CoreHost } from "../core/core-host.ts";
import { fileCommands } from "../files/file-commands.ts";
import type { ChosenPictures } from "../files/outside-files.ts";
import { UploadFileRegistry } from "../files/upload-files.ts";
import type { GlobalShortcutRegistry } from "../quick-ask-shortcut.ts";
import type { CrashReports } from "../reports/crash-reports.ts";
import { IpcRouter } from "../router.ts";
import type { TrustedUrls } from "../schemes/trusted-urls.ts";
import { shellCommands, shellQueries } from "../shell-commands.ts";
import type { UpdateController } from "../updates/update-controller.ts";
import type { WindowManager } from "../windows/window-manager.ts";
import type { DomainEvents } from "./domain-events.ts";

/**
 * Built before the pages and the desktop are joined; joinDesktop takes the same set.
 */
export interface Managers {
  readonly host: WindowHost;
  readonly core: CoreHost;
  readonly events: DomainEvents;
  readonly crashReports: CrashReports;
  readonly windowManager: WindowManager;
  readonly globalKeys: GlobalShortcutRegistry;
  readonly updater: UpdateController;
  readonly sandboxPool: ArtifactSandboxPool;
  readonly chosenPictures: ChosenPictures;
}

export interface JoinedPages {
  /** Held until the page listens. */
  navigate(page: Page, place: NavigateToPayload): void;
  /** Brings the main window forward, and to the place when there is one. */
  navigateMain(place?: NavigateToPayload): void;
}

/** The core counts its own revisions from 1. */
const FIRST_REVISION = 100_001;

/**
 * Wires up the router first, then the sources of events, and returns the two ways to send a page
 * somewhere.
 */
export function joinPages(managers: Managers, trusted: TrustedUrls): JoinedPages {
  const { host, core, events, crashReports, windowManager, globalKeys, updater, sandboxPool } =
    managers;
  const { chosenPictures } = managers;
  // One counter serves the answers of commands and queries, the update events and the navigation
  // events, so their numbers keep rising across all of them: 100001, 100002 and so on.
  let next = FIRST_REVISION;
  const nextRev = () => next++;

  // The router and the file commands must share this one registry, or neither would find what the
  // other put in.
  const uploadFiles = new UploadFileRegistry();
  const { system } = host;
  const { os } = host.app;
  const answered = { windowManager, updater, globalKeys, crashReports, system, os, nextRev };
  const router = new IpcRouter({
    core,
    windowManager,
    host,
    trusted,
    uploadFiles,
    sandboxPool,
    queries: shellQueries(answered),
    commands: {
      ...shellCommands(answered),
      ...connectCommands(core, host.dialogs),
      ...fileCommands({ core, host, uploadFiles, chosenPictures, nextRev }),
    },
  });
  router.install();
  // Until this is set, DomainEvents drops what is meant for pages.
  events.forwardTo((event) => router.broadcastDomainEvent(event));
  // Goes through handle and not straight to the router, so that the shell's own listeners for this
  // kind run before the pages hear of it.
  updater.onStateChanged((payload) =>
    events.handle({ rev: nextRev(), topic: "updater", kind: "update_state_changed", payload }),
  );

  // Sent to the one page and past DomainEvents, since a broadcast would move every window to the
  // place.
  const navigate = (page: Page, payload: NavigateToPayload) =>
    router.sendDomainEvent(page, {
      rev: nextRev(),
      topic: "navigation",
      kind: "navigate_to",
      payload,
    });
  // The place is spread last, so a workspace that it names replaces the empty one.
  windowManager.onDetachedAgain = (page, place) => navigate(page, { workspaceId: "", ...place });
  return {
    navigate,
    navigateMain(place) {
      // Has to be read before openOrFocusMain, after which there is a main window in either case.
      // An open window is sent to the place before it comes forward; a missing one is opened
      // first, because there is no page to tell until then. The two conditions exclude each other,
      // so the place is sent once at most.
      const open = windowManager.getMainWindow();
      // One that has to open anew to come forward begins at the place where it was last.
      if (open && place) navigate(open.page, place);
      const { page } = windowManager.openOrFocusMain();
      if (!open && place) navigate(page, place);
    },
  };
}
