// The view state of one workbench window, and the way from one place to another:
// a switch first fetches what the new place shows, for at most 300 ms, and then
// changes everything at once.

import {
  type ConvStreamId,
  containingConversation,
  parseConvStreamId,
} from "@orvane/protocol/conv-stream-id";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import type { PreloadQueries, QueryPreloadHandle, QueryPreloadSpec } from "../hooks.ts";
import { defaultConversationOfInbox, inboxAvatarSources } from "../inbox-rows.ts";
import { preloadImages } from "../media-url.ts";
import { conversationPreloadSpecs, INBOX_SPEC, workspacePreloadSpecs } from "../preload.ts";
import { readStoredFlag, writeStoredFlag } from "../stored.ts";
import { emptyHistory, forget, type Place, visit } from "./history.ts";
import type { ForwardTarget, MainView, MediaItem } from "./main-view.ts";
import {
  type RightInspector,
  type RightPanelAction,
  type RightPanelEntry,
  type RightPanels,
  rightInspectorOf,
  rightPanelKey,
  rightPanelReducer,
} from "./right-panel.ts";

const SWITCH_BUDGET_MS = 300;
const AVATARS_PREPARED = 15;
const COLLAPSED_KEY = "orvane.chat.list-collapsed";

export interface MessageTarget {
  readonly convStreamId: ConvStreamId;
  readonly messageId: string;
}

export interface WorkbenchState {
  readonly activeWorkspaceId: string;
  readonly activeConvStreamId: ConvStreamId | null;
  /** Where a switch leads that is under way, for lists to mark early. */
  readonly goingTo: {
    readonly workspaceId: string;
    readonly convStreamId: ConvStreamId | null;
  } | null;
  readonly targetMessage: MessageTarget | null;
  readonly mainView: MainView;
  readonly rightInspector: RightInspector;
  readonly activeRightPanel: RightPanelEntry;
  readonly sidebarCollapsed: boolean;
  readonly rightPanelWidth: number;
  readonly inlineGalleryOpen: boolean;
  readonly settingsOpen: boolean;
  readonly settingsTab: string;
  readonly settingsFromMenu: boolean;
  readonly newChatOpen: boolean;
  readonly groupSettingsOpen: boolean;
  readonly createAgentOpen: boolean;
  readonly editAgentId: string | null;
  readonly commandPaletteOpen: boolean;
  readonly paletteMode: "jump" | "new";
  readonly globalSearchOpen: boolean;
  readonly shortcutsOpen: boolean;
  readonly updateDialogOpen: boolean;
  readonly mediaViewer: { readonly items: readonly MediaItem[]; readonly index: number } | null;
  readonly forwardTarget: ForwardTarget | null;
}

interface SwitchTarget {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId | null;
  readonly messageId: string | null;
  view: MainView | null;
}

const noPanel: RightPanelEntry = {};

function placeOf({ mainView, activeConvStreamId }: WorkbenchState): Place | null {
  return mainView.kind === "conversation" ? activeConvStreamId : (mainView as Place);
}

export class Workbench {
  private state: WorkbenchState;
  private readonly listeners = new Set<() => void>();
  private panels: RightPanels = new Map();
  private history = emptyHistory;
  private readonly media = new Map<ConvStreamId, readonly MediaItem[]>();
  private generation = 0;
  private pending: SwitchTarget | null = null;
  private releases: (() => void)[] = [];
  private arrivals = 0;
  /** The conversation whose composer takes the focus when it appears. */
  private justSelected: ConvStreamId | null = null;

  constructor(
    workspaceId: string,
    convStreamId: ConvStreamId | null,
    private preload: PreloadQueries,
  ) {
    this.state = {
      activeWorkspaceId: workspaceId,
      activeConvStreamId: convStreamId,
      goingTo: null,
      targetMessage: null,
      mainView: { kind: "conversation" },
      rightInspector: { kind: "none" },
      activeRightPanel: noPanel,
      sidebarCollapsed: readStoredFlag(COLLAPSED_KEY),
      rightPanelWidth: 480,
      inlineGalleryOpen: false,
      settingsOpen: false,
      settingsTab: "profile",
      settingsFromMenu: false,
      newChatOpen: false,
      groupSettingsOpen: false,
      createAgentOpen: false,
      editAgentId: null,
      commandPaletteOpen: false,
      paletteMode: "jump",
      globalSearchOpen: false,
      shortcutsOpen: false,
      updateDialogOpen: false,
      mediaViewer: null,
      forwardTarget: null,
    };
    if (convStreamId) this.history = visit(this.history, convStreamId);
  }

  getState = (): WorkbenchState => this.state;
  /** Counts the places that were switched to. */
  getArrivals = (): number => this.arrivals;

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  preloadWith(preload: PreloadQueries): void {
    this.preload = preload;
  }

  /** After a commit the new place's views hold their queries themselves. */
  afterCommit(): void {
    for (const release of this.releases.splice(0)) release();
  }

