// A loaded document, as its page knows it. It is laid out and painted in a worker, or on the
// page where that cannot be; its first pages can be shown while the others are still to come.
// Lengths are points.

import { asError } from "@orvane/core/errors/coded-errors";
import { type PartFailure, PartFailureLog } from "@orvane/core/errors/part-failure-log";
import type { CjkLanguage } from "@orvane/core/fonts/cjk-language";
import { forgetOldest } from "@orvane/core/forget-oldest";
import type { Comment } from "@orvane/core/models/word-document";
import type { PaintedWords } from "@orvane/core/painted-words";
import { resolveRegionalFormat } from "@orvane/core/regional-format";
import { LayoutPublications, tellOfLayout } from "@orvane/core/source/layout-publications";
import type { PagedLoadOptions } from "@orvane/core/source/load-options";
import { type ModelSource, selectModelSource } from "@orvane/core/source/model-source";
import type { SelectionContextOptions } from "@orvane/core/viewer/document-format";
import { PaintQueue } from "@orvane/core/worker/paint-queue";
import {
  type LoadMode,
  type ResourceMetrics,
  ResourceMetricsRecorder,
  resolveResourceOptions,
} from "@orvane/core/worker/resource-metrics";
import { resolveViewerMode, type ViewerModeOptions } from "@orvane/core/worker/viewer-mode";
import { readPackage } from "@orvane/parsers/protection/read-package";
import type { DocumentView } from "../layout/layout-source.ts";
import type { PageRun } from "../paint/page-runs.ts";
import type { PointPt } from "../text/rects.ts";
import { elementContextAt, type PageElementContext } from "../viewer/page-context.ts";
import type { CommentAnchors } from "./comment-anchors.ts";
import type {
  DocumentCalls,
  DocumentFacts,
  DocumentNotes,
  PageFacts,
  PageNews,
  PaintedPage,
  PaintRequest,
} from "./document-calls.ts";
import {
  type DocumentHost,
  type HostedDocument,
  type HostSetup,
  openInWorker,
  openOnPage,
} from "./document-host.ts";
import { PageFonts } from "./page-fonts.ts";
import { type PageRecord, readSentPage } from "./page-record.ts";
import type { RevisedRuns } from "./revised-runs.ts";
import { documentWorker } from "./worker-ahead.ts";

export interface DocxLoadOptions extends PagedLoadOptions, ViewerModeOptions {
  readonly words?: PaintedWords | undefined;
  /**
   * Text that names no language shows its ideographs as this one does. Without it, the
   * document's own counts.
   */
  readonly cjkFallback?: CjkLanguage | undefined;
  /** By default a footnote may begin on the page that mentions it, and end on the next. */
  readonly allowFootnoteContinuation?: boolean | undefined;
  /** Fields that show today's date show this one. */
  readonly currentDate?: Date | undefined;
  /** Without this, tracked changes are shown where the author left them visible. */
  readonly showTrackedChanges?: boolean | undefined;
  /** Readers of other formats; the first that claims a file gets it. */
  readonly legacyDoc?: ModelSource<"docx"> | undefined;
  readonly odt?: ModelSource<"docx"> | undefined;
  /** Turned off, the layout answers nobody before it is done. */
  readonly sliceLayout?: boolean;
}

/** What a reader can change without loading the document again. */
export interface ViewChange {
  readonly showTrackedChanges?: boolean;
  readonly currentDate?: Date;
}

/** A painted page, together with what viewers ask about it. */
export interface ShownPage extends PaintedPage {
  readonly record: PageRecord;
}

interface PaintWish extends PaintRequest {
  /** Words and their places take as long as the picture does. */
  readonly isRead: boolean;
}

type Painted = PaintedPage & Partial<ShownPage>;

/** A page that brings its worker down this often is given up. */
const MOST_DOWNFALLS = 2;
/** Far more than are in sight. */
const MOST_RECORDS = 20;

