// The application's menu bar. Most items only tell a workbench page where to go;
// the page does the rest. Each change builds the whole menu anew.

import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import type { DesktopTextKey } from "@orvane/protocol/i18n/desktop/en";
import type { RestOf } from "@orvane/protocol/i18n/message-types";
import { type ShortcutId, shortcutKeysFor, toAccelerator } from "@orvane/protocol/shortcuts";
import type { HostWindow, MenuItem, Page, WindowHost } from "../../platform/host.ts";
import { shellText } from "../texts.ts";
import type { WindowManager } from "../windows/window-manager.ts";

/**
 * Keys are checked when compiling, so a menu text that doesn't exist is an error there and no
 * empty label.
 */
type MenuKey = Exclude<RestOf<DesktopTextKey, "desktop.menu.">, "look_up">;

export interface AppMenuDeps {
  readonly host: Pick<WindowHost, "app" | "windows" | "menus">;
  /**
   * Labels the first menu, and is passed to every text that `text` looks up.
   */
  readonly name: string;
  readonly windowManager: Pick<
    WindowManager,
    "openOrFocusMain" | "requestClose" | "toggleQuickAsk"
  >;
  readonly onNavigate: (page: Page, payload: NavigateToPayload) => void;
  readonly onTriggerCheckUpdate: () => void;
  readonly onExportDiagnostics: () => void;
  readonly onOpenWebsite: () => void;
  /** Whether the View menu can make parts of the application fail. */
  readonly isForDevelopers: boolean;
  readonly onDebugPanic: () => void;
  /** Nobody else has places to go to. */
  readonly isSignedIn: () => boolean;
  /** Undefined while the Quick Ask shortcut is off, or not ours. */
  readonly quickAskAccelerator: () => string | undefined;
}

export interface NamedWorkspace {
  readonly id: string;
  readonly name: string;
}

/**
 * Each workspace takes one digit from 1 to 9 for its shortcut. The third gets 3, and a tenth gets
 * no item at all.
 */
const MAX_WORKSPACES = 9;
const separator: MenuItem = { type: "separator" };

/**
 * Reads the sign-in state and the Quick Ask shortcut once, while building. The items keep those
 * values, so a change in either, or in the workspaces, shows only after another call.
 */