  private update(change: Partial<WorkbenchState>): void {
    const before = this.state;
    const next = { ...before, ...change };
    const panel = this.panels.get(rightPanelKey(next.activeConvStreamId)) ?? noPanel;
    const samePanel = panel === before.activeRightPanel;
    this.state = {
      ...next,
      activeRightPanel: panel,
      rightInspector: samePanel ? before.rightInspector : rightInspectorOf(panel),
    };
    // On the way to a place of the history the old one is still shown, and stays out of it.
    const place = placeOf(this.state);
    const isNew = place !== placeOf(before) || this.history.cursor < 0;
    if (place && isNew) this.history = visit(this.history, place);
    this.notify();
  }

  private notify(): void {
    for (const listener of [...this.listeners]) listener();
  }

  private panel(action: RightPanelAction): void {
    const panels = rightPanelReducer(this.panels, action);
    if (panels === this.panels) return;
    this.panels = panels;
    this.update({});
  }

  setActiveWorkspaceId = (workspaceId: string): void =>
    void this.startSwitch(workspaceId, null, null);

  selectConversation = (convStreamId: ConvStreamId, messageId?: string): void => {
    void this.startSwitch(this.targetWorkspaceId(), convStreamId, messageId ?? null);
  };

  /** The workspace shown, or the one that a switch is about to show. */
  targetWorkspaceId = (): string => this.pending?.workspaceId ?? this.state.activeWorkspaceId;

  openIn = (workspaceId: string, convStreamId: ConvStreamId, messageId?: string): void => {
    void this.startSwitch(workspaceId, convStreamId, messageId ?? null);
  };

  scrollToMessage = (convStreamId: ConvStreamId, messageId: string): void =>
    this.update({ targetMessage: { convStreamId, messageId } });

  setMainView = (view: MainView): void => {
    const { pending } = this;
    if (pending && pending.workspaceId !== this.state.activeWorkspaceId) {
      pending.view = view;
      return;
    }
    if (pending) {
      this.generation += 1;
      this.pending = null;
    }
    this.update({ mainView: view, goingTo: null, editAgentId: null });
  };

  stepHistory = (delta: number): void => {
    const { places, cursor } = this.history;
    const place = places[cursor + delta];
    if (place === undefined) return;
    this.history = { places, cursor: cursor + delta };
    if (typeof place === "string") this.selectConversation(place);
    else this.setMainView(place);
  };

  forgetConversation = (convStreamId: ConvStreamId): void => {
    this.history = forget(this.history, convStreamId);
    this.media.delete(convStreamId);
    this.panels = rightPanelReducer(this.panels, { kind: "forget", convStreamId });
    const isActive = convStreamId === this.state.activeConvStreamId;
    this.update(isActive ? { activeConvStreamId: null, targetMessage: null } : {});
  };

  openThread = (rootId: string): void =>
    this.panel({ kind: "open_thread", rootId, convStreamId: this.state.activeConvStreamId });
  openArtifact = (file: AttachmentOpenRequest): void =>
    this.panel({ kind: "open_artifact", file, convStreamId: this.state.activeConvStreamId });
  closeThread = (): void =>
    this.panel({ kind: "close_thread", convStreamId: this.state.activeConvStreamId });
  popArtifact = (): void =>
    this.panel({ kind: "pop_artifact", convStreamId: this.state.activeConvStreamId });
  closeRightPanel = (): void =>
    this.panel({ kind: "close_all", convStreamId: this.state.activeConvStreamId });

  toggleSidebar = (): void => {
    const sidebarCollapsed = !this.state.sidebarCollapsed;
    writeStoredFlag(COLLAPSED_KEY, sidebarCollapsed);
    this.update({ sidebarCollapsed });
  };

  setRightPanelWidth = (rightPanelWidth: number): void => {
    if (rightPanelWidth !== this.state.rightPanelWidth) this.update({ rightPanelWidth });
  };
  setInlineGalleryOpen = (inlineGalleryOpen: boolean): void => this.update({ inlineGalleryOpen });

  registerConversationMedia = (convStreamId: ConvStreamId, items: readonly MediaItem[]): void => {
    if (items.length === 0) this.media.delete(convStreamId);
    else this.media.set(convStreamId, items);
  };

  openMediaViewer = (items: readonly MediaItem[], index = 0): void => {
    if (items.length === 0) return;
    const shown = Math.min(Math.max(0, index), items.length - 1);
    this.update({ mediaViewer: { items, index: shown } });
  };

  openMediaItem = (item: MediaItem, convStreamId = this.state.activeConvStreamId): void => {
    const items = (convStreamId && this.media.get(convStreamId)) || [];
    const index = items.findIndex(({ url }) => url === item.url);
    if (index < 0) this.openMediaViewer([item]);
    else this.openMediaViewer(items, index);
  };

