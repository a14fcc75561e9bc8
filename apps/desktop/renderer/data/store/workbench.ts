// The view state of one workbench window, and the way from one place to another. There
// is one way at a time: whoever chooses a place ends the way to the one before. A conversation is
// there at once, so that the next letter is for it. What must be found or made first, and another
// workspace, has a way: the lists stay as they are until it can be shown, for at most 300 ms.

import {
  type ConvStreamId,
  containingConversation,
  makeConvStreamId,
  parseConvStreamId,
} from "@orvane/protocol/conv-stream-id";
import { conversationIdOfRow } from "@orvane/protocol/list-news";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import { Signal } from "@orvane/protocol/signal";
import type { PreloadQueries } from "../hooks.ts";
import { defaultConversationOfInbox, inboxAvatarSources } from "../inbox-rows.ts";
import { preloadImages } from "../media-url.ts";
import {
  conversationPreloadSpecs,
  INBOX_SPEC,
  type QueryPreloadHandle,
  type QueryPreloadSpec,
  workspacePreloadSpecs,
} from "../preload.ts";
import { readStoredFlag, writeStoredFlag } from "../stored.ts";
import { emptyHistory, forget, type Visited, visit } from "./history.ts";
import type { ForwardTarget, MediaItem } from "./media.ts";
import type { Page, Place } from "./place.ts";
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
const SLOWEST_INBOX_MS = 15_000;
const AVATARS_PREPARED = 15;
const COLLAPSED_KEY = "orvane.chat.list-collapsed";

export interface MessageTarget {
  readonly convStreamId: ConvStreamId;
  readonly messageId: string;
  /** What was looked for, and stands in the message. */
  readonly words?: string | undefined;
}

export interface WorkbenchState {
  readonly activeWorkspaceId: string;
  readonly activeConvStreamId: ConvStreamId | null;
  /** Covers the conversation. */
  readonly page: Page | null;
  /** Where the way leads that the user is on, for lists to mark early. */
  readonly goingTo: {
    readonly workspaceId: string;
    readonly convStreamId: ConvStreamId | null;
    /** The way ended before it, and can be gone again. */
    readonly retry?: () => void;
  } | null;
  readonly targetMessage: MessageTarget | null;
  readonly rightInspector: RightInspector;
  readonly activeRightPanel: RightPanelEntry;
  readonly sidebarCollapsed: boolean;
  readonly rightPanelWidth: number;
  readonly inlineGalleryOpen: boolean;
  readonly settingsOpen: boolean;
  readonly settingsTab: string;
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

/** Begins when somebody chooses a place, and lasts while they are there. */
export interface Journey {
  /** What is typed before the place is there. Its message box begins with it. */
  typed: string;
  /** What is pasted there, and stands beside that message box. */
  readonly files: File[];
  /** Each was ended with Enter, before that. */
  readonly sent: { readonly text: string; readonly files: readonly File[] }[];
  /** A word that is being composed can't go on in another field. */
  composed?: Promise<void>;
  /**
   * Tells the conversation that it leads to, also when another place was chosen meanwhile. A
   * page is none. Whoever looks for one that doesn't exist stays where they are.
   */
  readonly end: () => Promise<JourneysEnd | null>;
}

interface JourneysEnd {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
}

function journeyIn(
  workspaceId: string,
  find: () => Promise<ConvStreamId | null> = async () => null,
): Journey {
  const end = async () => {
    const convStreamId = await find();
    return convStreamId ? { workspaceId, convStreamId } : null;
  };
  return { end, typed: "", files: [], sent: [] };
}

/** What the window needs of the core. */
export interface WorkbenchCore {
  readonly preload: PreloadQueries;
  /** Answers whether the core has the workspace as the active one now. */
  readonly activate: (workspaceId: string) => Promise<boolean>;
}

const noPanel: RightPanelEntry = {};

function shownIn({ page, activeConvStreamId }: WorkbenchState): Visited | null {
  return page ?? activeConvStreamId;
}

function rowsOf(handle: QueryPreloadHandle): InboxSnapshot["rows"] {
  return (handle.data(INBOX_SPEC) as InboxSnapshot | undefined)?.rows ?? [];
}

function isSamePlace(left: Place, right: Place): boolean {
  return (
    "convStreamId" in left &&
    "convStreamId" in right &&
    left.workspaceId === right.workspaceId &&
    left.convStreamId === right.convStreamId &&
    left.messageId === right.messageId
  );
}

export class Workbench {
  #state: WorkbenchState;
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;
  #panels: RightPanels = new Map();
  #history = emptyHistory;
  readonly #media = new Map<ConvStreamId, () => readonly MediaItem[]>();
  #way: Place | null = null;
  #filled = Promise.resolve();
  #journey: Journey;
  #releases: (() => void)[] = [];
  #arrivals = 0;
  #choices = 0;
  /** Conversations that are no more; the core's lists may still name them. */
  readonly #gone = new Set<ConvStreamId>();
  /** Workspaces that the person leaves or deletes. Of others it is told that they are gone. */
  readonly left = new Set<string>();
  /** The workspace that the core was told last. */
  #activated: string;
  /** Words for what could not be made. The next try begins with them. */
  readonly #unmade = new Map<string, Journey>();
  /** The conversation whose composer takes the focus when it appears. */
  #justSelected: ConvStreamId | null;