export class DocxDocument {
  readonly publications = new LayoutPublications();
  /** The layout fails as a whole. */
  readonly partFailureLog = new PartFailureLog<PartFailure, string>(
    () => "document",
    () => 0,
  );
  readonly #recorder: ResourceMetricsRecorder;
  readonly #setup: HostSetup;
  readonly #startHost: (setup: HostSetup) => DocumentHost;
  readonly #paints: PaintQueue<number, PaintWish, Painted | undefined, DocumentHost>;
  /** The records of the pages that were seen last. The newest stands last. */
  readonly #records = new Map<PageFacts, PageRecord>();
  #host: DocumentHost;
  #comments: readonly Comment[] = [];
  #hasTrackedChanges = false;
  #view: DocumentView = { currentDateMs: 0, showTrackedChanges: false };
  #commentAnchors: CommentAnchors = new Map();
  #revisions: ReadonlyMap<string, readonly RevisedRuns[]> | undefined;
  /** The number of the last that was asked for. */
  #layout = 0;
  #pages: readonly PageFacts[] = [];
  #isComplete = false;
  #layoutFailure: Error | undefined;
  /** Ends with the layout that was asked for last. */
  #laidOut: Promise<void> | undefined;
  #hasGoneDown = false;
  /** It brings down every host. */
  #isGivenUp = false;
  #isClosed = false;

  /** The signal ends the loading, and does nothing to a loaded document. */
  static async load(
    source: string | ArrayBuffer,
    options: DocxLoadOptions = {},
    signal?: AbortSignal,
  ): Promise<DocxDocument> {
    const { policy, onResourceMetrics, debug } = resolveResourceOptions(options);
    const mode = resolveViewerMode(options);
    const recorder = new ResourceMetricsRecorder({
      enabled: true,
      format: "docx",
      mode,
      policy,
      onMetrics: onResourceMetrics,
      emitToConsole: debug,
    });
    let document: DocxDocument | undefined;
    const close = () => document?.destroy();
    signal?.addEventListener("abort", close);
    try {
      const { legacyDoc, odt, regionalFormat, cjkFallback } = options;
      const settings = {
        regionalFormat: resolveRegionalFormat(regionalFormat),
        words: options.words,
        cjkFallback,
        showTrackedChanges: options.showTrackedChanges,
        keepsFootnotesWhole: options.allowFootnoteContinuation === false,
        internalLimitScale: policy.internalLimitScale,
        restsInLayout: options.sliceLayout ?? true,
        isSeenEarly: options.progressiveLayout === true,
      };
      const bytes = await readPackage(source, options.password, signal);
      recorder.setSourceBytes(bytes.byteLength);
      const otherFormat = selectModelSource([legacyDoc, odt], new Uint8Array(bytes));
      recorder.checkpoint("container ready");
      signal?.throwIfAborted();
      const opening = new DocxDocument(recorder, mode, {
        ...options,
        settings,
        limits: policy,
        timeoutMs: options.workerTimeoutMs,
        file: bytes,
        fonts: new PageFonts(options.fonts),
        startWorker: () => otherFormat?.startWorker() ?? documentWorker.take(),
        giveBack(worker) {
          if (!otherFormat) documentWorker.giveBack(worker);
          else if (otherFormat.giveBack) otherFormat.giveBack(worker);
          else worker.terminate();
        },
        onUsage: (usage) => recorder.observeUsage(usage),
      });
      document = opening;
      const { parseError } = await opening.#open(options);
      tellOfLayout(opening, () => opening.pageCount, options);
      opening.#beginLayout();
      const { begun, ended } = opening.publications;
      // One that cannot be read has a page that says so.
      if (parseError === undefined) await (options.progressiveLayout ? begun : ended);
      signal?.throwIfAborted();
      recorder.checkpoint("model and layout ready");
      recorder.succeed({ pages: opening.pageCount });
      return opening;
    } catch (error) {
      document?.destroy();
      recorder.fail(error);
      // Whoever calls it off is told so, and not that the worker went.
      signal?.throwIfAborted();
      throw error;
    } finally {
      signal?.removeEventListener("abort", close);
    }
  }

