// Lays out and paints one document, wherever it runs, and answers what its page asks. It rests
// in between, so that whoever asks is answered soon.

import { supersedePaints } from "@orvane/core/canvas/paint-turns";
import { preloadClassicChartRenderer } from "@orvane/core/chart/classic-chart-loader";
import type { ChartRenderers } from "@orvane/core/chart/prepare-chart";
import type { WorkerErrorPayload } from "@orvane/core/errors/error-details";
import { normalizeWorkerError } from "@orvane/core/errors/worker-error-record";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import type { SvgDecoder } from "@orvane/core/image/svg-picture";
import { scaleInternalLimit } from "@orvane/core/worker/resource-policy";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { openLayoutSession } from "../layout/open-session.ts";
import { MOST_PAGES, paginateDocument } from "../pagination/paginate-document.ts";
import type { PictureSources } from "../paint/page-pictures.ts";
import { renderDocumentPage } from "../paint/render-page.ts";
import { isOfficeFace } from "../text/shaping/font-routes.ts";
import { type CommentAnchors, resolveCommentAnchors } from "./comment-anchors.ts";
import type {
  DocumentCalls,
  DocumentFacts,
  DocumentNotes,
  DocumentSettings,
  LayoutOrder,
  PageCalls,
  PageFacts,
  PaintedPage,
  PaintOrder,
} from "./document-calls.ts";
import { inSlices } from "./in-slices.ts";
import { layOutInSlices } from "./lay-out-in-slices.ts";
import {
  type DocumentReader,
  type OpenDocument,
  type OpeningHelp,
  openDocument,
  type ViewedDocument,
} from "./open-document.ts";
import { PageKeeper, type StoredPage } from "./page-keeper.ts";
import type { SentPage } from "./page-record.ts";
import { findRevisedRuns, type RevisedRuns } from "./revised-runs.ts";
import { sendPage, sendText } from "./send-page.ts";

export interface CoreHelp extends Omit<OpeningHelp, "findFonts">, ChartRenderers {
  readonly page: PageCalls;
  readonly tiff: TiffCodec | undefined;
  /** Where there is no page to draw them on. */
  readonly svgDecoder?: SvgDecoder;
}

export class DocumentCore implements DocumentCalls {
  readonly #opened: OpenDocument;
  readonly #settings: DocumentSettings;
  readonly #page: PageCalls;
  readonly #askedLines: CoreHelp["askedLines"];
  readonly #pictures: Omit<PictureSources, "resources" | "formulas">;
  readonly #keeper = new PageKeeper(() => this.#commentAnchors);
  /** What is being painted, by the identifiers of the orders. */
  readonly #canvases = new Map<number, OffscreenCanvas>();
  #view: ViewedDocument;
  /** What the pages that have been told are made of. */
  #shown: ViewedDocument;
  #showsTrackedChanges: boolean;
  #commentAnchors: CommentAnchors = new Map();
  #toldAnchors: CommentAnchors | undefined;
  #pages: readonly StoredPage[] = [];
  /** Raised by whatever makes a running layout pointless. */
  #turn = 0;

  static async open(
    reader: DocumentReader,
    settings: DocumentSettings,
    help: CoreHelp,
  ): Promise<DocumentCore> {
    const { findFonts } = help.page;
    const opened = await openDocument(reader, settings, { ...help, findFonts });
    return new DocumentCore(opened, reader, settings, help);
  }