  #core: WorkbenchCore;

  constructor(workspaceId: string, convStreamId: ConvStreamId | null, core: WorkbenchCore) {
    this.#core = core;
    this.#activated = workspaceId;
    this.#state = {
      activeWorkspaceId: workspaceId,
      activeConvStreamId: convStreamId,
      page: null,
      goingTo: null,
      targetMessage: null,
      rightInspector: { kind: "none" },
      activeRightPanel: noPanel,
      sidebarCollapsed: readStoredFlag(COLLAPSED_KEY),
      rightPanelWidth: 480,
      inlineGalleryOpen: false,
      settingsOpen: false,
      settingsTab: "profile",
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
    if (convStreamId) this.#history = visit(this.#history, convStreamId);
    this.#justSelected = convStreamId;
    this.#journey = journeyIn(workspaceId, async () => convStreamId ?? this.#firstIn(workspaceId));
  }

  getState = (): WorkbenchState => this.#state;
  /** Counts the places that were arrived at. */
  getArrivals = (): number => this.#arrivals;
  /** The same for as long as nobody chooses another place. */
  getJourney = (): Journey => this.#journey;
  /** Resolves when the place that was chosen last has something to show, or takes too long. */
  whenFilled = (): Promise<void> => this.#filled;
  /** Counts the places that somebody has chosen, be it in a list, a link or a notice. */
  getChoices = (): number => this.#choices;

  connect(core: WorkbenchCore): void {
    this.#core = core;
  }

  /** The new place's views hold their queries themselves after a commit. */
  afterCommit(): void {
    for (const release of this.#releases.splice(0)) release();
  }

  #update(change: Partial<WorkbenchState>): void {
    const before = this.#state;
    const next = { ...before, ...change };
    const panel = this.#panels.get(rightPanelKey(next.activeConvStreamId)) ?? noPanel;
    const samePanel = panel === before.activeRightPanel;
    this.#state = {
      ...next,
      activeRightPanel: panel,
      rightInspector: samePanel ? before.rightInspector : rightInspectorOf(panel),
    };
    // On the way to a place of the history the old one is still shown, and stays out of it.
    const shown = shownIn(this.#state);
    if (shown && shown !== shownIn(before)) this.#history = visit(this.#history, shown);
    this.#news.fire();
  }

