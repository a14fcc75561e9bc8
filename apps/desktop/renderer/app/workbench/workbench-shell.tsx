// The main window: workspaces on the left, their conversations, and what is open.

import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import type { WorkspaceRecord, WorkspaceShell } from "@orvane/protocol/records/workspace";
import {
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { useScopeKey } from "../../data/core-provider.tsx";
import { useCoreEvents } from "../../data/hooks.ts";
import { useKeepLastPlace } from "../../data/last-place.ts";
import { useOpenConversation, useOpenWorkspace } from "../../data/open-conversation.ts";
import type { Spot } from "../../data/store/place.ts";
import {
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import { useWorkspaceShell } from "../../data/workspace.ts";
import { dismissDialogs } from "../../design/focus.ts";
import { isComposingText, matchesShortcut, platformName } from "../../design/keys.ts";
import { useMenuKeys, usePanelHotkey } from "../../design/panel-hotkey.ts";
import { useToast } from "../../design/toast.tsx";
import { writeWhatWasTyped } from "../../design/typed-for-main.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { CommandPalette } from "../palette.tsx";
import type { PaletteOpeners } from "../palette-groups.tsx";
import { MessageSearchDialog } from "../search/message-search.tsx";
import { UpdateCard } from "../updates/update-card.tsx";
import { UpdateDialog } from "../updates/update-dialog.tsx";
import { useNextAccount, usePlacesElsewhere } from "./accounts.tsx";
import { useBanners } from "./banners.tsx";
import { useLeftWords } from "./left-words.tsx";
import { ConversationListColumn, LIST_MIN, MAIN_MIN } from "./list-column.tsx";
import { NavRail } from "./nav-rail.tsx";
import { ShortcutsDialog } from "./shortcuts-dialog.tsx";

const RAIL_WIDTH = 52;
/** Whoever pressed no key for so long has seen what changed before they press the next one. */
const WRITING_MS = 5000;

interface WorkbenchShellProps {
  readonly inboxSlot: ReactNode;
  readonly mainSlot: ReactNode;
  readonly modalsSlot: ReactNode;
}

export function WorkbenchShell({ inboxSlot, mainSlot, modalsSlot }: WorkbenchShellProps) {
  const workbench = useWorkbenchActions();
  const workspaceId = useWorkspaceId();
  const selectedId = useWorkbenchState(
    ({ goingTo, activeWorkspaceId }) => goingTo?.workspaceId ?? activeWorkspaceId,
  );
  const shell = useWorkspaceShell(workspaceId);
  // Until a slow answer comes, the way back stays where it was.
  const [lastShell, setLastShell] = useState(shell);
  if (shell && shell !== lastShell) setLastShell(shell);
  const [searchSeed, setSearchSeed] = useState<{ readonly term: string }>();
  const workspaces = lastShell?.workspaces ?? [];
  const isGone = useWorkspaceFallback(shell);

  const handedOff = useRef(false);
  const leavePalette = () => {
    handedOff.current = true;
    workbench.setCommandPaletteOpen(false);
  };
  const openers = {
    search(term = "") {
      leavePalette();
      if (term) setSearchSeed({ term });
      workbench.setGlobalSearchOpen(true);
    },
    shortcuts() {
      leavePalette();
      workbench.setShortcutsOpen(true);
    },
    settings(tab: string) {
      leavePalette();
      workbench.openSettings(tab);
    },
  };
  const goTo = (id: string) => workbench.goTo({ workspaceId: id, page: null });
  useEffect(writeWhatWasTyped, []);
  useNavigation(openers);
  useOpenerKeys(openers, workspaces, goTo);
  usePanelHotkey("new", "new", () => workbench.openCommandPalette("new"));
  usePanelHotkey("back", "back", () => workbench.stepHistory(-1), { navigation: true });
  usePanelHotkey("forward", "forward", () => workbench.stepHistory(1), { navigation: true });

  const reservedRightWidth = useWorkbenchState(({ page, rightInspector, rightPanelWidth }) =>
    !page && rightInspector.kind !== "none" ? rightPanelWidth : 0,
  );
  const { frame, narrow, collapsed, toggle } = useListColumn(reservedRightWidth);
  usePanelHotkey("toggle_sidebar", "toggleSidebar", toggle);
  const banners = [...useBanners(shell), ...useLeftWords()];

  return (
    <div ref={frame} className="flex h-screen overflow-hidden bg-background">
      <NavRail
        workspaces={workspaces}
        selectedId={selectedId}
        canCreate={lastShell?.can_create_workspaces !== false}
        onSelect={({ id }) => goTo(id)}
        onToggleList={collapsed || narrow ? toggle : undefined}
      />
      <div className="flex min-w-0 grow">
        <ConversationListColumn
          workspace={workspaces.find(({ id }) => id === workspaceId) ?? null}
          me={lastShell?.identity ?? null}
          isOutside={shell?.workspaces.length === 0}
          collapsed={collapsed}
          fills={narrow}
          reservedRightWidth={reservedRightWidth}
        >
          {inboxSlot}
        </ConversationListColumn>
        <div
          hidden={narrow && !collapsed}
          className="relative flex min-w-0 grow flex-col [[hidden]]:hidden"
        >
          {banners}
          <main
            className="relative flex min-h-0 grow data-list-collapsed:[&>*>:first-child>:first-child>header,&>*>:first-child>header]:pl-9"
            data-list-collapsed={
              (platformName === "macos" && collapsed && !banners.length) || undefined
            }
          >
            {!isGone && mainSlot}
          </main>
          <UpdateCard />
        </div>
      </div>
      {modalsSlot}
      <DialogsGiveWay />
      <CommandPalette openers={openers} handedOff={handedOff} />
      <MessageSearchDialog seed={searchSeed} />
      <ShortcutsDialog />
      <UpdateDialog />
    </div>
  );
}

/**
 * A workspace that is gone gives way to one that exists. True until then: what it held is gone,
 * too, and needn't say so.
 */
function useWorkspaceFallback(shell: WorkspaceShell | undefined): boolean {
  const { t } = useI18n();
  const toast = useToast();
  const { goTo, getState, left } = useWorkbenchActions();
  const workspaces = shell?.workspaces ?? [];
  const isKnown = (wanted: string) => workspaces.some(({ id }) => id === wanted);
  const active = shell?.active_workspace_id ?? "";
  const fallback = isKnown(active) ? active : workspaces[0]?.id;
  const isGone = useWorkbenchState(
    ({ activeWorkspaceId }) => shell !== undefined && !isKnown(activeWorkspaceId),
  );
  // Going from page to page changes neither: the shell isn't drawn again.
  const isStuck = useWorkbenchState(
    ({ goingTo }) => isGone && (!goingTo || goingTo.retry !== undefined),
  );
  // The next account's may come before its own window. It isn't for this one to open.
  const isOwn = shell?.identity.account_key === useScopeKey();
  const goOnElsewhere = useNextAccount();
  const gone = t("desktop.state.gone_title");
  const lastKnown = useRef(workspaces);
  const lastKey = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => {
    const note = ({ timeStamp }: KeyboardEvent) => {
      lastKey.current = timeStamp;
    };
    window.addEventListener("keydown", note, true);
    return () => window.removeEventListener("keydown", note, true);
  }, []);
  useEffect(() => {
    if (!isStuck || !isOwn) return;
    const { activeWorkspaceId, activeConvStreamId } = getState();
    if (fallback === undefined) {
      if (left.has(activeWorkspaceId) && goOnElsewhere()) return;
      // Whoever is invited again begins there anew: what was open may be closed to them.
      if (activeWorkspaceId !== "") goTo({ workspaceId: "", page: null });
      return;
    }
    const isTaken = activeWorkspaceId !== "" && !left.has(activeWorkspaceId);
    if (isTaken) {
      const name = lastKnown.current.find(({ id }) => id === activeWorkspaceId)?.name;
      toast.warning(gone, name ? { description: name } : {});
    }
    // Whoever is writing goes on for a moment, and nobody in the other workspace is to read it. So
    // it opens where the lost conversation would be, or where nobody writes a message.
    const lost: Spot = activeConvStreamId
      ? { convStreamId: activeConvStreamId }
      : { page: { kind: "members" } };
    const isWriting = performance.now() - lastKey.current < WRITING_MS;
    goTo({ workspaceId: fallback, ...(isTaken && isWriting ? lost : { page: null }) });
  }, [isStuck, fallback, goTo, getState, isOwn, left, goOnElsewhere, toast, gone]);
  useEffect(() => {
    if (!isGone) lastKnown.current = workspaces;
  });
  return isGone;
}

/**
 * Whoever has chosen a place sees it: what lies over it gives way. It draws nothing, so that
 * a choice draws no more than what changes.
 */
function DialogsGiveWay(): null {
  const { subscribe, getChoices, closeMediaViewer } = useWorkbenchActions();
  const choices = useSyncExternalStore(subscribe, getChoices);
  useEffect(() => {
    if (choices === 0) return;
    closeMediaViewer();
    void dismissDialogs();
  }, [choices, closeMediaViewer]);
  return null;
}

const navigationTopic = ["navigation"] as const;

function useNavigation({ search, shortcuts, settings }: PaletteOpeners): void {
  const { openCommandPalette } = useWorkbenchActions();
  const openWorkspace = useOpenWorkspace();
  const openConversation = useOpenConversation();
  const open = async (place: NavigateToPayload) => {
    const { workspaceId, convStreamId, messageId, settingsTab } = place;
    if (convStreamId) openConversation(workspaceId, convStreamId, messageId);
    else if ((await openWorkspace(workspaceId)) && settingsTab) settings(settingsTab);
  };
  const leadElsewhere = usePlacesElsewhere(open);
  const keepLastPlace = useKeepLastPlace();
  const account = useScopeKey();
  useCoreEvents(navigationTopic, async ({ kind, payload }) => {
    if (kind !== "navigate_to") return;
    const { accountKey = account, workspaceId, convStreamId, settingsTab, panel } = payload;
    // To come forward, the window may open anew, and is typed in at once.
    if (convStreamId && accountKey === account) keepLastPlace(workspaceId, convStreamId);
    if (workspaceId && !convStreamId && !settingsTab && isComposingText()) return;
    if (panel === "command_palette") openCommandPalette("jump");
    if (panel === "search") search();
    if (panel === "shortcuts") shortcuts();
    if (workspaceId === "" || !leadElsewhere(payload)) await open(payload);
  });
}

function useOpenerKeys(
  openers: PaletteOpeners,
  workspaces: readonly WorkspaceRecord[],
  goTo: (workspaceId: string) => void,
): void {
  const { openCommandPalette } = useWorkbenchActions();
  useMenuKeys((event) => {
    if (matchesShortcut(event, "commandPalette")) openCommandPalette("jump");
    else if (matchesShortcut(event, "searchMessages")) openers.search();
    else if (matchesShortcut(event, "settings")) openers.settings("profile");
    else if (matchesShortcut(event, "shortcuts")) openers.shortcuts();
    else {
      const wanted = workspaces.find(
        (_workspace, index) => index < 9 && matchesShortcut(event, "goToSpace", index + 1),
      );
      if (!wanted) return false;
      goTo(wanted.id);
    }
    return true;
  });
}

/** Where there is no room for the list it hides by itself, and the setting stays. */
function useListColumn(reservedRightWidth: number) {
  const sidebarCollapsed = useWorkbenchState((state) => state.sidebarCollapsed);
  const workbench = useWorkbenchActions();
  const frame = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState<number>();
  useLayoutEffect(() => {
    if (!frame.current) return undefined;
    const observer = new ResizeObserver(([entry]) => setWidth(entry?.contentRect.width));
    observer.observe(frame.current);
    return () => observer.disconnect();
  }, []);
  const needed = RAIL_WIDTH + LIST_MIN + MAIN_MIN + reservedRightWidth;
  const narrow = width !== undefined && width < needed;
  // What is chosen in the list takes its place, which only a narrow window has to know.
  const arrivals = useSyncExternalStore(workbench.subscribe, () =>
    narrow ? workbench.getArrivals() : 0,
  );
  const [override, setOverride] = useState({ narrow, arrivals, hidden: true });
  if (override.narrow !== narrow || override.arrivals !== arrivals)
    setOverride({ narrow, arrivals, hidden: true });
  return {
    frame,
    /** The list and what is open don't fit beside each other. */
    narrow,
    collapsed: narrow ? override.hidden : sidebarCollapsed,
    toggle: narrow
      ? () => setOverride({ narrow, arrivals, hidden: !override.hidden })
      : workbench.toggleSidebar,
  };
}
