// What pages ask of the shell itself: windows, updates, the Quick Ask shortcut and
// the microphone's settings.

import { diskTrouble } from "@orvane/local-core/failure";
import type { ShellQueries } from "@orvane/protocol/core-operations";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import type { App, System } from "../platform/host.ts";
import type { PageCommands } from "./page-command.ts";
import type { GlobalShortcutRegistry } from "./quick-ask-shortcut.ts";
import type { CrashReports } from "./reports/crash-reports.ts";
import type { UpdateController } from "./updates/update-controller.ts";
import type { WindowManager } from "./windows/window-manager.ts";

/**
 * What the handlers below work with. The narrow picks keep them to the one method of crash reports
 * and of the system that they call.
 */
export interface ShellCommandParts {
  readonly windowManager: WindowManager;
  readonly updater: UpdateController;
  readonly globalKeys: GlobalShortcutRegistry;
  readonly crashReports: Pick<CrashReports, "reportPageFault">;
  readonly system: Pick<System, "openExternal">;
  readonly os: App["os"];
  /**
   * Handed on as a function, so that a number is taken only when an answer succeeds and its data
   * is already there.
   */
  readonly nextRev: () => number;
}

/** Desktops of Linux have no common address for theirs, and refuse no page of ours. */
const microphoneSettings = {
  macos: "x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone",
  windows: "ms-settings:privacy-microphone",
  linux: undefined,
} as const satisfies Readonly<Record<App["os"], string | undefined>>;

/**
 * In UTF-16 units, and for each part by itself, so one fault can bring up to four times as much
 * text.
 */
const LONGEST_FAULT_PART = 10_000;

/**
 * The return type asks for a handler for each name in ShellQueries, so a query added to the
 * protocol doesn't compile until it is answered here. Both handlers read the state when they are
 * called, not when this table is built.
 */
export function shellQueries({
  updater,
  globalKeys,
  nextRev,
}: ShellCommandParts): Readonly<Record<keyof ShellQueries, () => CoreResult>> {
  return {
    "system.getUpdateState": () => success(nextRev, updater.getSnapshot()),
    "system.getQuickAskShortcut": () => success(nextRev, globalKeys.state),
  };
}

export function shellCommands(parts: ShellCommandParts) {
  const { windowManager, updater, globalKeys, nextRev } = parts;
  return {
    // Params come from a page without a checked type: the three required ones are turned into
    // text, while the optional ones are left out altogether unless they are text.
    async "window.openDetached"({ params }) {
      const window = windowManager.openOrFocusDetached({
        targetKey: String(params.targetKey),
        workspaceId: String(params.workspaceId),
        route: String(params.route),
        ...(typeof params.title === "string" && { title: params.title }),
        ...(typeof params.accountKey === "string" && { accountKey: params.accountKey }),
      });
      // Until it is in sight, its page in front keeps what is typed for it.
      await new Promise<void>((resolve) => {
        // Whichever comes first ends the wait, and a second resolve does nothing. Without the
        // second line, a window closed before it was ready would leave the asking page waiting
        // forever.
        window.onReadyToShow(resolve);
        window.onClosed(resolve);
      });
      return success(nextRev, { windowId: `wc:${window.page.id}` });
    },
    "window.toggleQuickAsk": () => success(nextRev, { visible: windowManager.toggleQuickAsk() }),
    "window.openDesignGallery": () =>
      success(nextRev, { opened: windowManager.openDesignGallery() }),

    "system.checkForUpdate": async ({ params }) =>
      success(nextRev, await updater.checkForUpdates(Boolean(params.manual))),
    "system.installUpdate"() {
      // A refusal is told by the return value, and the reason is read from the snapshot
      // afterwards. The general sentence stands in only when the reason there is null or
      // undefined.
      if (updater.quitAndInstall()) return success(nextRev, { restarting: true });
      const message = updater.getSnapshot().error_message ?? "Update is not ready to install";
      return coreFailure("validation", "UPDATE_INSTALL_UNAVAILABLE", message, true);
    },

    // Either field may be missing. With { enabled: false } the check of the keys is passed over
    // and update gets only that field. An "enabled" that is no boolean is dropped in silence.
    async "system.setQuickAskShortcut"({ params: { keys, enabled } }) {
      // This check has to come before the cast to string below, which itself checks nothing.
      if (keys !== undefined && !globalKeys.accepts(keys)) {
        return coreFailure("validation", "INVALID_SHORTCUT", "invalid or reserved global shortcut");
      }
      try {
        const changed = await globalKeys.update({
          ...(keys !== undefined && { keys: keys as string }),
          ...(typeof enabled === "boolean" && { enabled }),
        });
        // Two ways to fail are told apart: false means that the key is taken, while a throw goes
        // to the catch, where a disk trouble gives its own code and anything else becomes
        // "internal".
        if (changed) return success(nextRev, globalKeys.state);
        return coreFailure("conflict", "SHORTCUT_TAKEN", "another app holds this key");
      } catch (error) {
        console.warn("[Shortcuts] the choice was not saved:", error);
        const code = diskTrouble(error)?.code ?? "internal";
        return coreFailure("internal", code, String(error), true);
      }
    },

    "diagnostics.reportFault"({ params }) {
      // A missing or null part becomes empty text, and a longer one keeps its beginning: of 12,000
      // characters the first 10,000 stay.
      const part = (name: string) => String(params[name] ?? "").slice(0, LONGEST_FAULT_PART);
      parts.crashReports.reportPageFault({
        name: part("name"),
        message: part("message"),
        stack: part("stack"),
        componentStack: part("componentStack"),
      });
      return success(nextRev, null);
    },

    async "system.openMicrophoneSettings"() {
      // On Linux the address is undefined, so nothing is opened and the answer is still a success,
      // with opened: false, by which the page can tell.
      const address = microphoneSettings[parts.os];
      if (address) await parts.system.openExternal(address);
      return success(nextRev, { opened: address !== undefined });
    },
  } satisfies PageCommands;
}

function success(nextRev: () => number, data: unknown): CoreResult {
  return { ok: true, rev: nextRev(), data };
}