  #panel(action: RightPanelAction): void {
    const panels = rightPanelReducer(this.#panels, action);
    if (panels === this.#panels) return;
    this.#panels = panels;
    this.#update({});
  }

  goTo = (place: Place): void => {
    // Another workspace alone may be chosen to see its settings.
    if (!("page" in place && place.page === null)) this.#choices += 1;
    if (this.#way && isSamePlace(this.#way, place)) return;
    // Whoever chooses the next one before this shows can come back to it.
    if ("convStreamId" in place && place.workspaceId === this.#state.activeWorkspaceId)
      this.#history = visit(this.#history, containingConversation(place.convStreamId));
    void this.#walk(place);
  };

  /** Leads on to the conversation that a workspace opens with, which nobody has chosen. */
  redirect = (place: Place): void => {
    if (!this.#way || !isSamePlace(this.#way, place)) void this.#walk(place, this.#journey);
  };

  /** Leads to a workspace that is still being made. Whoever gets none stays where they are. */
  goToNewWorkspace = async (make: () => Promise<string | undefined>): Promise<void> => {
    this.#choices += 1;
    const workspaceId = this.#state.activeWorkspaceId;
    const way: Place = { workspaceId, page: null };
    this.#way = way;
    const made = make();
    const end = async () => {
      const madeId = await made;
      return madeId ? journeyIn(madeId, () => this.#firstIn(madeId)).end() : null;
    };
    this.#journey = { end, typed: "", files: [], sent: [] };
    this.#keepWords("workspace", made);
    this.#update({ goingTo: { workspaceId, convStreamId: null } });
    const madeId = await made;
    if (this.#way !== way) return;
    if (madeId) void this.#walk({ workspaceId: madeId, page: null }, this.#journey);
    else this.turnBack();
  };

  #keepWords(what: string, made: Promise<unknown>): void {
    const journey = this.#journey;
    const { sent = [], typed = "", files = [] } = this.#unmade.get(what) ?? {};
    this.#unmade.delete(what);
    journey.typed = [...sent.map(({ text }) => text), typed].filter(Boolean).join("\n");
    journey.files.push(...sent.flatMap((message) => message.files), ...files);
    void made.then((found) => found || this.#unmade.set(what, journey));
  }

  /**
   * Called for a conversation that is no more, or goes by another name. Where it stood, the
   * next place follows in the same step. Whoever is elsewhere, or on the way, isn't led
   * there.
   */
  leave = (convStreamId: ConvStreamId, next: Place): void => {
    this.#gone.add(convStreamId);
    this.#history = forget(this.#history, convStreamId);
    this.#panels = rightPanelReducer(this.#panels, { kind: "forget", convStreamId });
    const { activeConvStreamId, page } = this.#state;
    const isOpen = convStreamId === activeConvStreamId;
    if (isOpen && page) this.#update({ activeConvStreamId: null, targetMessage: null });
    else this.#update({});
    if (isOpen && !page && !this.#way) void this.#walk(next);
  };

  /** What a workspace opens with. */
  firstOf = (rows: InboxSnapshot["rows"]): ConvStreamId | null =>
    defaultConversationOfInbox(rows.filter((row) => !this.#gone.has(conversationIdOfRow(row))));

  /** Has the core open a workspace; one that a link names may be gone. */
  activate = async (workspaceId: string): Promise<boolean> => {
    const before = this.#activated;
    if (workspaceId === before) return true;
    this.#activated = workspaceId;
    // Whoever belongs to none has none open.
    if (workspaceId === "") return true;
    const isOpen = await this.#core.activate(workspaceId);
    if (!isOpen && this.#activated === workspaceId) this.#activated = before;
    return isOpen;
  };

  scrollToMessage = (convStreamId: ConvStreamId, messageId: string, words?: string): void =>
    this.#update({ targetMessage: { convStreamId, messageId, words } });

  stepHistory = (delta: number): void => {
    const { visits, cursor } = this.#history;
    const workspaceId = this.#state.activeWorkspaceId;
    const way = this.#way;
    // A place that is still looked for will stand behind the cursor, with nothing after it.
    const isLookingFor = way !== null && ("find" in way || way.workspaceId !== workspaceId);
    if (isLookingFor && delta > 0) return;
    const next = cursor + delta + (isLookingFor ? 1 : 0);
    const visited = visits[next];
    if (visited === undefined) return;
    this.#history = { visits, cursor: next };
    this.goTo(
      typeof visited === "string"
        ? { workspaceId, convStreamId: visited }
        : { workspaceId, page: visited },
    );
  };

  openThread = (rootId: string): void => {
    const group = parseConvStreamId(containingConversation(this.#state.activeConvStreamId ?? ""));
    this.#justSelected =
      group?.kind === "group"
        ? makeConvStreamId({ kind: "thread", groupId: group.id, rootMessageId: rootId })
        : null;
    this.#panel({ kind: "open_thread", rootId, convStreamId: this.#state.activeConvStreamId });
  };
  openArtifact = (file: AttachmentOpenRequest): void =>
    this.#panel({ kind: "open_artifact", file, convStreamId: this.#state.activeConvStreamId });
  closeThread = (): void =>
    this.#panel({ kind: "close_thread", convStreamId: this.#state.activeConvStreamId });
  popArtifact = (): void =>
    this.#panel({ kind: "pop_artifact", convStreamId: this.#state.activeConvStreamId });

  toggleSidebar = (): void => {
    const sidebarCollapsed = !this.#state.sidebarCollapsed;
    writeStoredFlag(COLLAPSED_KEY, sidebarCollapsed);
    this.#update({ sidebarCollapsed });
  };

  setRightPanelWidth = (rightPanelWidth: number): void => {
    if (rightPanelWidth !== this.#state.rightPanelWidth) this.#update({ rightPanelWidth });
  };
  setInlineGalleryOpen = (inlineGalleryOpen: boolean): void => this.#update({ inlineGalleryOpen });

  /** They are only looked for when somebody opens one. Returns the removal. */
  registerConversationMedia = (
    convStreamId: ConvStreamId,
    find: () => readonly MediaItem[],
  ): (() => void) => {
    this.#media.set(convStreamId, find);
    return () => void this.#media.delete(convStreamId);
  };

  openMediaViewer = (items: readonly MediaItem[], index = 0): void => {
    if (items.length === 0) return;
    const shown = Math.min(Math.max(0, index), items.length - 1);
    this.#update({ mediaViewer: { items, index: shown } });
  };

  openMediaItem = (item: MediaItem, convStreamId = this.#state.activeConvStreamId): void => {
    const items = (convStreamId && this.#media.get(convStreamId)?.()) || [];
    const index = items.findIndex(({ url }) => url === item.url);
    if (index < 0) this.openMediaViewer([item]);
    else this.openMediaViewer(items, index);
  };

  closeMediaViewer = (): void => {
    if (this.#state.mediaViewer) this.#update({ mediaViewer: null });
  };
  openForwardDialog = (forwardTarget: ForwardTarget): void => this.#update({ forwardTarget });
  closeForwardDialog = (): void => this.#update({ forwardTarget: null });
  openSettings = (settingsTab = "profile"): void =>
    this.#update({ settingsTab, settingsOpen: true });
  closeSettings = (): void => this.#update({ settingsOpen: false });
  setNewChatOpen = (newChatOpen: boolean): void => this.#update({ newChatOpen });
  setGroupSettingsOpen = (groupSettingsOpen: boolean): void => this.#update({ groupSettingsOpen });
  setCreateAgentOpen = (createAgentOpen: boolean): void => this.#update({ createAgentOpen });
  setEditAgentId = (editAgentId: string | null): void => this.#update({ editAgentId });
  setCommandPaletteOpen = (commandPaletteOpen: boolean): void =>
    this.#update({ commandPaletteOpen });
  openCommandPalette = (paletteMode: "jump" | "new"): void =>
    this.#update({ paletteMode, commandPaletteOpen: true });
  setGlobalSearchOpen = (globalSearchOpen: boolean): void => this.#update({ globalSearchOpen });
  setShortcutsOpen = (shortcutsOpen: boolean): void => this.#update({ shortcutsOpen });
  setUpdateDialogOpen = (updateDialogOpen: boolean): void => this.#update({ updateDialogOpen });

  isJustSelected = (convStreamId: ConvStreamId): boolean => this.#justSelected === convStreamId;

  /** What was typed on the way to the conversation that was selected last. */
  takeTyped = (convStreamId: ConvStreamId): Pick<Journey, "typed" | "files" | "sent"> => {
    if (!this.isJustSelected(convStreamId)) return { typed: "", files: [], sent: [] };
    const { typed, files, sent } = this.#journey;
    this.#journey.typed = "";
    return { typed, files: files.splice(0), sent: sent.splice(0) };
  };

  /** Answers yes once for the conversation that was selected last. */
  takeJustSelected = (convStreamId: ConvStreamId): boolean => {
    if (this.#justSelected !== convStreamId) return false;
    this.#justSelected = null;
    return true;
  };

  async #firstIn(workspaceId: string): Promise<ConvStreamId | null> {
    const handle = this.#core.preload(workspacePreloadSpecs(workspaceId), SLOWEST_INBOX_MS);
    await handle.ready;
    const first = this.firstOf(rowsOf(handle));
    handle.release();
    return first;
  }

  async #walk(place: Place, journey?: Journey): Promise<void> {
    this.#way = place;
    const { workspaceId } = place;
    const entersWorkspace = workspaceId !== this.#state.activeWorkspaceId;
    if ("page" in place && !entersWorkspace && (place.page || this.#openConversation())) {
      this.#journey = journeyIn(workspaceId);
      this.#filled = Promise.resolve();
      this.#arrive(place, null, false);
      return;
    }
    let convStreamId = "convStreamId" in place ? place.convStreamId : null;
    const { find, makes } = "find" in place ? place : {};
    const found = find?.();
    const asked = convStreamId;
    const end = async () => {
      if ("page" in place) return place.page ? null : this.#firstIn(workspaceId);
      return asked ?? (await found) ?? (makes ? null : this.#state.activeConvStreamId);
    };
    this.#journey = journey ?? journeyIn(workspaceId, end);
    if (makes && found) this.#keepWords(`${makes} in ${workspaceId}`, found);
    if (asked && !entersWorkspace) {
      const specs = conversationPreloadSpecs(workspaceId, asked);
      const { ready, release } = this.#core.preload(specs, SWITCH_BUDGET_MS);
      this.#filled = ready;
      this.#releases.push(release);
      this.#arrive(place, asked, false);
      return;
    }
    let noteArrival: () => void = () => undefined;
    this.#filled = new Promise((resolve) => {
      noteArrival = resolve;
      setTimeout(resolve, SWITCH_BUDGET_MS);
    });
    this.#update({
      goingTo: { workspaceId, convStreamId: convStreamId && containingConversation(convStreamId) },
    });
    if (found) {
      const foundId = await found;
      if (!foundId) await this.#journey.composed;
      if (this.#way !== place) return;
      if (!foundId) {
        if (makes && foundId === undefined) {
          // What was sent ahead is still to be sent, and stands in the box again.
          if (this.#journey.sent.length > 0) {
            this.#journey = journeyIn(workspaceId);
            this.#keepWords(`${makes} in ${workspaceId}`, found);
          }
          this.#update({
            goingTo: { workspaceId, convStreamId: null, retry: () => this.goTo(place) },
          });
        } else this.turnBack();
        return;
      }
      convStreamId = foundId;
    }

    const deadline = performance.now() + SWITCH_BUDGET_MS;
    const timeLeft = () => Math.max(0, deadline - performance.now());
    const handles: QueryPreloadHandle[] = [];
    const prepare = async (specs: readonly QueryPreloadSpec[]) => {
      const handle = this.#core.preload(specs, timeLeft());
      handles.push(handle);
      await handle.ready;
      return handle;
    };

    let avatars: Promise<void> | undefined;
    if (entersWorkspace || !convStreamId) {
      const handle = await prepare(workspacePreloadSpecs(workspaceId));
      const rows = rowsOf(handle);
      if (!("page" in place && place.page)) convStreamId ??= this.firstOf(rows);
      avatars = preloadImages(inboxAvatarSources(rows.slice(0, AVATARS_PREPARED)), timeLeft());
    }
    if (convStreamId && this.#way === place)
      await prepare(conversationPreloadSpecs(workspaceId, convStreamId));
    await avatars;
    await this.#journey.composed;
    if (this.#way !== place) {
      for (const handle of handles) handle.release();
      return;
    }
    this.#releases.push(...handles.map((handle) => () => handle.release()));
    this.#arrive(place, convStreamId, entersWorkspace);
    noteArrival();
  }

  #openConversation(): ConvStreamId | null {
    const { activeConvStreamId: open } = this.#state;
    return open && !this.#gone.has(open) ? open : null;
  }

  /** To what was open before the way, which may be gone by now. */
  turnBack = (): void => {
    const { activeWorkspaceId: workspaceId, page } = this.#state;
    const open = this.#openConversation();
    if (page || open) {
      this.#way = null;
      this.#journey = journeyIn(workspaceId);
      this.#update({ goingTo: null });
    } else void this.#walk({ workspaceId, page: null });
  };

  #arrive(place: Place, convStreamId: ConvStreamId | null, entersWorkspace: boolean): void {
    const { workspaceId } = place;
    this.#way = null;
    this.#arrivals += 1;
    if (entersWorkspace) this.#enter(workspaceId);
    this.#update({
      goingTo: null,
      editAgentId: null,
      page: "page" in place ? place.page : null,
      activeConvStreamId: this.#openConversation(),
      ...(convStreamId && this.#selection(convStreamId, place)),
    });
    void this.activate(workspaceId);
  }

  /** Nothing of the workspace before stays. */
  #enter(workspaceId: string): void {
    this.#history = emptyHistory;
    this.#panels = new Map();
    this.#state = {
      ...this.#state,
      activeWorkspaceId: workspaceId,
      activeConvStreamId: null,
      page: null,
      targetMessage: null,
      mediaViewer: null,
      forwardTarget: null,
    };
  }

  #selection(asked: ConvStreamId, place: Place): Partial<WorkbenchState> {
    const ref = parseConvStreamId(("thread" in place && place.thread) || asked);
    const convStreamId = containingConversation(asked);
    const { messageId, words } = "messageId" in place ? place : {};
    this.#gone.delete(convStreamId);
    this.#justSelected = asked;
    if (ref?.kind === "thread") {
      this.#panels = rightPanelReducer(this.#panels, {
        kind: "open_thread",
        rootId: ref.rootMessageId,
        convStreamId,
      });
    } else if (convStreamId === this.#state.activeConvStreamId && messageId === undefined) {
      this.#panels = rightPanelReducer(this.#panels, { kind: "close_thread", convStreamId });
    }
    return {
      activeConvStreamId: convStreamId,
      targetMessage: messageId === undefined ? null : { convStreamId: asked, messageId, words },
    };
  }
}
