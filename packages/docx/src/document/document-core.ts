// Lays out and paints one document, wherever it runs, and answers what its page asks. It rests
// in between, so that whoever asks is answered soon.

import { preloadClassicChartRenderer } from "@orvane/core/chart/classic-chart-loader";
import type { ChartRenderers } from "@orvane/core/chart/prepare-chart";
import type { WorkerErrorPayload } from "@orvane/core/errors/error-details";
import { normalizeWorkerError } from "@orvane/core/errors/worker-error-record";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import type { SvgDecoder } from "@orvane/core/image/svg-picture";
import { DRAWING_IN_COMMENT } from "@orvane/core/models/word-document";
import { nextTask } from "@orvane/core/next-task";
import { englishWords } from "@orvane/core/painted-words";
import { scaleInternalLimit } from "@orvane/core/worker/resource-policy";
import type { FreshPage, LaidOutPage } from "../layout/laid-out-page.ts";
import type { DocumentView } from "../layout/layout-source.ts";
import { openLayoutSession } from "../layout/open-session.ts";
import { layOutFirstPage, MOST_PAGES, paginateDocument } from "../pagination/paginate-document.ts";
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
import { type SentText, sendPage } from "./send-page.ts";

/** The first page is asked for much sooner by those who look at it. */
const PATIENCE_MS = 200;
/** No picture on it holds up the rest any longer. */
const MOST_PATIENCE_MS = 2000;

export interface CoreHelp extends Omit<OpeningHelp, "findFonts">, ChartRenderers {
  readonly page: PageCalls;
  readonly tiff: TiffCodec | undefined;
  /** Where there is no page to draw them on. */
  readonly svgDecoder?: SvgDecoder | undefined;
}

