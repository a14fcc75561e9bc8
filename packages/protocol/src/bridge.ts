// The one object through which a workbench page reaches the shell, exposed to
// the page as `window.orvane`, and the records that travel over it.

import type { DomainEvent } from "./core-events.ts";
import type { CoreResult } from "./core-protocol.ts";

/**
 * Dispatched at a frame's element when the shell has ended the page in it: for the
 * memory it took, for not answering, or because it crashed.
 */
export const FRAME_ENDED = "orvane-frame-ended";

/** The same, for sending the window more messages than anybody can read. */
export const FRAME_INTERRUPTS = "orvane-frame-interrupts";

/** What a view tells the page around it when there is something to fill in, and is asked when it comes back. */
export const WANTS_FOCUS = "wants-focus";

/**
 * A viewer asks its own host where its document was left, and tells by the query where its reader
 * is now.
 */
export const READING_PLACE = "/reading-place";

/** What a view is told when nobody sees it any more. It may come back. */
export const PUT_AWAY = "put-away";

/**
 * An element in whose place a view is about to appear: "viewer" for one of ours, for which keys
 * wait, or "browser" for what the browser itself searches.
 */
export const AWAITS_VIEW = "data-awaits-view";

/** An element that gives a view its place names the view's slot here, until it lets go of it. */
export const VIEW_SLOT = "data-view-slot";

/** Names an office document to its viewer, which starts before there is one. It is encoded as in a URL. */
export const FILE_NAME_HEADER = "orvane-file-name";

/** Tells a viewer that has started before there was a document which format that one has. */
export const FILE_FORMAT_HEADER = "orvane-file-format";

/**
 * Who asks for a picture with this in its query gets an empty one in its place while a copy is made:
 * of the same proportions, and wider than any real one.
 */
export const PLACE_FIRST = "place=first";
export const PLACE_WIDTH = 40_000;

/** Where a picture is to be had that shows as a smaller copy: whoever copies it means all of it. */
export const WHOLE_PICTURE = "data-whole-picture";

/** Tells the page that draws for others how wide a copy of this picture is at most. */
export const COPY_WIDTH_HEADER = "orvane-copy-width";

/** An element of a page with this attribute gets the menu's keys, too, while it has the focus. */
export const RECORDS_KEYS = "data-records-keys";

/**
 * The menu's keys reach a page of ours as a keyboard event of this name. What it answers at once, by
 * preventing the default, isn't done again by the shell: the next letters are meant for it already.
 */
export const MENU_KEY = "orvane-menu-key";

/**
 * An Enter or a blank that follows another so soon is the same press, held: nobody has read in that
 * time what has the focus since.
 */
export const TWICE_MS = 300;

/** A page has this attribute while a screen reader may tell the person what has the focus. */
export const LISTENED_TO = "data-listened-to";

/** An element of a page that stands for a file names it here, for when it is dragged. */
export const DRAGS_FILE = "data-drags-file";

/** A viewer asks its own host for this when it can't show its document. */
export const TELLS_FAILURE = "/failed";

export type PlatformName = "macos" | "windows" | "linux";

export type DomainEventListener = (event: DomainEvent) => void;

export interface DesktopBridge {
  query(name: string, params?: unknown): Promise<CoreResult>;
  /** The listener hears events of the topics from before the query starts. */
  subscribeAndQuery(
    topics: readonly string[],
    name: string,
    params: unknown,
    listener: DomainEventListener,
  ): Promise<{ result: CoreResult; unsubscribe: () => void }>;
  /** `forAccount` names whose page it comes from, should another account be in use by then. */
  command(name: string, params?: unknown, forAccount?: string): Promise<CoreResult>;
  subscribe(topics: readonly string[], listener: DomainEventListener): Promise<() => void>;
  pushAudio(streamId: string, frames: ArrayBuffer): void;
  readonly platform: PlatformName;
  /** A handle for a file that the user picked, dropped or pasted; null when it is not on disk. */
  registerFile(file: PickedFile): Promise<string | null>;
  readonly artifactView: ArtifactViewBridge;
  popupMenu(request: PopupMenuRequest): Promise<string | null>;
  readonly windowControls: WindowControls;
  /** What was typed before the page could take it. The answer is given once. */
  readonly takeTypedEarly?: () => string;
}

/** What a page's own file object offers, so far as the bridge's callers see it. */
export interface PickedFile {
  readonly name: string;
  readonly size: number;
  readonly type: string;
}

export interface WindowControls {
  /** The handler answers true when it dealt with the close request itself. Returns its removal. */
  onCloseRequest(handler: () => boolean): () => void;
}

export interface ArtifactViewBridge {
  open(slotId: string, content: ArtifactViewContent): Promise<void>;
  place(slotId: string, placement: ArtifactPlacement | null): void;
  snapshot(slotId: string): Promise<string | null>;
  close(slotId: string): void;
  onStopped(callback: (slotId: string, reason?: string) => void): () => void;
  onEscape(callback: (slotId: string) => void): () => void;
  onPointerDown(callback: (slotId: string) => void): () => void;
  /** The page asked for something elsewhere in the web, and didn't get it. */
  onOutside(callback: (slotId: string) => void): () => void;
}

/** Page pixels, relative to the page's viewport. */
export interface ArtifactPlacement {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  /** What is shown, for those who can't see it. */
  readonly name?: string;
}

/** A viewer's texts, by the names that its page has for them, and their language as "lang". */
type ViewerLabels = Readonly<Record<string, string>>;

interface ArtifactSource {
  readonly bytes?: ArrayBuffer;
  readonly mediaUrl?: string;
}

export type ArtifactViewContent =
  /** Only its process is there. The slot is opened with an office document, or with its viewer. */
  | { readonly kind: "empty" }
  /** Whoever keeps what a page loads from the web learns that somebody opened it. */
  | { readonly kind: "html"; readonly html: string; readonly loadsOutside?: boolean }
  | ({ readonly kind: "pdf"; readonly name?: string } & ArtifactSource)
  | ({
      readonly kind: "model3d";
      readonly labels: ViewerLabels;
      readonly dark: boolean;
    } & ArtifactSource)
  /**
   * A viewer without a source starts, and waits until the slot is opened with one, of whatever
   * format: its own is that of the document which will probably come.
   */
  | ({
      readonly kind: "office";
      readonly format: "docx" | "xlsx" | "pptx";
      /** The file's name, for those who can't see it. */
      readonly name?: string;
      readonly labels: ViewerLabels;
      readonly dark: boolean;
    } & ArtifactSource);

export type PopupMenuItem =
  | { readonly type: "separator" }
  | {
      readonly type?: undefined;
      readonly id: string;
      readonly label: string;
      readonly enabled?: boolean;
      readonly checked?: boolean;
    };

export interface PopupMenuRequest {
  readonly items: readonly PopupMenuItem[];
  /** CSS pixels of the page, before zoom. */
  readonly x?: number;
  readonly y?: number;
}

export interface QuickAskShortcutState {
  readonly keys: string;
  readonly enabled: boolean;
  /** The shortcut is on, and another application holds its chord. */
  readonly conflict: boolean;
}
