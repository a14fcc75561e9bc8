// What the application shows outside its pages: menu bar, tray icon and notices. All
// of it follows the account, its workspaces, the language and the Quick Ask chord.

import type { UpdateState } from "@orvane/protocol/records/updates";
import type { BootstrapData } from "@orvane/protocol/records/workspace";
import { Signal } from "@orvane/protocol/signal";
import { exportDiagnosticsArchive } from "../diagnostics.ts";
import {
  type AppMenuDeps,
  buildApplicationMenu,
  type NamedWorkspace,
} from "../menus/application-menu.ts";
import { NotificationCenter } from "../notices/notification-center.ts";
import { setShellLocale } from "../texts.ts";
import { type HostStatus, TrayController } from "../tray.ts";
import { askCore } from "./ask-core.ts";
import type { AppIdentity } from "./identity.ts";
import type { JoinedPages, Managers } from "./join-pages.ts";
import { openExternalSafe } from "./navigation-guards.ts";

/** A question of the desktop takes what somebody is writing, so it waits until they rest for so long. */
const PAUSE_MS = 4000;

export interface DesktopPresence {
  /** What nobody sees before the first window waits for it. */
  appear(): void;
  leave(): void;
  isSignedIn(): boolean;
}

export function joinDesktop(
  { host, core, events, crashReports, windowManager, globalKeys, updater }: Managers,
  { navigate, navigateMain }: JoinedPages,
  {
    name,
    isForDevelopers,
    website,
  }: Pick<AppIdentity, "name" | "isForDevelopers"> & {
    readonly website: string;
  },
): DesktopPresence {
  const { app } = host;
  const quickAskAccelerator = () => globalKeys.quickAskAccelerator;
  const tray = new TrayController({
    tray: host.tray,
    app,
    name,
    windowManager,
    quickAskAccelerator,
    openComputerSettings: () => navigateMain({ workspaceId: "", settingsTab: "computers" }),
    onRestartToUpdate: () => void updater.quitAndInstall(),
  });
  updater.onStateChanged((state) => tray.updateReadyVersion(readyVersionOf(state)));

  const notices = new NotificationCenter({ host, windowManager, core, onNavigate: navigateMain });
  notices.install();

  const menuDeps: AppMenuDeps = {
    host,
    name,
    windowManager,
    onNavigate: navigate,
    onTriggerCheckUpdate: () => void updater.checkForUpdates(true),
    onExportDiagnostics: () => void exportDiagnosticsArchive(host, core),
    onOpenWebsite: () => openExternalSafe(host.system, website),
    isForDevelopers,
    onDebugPanic: () =>
      void core
        .debugPanic()
        .catch((error) =>
          console.error("[Main] the kernel panicked and the app kept running:", error),
        ),
    isSignedIn: () => isSignedIn,
    quickAskAccelerator,
  };
  /** Most people are, and the core will tell. */
  let isSignedIn = true;
  let workspaces: readonly NamedWorkspace[] = [];
  const rebuildMenus = () => {
    buildApplicationMenu(menuDeps, workspaces);
    tray.rebuildMenu();
  };
  const updateWorkspaces = (given: readonly NamedWorkspace[]) => {
    const named = given.map((workspace) => ({ id: workspace.id, name: workspace.name }));
    if (JSON.stringify(named) === JSON.stringify(workspaces)) return;
    workspaces = named;
    buildApplicationMenu(menuDeps, workspaces);
    tray.setSpaces(named);
  };

  const signedInChanged = new Signal();
  const setSignedIn = (signedIn: boolean) => {
    tray.setSignedIn(signedIn);
    if (signedIn === isSignedIn) return;
    isSignedIn = signedIn;
    signedInChanged.fire();
    buildApplicationMenu(menuDeps, workspaces);
  };

  // Answers may overtake each other; an old one must not undo a sign-out.
  let asked = 0;
  const refreshSignedInUser = async () => {
    asked += 1;
    const question = asked;
    const bootstrap = await askCore<BootstrapData>(core, "auth.getBootstrap");
    if (!bootstrap || question !== asked) return;
    const { accounts, active_account_key: active, shell } = bootstrap;
    setSignedIn(active !== null);
    notices.accountsChanged(
      accounts.map(({ account_key }) => account_key),
      active,
    );
    windowManager.closeDetachedExcept(accounts.map(({ account_key }) => account_key));
    const user = accounts.find(({ account_key }) => account_key === active)?.user_id ?? null;
    core.setCrashUser(user);
    crashReports.setUser(user);
    // Whoever comes next has other workspaces, and need not read of these.
    if (active === null) updateWorkspaces([]);
    if (!shell) return;
    updateWorkspaces(shell.workspaces);
    const status = await askCore<HostStatus>(core, "host.getStatus");
    if (status) tray.updateHostStatus(status);
  };

  events.on("host_status_changed", (status) => tray.updateHostStatus(status));
  events.on("auth_state_changed", ({ state }) => {
    setSignedIn(state === "signed_in");
    void refreshSignedInUser();
    if (state === "signed_out") notices.closeAll();
  });
  events.on("window_wanted", ({ place }) => navigateMain(place));
  events.on("language_changed", ({ locale }) => {
    setShellLocale(locale);
    crashReports.setLocale(locale);
    core.setSystemLanguages(app.systemLanguages());
    rebuildMenus();
  });
  events.on("shell_updated", ({ workspaces }) => updateWorkspaces(workspaces));
  events.on("notification_due", (due) => notices.notify(due));
  events.on("notification_over", (read) => notices.closeFor(read));
  events.on("files_moved", ({ paths }) => notices.tellOfMoved(paths));
  events.on("badge_changed", ({ count }) => notices.setUnreadCount(count));
  globalKeys.onChanged(rebuildMenus);

  buildApplicationMenu(menuDeps, workspaces);
  const whoIsKnown = refreshSignedInUser();

  // Some desktops ask the person about the chord: nobody wants to hear that before they know what
  // it is for, nor in the browser, where they sign in.
  const bindQuickAsk = async () => {
    await whoIsKnown;
    if (!isSignedIn) {
      await new Promise<void>((resolve) => {
        const look = () => isSignedIn && host.windows.focused() && resolve();
        app.onWindowFocus(look);
        signedInChanged.on(look);
      });
      await new Promise<void>((resolve) => {
        const pause = setTimeout(resolve, PAUSE_MS);
        events.on("draft_changed", () => pause.refresh());
      });
    }
    await globalKeys.registerDefaults();
  };
  return {
    appear() {
      tray.install();
      void bindQuickAsk();
    },
    leave() {
      tray.dispose();
      // Nobody would hear a click on them.
      notices.closeAll();
    },
    isSignedIn: () => isSignedIn,
  };
}

function readyVersionOf({ status, available_version, current_version }: UpdateState) {
  return status === "downloaded" ? (available_version ?? current_version) : undefined;
}