  closeMediaViewer = (): void => this.update({ mediaViewer: null });
  openForwardDialog = (forwardTarget: ForwardTarget): void => this.update({ forwardTarget });
  closeForwardDialog = (): void => this.update({ forwardTarget: null });
  openSettings = (settingsTab = "profile", settingsFromMenu = false): void =>
    this.update({ settingsTab, settingsFromMenu, settingsOpen: true });
  closeSettings = (): void => this.update({ settingsOpen: false });
  setNewChatOpen = (newChatOpen: boolean): void => this.update({ newChatOpen });
  setGroupSettingsOpen = (groupSettingsOpen: boolean): void => this.update({ groupSettingsOpen });
  setCreateAgentOpen = (createAgentOpen: boolean): void => this.update({ createAgentOpen });
  setEditAgentId = (editAgentId: string | null): void => this.update({ editAgentId });
  setCommandPaletteOpen = (commandPaletteOpen: boolean): void =>
    this.update({ commandPaletteOpen });
  openCommandPalette = (paletteMode: "jump" | "new"): void =>
    this.update({ paletteMode, commandPaletteOpen: true });
  setGlobalSearchOpen = (globalSearchOpen: boolean): void => this.update({ globalSearchOpen });
  setShortcutsOpen = (shortcutsOpen: boolean): void => this.update({ shortcutsOpen });
  setUpdateDialogOpen = (updateDialogOpen: boolean): void => this.update({ updateDialogOpen });

  /** Answers yes once for the conversation that was selected last. */
  takeJustSelected = (convStreamId: ConvStreamId): boolean => {
    if (this.justSelected !== convStreamId) return false;
    this.justSelected = null;
    return true;
  };

  private async startSwitch(
    workspaceId: string,
    asked: ConvStreamId | null,
    messageId: string | null,
  ): Promise<void> {
    const { pending } = this;
    if (
      pending?.workspaceId === workspaceId &&
      pending.convStreamId === asked &&
      pending.messageId === messageId
    )
      return;
    this.generation += 1;
    const { generation } = this;
    const target: SwitchTarget = { workspaceId, convStreamId: asked, messageId, view: null };
    this.pending = target;
    this.update({ goingTo: { workspaceId, convStreamId: asked && containingConversation(asked) } });

    const deadline = performance.now() + SWITCH_BUDGET_MS;
    const timeLeft = () => Math.max(0, deadline - performance.now());
    const handles: QueryPreloadHandle[] = [];
    const prepare = async (specs: readonly QueryPreloadSpec[]) => {
      const handle = this.preload(specs, timeLeft());
      handles.push(handle);
      await handle.ready;
      return handle;
    };

    let convStreamId = asked;
    let avatars: Promise<void> | undefined;
    const entersWorkspace = asked === null || workspaceId !== this.state.activeWorkspaceId;
    if (entersWorkspace) {
      const handle = await prepare(workspacePreloadSpecs(workspaceId));
      const { rows } = (handle.data(INBOX_SPEC) as InboxSnapshot | undefined) ?? { rows: [] };
      convStreamId ??= defaultConversationOfInbox(rows);
      avatars = preloadImages(inboxAvatarSources(rows.slice(0, AVATARS_PREPARED)), timeLeft());
    }
    if (convStreamId && generation === this.generation) {
      await prepare(conversationPreloadSpecs(workspaceId, convStreamId));
    }
    await avatars;
    if (generation !== this.generation) {
      for (const handle of handles) handle.release();
      return;
    }
    this.pending = null;
    this.releases.push(...handles.map((handle) => () => handle.release()));
    this.arrivals += 1;
    this.arrive(target, convStreamId, entersWorkspace);
  }

  private arrive(
    { workspaceId, messageId, view }: SwitchTarget,
    convStreamId: ConvStreamId | null,
    entersWorkspace: boolean,
  ): void {
    let change: Partial<WorkbenchState> = { goingTo: null };
    if (entersWorkspace) {
      this.history = emptyHistory;
      this.media.clear();
      this.panels = new Map();
      change = {
        ...change,
        activeWorkspaceId: workspaceId,
        activeConvStreamId: null,
        targetMessage: null,
        mainView: { kind: "conversation" },
        mediaViewer: null,
        forwardTarget: null,
        editAgentId: null,
      };
    }
    if (view) change = { ...change, mainView: view };
    else if (convStreamId)
      change = { ...change, ...this.selection(convStreamId, messageId, entersWorkspace) };
    this.update(change);
  }

  private selection(
    asked: ConvStreamId,
    messageId: string | null,
    entersWorkspace: boolean,
  ): Partial<WorkbenchState> {
    const ref = parseConvStreamId(asked);
    const convStreamId = containingConversation(asked);
    if (ref?.kind === "thread") {
      this.panels = rightPanelReducer(this.panels, {
        kind: "open_thread",
        rootId: ref.rootMessageId,
        convStreamId,
      });
    } else {
      const isSame = !entersWorkspace && convStreamId === this.state.activeConvStreamId;
      if (isSame && messageId === null) {
        this.panels = rightPanelReducer(this.panels, { kind: "close_thread", convStreamId });
      }
      this.justSelected = convStreamId;
    }
    return {
      activeConvStreamId: convStreamId,
      targetMessage: messageId === null ? null : { convStreamId: asked, messageId },
      mainView: { kind: "conversation" },
    };
  }
}
