// A loaded document. It is laid out in the background, and its first pages can be shown
// while the others are still to come. Lengths are points.

import { preloadClassicChartRenderer } from "@orvane/core/chart/classic-chart-loader";
import { asError } from "@orvane/core/errors/coded-errors";
import { type PartFailure, PartFailureLog } from "@orvane/core/errors/part-failure-log";
import type { FindFaceNames } from "@orvane/core/fonts/face-names";
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import type { Comment, Note } from "@orvane/core/models/word-document";
import {
  type LayoutCallbacks,
  LayoutPublications,
  tellOfLayout,
} from "@orvane/core/source/layout-publications";
import type { SelectionContextOptions } from "@orvane/core/viewer/document-format";
import {
  type ResourceMetrics,
  ResourceMetricsRecorder,
  resolveResourceOptions,
} from "@orvane/core/worker/resource-metrics";
import { type ResourcePolicy, scaleInternalLimit } from "@orvane/core/worker/resource-policy";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { DocumentView } from "../layout/layout-source.ts";
import { openLayoutSession } from "../layout/open-session.ts";
import { MOST_PAGES, paginateDocument } from "../pagination/paginate-document.ts";
import type { PictureSources } from "../paint/page-pictures.ts";
import { collectPageRuns, type PageRun } from "../paint/page-runs.ts";
import type { Point } from "../text/rects.ts";
import { isOfficeFace } from "../text/shaping/font-routes.ts";
import { elementContextAt, type PageElementContext } from "../viewer/page-context.ts";
import { type CommentAnchors, resolveCommentAnchors } from "./comment-anchors.ts";
import { inSlices } from "./in-slices.ts";
import { layOutInSlices } from "./lay-out-in-slices.ts";
import { type OpenDocument, type OpenDocumentOptions, openDocument } from "./open-document.ts";
import { PageKeeper, type StoredPage } from "./page-keeper.ts";
import { findRevisedRuns, type RevisedRuns } from "./revised-runs.ts";

export interface DocxLoadOptions extends OpenDocumentOptions, LayoutCallbacks {
  /** The document is loaded when its first page is there; the others follow. */
  readonly progressiveLayout?: boolean;
  /** Turned off, the layout answers nobody before it is done. */
  readonly sliceLayout?: boolean;
}

/** What a reader can change without loading the document again. */
export interface ViewChange {
  readonly showTrackedChanges?: boolean;
  readonly currentDate?: Date;
}

export class DocxDocument {
  readonly publications = new LayoutPublications();
  /** The layout fails as a whole. */
  readonly partFailureLog = new PartFailureLog<PartFailure, string>(
    () => "document",
    () => 0,
  );
  readonly #opened: OpenDocument;
  readonly #recorder: ResourceMetricsRecorder;
  readonly #pictures: PictureSources;
  readonly #keeper: PageKeeper;
  readonly #mostPages: number;
  readonly #restsInLayout: boolean;
  #view: DocumentView;
  #commentAnchors: CommentAnchors = new Map();
  #revisedRuns: ReadonlyMap<string, readonly RevisedRuns[]> | undefined;
  /** Raised by whatever makes a running layout pointless. */
  #layoutTurn = 0;
  #pages: readonly StoredPage[] = [];
  #isComplete = false;
  #layoutFailure: Error | undefined;

  /** The signal ends the loading, and does nothing to a loaded document. */
  static async load(
    source: string | ArrayBuffer,
    options: DocxLoadOptions = {},
    signal?: AbortSignal,
  ): Promise<DocxDocument> {
    const { policy, onResourceMetrics, debug } = resolveResourceOptions(options);
    const recorder = new ResourceMetricsRecorder({
      enabled: true,
      format: "docx",
      mode: "main",
      policy,
      onMetrics: onResourceMetrics,
      emitToConsole: debug,
    });
    let document: DocxDocument | undefined;
    try {
      const opened = await openDocument(source, options, policy, recorder, signal);
      const opening = new DocxDocument(opened, recorder, options, policy);
      document = opening;
      signal?.throwIfAborted();
      tellOfLayout(opening, () => opening.pageCount, options);
      void opening.#layOut();
      const { begun, ended } = opening.publications;
      // One that cannot be read has a page that says so.
      const isReadable = opened.source.document.parseError === undefined;
      const isThere = isReadable && (options.progressiveLayout ? begun : ended);
      await Promise.race([isThere, rejectOnAbort(signal)]);
      recorder.checkpoint("model and layout ready");
      recorder.succeed({ pages: opening.pageCount });
      return opening;
    } catch (error) {
      document?.destroy();
      recorder.fail(error);
      throw error;
    }
  }

