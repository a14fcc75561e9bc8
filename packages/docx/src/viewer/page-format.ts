// Text documents, as the viewers of documents see them: how pages are painted, searched,
// selected and commented.

import { frameCanvas, showPicture } from "@orvane/core/canvas/canvas-size";
import { beginPaint } from "@orvane/core/canvas/paint-turns";
import { asError } from "@orvane/core/errors/coded-errors";
import type { PartFailure } from "@orvane/core/errors/part-failure-log";
import { decodeWorkerError } from "@orvane/core/errors/worker-error-decoder";
import type { SlotRender } from "@orvane/core/viewer/canvas-slot-renderer";
import type {
  DocumentFormat,
  DocumentLink,
  FormatTypes,
  LinkTarget,
  RunLooks,
  SelectionContextOptions,
  ShownUnit,
} from "@orvane/core/viewer/document-format";
import type { DocumentViewerOptions } from "@orvane/core/viewer/document-viewer";
import { leadsNowhere } from "@orvane/core/viewer/external-link";
import type { FindHighlight } from "@orvane/core/viewer/find-controller";
import type { MeasureFactory } from "@orvane/core/viewer/find-highlights";
import { whenEnded } from "@orvane/core/viewer/laid-out-units";
import type { SlotFeatures, UnitSlot } from "@orvane/core/viewer/page-slot";
import type { TextMatch } from "@orvane/core/viewer/text-matcher";
import type { ContentSize } from "@orvane/core/viewer/zoom-steps";
import type { PaintRequest } from "../document/document-calls.ts";
import { DocxDocument, type DocxLoadOptions, type ShownPage } from "../document/docx-document.ts";
import type { PageRun } from "../paint/page-runs.ts";
import { paintDocumentError } from "../paint/paint-document-error.ts";
import { pageCommentFormat } from "./page-comments.ts";
import {
  elementAt,
  elementContextAt,
  elementOutlineOn,
  isCoveredAt,
  type PageElementContext,
  type PageSelectionContext,
  readDocxTextSelectionContext,
} from "./page-context.ts";
import { buildDocxHighlightLayer, buildDocxTextLayer, sliceBoxes } from "./page-layers.ts";
import {
  asideOf,
  changeOf,
  goesOn,
  isNoteNumber,
  locatePageRuns,
  looksOf,
  startsParagraph,
  textBetween,
} from "./page-reading.ts";

export interface PageLocation {
  readonly page: number;
}

/**
 * Ties the generic viewer code to text documents: the format, its options and the viewers take
 * their types for runs, links, failures and selection from here, so a change reaches all of them.
 */
export interface PageTypes extends FormatTypes {
  readonly failure: PartFailure;
  readonly document: DocxDocument;
  readonly run: PageRun;
  readonly location: PageLocation;
  readonly link: DocumentLink;
  readonly element: PageElementContext;
  readonly context: PageSelectionContext;
}

export interface PageViewerOptions
  extends DocxLoadOptions,
    DocumentViewerOptions<PageTypes>,
    Pick<PaintRequest, "defaultTextColor"> {}

/** At zoom 1, a point has so many pixels. */
export const PIXELS_PER_PT = 4 / 3;

/** Links back to the top name this place, for which no document has a bookmark. */
const DOCUMENT_START = "_top";

/**
 * The document is handed to each method that needs it. What is kept here is the options, the
 * choice on tracked changes and createLoading, so one format can serve one document after another.
 */
export class PageFormat implements DocumentFormat<PageTypes> {
  readonly missingMessage = "Document not loaded";
  readonly comesInOrder = true;
  /** For viewers that can be asked for a page that is still to come. */
  createLoading?: SlotFeatures["createLoading"];
  readonly #options: PageViewerOptions;
  /**
   * Starts as the option and from then on stands in for it. It is undefined as long as nobody has
   * chosen.
   */
  #showTrackedChanges: boolean | undefined;

  constructor(options: PageViewerOptions) {
    this.#options = options;
    this.#showTrackedChanges = options.showTrackedChanges;
  }