  private constructor(
    opened: OpenDocument,
    reader: DocumentReader,
    settings: DocumentSettings,
    { page, askedLines, tiff, threeD, regionMap, chartEx, svgDecoder }: CoreHelp,
  ) {
    this.#opened = opened;
    this.#settings = settings;
    this.#page = page;
    this.#askedLines = askedLines;
    this.#view = opened.view;
    this.#shown = opened.view;
    this.#showsTrackedChanges = opened.showsRevisions;
    const ownNames = opened.faces
      .filter((face) => face.weight === 400 && face.style === "normal" && !isOfficeFace(face))
      .map((face) => [normalizeFamilyKey(face.requestedFamily), face.resolvedFamily] as const);
    this.#pictures = {
      regionalFormat: settings.regionalFormat,
      words: settings.words,
      threeD,
      regionMap,
      chartEx,
      ...(tiff && { tiff }),
      ...(svgDecoder && { svgDecoder }),
      fetchImage: (path, type) => reader.readPart(path, type),
      faceNames: async (needs) => new Map([...(await page.findFaceNames(needs)), ...ownNames]),
    };
    const hasCharts = [...opened.view.source.resources.values()].some(
      ({ kind }) => kind === "chart",
    );
    if (hasCharts) preloadClassicChartRenderer();
  }

  get facts(): DocumentFacts {
    const { comments = [], parseError } = this.#view.source.document;
    return { showsRevisions: this.#opened.showsRevisions, comments, parseError };
  }

  async layOut(order: LayoutOrder): Promise<void> {
    const turn = ++this.#turn;
    const isWanted = () => turn === this.#turn;
    const { showTrackedChanges } = order.view;
    if (showTrackedChanges !== this.#showsTrackedChanges) {
      const view = await this.#opened.changeView(showTrackedChanges);
      if (!isWanted()) return;
      this.#view = view;
      this.#showsTrackedChanges = showTrackedChanges;
    }
    const { source } = this.#view;
    const anchors = await inSlices(resolveCommentAnchors(source.document, showTrackedChanges));
    if (!isWanted()) return;
    this.#commentAnchors = anchors;
    do await this.#layOutOnce(order, isWanted);
    while (isWanted() && (await this.#askedLines?.learn()));
  }

  async #layOutOnce(
    { layout, view, announceFrom }: LayoutOrder,
    isWanted: () => boolean,
  ): Promise<void> {
    const { source } = this.#view;
    const askedLines = this.#askedLines;
    const { internalLimitScale, restsInLayout } = this.#settings;
    const mostPages = scaleInternalLimit(MOST_PAGES, internalLimitScale);
    const walk = paginateDocument(openLayoutSession(source, view), source.pageFields, mostPages);
    let isTold = false;
    const result = await layOutInSlices(walk, {
      store: (page) => this.#keeper.store(page),
      // Little is lost as long as nobody has been told.
      isWanted: () => isWanted() && (isTold || !askedLines?.hasMissed),
      rests: restsInLayout,
      onPages: (pages) => {
        isTold = true;
        this.#tell(layout, pages, false);
      },
      announceFrom,
    });
    if (!result) return;
    const failure = result.diagnostics.find(({ severity }) => severity === "error");
    this.#keeper.keepOnly(result.pages);
    this.#tell(layout, result.pages, !failure && !askedLines?.hasMissed);
    if (failure) throw new Error(failure.message);
  }

  async paint({ id, page: index, ...request }: PaintOrder): Promise<PaintedPage | undefined> {
    const page = this.#pageAt(index);
    if (!page) return undefined;
    const failures: WorkerErrorPayload[] = [];
    const onFailure = (error: unknown) => failures.push(normalizeWorkerError(error));
    const { imageResources, ...options } = request;
    const { source, formulas } = this.#shown;
    const { resources } = source;
    const pictures = { ...this.#pictures, resources, formulas, imageResources, onFailure };
    const canvas = new OffscreenCanvas(1, 1);
    this.#canvases.set(id, canvas);
    try {
      const isPainted = await renderDocumentPage(canvas, page, { ...options, pictures });
      return isPainted ? { picture: canvas.transferToImageBitmap(), failures } : undefined;
    } finally {
      this.#canvases.delete(id);
    }
  }

  giveUp(paint: number): void {
    const canvas = this.#canvases.get(paint);
    if (canvas) supersedePaints(canvas);
  }

  async readPage(index: number): Promise<SentPage | undefined> {
    const page = this.#pageAt(index);
    return page && sendPage(page, this.#commentAnchors);
  }

  async readText(index: number): Promise<SentPage | undefined> {
    const stored = this.#pages[index];
    return stored && sendText(this.#keeper.read(stored));
  }

  async readNotes(): Promise<DocumentNotes> {
    const { footnotes = [], endnotes = [] } = this.#shown.source.document;
    return { footnotes, endnotes };
  }

  async readRevisions(): Promise<ReadonlyMap<string, readonly RevisedRuns[]>> {
    return findRevisedRuns(this.#shown.source.document);
  }

  /** Whatever is being laid out ends. */
  close(): void {
    this.#turn++;
  }

  #tell(layout: number, pages: readonly StoredPage[], isComplete: boolean): void {
    const before = this.#pages;
    this.#pages = pages;
    this.#shown = this.#view;
    let from = 0;
    while (from < pages.length && pages[from] === before[from]) from++;
    const fresh = pages.slice(from).map(({ layOutAgain, ...facts }): PageFacts => facts);
    const commentAnchors = this.#commentAnchors;
    const isToldOfThem = commentAnchors === this.#toldAnchors;
    this.#toldAnchors = commentAnchors;
    const news = { layout, from, pages: fresh, isComplete };
    this.#page.onPages(isToldOfThem ? news : { ...news, commentAnchors });
  }

  #pageAt(index: number): LaidOutPage | undefined {
    const stored = this.#pages[index];
    return stored && this.#keeper.open(stored);
  }
}