export class DocumentCore implements DocumentCalls {
  /** Of a long text only the beginning, until its first page is laid out. */
  #opened: OpenDocument;
  readonly #settings: DocumentSettings;
  readonly #page: PageCalls;
  readonly #askedLines: CoreHelp["askedLines"];
  readonly #pictures: Omit<PictureSources, "resources" | "formulas">;
  readonly #keeper = new PageKeeper(() => this.#commentAnchors);
  /** The orders of what is being painted, and still wanted. */
  readonly #paints = new Set<number>();
  #view: ViewedDocument;
  /** What the pages that have been told are made of. */
  #shown: ViewedDocument;
  #showsTrackedChanges: boolean;
  #commentAnchors: CommentAnchors = new Map();
  #toldAnchors: CommentAnchors | undefined;
  #pages: readonly StoredPage[] = [];
  /** Raised by whatever makes a running layout pointless. */
  #turn = 0;
  /** Called when a page has been painted. */
  #onPainted = () => {};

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
    this.#pictures = {
      regionalFormat: settings.regionalFormat,
      words: settings.words,
      threeD,
      regionMap,
      chartEx,
      tiff,
      svgDecoder,
      fetchImage: (path, type) => reader.readPart(path, type),
      faceNames: async (needs) =>
        new Map([...(await page.findFaceNames(needs)), ...ownNamesOf(this.#opened)]),
    };
    this.#prepareCharts();
  }

  get facts(): DocumentFacts {
    const { comments = [], parseError } = this.#view.source.document;
    const { hasRevisions, showsRevisions } = this.#opened;
    const { picture } = this.#settings.words ?? englishWords;
    const told = comments.map((comment) => ({
      ...comment,
      paragraphs: comment.paragraphs?.map((text) => text.replaceAll(DRAWING_IN_COMMENT, picture)),
    }));
    return { hasRevisions, showsRevisions, comments: told, parseError };
  }

  async layOut(order: LayoutOrder): Promise<void> {
    const turn = ++this.#turn;
    const isWanted = () => turn === this.#turn;
    let { announceFrom } = order;
    let first: StoredPage | undefined;
    const opened = this.#opened;
    if (opened.readOn) {
      // Somebody else may have read on meanwhile.
      const isBeginning = () => isWanted() && this.#opened === opened;
      // Whoever reads further down waits for more than the first page.
      if (announceFrom === 1 && (await this.#showBeginning(order, isBeginning))) {
        announceFrom = 2;
        first = this.#pages[0];
        await this.#untilPainted();
      }
      await this.#readOn();
    }
    if (!(await this.#chooseView(order.view, isWanted))) return;
    do await this.#layOutOnce({ ...order, announceFrom }, first, isWanted);
    while (isWanted() && (await this.#askedLines?.learn()));
  }

  /** Whoever waits for the first page comes before the rest of the text. */
  #untilPainted(): Promise<void> {
    return new Promise((resolve) => {
      this.#onPainted = resolve;
      setTimeout(() => this.#paints.size > 0 || resolve(), PATIENCE_MS);
      setTimeout(resolve, MOST_PATIENCE_MS);
    });
  }

  /** False when it is no longer wanted. */
  async #chooseView({ showTrackedChanges }: DocumentView, isWanted: () => boolean) {
    if (showTrackedChanges !== this.#showsTrackedChanges) {
      const view = await this.#opened.changeView(showTrackedChanges);
      if (!isWanted()) return false;
      this.#view = view;
      this.#showsTrackedChanges = showTrackedChanges;
    }
    const { document } = this.#view.source;
    const anchors = await inSlices(resolveCommentAnchors(document, showTrackedChanges));
    if (!isWanted()) return false;
    this.#commentAnchors = anchors;
    return true;
  }

  /** True when there is a first page to see. */
  async #showBeginning({ layout, view }: LayoutOrder, isWanted: () => boolean): Promise<boolean> {
    if (!(await this.#chooseView(view, isWanted))) return false;
    const { source, formulas } = this.#view;
    const learn = async () => {
      const learned = await Promise.all([this.#askedLines?.learn(), formulas.learn()]);
      return learned.includes(true);
    };
    let page: FreshPage | undefined;
    do page = await inSlices(layOutFirstPage(openLayoutSession(source, view), source.pageFields));
    while (isWanted() && (await learn()));
    if (!page || !isWanted()) return false;
    this.#tell(layout, [this.#keeper.store(page)], false);
    return true;
  }

  async #readOn(): Promise<void> {
    const beginning = this.#opened;
    const whole = await beginning.readOn?.();
    // Several may have waited for it.
    if (!whole || this.#opened !== beginning) return;
    this.#opened = whole;
    this.#view = whole.view;
    this.#showsTrackedChanges = whole.showsRevisions;
    this.#prepareCharts();
  }

  #prepareCharts(): void {
    const { resources } = this.#view.source;
    if ([...resources.values()].some(({ kind }) => kind === "chart")) preloadClassicChartRenderer();
  }

  async #layOutOnce(
    { layout, view, announceFrom }: LayoutOrder,
    /** The page that is in sight by now. */
    first: StoredPage | undefined,
    isWanted: () => boolean,
  ): Promise<void> {
    const { source } = this.#view;
    const askedLines = this.#askedLines;
    const { internalLimitScale, restsInLayout, isSeenEarly } = this.#settings;
    const mostPages = scaleInternalLimit(MOST_PAGES, internalLimitScale);
    const walk = paginateDocument(openLayoutSession(source, view), source.pageFields, mostPages);
    let isTold = false;
    this.#keeper.beginLayout();
    const result = await layOutInSlices(walk, {
      store: (page) => this.#keeper.store(page, page.page.pageIndex === 0 ? first : undefined),
      keep: (stored, page) => this.#keeper.keep(stored, page),
      // Little is lost as long as nobody has been told.
      isWanted: () => isWanted() && (isTold || !askedLines?.hasMissed),
      rests: restsInLayout,
      onPages: (pages) => {
        isTold = true;
        this.#tell(layout, pages, false);
        return isSeenEarly && pages.length === 1 ? this.#untilPainted() : undefined;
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
    const pictures = {
      ...this.#pictures,
      resources,
      formulas: formulas.drawings,
      imageResources,
      onFailure,
    };
    this.#paints.add(id);
    const isWanted = () => this.#paints.has(id);
    try {
      const picture = await renderDocumentPage(page, { ...options, pictures }, isWanted);
      // The browser finishes its surface at the end of the task, and may ask the page for that,
      // which must not be busy with the picture by then.
      await nextTask();
      return picture && { picture, failures };
    } finally {
      this.#paints.delete(id);
      this.#onPainted();
    }
  }

  giveUp(paint: number): void {
    this.#paints.delete(paint);
  }

  async readPage(index: number): Promise<SentPage | undefined> {
    const page = this.#pageAt(index);
    return page && sendPage(page, this.#commentAnchors);
  }

  async readText(index: number): Promise<SentText | undefined> {
    const stored = this.#pages[index];
    return stored && this.#keeper.readText(stored);
  }

  async readNotes(): Promise<DocumentNotes> {
    const { footnotes = [], endnotes = [] } = this.#shown.source.document;
    return { footnotes, endnotes };
  }

  async readRevisions(): Promise<ReadonlyMap<string, readonly RevisedRuns[]>> {
    await this.#readOn();
    return findRevisedRuns(this.#view.source.document);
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

/** The faces that the document brings along or that were found for it, by its own names. */
function ownNamesOf({ faces }: OpenDocument): readonly (readonly [string, string])[] {
  return faces
    .filter((face) => face.weight === 400 && face.style === "normal" && !isOfficeFace(face))
    .map((face) => [normalizeFamilyKey(face.requestedFamily), face.resolvedFamily] as const);
}
