// Shows what agents made in sandboxed views over the pages, at most three at a time. A
// page names a view by a slot of its own, places it, and hears when it was stopped.

import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import {
  type ArtifactPlacement,
  type ArtifactViewContent,
  READING_PLACE,
  TELLS_FAILURE,
} from "@orvane/protocol/bridge";
import { type GuestKind, mayGuest } from "@orvane/protocol/guest-rights";
import { ARTIFACT_SITE } from "@orvane/protocol/origins";
import type { HostWindow, Page, View, ViewOptions, Views } from "../../platform/host.ts";
import { textResponse } from "../schemes/responses.ts";
import { pdfFileName } from "./pdf-name.ts";
import { ReadingPlaces } from "./reading-places.ts";
import { nameIn, type ViewSite } from "./view-site.ts";

export interface PdfDownload {
  readonly window: HostWindow;
  readonly owner: Page;
  readonly mediaUrl: string;
  readonly fileName: string;
}

export interface ViewPoolParts {
  readonly views: Views;
  readonly site: ViewSite;
  readonly onDownloadPdf: (download: PdfDownload) => Promise<void>;
  /** How dates and numbers are written where the reader lives. */
  readonly regionalFormat: () => string | undefined;
  readonly openLink: (window: HostWindow, guest: GuestKind, url: string) => void;
}

/**
 * Everything about one view. Its key can pass to a later record, so events of an old view are told
 * apart by comparing the record itself with the one in the map.
 */
interface ArtifactViewRecord {
  readonly key: string;
  readonly slotId: string;
  readonly owner: Page;
  readonly window: HostWindow;
  readonly host: string;
  readonly view: View;
  /** The address that its content began with. */
  path: string;
  /** Until its page is there. */
  opened: Promise<void>;
  content: ArtifactViewContent;
  /** With its document, which a viewer may wait for. */
  complete: ArtifactViewContent | Promise<ArtifactViewContent>;
  /** Only a viewer that still waits for its document has this. */
  giveDocument: ((content: ArtifactViewContent) => void) | undefined;
  lastUsedAt: number;
  /**
   * Time of the last click or key in the view, which #openClickedLink measures against; 0 means
   * that no link may open.
   */
  lastInputAt: number;
  saving: boolean;
  isShown: boolean;
  wantsOutside: boolean;
  /** Whoever comes to it later wants another try, not the failure. */
  hasFailed: boolean;
}

const MAX_VIEWS = 3;
/** A link opens only so soon after the person has clicked or typed. */
const LINK_WINDOW_MS = 1000;

export class ArtifactSandboxPool {
  readonly #views = new Map<string, ArtifactViewRecord>();
  /**
   * Kept apart from the views, since a page may place a slot before its view exists, and the place
   * must outlast a view that is replaced or stopped. Only close and the end of the owner's
   * document remove it.
   */
  readonly #placements = new Map<string, ArtifactPlacement | null>();
  /**
   * Pages that already have the listeners of #closeWithOwner. It is weak so that it holds no
   * closed page.
   */
  readonly #owners = new WeakSet<Page>();
  readonly #readingPlaces = new ReadingPlaces();

  readonly #parts: ViewPoolParts;

  constructor(parts: ViewPoolParts) {
    this.#parts = parts;
  }