  async load(source: string | ArrayBuffer, signal: AbortSignal): Promise<DocxDocument> {
    // Kept aside so that, after the wait, a choice made by showChanges in the meantime can be told
    // from the one the load began with.
    const showTrackedChanges = this.#showTrackedChanges;
    // The field comes after the options, so the latest choice wins over the one the viewer was
    // made with.
    const options = { ...this.#options, showTrackedChanges };
    const document = await DocxDocument.load(source, options, signal);
    // Asked for while the document was on its way. A layout that fails tells the viewer.
    if (this.#showTrackedChanges !== showTrackedChanges) {
      // Not awaited, so the document is handed over while its new layout is under way. The empty
      // catch keeps a rejection from surfacing as unhandled.
      document.changeView({ showTrackedChanges: this.#showTrackedChanges }).catch(() => {});
    }
    return document;
  }

  /** The choice holds for documents that are still to be loaded, too. This ends with the layout. */
  async showChanges(document: DocxDocument | undefined, show: boolean): Promise<void> {
    // Set before anything is awaited, and without a document too: a load still on its way compares
    // with this field when it ends.
    this.#showTrackedChanges = show;
    await document?.changeView({ showTrackedChanges: show });
  }

  /** Where the layout has failed, one more page says so. */
  unitCount({ pageCount, layoutFailure }: DocxDocument): number {
    // With 3 pages and a failure there are 4 units. Unit 3 has no page size, so contentOf gives
    // the failure for it and paint draws that.
    return layoutFailure ? pageCount + 1 : pageCount;
  }

  sizeOf(document: DocxDocument, page: number): ContentSize {
    // Also answers for pages that are not laid out yet, by way of pageSize below. An A4 page of
    // 595 by 842 points comes to about 793 by 1123 pixels.
    const { widthPt, heightPt } = pageSize(document, page);
    return { contentWidth: widthPt * PIXELS_PER_PT, contentHeight: heightPt * PIXELS_PER_PT };
  }

  contentOf(document: DocxDocument, page: number) {
    // The size of a page that is there, else the error that ended the layout, else undefined while
    // the page may still come. An Error here is what makes paint draw a failure instead of a page.
    return document.pageSize(page) ?? document.layoutFailure;
  }

  async paint(
    document: DocxDocument,
    { unit, content, canvas, width, height, dpr, area }: SlotRender,
    onRun: ((run: PageRun) => void) | undefined,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    const { errorPlaceholder, imageResources, defaultTextColor } = this.#options;
    // Has to come before the wait for the page: afterwards isCurrent tells whether the canvas
    // still belongs to this paint.
    const isCurrent = beginPaint(canvas);
    const size = { width, height, dpr, area };
    const paintFailure = (failure: Error) =>
      paintDocumentError(canvas, failure, { ...size, errorPlaceholder });
    // The layout's own failure arrives as content. It is drawn without asking the document for a
    // page and without calling onFailure.
    if (content instanceof Error) return paintFailure(content);
    const request = { ...size, imageResources, defaultTextColor };
    let painted: ShownPage | undefined;
    try {
      painted = await document.showPage(unit, request, isCurrent);
    } catch (error) {
      // A paint that has lost its canvas must not draw its failure over what the newer one shows,
      // so the error goes to the caller instead.
      if (!isCurrent()) throw error;
      // An empty page would pass for what its author wrote.
      onFailure(error);
      return paintFailure(asError(error));
    }
    // Without a page the canvas stays as it is, and neither runs nor failures are reported.
    if (!painted) return;
    const { picture, record, failures } = painted;
    // The picture is either shown or closed. Leaving out the second would hold on to its memory
    // when a newer paint has taken the canvas.
    if (isCurrent()) showPicture(canvas, frameCanvas(area, dpr), picture);
    else picture.close();
    // Runs and failures belong to the page and not to the canvas, so they are passed on even where
    // the picture came too late.
    if (onRun) for (const run of record.runs) onRun(run);
    for (const failure of failures) onFailure(decodeWorkerError(failure));
  }

  collectRuns(document: DocxDocument, unit: number): Promise<readonly PageRun[]> {
    return document.readText(unit);
  }

  collectLooks(document: DocxDocument, unit: number): Promise<readonly PageRun[]> {
    return document.collectPageRuns(unit);
  }

  looksOf(_document: DocxDocument, run: PageRun): RunLooks {
    return looksOf(run);
  }

  /**
   * These functions work on their arguments alone and need no format around them, so they are
   * handed on as they are.
   */
  readonly startsPassage = startsParagraph;
  readonly goesOn = goesOn;
  readonly isApart = isNoteNumber;
  readonly asideOf = asideOf;
  readonly changeOf = changeOf;
  readonly textBetween = textBetween;

  locateRuns(document: DocxDocument, { unit }: ShownUnit, runs: readonly PageRun[]) {
    return locatePageRuns(pageSize(document, unit), runs);
  }

  /** Some of it has to be seen. */
  acceptMatch(runs: readonly PageRun[], { slices }: TextMatch): boolean {
    // One visible slice is enough. A run without visibleBounds is not cut off and counts as seen;
    // one that has them needs a box left over after cutting. A slice whose run is missing does not
    // count.
    return slices.some((slice) => {
      const run = runs[slice.runIndex];
      return run && (!run.visibleBounds || sliceBoxes(run, slice).length > 0);
    });
  }

  locationOf(page: number): PageLocation {
    return { page };
  }

  failuresOf({ partFailureLog }: DocxDocument) {
    return partFailureLog;
  }

  failureKey(): string {
    return "document";
  }

  readonly comments = pageCommentFormat;
  readonly textContext = readDocxTextSelectionContext;

  buildTextLayer(
    document: DocxDocument,
    layer: HTMLElement,
    { unit, width }: ShownUnit,
    runs: readonly PageRun[],
    _measure: MeasureFactory,
    onLink: ((link: DocumentLink, words: string) => void) | undefined,
  ): void {
    const size = pageSize(document, unit);
    // A page without a record still gets its text, just without pictures.
    const text = { runs, pictures: document.recordOf(unit)?.pictures ?? [] };
    // A link that leads nowhere counts as covered wherever it is hit. Otherwise the pointer is
    // turned into points of the page: 100 pixels from the left of a layer 400 wide, on a page of
    // 600 points, is 150 points. The record is read at the time of the event, and without one
    // nothing is covered.
    const isCovered = ({ paragraph, hyperlink }: PageRun, { clientX, clientY }: MouseEvent) => {
      if (hyperlink && leadsNowhere(this, document, hyperlink, unit)) return true;
      const page = document.recordOf(unit);
      const box = layer.getBoundingClientRect();
      const point = {
        xPt: ((clientX - box.left) / box.width) * size.widthPt,
        yPt: ((clientY - box.top) / box.height) * size.heightPt,
      };
      return page !== undefined && isCoveredAt(page, paragraph.id, point);
    };
    // Waits for the document to end first, because a bookmark that is missing now may be on a page
    // still to come.
    const isLost = async (link: DocumentLink) => {
      await whenEnded(document);
      return leadsNowhere(this, document, link, unit);
    };
    const place = { ...size, pageIndex: unit };
    // The layer's width over the page's gives the pixels of a point at this zoom: 800 pixels for
    // 600 points is 4/3.
    buildDocxTextLayer(layer, place, text, width / size.widthPt, onLink, isCovered, isLost);
  }

  /**
   * Slices name their runs by index, and the index is looked up in the painted runs when there are
   * any. Both lists therefore have to hold the same runs in the same order.
   */
  buildHighlightLayer(
    document: DocxDocument,
    layer: HTMLElement,
    { unit }: ShownUnit,
    runs: readonly PageRun[],
    highlights: readonly FindHighlight[],
  ): void {
    const { findHighlightColors } = this.#options;
    // A search reads texts without their places, which are known once the page is painted.
    const shown = document.recordOf(unit)?.runs ?? runs;
    const size = pageSize(document, unit);
    buildDocxHighlightLayer(layer, size, shown, highlights, findHighlightColors);
  }

  findTarget(document: DocxDocument, link: DocumentLink): LinkTarget<DocumentLink> {
    if (link.kind === "external") return { link };
    // Only a fallback: a bookmark that really has this name is found first, and the first page
    // serves when there is none.
    const start = link.ref === DOCUMENT_START ? 0 : undefined;
    const unit = document.getBookmarkPage(link.ref) ?? start;
    const topPt = document.getBookmarkTop(link.ref);
    // Without a known height the target is the page as a whole. Without a page either, unit is
    // undefined and the link leads nowhere.
    if (unit === undefined || topPt === undefined) return { link, unit };
    // How far down the page the bookmark lies: 210.5 points on a page of 842 gives 0.25.
    return { link, unit, share: topPt / pageSize(document, unit).heightPt };
  }

  hitTest(
    document: DocxDocument,
    { unit }: UnitSlot,
    x: number,
    y: number,
  ): PageElementContext | undefined {
    // x and y are shares of the page, from 0 to 1, so that zoom does not matter here: 0.5 across
    // 595 points is 297.5. A page without a record has nothing to hit.
    const { widthPt, heightPt } = pageSize(document, unit);
    const point = { xPt: x * widthPt, yPt: y * heightPt };
    const page = document.recordOf(unit);
    return page && elementContextAt(page, unit, point);
  }

  linkAt(
    document: DocxDocument,
    { unit }: UnitSlot,
    x: number,
    y: number,
  ): DocumentLink | undefined {
    const { widthPt, heightPt } = pageSize(document, unit);
    const page = document.recordOf(unit);
    return page && elementAt(page, { xPt: x * widthPt, yPt: y * heightPt })?.link;
  }

  outline(document: DocxDocument, page: number, element: PageElementContext) {
    return elementOutlineOn(pageSize(document, page), page, element);
  }

  elementContext(
    element: PageElementContext,
    { maxTextCharacters }: SelectionContextOptions,
  ): PageElementContext {
    // A copy, so the element itself keeps its whole text. Without a limit, slice takes everything.
    return { ...element, text: element.text.slice(0, maxTextCharacters) };
  }
}

/** A page that there is not is as large as the one before it, or as A4. */
function pageSize(document: DocxDocument, page: number) {
  // Callers divide by these lengths, so there has to be a size in every case. With no pages at all
  // the second lookup asks for page -1, and A4 in points is what remains.
  return (
    document.pageSize(page) ??
    document.pageSize(document.pageCount - 1) ?? { widthPt: 595, heightPt: 842 }
  );
}
