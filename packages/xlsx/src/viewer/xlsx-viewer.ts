// Shows the sheets of a workbook, one at a time. One canvas covers the viewer; scrolling
// and zooming paint it anew with what is in sight.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { asError } from "@orvane/core/errors/coded-errors";
import {
  type ErrorPlaceholderOption,
  type ErrorPlaceholderSpec,
  type ErrorPlaceholderWire,
  errorPlaceholderToWire,
  normalizeErrorPlaceholder,
  resolveErrorPlaceholderText,
} from "@orvane/core/errors/placeholder-option";
import { sheetErrorOverlay } from "@orvane/core/errors/sheet-error-painter";
import { columnName } from "@orvane/core/formulas/column-names";
import { LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import type { SvgDecoder } from "@orvane/core/image/svg-picture";
import { covers } from "@orvane/core/models/cell-ranges";
import type { CellRange } from "@orvane/core/models/workbook";
import { allSteps, takeSteps } from "@orvane/core/next-task";
import type { PaintedWords } from "@orvane/core/painted-words";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { clampPartFailureMessage } from "@orvane/core/text/text-measures";
import { autoResize } from "@orvane/core/viewer/auto-resize";
import { DocumentOwner } from "@orvane/core/viewer/document-owner";
import { ErrorRouter } from "@orvane/core/viewer/error-router";
import { type MayOpenLink, openExternalHyperlink } from "@orvane/core/viewer/external-link";
import { followPinch } from "@orvane/core/viewer/pinch";
import { askForCopy } from "@orvane/core/viewer/selection/late-copy";
import { ViewerLoader } from "@orvane/core/viewer/viewer-loader";
import { clampZoom, wheelZoomStep, zoomInStep, zoomOutStep } from "@orvane/core/viewer/zoom-steps";
import { emptyWorksheet } from "@orvane/parsers/xlsx/sheet-measures";
import { type FrameColors, lightFrame, paintSheet } from "../paint/paint-sheet.ts";
import { SheetObjects } from "../paint/sheet-objects.ts";
import { isEmpty } from "../sheet/cell-areas.ts";
import { countHiddenRows } from "../sheet/hidden-rows.ts";
import { endingAtCut, type OpenSheet, openSheet, reaching } from "../sheet/open-sheet.ts";
import { type FoundLink, SheetLinks } from "../sheet/sheet-links.ts";
import {
  cellsStart,
  HEADING_WIDTH,
  pointOnSheet,
  type SheetWindow,
} from "../sheet/sheet-window.ts";
import { type XlsxLoadOptions, XlsxWorkbook } from "../workbook/xlsx-workbook.ts";
import { CellHints } from "./cell-hints.ts";
import { CellPicker } from "./cell-picker.ts";
import { type CellSelection, copiedRange, endOfContent, rangeOf } from "./cell-selection.ts";
import { areMany, type CopiedCells, copyCells } from "./copied-cells.ts";
import { HeardCells, type HeardSheet } from "./heard-cells.ts";
import { LEAST_ZOOM, MOST_ZOOM, SheetBar } from "./sheet-bar.ts";
import { type FoundCell, SheetFinder } from "./sheet-finder.ts";
import { SheetNotes, type SheetNoteTexts } from "./sheet-notes.ts";
import { SheetSurface } from "./sheet-surface.ts";

export interface XlsxViewerOptions extends XlsxLoadOptions {
  readonly showZoomSlider?: boolean;
  /** The name of the slider, for those who can't see it. */
  readonly zoomLabel?: string | undefined;
  readonly tiff?: TiffCodec;
  readonly svgDecoder?: SvgDecoder | undefined;
  readonly words?: PaintedWords | undefined;
  /** The colours of the headings and the bar. */
  readonly frame?: FrameColors;
  /** Stands in place of a sheet that cannot be read. */
  readonly errorPlaceholder?: ErrorPlaceholderOption | undefined;
  /** What is said about sheets that aren't there as a whole. */
  readonly notes?: Partial<SheetNoteTexts>;
  readonly mayOpenLink?: MayOpenLink | undefined;
  /** Called when what was copied came so late that the browser asks for another try. */
  readonly onLateCopy?: (() => void) | undefined;
  /** Called when rows that aren't there were to be copied, with what there is to say. */
  readonly onCutCopy?: ((note: string) => void) | undefined;
  /** Failures that reject no promise. */
  readonly onError?: (error: Error) => void;
}

const paintSheetError = sheetErrorOverlay({ clampPartFailureMessage, graphemeClusterOffsets });

/** Where a reader is in a workbook. A later viewer of it can go on there. */
export interface BookPlace extends ReadingPlace {
  readonly sheet: number;
  /** Only where the person has chosen it. */
  readonly zoom?: number | undefined;
}

interface ReadingPlace {
  readonly selection: CellSelection;
  /** How far the sheet was scrolled. If nobody knows, the selection is brought into sight. */
  readonly scrolled?: Pick<SheetWindow, "scrollX" | "scrollY">;
}

/** What is copied has to have its colours at once. */
const COPYING_MS = 2000;

/** Rules that took too long go on then. */
const ANSWERS_AFTER_MS = 100;

/** Sheets that would have to shrink further to be seen whole are scrolled instead. */
const LEAST_FITTING_ZOOM = 0.65;

/** Most sheets are there by then, and follow the last one without a blink. */
const FRAMES_BEFORE_BLANK = 2;

function afterFrames(count: number, act: () => void): void {
  requestAnimationFrame(() => (count > 1 ? afterFrames(count - 1, act) : act()));
}

export class XlsxViewer {
  readonly #errors: ErrorRouter;
  readonly #owner = new DocumentOwner<XlsxWorkbook>("XlsxViewer");
  readonly #loader: ViewerLoader<string | ArrayBuffer, XlsxWorkbook>;
  readonly #root: HTMLElement;
  readonly #surface: SheetSurface;
  readonly #picker: CellPicker;
  readonly #hints: CellHints;
  readonly #heard: HeardCells;
  /** The links of the sheet that is shown. */
  #links: SheetLinks | undefined;
  readonly #bar: SheetBar;
  #frameColors: FrameColors = lightFrame;
  readonly #notes: SheetNotes;
  readonly #finder: SheetFinder;
  readonly #options: XlsxViewerOptions;
  readonly #errorPlaceholder: ErrorPlaceholderSpec;
  readonly #stopResizes: () => void;
  #sheet: OpenSheet | undefined;
  /** Stands in its place as long as nothing of it is read. */
  #blank: OpenSheet | undefined;
  /** Before the first sheet there is nothing that could pass for what was asked for. */
  #hasShown = false;
  #sheetIndex = 0;
  /** Where the reader was in the sheets that were shown before. */
  readonly #places = new Map<number, ReadingPlace>();
  /** Where links were followed, the last one at the end. */
  #trail: BookPlace[] = [];
  /** Raised whenever another sheet is asked for. */
  #sheetTurn = 0;
  #endWait = () => {};
  /** Whoever scrolls on their own is not led to what they picked. */
  #followsPick = false;
  /** Settles when all of the sheet shown is read. */
  #rest: Promise<void> | undefined;
  /**
   * The picked cells are to be copied once all of them are read. Very many are made ready before
   * that.
   */
  #copiedAhead: { readonly cells?: CopiedCells } | undefined;
  /** What is said in place of the sheet. */
  #sheetError: ErrorPlaceholderWire | undefined;
  #objects: SheetObjects | undefined;
  /** The person's choice holds for all sheets. */
  #hasChosenZoom = false;
  #frame = 0;
  #laterPaint: ReturnType<typeof setTimeout> | undefined;
  #isDestroyed = false;

  constructor(container: HTMLElement, options: XlsxViewerOptions = {}) {
    this.#errors = new ErrorRouter("XlsxViewer", options.onError);
    this.#errorPlaceholder = normalizeErrorPlaceholder(options.errorPlaceholder);
    const { ownerDocument } = container;
    this.#root = ownerDocument.createElement("div");
    this.#root.style.cssText =
      "position:relative;display:flex;flex-direction:column;width:100%;height:100%";
    container.append(this.#root);
    this.#options = options;
    this.#surface = new SheetSurface(this.#root);
    this.#picker = new CellPicker(this.#surface, {
      grid: () => this.#grid,
      onPick: () => {
        this.#copiedAhead = undefined;
        this.#followsPick = true;
        this.#paintSoon();
      },
    });
    this.#hints = new CellHints(this.#root, this.#surface, this.#picker, {
      shown: () => {
        const [sheet, links, cells] = [this.#grid, this.#links, this.#owner.current?.cells];
        return sheet && links && cells && { sheet, links, cells };
      },
      drawnAt: ({ x, y }) => {
        const [sheet, links] = [this.#grid, this.#links];
        const point = sheet && pointOnSheet(sheet, this.#surface.window, x, y);
        const drawn = point && this.#objects?.drawnAt(sheet, point.x, point.y);
        const target = drawn?.link;
        return drawn && { link: target && links?.find({ target }), words: drawn.words };
      },
      onFollow: (link, words) => this.#follow(link, words),
    });
    this.#heard = new HeardCells(this.#surface);
    this.#bar = new SheetBar(ownerDocument, {
      showZoomSlider: options.showZoomSlider ?? false,
      zoomLabel: options.zoomLabel ?? "Zoom",
      onSheet: (index, byPointer) => {
        // Arrows then move through the cells.
        if (byPointer) this.#surface.host.focus({ preventScroll: true });
        this.showSheet(index).catch((error) => this.#errors.report(error));
      },
      onZoom: (zoom) => this.setZoom(zoom),
    });
    this.#root.append(this.#bar.element);
    this.#notes = new SheetNotes(
      options.notes,
      (number) => number.toLocaleString(this.#owner.current?.cells.regionalFormat),
      (text) => this.#bar.showNote(text),
    );
    this.#finder = new SheetFinder({
      workbook: () => this.#owner.current,
      reached: () => ({ sheet: this.#sheetIndex, ...this.#picker.selection.focus }),
      onMatch: (cell) => this.#showMatch(cell),
    });
    this.setFrame(options.frame ?? lightFrame);
    this.#stopResizes = autoResize(this.#surface.host, () => {
      this.#surface.resize();
      this.#paintSoon();
    });
    this.#listen();
    this.#loader = new ViewerLoader({
      name: "XlsxViewer",
      owner: this.#owner,
      destroyed: () => this.#isDestroyed,
      acquire: (source) => XlsxWorkbook.load(source, options),
      beforeReplace: () => {
        this.#leaveSheet();
        this.#places.clear();
        this.#trail = [];
      },
      afterReplace: (workbook) => {
        this.#objects?.release();
        this.#objects = new SheetObjects({
          fetchImage: workbook.fetchImage,
          tiff: options.tiff,
          svgDecoder: options.svgDecoder,
          regionalFormat: workbook.cells.regionalFormat,
          words: options.words,
          fontSources: workbook.fontSources,
          onReady: () => this.#paintSoon(),
          onError: (error) => this.#errors.report(error),
        });
      },
      mountOpeningWindow: () => this.showSheet(this.#owner.current?.activeSheet ?? 0),
      selectionChanged: () => {},
    });
  }

  /** Ends when the first sheet is painted. */
  load(source: string | ArrayBuffer): Promise<void> {
    return this.#loader.load(source);
  }

  /** Ends when something of the sheet is shown, or another one is asked for. */
  async showSheet(index: number): Promise<void> {
    const workbook = this.#owner.current;
    if (!workbook) return;
    this.#bar.showSheets(workbook.sheets, index);
    for (const about of ["rows", "hidden", "pivot", "match"] as const) this.#notes.say(about);
    this.#leaveSheet();
    const turn = ++this.#sheetTurn;
    const isWanted = () => turn === this.#sheetTurn && workbook === this.#owner.current;
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    this.#endWait = resolve;
    const emptySheet = (parseError?: string) => {
      const name = workbook.sheets[index]?.name ?? "";
      return openSheet(
        { ...emptyWorksheet, name, ...(parseError && { parseError }) },
        workbook.cells,
      );
    };
    let isShown = false;
    let goBack = () => {};
    const show = (read: OpenSheet) => {
      if (!isWanted()) return;
      const sheet = reaching(read, this.#places.get(index)?.selection.anchor);
      this.#sheet = sheet;
      this.#links = new SheetLinks(sheet, workbook.cells, workbook.sheets);
      this.#sheetIndex = index;
      this.#sheetError = this.#errorTextOf(sheet);
      this.#tellCut(sheet);
      this.#tellHidden(sheet);
      this.#surface.show(sheet);
      // Who reads on while the rest of a long sheet comes stays where they are.
      if (!isShown) {
        const corner = { row: sheet.firstRow, col: sheet.firstColumn };
        const place = this.#places.get(index);
        const first = { anchor: corner, focus: corner, isFirst: true };
        this.#picker.selection = place?.selection ?? first;
        if (!this.#hasChosenZoom) this.#applyZoom(this.#fittingZoom(sheet));
        goBack = this.#wayBackTo(place);
      }
      goBack();
      if (this.#picker.reachGoal() && this.#followsPick)
        this.#surface.reveal(this.#picker.selection.focus);
      isShown = true;
      this.#hasShown = true;
      this.#paint();
      resolve();
    };
    afterFrames(FRAMES_BEFORE_BLANK, () => {
      if (!isWanted() || isShown || !this.#hasShown) return;
      this.#blank = emptySheet();
      this.#surface.show(this.#blank);
      this.#paint();
    });
    const showWhole = (sheet: OpenSheet) => {
      show(sheet);
      if (isWanted()) this.#tellEmptyPivot(sheet);
    };
    const rest = workbook.openSheet(index, show).then(showWhole, (error) => {
      if (!isShown) {
        reject(error);
        show(emptySheet(asError(error).message));
        return;
      }
      this.#errors.report(error);
      // What is there stays, and must not pass for all of it.
      if (isWanted() && this.#sheet) show(endingAtCut(this.#sheet));
    });
    this.#rest = rest;
    void rest.then(() => {
      if (this.#rest === rest) this.#rest = undefined;
    });
    return promise;
  }

  /** After this nothing of the sheet can be picked or copied. */
  #leaveSheet(): void {
    this.#endWait();
    this.#picker.stopDragging();
    if (this.#sheet) {
      const scrolled = this.#surface.window;
      this.#places.set(this.#sheetIndex, { selection: this.#picker.selection, scrolled });
    }
    this.#sheet = undefined;
    this.#blank = undefined;
    this.#copiedAhead = undefined;
  }

  /** The reader is led back when more of a long sheet is there, unless they have gone elsewhere. */
  #wayBackTo(place: ReadingPlace | undefined) {
    const { host } = this.#surface;
    let reached: string | undefined;
    const here = () => `${host.scrollLeft} ${host.scrollTop}`;
    const { scrollX = 0, scrollY = 0 } = place?.scrolled ?? {};
    return () => {
      if (reached !== undefined && reached !== here()) return;
      this.#surface.scrollTo(scrollX, scrollY);
      if (place && !place.scrolled) this.#surface.reveal(place.selection.anchor);
      reached = here();
    };
  }

  #tellCut({ worksheet: { isCut, rows, toldLastRow = 0 } }: OpenSheet): void {
    const last = rows.at(-1)?.index ?? 0;
    const text = toldLastRow > last ? "cutSheet" : "endlessSheet";
    this.#notes.say("rows", isCut ? text : undefined, { last, count: toldLastRow });
  }

  /** A list from which a filter has taken rows would pass for all of it. */
  #tellHidden(sheet: OpenSheet): void {
    const { filtered, hidden } = countHiddenRows(sheet);
    const text = filtered ? "filteredRows" : hidden > 0 ? "hiddenRows" : undefined;
    this.#notes.say("hidden", text, { count: hidden, ...filtered });
  }

  /** Without a word, a pivot table that was saved without its values passes for empty cells. */
  #tellEmptyPivot({ worksheet: { pivotRanges = [], rows, isCut } }: OpenSheet): void {
    const last = isCut ? (rows.at(-1)?.index ?? 0) : LAST_ROW;
    // The cells of a row are unpacked whenever they are asked for.
    const hasValues = (range: CellRange) =>
      rows.some(
        (row) =>
          range.startRow <= row.index &&
          row.index <= range.endRow &&
          row.cells.some((cell) => covers(range, row.index, cell.col) && !isEmpty(cell)),
      );
    const empty = pivotRanges.find((range) => range.startRow <= last && !hasValues(range));
    if (!empty) return;
    const cell = `${columnName(empty.startCol)}${empty.startRow}`;
    this.#notes.say("pivot", "emptyPivot", { cell });
  }

  #errorTextOf({ worksheet }: OpenSheet): ErrorPlaceholderWire | undefined {
    const { name: sheetName, parseError } = worksheet;
    if (parseError === undefined) return undefined;
    const failure = { kind: "sheet", sheetName, message: parseError } as const;
    return errorPlaceholderToWire(resolveErrorPlaceholderText(this.#errorPlaceholder, failure));
  }

  get readingPlace(): BookPlace | undefined {
    if (!this.#sheet) return undefined;
    const { selection } = this.#picker;
    const scrolled = this.#surface.window;
    const { scrollX, scrollY } = scrolled;
    const zoom = this.#hasChosenZoom ? this.#surface.zoom : undefined;
    return { sheet: this.#sheetIndex, selection, scrolled: { scrollX, scrollY }, zoom };
  }

  /** Goes to where the last link was followed; false when there is none left. */
  goBack(): boolean {
    const place = this.#trail.pop();
    if (place) this.goToPlace(place).catch((error) => this.#errors.report(error));
    return place !== undefined;
  }

  async goToPlace({ sheet, selection, scrolled, zoom }: BookPlace): Promise<void> {
    if (!this.#owner.current?.sheets[sheet]) return;
    if (zoom !== undefined) this.setZoom(zoom);
    this.#leaveSheet();
    this.#places.set(sheet, { selection, ...(scrolled && { scrolled }) });
    await this.showSheet(sheet);
  }

  /** Looks through all sheets. What is found is gone to by the steps below. */
  findText(words: string): Promise<readonly FoundCell[]> {
    return this.#finder.find(words);
  }

  async findNext(): Promise<{ readonly matchIndex: number } | undefined> {
    return this.#finder.step(1);
  }

  async findPrev(): Promise<{ readonly matchIndex: number } | undefined> {
    return this.#finder.step(-1);
  }

  /** The cell found last stays picked. */
  clearFind(): void {
    this.#finder.clear();
    this.#notes.say("match");
  }

  /** Adds a button at the end of the bar below the cells. */
  addTool(button: HTMLElement): void {
    this.#bar.addTool(button);
  }

  setZoom(zoom: number): void {
    this.#hasChosenZoom = true;
    this.#applyZoom(zoom);
  }

  getScale(): number {
    return this.#surface.zoom;
  }

  zoomIn(): void {
    this.setZoom(zoomInStep(this.#surface.zoom));
  }

  zoomOut(): void {
    this.setZoom(zoomOutStep(this.#surface.zoom));
  }

  /** The zoom at which the sheet opens. */
  fitWidth(): void {
    const sheet = this.#grid;
    if (sheet) this.setZoom(this.#fittingZoom(sheet));
  }

  #fittingZoom(sheet: OpenSheet): number {
    const { worksheet, columns, lastUsedColumn } = sheet;
    const width = HEADING_WIDTH + columns.start(lastUsedColumn + 1) - cellsStart(sheet).x;
    const zoom = Math.min(1, this.#surface.host.clientWidth / width);
    return worksheet.isChart || zoom < LEAST_FITTING_ZOOM ? 1 : zoom;
  }

  #applyZoom(wanted: number): void {
    const zoom = clampZoom(wanted, LEAST_ZOOM, MOST_ZOOM);
    this.#surface.setZoom(zoom);
    this.#bar.showZoom(zoom);
    this.#paintSoon();
  }

  setFrame(colors: FrameColors): void {
    this.#frameColors = colors;
    // Seen beside the scroll bars alone.
    this.#surface.host.style.background = colors.ground;
    this.#bar.showColors(colors);
    this.#paintSoon();
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#errors.close();
    cancelAnimationFrame(this.#frame);
    this.#heard.destroy();
    clearTimeout(this.#laterPaint);
    this.#stopResizes();
    this.#objects?.release();
    this.#owner.close();
    this.#root.remove();
  }

  #listen(): void {
    const { host } = this.#surface;
    host.addEventListener("scroll", () => this.#paintSoon(), { passive: true });
    host.addEventListener("wheel", (event) => this.#onWheel(event), { passive: false });
    followPinch(host, ({ ratio }) => this.setZoom(this.#surface.zoom * ratio));
    for (const way of ["pointerdown", "wheel"] as const)
      host.addEventListener(way, () => (this.#followsPick = false), { passive: true });
    host.addEventListener("copy", (event) => this.#onCopy(event));
    this.#root.addEventListener("keydown", (event) => {
      const step = event.key === "PageDown" ? 1 : event.key === "PageUp" ? -1 : undefined;
      if (!step || !event.ctrlKey || event.altKey || event.shiftKey) return;
      event.preventDefault();
      this.#bar.showBeside(step);
    });
  }

  #onWheel(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    const { deltaY, deltaMode } = event;
    this.setZoom(wheelZoomStep(this.#surface.zoom, deltaY, deltaMode));
  }

  #follow(link: FoundLink, words: string): void {
    if (link.kind === "address" && (this.#options.mayOpenLink?.(link.url, words) ?? true))
      openExternalHyperlink(link.url);
    if (link.kind !== "place") return;
    const { readingPlace } = this;
    if (readingPlace) this.#trail.push(readingPlace);
    const { sheet, from: anchor, to: focus } = link;
    const selection = {
      anchor,
      focus,
      hasWholeRows: anchor.col === 1 && focus.col === LAST_COLUMN,
      hasWholeColumns: anchor.row === 1 && focus.row === LAST_ROW,
    };
    this.#goTo(sheet, selection).catch((error) => this.#errors.report(error));
  }

  /** Picks cells and brings them into sight, whichever sheet they are on. */
  async #goTo(sheet: number, selection: CellSelection): Promise<void> {
    const { anchor } = selection;
    if (sheet !== this.#sheetIndex) {
      this.#leaveSheet();
      this.#places.set(sheet, { selection });
      await this.showSheet(sheet);
      return;
    }
    if (this.#sheet) {
      this.#sheet = reaching(this.#sheet, anchor);
      this.#surface.show(this.#sheet);
    }
    this.#surface.reveal(anchor);
    this.#picker.selection = selection;
  }

  #showMatch({ sheet, row, col }: FoundCell): void {
    const cell = { row, col };
    const tellHidden = () => {
      const { columns, rows } = this.#sheet ?? {};
      const isHidden = rows?.size(row) === 0 || columns?.size(col) === 0;
      const name = `${columnName(col)}${row}`;
      this.#notes.say("match", isHidden ? "hiddenCell" : undefined, { cell: name });
    };
    this.#goTo(sheet, { anchor: cell, focus: cell }).then(tellHidden, (error) =>
      this.#errors.report(error),
    );
  }

  #onCopy(event: ClipboardEvent): void {
    const workbook = this.#owner.current;
    const [sheet, links] = [this.#grid, this.#links];
    if (event.defaultPrevented || !workbook || !sheet || !links) return;
    event.preventDefault();
    const { selection } = this.#picker;
    // What ends where the sheet does so far may have been meant to reach its end.
    const isUnread = this.#rest && rangeOf(sheet, selection).endRow >= endOfContent(sheet).row;
    const range = copiedRange(sheet, selection);
    const ahead = this.#copiedAhead;
    if (isUnread || (!ahead?.cells && areMany(sheet, range))) {
      if (!ahead) void this.#copyLater();
      return;
    }
    this.#copiedAhead = undefined;
    sheet.conditions.grantTime(COPYING_MS);
    const { text, table, lastRow } =
      ahead?.cells ?? allSteps(copyCells(sheet, workbook.cells, links, range));
    event.clipboardData?.setData("text/plain", text);
    this.#picker.hasCopied = true;
    if (table) event.clipboardData?.setData("text/html", table);
    // Whoever adds up what they paste has to know.
    const lastRead = sheet.worksheet.rows.at(-1)?.index ?? 0;
    const isCut = sheet.worksheet.isCut && range.endRow >= lastRead;
    const last = lastRow ?? (isCut ? lastRead : undefined);
    if (last !== undefined) this.#options.onCutCopy?.(this.#notes.textOf("cutCopy", { last }));
  }

  /** A copy has to be answered at once. When everything is there, the question is put again. */
  async #copyLater(): Promise<void> {
    const ahead = {};
    this.#copiedAhead = ahead;
    const isWanted = () => this.#copiedAhead === ahead;
    await this.#rest;
    const [workbook, sheet, links] = [this.#owner.current, this.#grid, this.#links];
    if (!isWanted() || !workbook || !sheet || !links) return;
    const range = copiedRange(sheet, this.#picker.selection);
    const cells = areMany(sheet, range)
      ? await takeSteps(copyCells(sheet, workbook.cells, links, range), isWanted)
      : undefined;
    if (!isWanted()) return;
    this.#copiedAhead = cells && { cells };
    if (!askForCopy(this.#root.ownerDocument, (event) => this.#onCopy(event)))
      this.#options.onLateCopy?.();
  }

  /** The sheet shown, if it has cells to pick. */
  get #grid(): OpenSheet | undefined {
    return this.#sheet?.worksheet.isChart ? undefined : this.#sheet;
  }

  #heardSheet({ cells }: XlsxWorkbook): HeardSheet | undefined {
    const sheet = this.#grid;
    if (!sheet) return undefined;
    const { selection } = this.#picker;
    const picked = rangeOf(sheet, selection);
    return { sheet, cells, window: this.#surface.window, focus: selection.focus, picked };
  }

  #paintSoon(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => this.#paint());
  }

  #paint(): void {
    cancelAnimationFrame(this.#frame);
    const workbook = this.#owner.current;
    const sheet = this.#sheet ?? this.#blank;
    const objects = this.#objects;
    if (this.#isDestroyed || !workbook || !sheet || !objects) return;
    const { dpr, width, height } = this.#surface.fitCanvas();
    this.#hints.update();
    this.#heard.update(this.#heardSheet(workbook));
    const context: Context2d | null = this.#surface.canvas.getContext("2d", { alpha: false });
    if (!context) return;
    const { name, parseError } = sheet.worksheet;
    if (parseError !== undefined) {
      context.setTransform(dpr, 0, 0, dpr, 0, 0);
      paintSheetError(context, width, height, name, parseError, this.#sheetError);
      return;
    }
    const { skippedAnswers } = sheet.conditions;
    paintSheet(context, {
      frame: this.#frameColors,
      sheet,
      cells: workbook.cells,
      objects,
      window: this.#surface.window,
      selection: this.#sheet && rangeOf(sheet, this.#picker.selection),
      pixelsPerUnit: this.#surface.zoom * dpr,
    });
    clearTimeout(this.#laterPaint);
    if (sheet.conditions.skippedAnswers > skippedAnswers)
      this.#laterPaint = setTimeout(() => this.#paintSoon(), ANSWERS_AFTER_MS);
  }
}