export function buildApplicationMenu(
  deps: AppMenuDeps,
  workspaces: readonly NamedWorkspace[],
): void {
  const { host, name, windowManager } = deps;
  const { app, windows, menus } = host;

  // Focuses the page before telling it where to go, and does nothing without a window. The empty
  // `workspaceId` stands unless `place` brings one, so the payload always has that field.
  const go = (window: HostWindow | null, place: Partial<NavigateToPayload>) => {
    if (!window) return;
    window.page.focus();
    deps.onNavigate(window.page, { workspaceId: "", ...place });
  };
  // Keys depend on the system, so they are derived from `app.os` rather than written here. Only
  // the workspace items pass a digit.
  const accelerator = (id: ShortcutId, digit?: number) =>
    toAccelerator(shortcutKeysFor(id, app.os, digit));
  const enabled = deps.isSignedIn();
  const text = (key: MenuKey) => shellText(`desktop.menu.${key}`, { name });

  // For places that belong to the main window. The window is sought at the click, not at the
  // build, so the item also works when the main window was closed in between.
  const toMain = (
    key: MenuKey,
    place: Partial<NavigateToPayload>,
    shortcut?: ShortcutId,
  ): MenuItem => ({
    label: text(key),
    enabled,
    ...(shortcut && { accelerator: accelerator(shortcut) }),
    click: () => go(windowManager.openOrFocusMain(), place),
  });
  // For actions on whatever window the click came from, such as finding text or going back.
  // Without a window nothing happens: unlike `toMain`, it opens none.
  const toWindow = (key: MenuKey, panel: string, shortcut: ShortcutId): MenuItem => ({
    label: text(key),
    enabled,
    accelerator: accelerator(shortcut),
    click: ({ window }) => go(window, { panel }),
  });
  // The host carries out a role itself. Such items have no `click` and take no account of the
  // sign-in.
  const role = (wanted: NonNullable<MenuItem["role"]>, key: MenuKey): MenuItem => ({
    label: text(key),
    role: wanted,
  });
  const menu = (label: string, submenu: readonly MenuItem[]): MenuItem => ({ label, submenu });

  const applicationMenu = menu(name, [
    toMain("about", { settingsTab: "about" }),
    {
      label: text("check_updates"),
      enabled,
      // The page is sent to the "about" tab first, and then the check begins.
      click: () => {
        go(windowManager.openOrFocusMain(), { settingsTab: "about" });
        deps.onTriggerCheckUpdate();
      },
    },
    separator,
    toMain("settings", { settingsTab: "profile" }, "settings"),
    separator,
    role("services", "services"),
    separator,
    role("hide", "hide"),
    role("hideOthers", "hide_others"),
    role("unhide", "show_all"),
    separator,
    role("quit", "quit"),
  ]);

  const fileMenu = menu(text("file"), [
    toMain("new", { panel: "new" }, "new"),
    separator,
    {
      label: text("close_window"),
      accelerator: accelerator("closeWindow"),
      // A click may come without a window, and then the focused one is meant; with neither,
      // nothing closes. The window manager also learns whether keys or the mouse asked for it.
      click: ({ window, byAccelerator }) => {
        const target = window ?? windows.focused();
        if (target) windowManager.requestClose(target, byAccelerator);
      },
    },
  ]);

  const editMenu = menu(text("edit"), [
    role("undo", "undo"),
    role("redo", "redo"),
    separator,
    role("cut", "cut"),
    role("copy", "copy"),
    role("paste", "paste"),
    role("pasteAndMatchStyle", "paste_match_style"),
    role("selectAll", "select_all"),
    separator,
    menu(text("find"), [
      toWindow("find_in_conversation", "find", "findInConversation"),
      toWindow("find_next", "find_next", "findNext"),
      toWindow("find_previous", "find_previous", "findPrevious"),
      toMain("search_messages", { panel: "search" }, "searchMessages"),
    ]),
  ]);

  const viewMenu = menu(text("view"), [
    toMain("toggle_sidebar", { panel: "toggle_sidebar" }, "toggleSidebar"),
    separator,
    role("reload", "reload"),
    role("forceReload", "force_reload"),
    separator,
    role("resetZoom", "actual_size"),
    role("zoomIn", "zoom_in"),
    role("zoomOut", "zoom_out"),
    separator,
    role("fullScreen", "toggle_full_screen"),
    ...(deps.isForDevelopers ? debugItems(deps) : []),
  ]);

  // The second half depends on the workspaces. With none, the separator is left out too, so the
  // menu doesn't end in a line.
  const goMenu = menu(text("go"), [
    toMain("command_palette", { panel: "command_palette" }, "commandPalette"),
    separator,
    toWindow("back", "back", "back"),
    toWindow("forward", "forward", "forward"),
    separator,
    toMain("previous_conversation", { panel: "previous_conversation" }, "previousConversation"),
    toMain("next_conversation", { panel: "next_conversation" }, "nextConversation"),
    toMain("previous_unread", { panel: "previous_unread" }, "previousUnread"),
    toMain("next_unread", { panel: "next_unread" }, "nextUnread"),
    ...(workspaces.length > 0 ? [separator] : []),
    ...workspaces.slice(0, MAX_WORKSPACES).map(
      (workspace, at): MenuItem => ({
        label: workspace.name,
        accelerator: accelerator("goToSpace", at + 1),
        // Only the id is given, and it replaces the empty one that `go` would send.
        click: () => go(windowManager.openOrFocusMain(), { workspaceId: workspace.id }),
      }),
    ),
  ]);

  // When this is undefined the item stays and can be clicked, but shows no keys.
  const quickAsk = deps.quickAskAccelerator();
  // The role is added to the finished menu, because `menu` sets only a label and its items.
  const windowMenu: MenuItem = {
    ...menu(text("window"), [
      role("minimize", "minimize"),
      role("zoom", "zoom"),
      separator,
      {
        label: text("quick_ask"),
        ...(quickAsk && { accelerator: quickAsk, showOnly: true }),
        click: () => void windowManager.toggleQuickAsk(),
      },
      separator,
      role("front", "bring_all_to_front"),
    ]),
    role: "window",
  };

  // The first item takes its click, keys and state from `toMain`. Its label comes after the spread
  // and so replaces the one looked up for "help".
  const helpMenu: MenuItem = {
    ...menu(text("help"), [
      {
        ...toMain("help", { panel: "shortcuts" }, "shortcuts"),
        label: shellText("desktop.shortcuts.title"),
      },
      separator,
      { label: text("website"), click: deps.onOpenWebsite },
      separator,
      { label: text("export_diagnostics"), click: deps.onExportDiagnostics },
    ]),
    role: "help",
  };

  // The order here is the order in the bar. The list is handed over whole, so an item left out
  // here is gone from the menu.
  menus.setApplicationMenu([
    applicationMenu,
    fileMenu,
    editMenu,
    viewMenu,
    goMenu,
    windowMenu,
    helpMenu,
  ]);
}

/** These let us try out what happens when a part of the application fails. */
function debugItems({ host, onDebugPanic }: AppMenuDeps): MenuItem[] {
  // Begins with its own separator, so that the View menu gets neither line nor items when these
  // are left out. The labels are fixed English and don't go through `shellText`.
  return [
    separator,
    { label: "Trigger Kernel Panic", click: onDebugPanic },
    {
      label: "Trigger Main Process Crash",
      // Thrown from a timer, the error has no caller that could catch it, so it arrives as an
      // uncaught exception. Thrown in the click itself, it could be caught by whoever handles
      // clicks.
      click: () => {
        setTimeout(() => {
          throw new Error("Crash report test of the main process");
        }, 0);
      },
    },
    {
      label: "Trigger Renderer Crash",
      // Only sends an event into the focused page, where something must listen for it. Without a
      // focused window nothing happens.
      click: () =>
        void host.windows
          .focused()
          ?.page.evaluate('void dispatchEvent(new Event("orvane:test-crash"))'),
    },
    { label: "Trigger Native Crash", click: () => process.abort() },
  ];
}