  private constructor(
    opened: OpenDocument,
    recorder: ResourceMetricsRecorder,
    { tiff, threeD, regionMap, chartEx, sliceLayout = true }: DocxLoadOptions,
    { internalLimitScale }: ResourcePolicy,
  ) {
    this.#restsInLayout = sliceLayout;
    this.#mostPages = scaleInternalLimit(MOST_PAGES, internalLimitScale);
    this.#opened = opened;
    this.#recorder = recorder;
    this.#view = opened.view;
    const { source, formulas, fetchImage, regionalFormat } = opened;
    const { resources } = source;
    const renderers = { threeD, regionMap, chartEx };
    const regular = opened.fonts.faces.filter(
      (face) => face.weight === 400 && face.style === "normal" && !isOfficeFace(face),
    );
    const ownNames = regular.map(
      (face) => [normalizeFamilyKey(face.requestedFamily), face.resolvedFamily] as const,
    );
    const faceNames: FindFaceNames = async (needs) =>
      new Map([...(await opened.sourceFonts.faceNames(needs)), ...ownNames]);
    const loading = { fetchImage, regionalFormat, faceNames, ...renderers, ...(tiff && { tiff }) };
    this.#pictures = { resources, formulas, ...loading };
    const hasCharts = [...resources.values()].some(({ kind }) => kind === "chart");
    if (hasCharts) preloadClassicChartRenderer();
    this.#keeper = new PageKeeper(() => this.#commentAnchors);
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

  pageAt(index: number): LaidOutPage | undefined {
    const stored = this.#pages[index];
    return stored && this.#keeper.open(stored);
  }

  /** Another record when the page has changed, as page counts do. */
  pageSize(index: number): Pick<StoredPage, "widthPt" | "heightPt"> | undefined {
    return this.#pages[index];
  }

  get partFailures(): readonly PartFailure[] {
    return this.partFailureLog.list;
  }

  /** The text of a page as it is painted. */
  async collectPageRuns(index: number): Promise<readonly PageRun[]> {
    const page = this.pageAt(index);
    return page ? collectPageRuns(page) : [];
  }

  /** The uppermost element at a point of a page. */
  async getElementContextAt(
    index: number,
    point: Point,
    options?: SelectionContextOptions,
  ): Promise<PageElementContext | undefined> {
    const page = this.pageAt(index);
    return page && elementContextAt(page, index, point, options);
  }

  getBookmarkPage(name: string): number | undefined {
    return this.#pageWhere(({ bookmarks }) => bookmarks.includes(name));
  }

  get comments(): readonly Comment[] {
    return this.#opened.source.document.comments ?? [];
  }

  get commentAnchorRanges(): CommentAnchors {
    return this.#commentAnchors;
  }

  /** By the key of their paragraph's source. */
  get revisedRuns(): ReadonlyMap<string, readonly RevisedRuns[]> {
    this.#revisedRuns ??= findRevisedRuns(this.#opened.source.document);
    return this.#revisedRuns;
  }

  get footnotes(): readonly Note[] {
    return this.#opened.source.document.footnotes ?? [];
  }

  get endnotes(): readonly Note[] {
    return this.#opened.source.document.endnotes ?? [];
  }

  /** The first page on which something is seen of what the comment is about. */
  getCommentPage(id: string): number | undefined {
    return this.#pageWhere(({ comments }) => comments.includes(id));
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
      this.publications.restart();
      void this.#layOut();
    }
    await this.waitUntilLayoutComplete();
  }

  /** What paints the pictures of its pages. */
  get pictures(): PictureSources {
    return this.#pictures;
  }

  getResourceMetrics(): ResourceMetrics | undefined {
    return this.#recorder.metrics;
  }

  destroy(): void {
    this.#layoutTurn++;
    this.#opened.reader.close();
    releaseRegisteredFaces(this.#opened.fonts.loaded);
    this.#opened.sourceFonts.release();
    this.publications.close();
    this.partFailureLog.close();
  }

  async #layOut(): Promise<void> {
    const turn = ++this.#layoutTurn;
    const isWanted = () => turn === this.#layoutTurn;
    const { source } = this.#opened;
    this.#isComplete = false;
    this.#layoutFailure = undefined;
    try {
      const { parseError } = source.document;
      if (parseError !== undefined) throw new Error(parseError);
      const { showTrackedChanges } = this.#view;
      const anchors = await inSlices(resolveCommentAnchors(source.document, showTrackedChanges));
      if (!isWanted()) return;
      this.#commentAnchors = anchors;
      const openPass = openLayoutSession(source, this.#view);
      const walk = paginateDocument(openPass, source.pageFields, this.#mostPages);
      const layout = await layOutInSlices(walk, {
        store: (page) => this.#keeper.store(page),
        isWanted,
        rests: this.#restsInLayout,
        onPages: (pages) => this.#publish(pages, false),
        // Whoever reads the last page stays there when the document is laid out again.
        announceFrom: Math.max(1, this.pageCount),
      });
      if (!layout) return;
      const failure = layout.diagnostics.find(({ severity }) => severity === "error");
      this.#keeper.keepOnly(layout.pages);
      this.#publish(layout.pages, !failure);
      if (failure) throw new Error(failure.message);
    } catch (failure) {
      if (!isWanted()) return;
      const error = asError(failure);
      this.#layoutFailure = error;
      this.partFailureLog.add({ message: error.message });
      this.publications.publish({ exact: false, complete: false, error });
    }
  }

  #publish(pages: readonly StoredPage[], complete: boolean): void {
    this.#pages = pages;
    this.#isComplete = complete;
    this.publications.publish({ exact: complete, complete });
  }

  #pageWhere(holds: (page: StoredPage) => boolean): number | undefined {
    const page = this.#pages.findIndex(holds);
    return page < 0 ? undefined : page;
  }
}

function rejectOnAbort(signal: AbortSignal | undefined): Promise<never> {
  return new Promise((_, reject) => {
    signal?.addEventListener("abort", () => reject(signal.reason), { once: true });
  });
}
