// The name of the screen in front, told to the core whenever it changes.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { Signal } from "@orvane/protocol/signal";
import { useCallback, useEffect, useSyncExternalStore } from "react";
import { useCoreTransport } from "./core-provider.tsx";
import type { Page } from "./store/place.ts";
import type { RightInspector } from "./store/right-panel.ts";
import type { WorkbenchState } from "./store/workbench.ts";
import { useWorkbenchState } from "./store/workbench-store.tsx";

/**
 * Two tabs, "my-computer" and "computers", share one screen name. A tab without an entry ends as
 * "settings" in screenNameOf.
 */
const SETTINGS_TAB_SCREENS = new Map([
  ["profile", "profile"],
  ["my-computer", "computers"],
  ["computers", "computers"],
  ["workspace", "workspace_settings"],
  ["members", "workspace_members"],
  ["connectors", "connectors"],
  ["usage", "credits"],
]);

/**
 * Needs an entry for each kind of Page, because screenNameForView looks a page up here with no
 * fallback.
 */
const pageScreens = {
  members: "members",
  marketplace: "marketplace",
  scheduled: "scheduled_tasks",
  "agent-detail": "agent_profile",
  "person-detail": "human_profile",
} as const;

/**
 * Keyed by what stands before the first colon of a conversation's id.
 */
const conversationScreens = new Map([
  ["session", "agent_chat"],
  ["direct", "direct_chat"],
  ["thread", "group_thread"],
  ["group", "group_chat"],
]);

function screenNameForView(
  page: Page | null,
  convStreamId: ConvStreamId | null,
  inspector: RightInspector,
): string {
  // A page covers the open conversation, so it wins over whatever is open beneath it.
  if (page) return pageScreens[page.kind];
  // "session:a" gives "session". Without a conversation the kind is "", which has no entry, so the
  // screen is "inbox".
  const kind = convStreamId?.split(":", 1)[0] ?? "";
  // A file that covers a thread still counts as being in the thread, since closing the file leads
  // back there.
  const inThread =
    inspector.kind === "thread" ||
    (inspector.kind === "artifact" && inspector.backThreadRootId !== undefined);
  return kind === "group" && inThread ? "group_thread" : (conversationScreens.get(kind) ?? "inbox");
}

/** A dialog that names a screen stands in front of the one that is given here. */
export function useScreenTracking(screenBehind: string): void {
  const transport = useCoreTransport();
  // The snapshot is a string and so compared by value: a second dialog of the same name on top
  // tells the core nothing new.
  const modal = useSyncExternalStore(news.on, () => modalScreens.at(-1)?.screen);
  const screen = modal ?? screenBehind;
  useEffect(() => {
    void transport.command("analytics.screen", { screen });
  }, [transport, screen]);
}

/** Tells the core that something happened; nobody waits for its answer. */
export function useAnalyticsEvent(): (
  event: string,
  properties: Readonly<Record<string, unknown>>,
) => void {
  const transport = useCoreTransport();
  return useCallback(
    (event, properties) => void transport.command("analytics.record", { event, properties }),
    [transport],
  );
}

/**
 * Open dialogs, the latest last. The array is replaced and not changed in place.
 */
let modalScreens: readonly { readonly screen: string }[] = [];
const news = new Signal();

function setModalScreens(next: typeof modalScreens): void {
  modalScreens = next;
  news.fire();
}

/** While open, a dialog is the screen in front. */
export function useModalScreen(screen: string, open: boolean): void {
  useEffect(() => {
    if (!open) return undefined;
    // A fresh object for each opening, so that of two dialogs with the same name each removes only
    // its own entry.
    const entry = { screen };
    setModalScreens([...modalScreens, entry]);
    return () => setModalScreens(modalScreens.filter((other) => other !== entry));
  }, [screen, open]);
}

/**
 * The order of the checks decides: settings win over the dialogs for agents and groups, and those
 * over the page or conversation behind them.
 */
function screenNameOf(state: WorkbenchState): string {
  if (state.settingsOpen) return SETTINGS_TAB_SCREENS.get(state.settingsTab) ?? "settings";
  if (state.editAgentId) return "agent_settings";
  if (state.createAgentOpen) return "new_agent";
  if (state.newChatOpen) return "new_group";
  return screenNameForView(state.page, state.activeConvStreamId, state.rightInspector);
}

export function ScreenTracker() {
  useScreenTracking(useWorkbenchState(screenNameOf));
  return null;
}