  /**
   * Takes the cheapest way that fits: hand the document to a waiting viewer, change the fragment,
   * reuse a view prepared ahead, or else replace the slot's view with a new one. Only the last two
   * wait for the page to load.
   */
  async open(
    window: HostWindow,
    owner: Page,
    slotId: string,
    content: ArtifactViewContent,
  ): Promise<void> {
    const key = keyOf(owner, slotId);
    const known = this.#views.get(key);
    if (known?.giveDocument && this.#isSameViewer(known, content)) {
      known.giveDocument(content);
      // The page already runs and its held request for the document is answered now, so nothing
      // loads again. Without giveDocument, the next open has to take another way.
      Object.assign(known, { content, giveDocument: undefined, lastUsedAt: Date.now() });
      return;
    }
    if (known && differsInAppearance(known.content, content)) {
      known.content = content;
      // Another fragment keeps the page, and the reader's place in it. The browser forgets one
      // that comes while the page is on its way.
      const path = `${known.path}#${viewerQuery(content)}`;
      void known.opened.then(() => known.view.load(path, backgroundOf(content)));
      return;
    }
    // A prepared view can turn into an office viewer because guestKindOf and escapeOf give both
    // kinds the same values, and those are fixed when the view is created. The background may
    // differ, but load passes it again.
    if (known?.content.kind === "empty" && content.kind === "office") {
      await this.#show(known, content);
      return;
    }
    // The slot's old view goes before the views are counted, or replacing it while three are open
    // would stop another one too.
    this.#dispose(known);
    this.#closeWithOwner(owner);
    if (this.#views.size >= MAX_VIEWS) {
      // Something started ahead must not push out a view that has content. The slot then stays
      // without a view until open comes again.
      if (isWaiting(content)) return;
      this.#stopLeastRecentlyUsed();
    }

    // Each view has a host of its own, which also tells requests for its own content from requests
    // to elsewhere.
    const host = `${randomUUID()}.${ARTIFACT_SITE}`;
    const view = this.#parts.views.create({
      owner,
      host,
      slot: slotId,
      background: backgroundOf(content),
      content: guestKindOf(content),
      escape: escapeOf(content),
      // Uses record, which is assigned only after create returns, so create must not call this
      // before then. It reads record.content at each request, because open may have changed it.
      answer: async (request) => {
        const { pathname } = new URL(request.url);
        // A page that an agent made could ask for this path by itself, so only the other kinds are
        // believed. The mark takes effect when the view next comes into sight.
        if (pathname === TELLS_FAILURE && record.content.kind !== "html") record.hasFailed = true;
        // Waits for the document, because its address is the key under which the place is kept.
        if (pathname === READING_PLACE && new URL(request.url).hostname === host)
          return this.#readingPlaces.answer(request, await record.complete);
        // This is where a waiting viewer is held: its request stays open until giveDocument
        // settles the promise. Other paths are answered at once, so the viewer itself can load
        // meanwhile.
        const shown = pathname === "/document" ? await record.complete : record.content;
        if (
          shown.kind === "html" &&
          !shown.loadsOutside &&
          new URL(request.url).hostname !== host
        ) {
          // The page hears of it once for each view, however many requests are refused.
          if (!record.wantsOutside) owner.send("artifact:outside", slotId);
          record.wantsOutside = true;
          // A frame in the page shows what it gets; for nothing at all, the browser has words of its own.
          return textResponse(403, " ");
        }
        return this.#parts.site.answer(request, host, shown);
      },
    } satisfies ViewOptions);
    const record: ArtifactViewRecord = {
      key,
      path: "",
      opened: Promise.resolve(),
      slotId,
      owner,
      window,
      host,
      view,
      content,
      complete: content,
      giveDocument: undefined,
      lastUsedAt: 0,
      lastInputAt: 0,
      saving: false,
      isShown: false,
      wantsOutside: false,
      hasFailed: false,
    };
    // Must come before #show: #stop and #dispose ignore a record that is not in the map, so a
    // crash during loading would otherwise go unnoticed.
    this.#views.set(key, record);
    this.#listen(record);
    this.#applyPlacement(record);
    await this.#show(record, content);
    // Scrolling makes sense only after the page has loaded. Places are kept as text, hence the
    // Number.
    const top = isPlaceKeptHere(content) ? this.#readingPlaces.find(content) : undefined;
    if (top !== undefined) view.scrollTo(Number(top));
  }

  /**
   * Sets the content and everything that follows from it, then loads the page. Both a new view and
   * one prepared ahead come through here.
   */
  #show(record: ArtifactViewRecord, content: ArtifactViewContent): Promise<void> {
    const { view } = record;
    record.content = content;
    record.giveDocument = undefined;
    record.complete = isWaiting(content)
      ? new Promise((resolve) => {
          record.giveDocument = resolve;
        })
      : content;
    // Where there are too many, those that show nothing yet go first.
    record.lastUsedAt = isWaiting(content) ? 0 : Date.now();
    // Nothing is loaded yet, so path stays empty. A later load waits for this preparation through
    // opened.
    if (content.kind === "empty") {
      record.opened = view.prepare();
      return record.opened;
    }
    const path = this.#startPath(content);
    record.path = path;
    // The browser forgets a page that comes while another one is on its way.
    record.opened = record.opened.then(() => view.load(path, backgroundOf(content)));
    return record.opened;
  }

  /** The same address is the same viewer, which shows documents of every format. */
  #isSameViewer({ path, content: known }: ArtifactViewRecord, content: ArtifactViewContent) {
    // Builds the address that the waiting viewer would get with the new labels and theme but its
    // own format. If it equals the one it started with, only the document is missing; if the theme
    // or region changed meanwhile, it does not, and open replaces the view.
    if (known.kind !== "office" || content.kind !== "office") return false;
    const { labels, dark } = content;
    return path === this.#startPath({ ...known, labels, dark });
  }

  #startPath(content: ArtifactViewContent): string {
    return startPath(content, this.#parts.regionalFormat() ?? "");
  }

  /**
   * Null hides the view but keeps it. The placement is stored even if the slot has no view yet,
   * and open applies it later.
   */
  place(owner: Page, slotId: string, placement: ArtifactPlacement | null): void {
    const key = keyOf(owner, slotId);
    this.#closeWithOwner(owner);
    this.#placements.set(key, placement);
    const record = this.#views.get(key);
    if (record) this.#applyPlacement(record);
  }

  /**
   * Gives null if the slot has no view or the capture fails. A model stands on a transparent
   * background, which PNG can hold and JPEG cannot.
   */
  async snapshot(owner: Page, slotId: string): Promise<string | null> {
    const record = this.#views.get(keyOf(owner, slotId));
    const format = record?.content.kind === "model3d" ? "png" : "jpeg";
    return record?.view.capture(format).catch(() => null) ?? null;
  }

  /**
   * The page asked for this itself, so unlike #stop it sends no "artifact:stopped".
   */
  close(owner: Page, slotId: string): void {
    const key = keyOf(owner, slotId);
    this.#placements.delete(key);
    this.#dispose(this.#views.get(key));
  }

  disposeAll(): void {
    for (const record of [...this.#views.values()]) this.#dispose(record);
  }

  #listen(record: ArtifactViewRecord): void {
    const { view, owner, slotId } = record;
    view.onGone((reason) => this.#stop(record, reason));
    view.onInput((kind) => {
      record.lastInputAt = Date.now();
      if (kind === "mouseDown") owner.send("artifact:pointerdown", slotId);
    });
    view.onEscape(() => {
      owner.send("artifact:escape", slotId);
      owner.focus();
    });
    // Looks at the content of the moment, not at that of the time when the listener was added.
    view.onScroll((top) => {
      const { content } = record;
      if (isPlaceKeptHere(content)) this.#readingPlaces.keep(content, String(top));
    });
    view.onLink((url) => this.#openClickedLink(record, url));
    view.onDownload(({ url, suggestedName }) =>
      this.#handlePdfDownload(record, url, suggestedName).catch((error) =>
        console.error("[Orvane Main] PDF toolbar download failed:", error),
      ),
    );
  }

  /**
   * Brings the view in line with the last placement of its slot. No placement, null, an empty size
   * or a number that is not finite all hide it.
   */
  #applyPlacement(record: ArtifactViewRecord): void {
    const placement = this.#placements.get(record.key);
    const wasShown = record.isShown;
    record.isShown = placement != null && isVisible(placement);
    if (placement && record.isShown) {
      // Only coming into sight starts another try, not each move of a view already shown. With its
      // document there, the same content fits none of the shortcuts in open, so a new record
      // without the mark takes over and this does not repeat.
      if (record.hasFailed && !wasShown) {
        void this.open(record.window, record.owner, record.slotId, record.content);
        return;
      }
      const { x, y, width, height, name } = placement;
      record.view.place({ x, y, width, height }, name);
      record.lastUsedAt = Date.now();
      return;
    }
    // Asked before hiding, since a hidden view may no longer have the focus to tell of. The page
    // gets it back, so that typing does not go nowhere.
    const hadFocus = record.view.hasFocus();
    record.view.place(null);
    if (hadFocus) record.owner.focus();
  }

  #stop(record: ArtifactViewRecord, reason: string): void {
    // A view may report its end after it was closed or replaced. Without this check the page would
    // hear that the new view in the same slot had stopped.
    if (this.#views.get(record.key) !== record) return;
    console.warn(`[Orvane Main] artifact view stopped: ${reason}`);
    this.#dispose(record);
    record.owner.send("artifact:stopped", record.slotId, reason);
  }

  /** What is in sight is in use, also in another window. */
  #stopLeastRecentlyUsed(): void {
    // Hidden views come before shown ones, and the longest unused first. Of a shown one last used
    // at 500 and hidden ones at 900 and 0, the one at 0 goes: it still waits for its document.
    const [oldest] = [...this.#views.values()].sort(
      (a, b) => Number(a.isShown) - Number(b.isShown) || a.lastUsedAt - b.lastUsedAt,
    );
    if (oldest) this.#stop(oldest, "evicted");
  }

  #dispose(record: ArtifactViewRecord | undefined): void {
    if (!record || this.#views.get(record.key) !== record) return;
    // Leaves the map before it closes, so that an end reported because of closing finds no record
    // in #stop and sends nothing. A second call for the same record does nothing.
    this.#views.delete(record.key);
    const hadFocus = record.view.hasFocus();
    record.view.close();
    if (hadFocus) record.owner.focus();
  }

  /** A page that loads again knows none of its slots any more. */
  #closeWithOwner(owner: Page): void {
    // Both open and place come here, and the listeners must be added only once for each page.
    if (this.#owners.has(owner)) return;
    this.#owners.add(owner);
    const forget = () => {
      // The colon ends the owner's id, so "7:" matches "7:a" but not "70:a".
      const isOwned = (key: string) => key.startsWith(keyOf(owner, ""));
      for (const key of [...this.#placements.keys()].filter(isOwned)) this.#placements.delete(key);
      for (const [key, record] of [...this.#views]) if (isOwned(key)) this.#dispose(record);
    };
    owner.onDestroyed(forget);
    owner.onNewDocument(forget);
  }

  #openClickedLink(record: ArtifactViewRecord, url: string): void {
    // After input at 5000, a link at 6000 still opens and one at 6001 does not. This keeps a page
    // from opening links by script when nobody has touched it.
    if (Date.now() - record.lastInputAt > LINK_WINDOW_MS || !URL.canParse(url)) return;
    const { protocol, hostname, href } = new URL(url);
    // Every protocol but mailto counts as a link here, and those other than https are turned away
    // below.
    const deed = protocol === "mailto:" ? "letters" : "links";
    const guest = guestKindOf(record.content);
    if (!mayGuest(guest, deed) || hostname === record.host) return;
    if (deed === "links" && protocol !== "https:") return;
    // One click opens one link.
    record.lastInputAt = 0;
    this.#parts.openLink(record.window, guest, href);
  }

  async #handlePdfDownload(
    record: ArtifactViewRecord,
    url: string,
    suggestedName: string,
  ): Promise<void> {
    const { content, window, owner, host } = record;
    const { hostname, pathname } = new URL(url);
    // The fragment that startPath adds for a PDF is not part of the pathname, so the document
    // itself is still "/".
    const isItself = hostname === host && pathname === "/";
    // Only a PDF with a media address is saved this way, and a second click while saving is
    // ignored.
    if (content.kind !== "pdf" || !content.mediaUrl || record.saving || !isItself) return;
    const { mediaUrl, name } = content;
    // With || an empty name also falls through to the next one; pdfFileName has the last word if
    // all are empty.
    const fileName = pdfFileName(name || nameIn(mediaUrl) || suggestedName);
    record.saving = true;
    try {
      await this.#parts.onDownloadPdf({ window, owner, mediaUrl, fileName });
    } finally {
      // Also after a failure, or the button would stay dead for as long as the view lives.
      record.saving = false;
    }
  }
}

function keyOf(owner: Page, slotId: string): string {
  return `${owner.id}:${slotId}`;
}

function isVisible({ x, y, width, height }: ArtifactPlacement): boolean {
  return [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0;
}

/** It was started ahead, and has no document yet. */
function isWaiting(content: ArtifactViewContent): boolean {
  if (content.kind === "empty") return true;
  return content.kind === "office" && !content.mediaUrl && !content.bytes;
}

type ContentOfViewer = Extract<ArtifactViewContent, { readonly dark: boolean }>;

/** In its theme or its texts, and in nothing else. */
function differsInAppearance(
  shown: ArtifactViewContent,
  content: ArtifactViewContent,
): content is ContentOfViewer {
  // Kinds without a theme never qualify. Equal contents do not either, so opening the same again
  // makes a new view.
  if (!("dark" in shown && "dark" in content) || isDeepStrictEqual(shown, content)) return false;
  const { dark, labels } = content;
  // Puts the new theme and texts over the old content: if that equals the new one, nothing else
  // has changed. Bytes are compared by value.
  return isDeepStrictEqual({ ...shown, dark, labels }, content);
}

/** Viewers of ours tell where their reader is, and lead there, by themselves. */
function isPlaceKeptHere({ kind }: ArtifactViewContent): boolean {
  return kind === "html" || kind === "pdf";
}

function backgroundOf(content: ArtifactViewContent): string {
  switch (content.kind) {
    case "empty":
      return "transparent";
    case "html":
      return "#ffffff";
    case "pdf":
      return "#282828";
    case "model3d":
      return "transparent";
    case "office":
      // The theme decides first, so a dark sheet is dark too; only light ones depend on the
      // format.
      if (content.dark) return "#171717";
      return content.format === "xlsx" ? "#ffffff" : "#f4f4f5";
  }
}

function guestKindOf({ kind }: ArtifactViewContent): ViewOptions["content"] {
  if (kind === "pdf") return "pdf";
  return kind === "html" ? "page" : "viewer";
}

function escapeOf({ kind }: ArtifactViewContent): ViewOptions["escape"] {
  if (kind === "office" || kind === "empty") return "offered";
  return kind === "html" ? "shared" : "taken";
}

function startPath(content: ArtifactViewContent, region: string): string {
  switch (content.kind) {
    case "empty":
    case "html":
      return "/";
    case "pdf":
      // The browser keeps the fragment to itself, so the site sees a request for "/".
      return "/#navpanes=0";
    case "model3d":
      return `/sandbox/model3d.html?${viewerQuery(content)}`;
    case "office": {
      // A viewer that waits may get a document of any format.
      const page = content.format === "xlsx" && !isWaiting(content) ? "sheet" : "office";
      return `/sandbox/${page}.html?${viewerQuery(content, { format: content.format, region })}`;
    }
  }
}

function viewerQuery(
  { labels, dark }: { readonly labels: object; readonly dark: boolean },
  more: Readonly<Record<string, string>> = {},
): URLSearchParams {
  // Later entries win: a label may replace a value from more, but dark stays the theme. False
  // becomes an empty text, which reads as false again.
  return new URLSearchParams({ ...more, ...labels, dark: dark ? "1" : "" });
}