  private constructor(
    recorder: ResourceMetricsRecorder,
    mode: LoadMode,
    setup: Omit<HostSetup, "onPages">,
  ) {
    this.#recorder = recorder;
    const own = { ...setup, onPages: (news: PageNews) => this.#onPages(news) };
    this.#startHost = mode === "worker" ? openInWorker : openOnPage;
    this.#host = this.#startHost(own);
    // The file is kept for another worker, outside of the page's memory.
    this.#setup = { ...own, file: new Blob([setup.file]) };
    this.#paints = new PaintQueue({
      refusal: "The page cannot be painted",
      worker: () => {
        this.#recover();
        return this.#host;
      },
      paint: async (_host, { id, unit: page, request: { isRead, ...request } }) => {
        const calls = await this.#ready();
        const [painted, record] = await Promise.all([
          calls.paint({ ...request, id, page }),
          isRead ? this.readPage(page) : undefined,
        ]);
        const isWhole = record !== undefined || !isRead;
        if (painted && isWhole && !this.#isClosed) return { ...painted, ...(record && { record }) };
        painted?.picture.close();
        return undefined;
      },
      giveUp: (id) =>
        this.#host.opened.then(
          ({ calls }) => calls.giveUp(id),
          () => {},
        ),
    });
  }

  /** Grows until the layout is complete. */
  get pageCount(): number {
    return this.#pages.length;
  }

  get layoutComplete(): boolean {
    return this.#isComplete;
  }

  get layoutFailure(): Error | undefined {
    return this.#layoutFailure;
  }

  /** Fails when the remaining pages cannot be had. */
  waitUntilLayoutComplete(): Promise<void> {
    return this.publications.ended;
  }

  /** Another record when the page has changed, as page counts do. */
  pageSize(index: number): Pick<PageFacts, "widthPt" | "heightPt"> | undefined {
    return this.#pages[index];
  }

  get partFailures(): readonly PartFailure[] {
    return this.partFailureLog.list;
  }

  /** Nothing when the paint was overtaken, or there is no such page. */
  paintPage(
    index: number,
    request: PaintRequest,
    isCurrent: () => boolean,
  ): Promise<PaintedPage | undefined> {
    return this.#paints.paint(index, { ...request, isRead: false }, isCurrent);
  }

  /** The same for viewers, which ask about what they show. */
  async showPage(
    index: number,
    request: PaintRequest,
    isCurrent: () => boolean,
  ): Promise<ShownPage | undefined> {
    const painted = await this.#paints.paint(index, { ...request, isRead: true }, isCurrent);
    return painted?.record && { ...painted, record: painted.record };
  }

  /** What is known of a page that was painted lately. */
  recordOf(index: number): PageRecord | undefined {
    const facts = this.#pages[index];
    return facts && this.#records.get(facts);
  }

  async readPage(index: number): Promise<PageRecord | undefined> {
    const facts = this.#pages[index];
    if (!facts) return undefined;
    const sent = this.#records.has(facts) ? undefined : await (await this.#ready()).readPage(index);
    const record = sent ? readSentPage(sent) : this.#records.get(facts);
    if (!record) return undefined;
    this.#records.delete(facts);
    this.#records.set(facts, record);
    forgetOldest(this.#records, MOST_RECORDS);
    return record;
  }

  /** The text of a page as it is painted. */
  async collectPageRuns(index: number): Promise<readonly PageRun[]> {
    return (await this.readPage(index))?.runs ?? [];
  }

  /** The same for searches, which read every page: most of it has no place. */
  async readText(index: number): Promise<readonly PageRun[]> {
    const known = this.recordOf(index);
    if (known) return known.runs;
    const sent = await (await this.#ready()).readText(index);
    return (sent ?? []).flatMap((part) => readSentPage(part).runs);
  }

  /** The uppermost element at a point of a page. */
  async getElementContextAt(
    index: number,
    point: PointPt,
    options?: SelectionContextOptions,
  ): Promise<PageElementContext | undefined> {
    const page = await this.readPage(index);
    return page && elementContextAt(page, index, point, options);
  }

  getBookmarkPage(name: string): number | undefined {
    return this.#pageWhere(({ bookmarks }) => bookmarks.some((bookmark) => bookmark.name === name));
  }

  /** The distance from the upper edge of its page. */
  getBookmarkTop(name: string): number | undefined {
    const page = this.#pages[this.getBookmarkPage(name) ?? -1];
    return page?.bookmarks.find((bookmark) => bookmark.name === name)?.topPt;
  }

  get comments(): readonly Comment[] {
    return this.#comments;
  }

  get commentAnchorRanges(): CommentAnchors {
    return this.#commentAnchors;
  }

  /** The first page on which something is seen of what the comment is about. */
  getCommentPage(id: string): number | undefined {
    return this.#pageWhere(({ comments }) => comments.includes(id));
  }

  /** The runs that tracked changes concern, by the key of their paragraph's source. */
  async readRevisions(): Promise<ReadonlyMap<string, readonly RevisedRuns[]>> {
    this.#revisions ??= await (await this.#ready()).readRevisions();
    return this.#revisions;
  }

  async readNotes(): Promise<DocumentNotes> {
    return (await this.#ready()).readNotes();
  }

  /** Somebody has changed the text, and nobody has accepted it yet. */
  get hasTrackedChanges(): boolean {
    return this.#hasTrackedChanges;
  }

  get view(): DocumentView {
    return this.#view;
  }

  /** Lays the document out again, unless it looks like that already. Ends with the layout. */
  async changeView({ showTrackedChanges, currentDate }: ViewChange): Promise<void> {
    const { view } = this;
    const next: DocumentView = {
      showTrackedChanges: showTrackedChanges ?? view.showTrackedChanges,
      currentDateMs: currentDate?.getTime() ?? view.currentDateMs,
    };
    const isSame =
      next.showTrackedChanges === view.showTrackedChanges &&
      next.currentDateMs === view.currentDateMs;
    if (!isSame) {
      this.#view = next;
      this.#revisions = undefined;
      this.publications.restart();
      this.#beginLayout();
    }
    await this.waitUntilLayoutComplete();
  }

  getResourceMetrics(): ResourceMetrics | undefined {
    return this.#recorder.metrics;
  }

  destroy(): void {
    this.#isClosed = true;
    this.#paints.close();
    this.#host.stop(new Error("The document is closed"));
    this.#setup.fonts.release();
    this.publications.close();
    this.partFailureLog.close();
  }

  async #open({ currentDate = new Date() }: DocxLoadOptions): Promise<DocumentFacts> {
    const facts = await this.#withHost(async (opened) => opened.facts);
    const { showsRevisions: showTrackedChanges } = facts;
    this.#view = { currentDateMs: currentDate.getTime(), showTrackedChanges };
    this.#comments = facts.comments;
    this.#hasTrackedChanges = facts.hasRevisions;
    return facts;
  }

  #beginLayout(): void {
    this.#laidOut = this.#layOut();
  }

  async #layOut(): Promise<void> {
    const layout = ++this.#layout;
    const isWanted = () => layout === this.#layout && !this.#isClosed;
    this.#isComplete = false;
    this.#layoutFailure = undefined;
    try {
      await this.#withHost(async ({ facts: { parseError }, calls }) => {
        if (parseError !== undefined) throw new Error(parseError);
        if (!isWanted()) return;
        // Whoever reads the last page stays there when the document is laid out again.
        const announceFrom = Math.max(1, this.pageCount);
        await calls.layOut({ layout, view: this.#view, announceFrom });
      });
    } catch (failure) {
      if (!isWanted()) return;
      const error = asError(failure);
      this.#layoutFailure = error;
      this.partFailureLog.add({ message: error.message });
      this.publications.publish({ exact: false, complete: false, error });
    }
  }

  /** One that goes down is replaced, and the work begins anew. */
  async #withHost<Result>(work: (document: HostedDocument) => Promise<Result>): Promise<Result> {
    for (let downfalls = 0; ; ) {
      if (this.#host.isStopped && !this.#isClosed) {
        this.#hasGoneDown = true;
        this.#isGivenUp = false;
        this.#host.stop(new Error("The document is opened anew"));
        this.#host = this.#startHost(this.#setup);
      }
      const host = this.#host;
      try {
        return await work(await host.opened);
      } catch (error) {
        if (!host.isStopped || this.#isClosed) throw error;
        downfalls += 1;
        this.#isGivenUp = downfalls === MOST_DOWNFALLS;
        if (this.#isGivenUp) throw error;
      }
    }
  }

  /** Another host takes the place of one that went down, and lays out the document again. */
  #recover(): void {
    if (!this.#host.isStopped || this.#isClosed || this.#isGivenUp) return;
    this.publications.restart();
    this.#beginLayout();
  }

  async #ready(): Promise<DocumentCalls> {
    this.#recover();
    // If nobody else is at work, it is plain who brings the host down.
    if (this.#hasGoneDown) await this.#laidOut;
    return (await this.#host.opened).calls;
  }

  #onPages({ layout, from, pages, isComplete, commentAnchors }: PageNews): void {
    if (layout !== this.#layout) return;
    this.#commentAnchors = commentAnchors ?? this.#commentAnchors;
    this.#pages = [...this.#pages.slice(0, from), ...pages];
    this.#isComplete = isComplete;
    this.publications.publish({ exact: isComplete, complete: isComplete });
  }

  #pageWhere(holds: (page: PageFacts) => boolean): number | undefined {
    const page = this.#pages.findIndex(holds);
    return page < 0 ? undefined : page;
  }
}
