// An .xls as its viewer reads it: first what all its sheets share, then one sheet at a time.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { OoxmlError } from "@orvane/core/errors/coded-errors";
import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { isSameSheet } from "@orvane/core/formulas/sheet-names";
import type { SheetObject, WorkbookModel, WorksheetUnit } from "@orvane/core/models/workbook";
import { CompoundFile } from "../compound/compound-file.ts";
import { drawingContext, type StoredPicture } from "../drawing/drawing-context.ts";
import { plainTheme, standardColorMap } from "../drawing/theme.ts";
import { rgbMarkup } from "../office-art/art-colors.ts";
import type { ArtSurroundings } from "../office-art/art-markup.ts";
import { type ArtPicture, readPictureList } from "../office-art/art-pictures.ts";
import { artType, findArtRecord } from "../office-art/art-records.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import type { DocumentSource } from "../source/document-source.ts";
import { borrowCells, type LendingBook } from "../xlsx/borrowed-cells.ts";
import { BookResults } from "../xlsx/missing-results.ts";
import { type PageTexts, pageTexts } from "../xlsx/page-texts.ts";
import { emptyWorksheet } from "../xlsx/sheet-measures.ts";
import {
  readSheetUnits,
  type SheetContent,
  type SheetObjects,
  type WorkbookLimits,
} from "../xlsx/worksheet-units.ts";
import { readOlderPicture } from "./older-pictures.ts";
import { passwordRecord } from "./password-record.ts";
import { XlsCells } from "./xls-cells.ts";
import { XlsCharts } from "./xls-charts.ts";
import { paletteColor } from "./xls-colors.ts";
import { readXlsComments } from "./xls-comments.ts";
import { readXlsConditions, type XlsConditions } from "./xls-conditions.ts";
import { readDrawings, readOlderDrawings, type SheetSurroundings } from "./xls-drawings.ts";
import { readGlobals, type StoredSheet, type XlsGlobals } from "./xls-globals.ts";
import { readXlsLinks } from "./xls-links.ts";
import { RecordReader, recordAt, recordType } from "./xls-records.ts";
import { collectRecords, readXlsFrame, type SheetFrame, type SheetRecords } from "./xls-sheet.ts";
import { readText } from "./xls-text.ts";

/** A digit of the usual font is 7 pixels wide. */
const EMU_PER_DIGIT = 7 * 9525;

/**
 * What one pass over a sheet's records yields. Rows, objects, page texts and charts work from the
 * same opened sheet, so its records are collected once for as long as #opened holds it.
 */
interface OpenedSheet {
  /** Where the sheet's records start, behind the one that begins it. */
  readonly start: number;
  /**
   * Grouped by record type; a type that the sheet lacks has no entry, so readers fall back to an
   * empty list.
   */
  readonly records: SheetRecords;
  readonly frame: SheetFrame;
  readonly cells: XlsCells;
}

/** The object of a sheet that is nothing but a chart. */
function chartObject(chart: ChartModel | undefined): SheetObject {
  const size = { width: 1, height: 1 };
  const frame = { x: 0, y: 0, ...size, rotation: 0, flipH: false, flipV: false };
  return {
    anchor: { from: { col: 0, colOff: 0, row: 0, rowOff: 0 } },
    elements: [
      chart ? { type: "chart", chart, ...frame } : { type: "shape", isUnavailable: true, ...frame },
    ],
    ...size,
  };
}

/**
 * The constructor reads what the sheets share: globals, conditional formats and the picture list.
 * Sheets are opened on demand by #open, which keeps them in #opened until readPieces starts on
 * another one. Pictures are named by their place as text, and file.read turns such a name back
 * into bytes.
 */
export class XlsSource implements DocumentSource<WorkbookModel, number, WorksheetUnit> {
  readonly file: DocumentSource<WorkbookModel, number, WorksheetUnit>["file"];
  readonly #limits: WorkbookLimits;
  readonly #stream: Uint8Array;
  readonly #globals: XlsGlobals;
  readonly #pictures: readonly (ArtPicture | undefined)[];
  /**
   * These functions look at #globals and #pictures only when called. They have to, because field
   * initializers run before the constructor has filled either.
   */
  readonly #art: ArtSurroundings = {
    schemeColor: (index) => {
      const color = paletteColor(this.#globals.palette, index);
      return color ? rgbMarkup(color) : undefined;
    },
    // The link is the place as text, the same name that #storedPicture gives as imagePath, so
    // #readPicture finds the picture by it.
    pictureAt: (index) => {
      const picture = this.#pictureAt(index);
      return picture && { ...picture, link: String(index) };
    },
  };
  /** Those that charts hold themselves, by their parts. */
  readonly #ofCharts = new Map<string, ArtPicture>();
  /**
   * In the order of #pictures: the entry at index 0 is place 1. It stays empty if the workbook has
   * no picture list.
   */
  readonly #storedPictures: readonly (StoredPicture | undefined)[];
  /** The sheet that is being read, and those whose cells its charts name. */
  readonly #opened = new Map<StoredSheet, OpenedSheet>();
  readonly #conditions: XlsConditions;
  readonly #results: BookResults;

  /** Who only shows the cells has no need of their formulas. */
  constructor(bytes: Uint8Array, limits: WorkbookLimits, keepsFormulas = false) {
    this.#limits = limits;
    // Pictures are the only parts that can be asked for here, so there is no resource usage to
    // report and an operation needs no preparation.
    this.file = {
      usage: noResourceUsage,
      beginOperation: () => {},
      read: (part) => this.#readPicture(part),
    };
    // A file that is no compound file gives nothing here and ends in the same error as one without
    // a workbook stream.
    const file = CompoundFile.open(bytes);
    // Some files hold both, for older programs; the newer one has more to say.
    const stream = file?.read("Workbook") ?? file?.read("Book");
    if (!stream) throw new NotOoxmlError("The file holds no workbook");
    // This has to come before readGlobals, so that a protected file ends in the coded error and
    // its records are not read at all.
    if (passwordRecord(stream)) {
      throw new OoxmlError("encrypted", "The file is protected with a password.");
    }
    this.#stream = stream;
    this.#globals = readGlobals(stream, keepsFormulas);
    const { drawingGroup } = this.#globals;
    this.#conditions = readXlsConditions(stream, this.#globals);
    const { sheets, names, date1904, wantsResults, sharedStrings } = this.#globals;
    // The last two functions open other sheets by name through #openNamed, and so use the same
    // cache as the sheet that is being read. Chart sheets and unknown names give no rows and no
    // filtered ranges.
    this.#results = new BookResults({
      sheets,
      names,
      usesDate1904: date1904,
      wantsResults,
      readSharedStrings: () => sharedStrings,
      readNamedTables: () => [],
      storedRowsOf: (name) => this.#openNamed(name)?.cells.storedRows(),
      filteredRangesOf: (name) => this.#openNamed(name)?.frame.filteredRanges ?? [],
    });
    this.#pictures = readPictureList(findArtRecord(drawingGroup, artType.drawingGroup));
    // Needs #pictures from the step before, since #pictureAt looks there first. Index 0 becomes
    // place 1.
    this.#storedPictures = this.#pictures.map((_, index) => this.#storedPicture(index + 1));
  }

  /**
   * Built from the shared parts alone, without opening a sheet. The active sheet is stored as a
   * place, not as a position in this list: with sheets at places 0 and 2, an active place of 2
   * gives 1. If no sheet has that place, findIndex gives -1 and the first sheet is taken.
   */
  readFrame(): WorkbookModel {
    const { sheets, activeSheet, date1904, styles, sharedStrings, names } = this.#globals;
    return {
      workbook: {
        sheets: sheets.map(({ name, sheetId, rId, state }) => ({
          name,
          sheetId,
          rId,
          ...(state && { state }),
        })),
        activeSheet: Math.max(
          0,
          sheets.findIndex(({ place }) => place === activeSheet),
        ),
        ...(date1904 && { date1904 }),
        ...(names.length > 0 && { names }),
      },
      styles: { ...styles, dxfs: this.#conditions.changes },
      sharedStrings,
    };
  }

  /**
   * The sheet is opened inside the function that is handed on, so a wrong index throws when that
   * function runs and not here.
   */
  readPieces(index: number): Iterable<WorksheetUnit> {
    const sheet = this.#globals.sheets[index];
    const open = (): SheetContent => {
      if (!sheet) throw new Error(`The workbook has no sheet ${index}`);
      // Lets go of the sheets opened for an earlier reading. Those that this sheet's charts,
      // borrowed cells or results need are added again as they are asked for.
      this.#opened.clear();
      const { frame, cells, records } = this.#open(sheet);
      const links = readXlsLinks(records);
      const comments = readXlsComments(records, this.#globals.edition);
      const conditionalFormats = this.#conditions.formats.get(sheet) ?? [];
      const { name } = sheet;
      return {
        worksheet: {
          ...emptyWorksheet,
          ...frame,
          name,
          conditionalFormats,
          ...(links.length > 0 && { links }),
          ...(comments.length > 0 && { comments }),
          ...(sheet.isChart && { isChart: true }),
        },
        rows: sheet.isChart ? [] : cells.rows(),
        // Opens the sheet again by way of the cache. If another sheet has been started meanwhile,
        // its records are simply collected anew.
        readObjects: () => this.#readObjects(sheet),
        borrowCells: () => borrowCells({ name, conditionalFormats }, this.#lending),
      };
    };
    return readSheetUnits({ name: sheet?.name ?? "" }, open, this.#limits, () => noResourceUsage);
  }

  /**
   * Leaves #opened as it is, so that a sheet in the middle of being read is not dropped. The sheet
   * opened here stays until the next readPieces clears the map.
   */
  readPageTexts(index: number): PageTexts | undefined {
    const { edition, sheets } = this.#globals;
    const sheet = sheets[index];
    if (!sheet) return undefined;
    const { records } = this.#open(sheet);
    const textOf = (type: number) => {
      // Only the first record of a type counts. A missing or empty one gives an empty text, as
      // there is no length to read in it.
      const [record] = records.get(type) ?? [];
      const isEmpty = !record || record.data.length === 0;
      return isEmpty
        ? ""
        : readText(new RecordReader(record), edition, edition.isOlder ? 1 : 2).text;
    };
    return pageTexts(textOf(recordType.header), textOf(recordType.footer));
  }

  get #lending(): LendingBook {
    const { names } = this.#globals;
    return { names, rowsOf: (wanted) => this.#openNamed(wanted)?.cells.rows() };
  }

  /**
   * Names are compared by isSameSheet rather than letter for letter. A chart sheet has no cells to
   * lend and counts as not found.
   */
  #openNamed(wanted: string): OpenedSheet | undefined {
    const sheet = this.#globals.sheets.find(({ name }) => isSameSheet(name, wanted));
    return sheet && !sheet.isChart ? this.#open(sheet) : undefined;
  }

  /**
   * A chart sheet becomes a single object, with a failure noted beside the placeholder if its
   * chart cannot be read. Other sheets go by their drawing records, or by their object records
   * alone if there are none.
   */
  #readObjects(sheet: StoredSheet): SheetObjects {
    const { start, records, frame, cells } = this.#open(sheet);
    const reader = this.#chartReader();
    if (sheet.isChart) {
      const chart = reader.read(start);
      const partFailures = [{ message: "The chart cannot be read" }];
      return { objects: [chartObject(chart)], ...(!chart && { partFailures }) };
    }
    const objects = records.get(recordType.object) ?? [];
    const surroundings: SheetSurroundings = {
      // Drawings count columns from 0, the frame's widths from 1, so column 0 looks under 1. A
      // width of 8 digits gives 8 × 66675 = 533400 EMU.
      widthOf: (column) => (frame.colWidths[column + 1] ?? frame.defaultColWidth) * EMU_PER_DIGIT,
      // Rows are shifted by one in the same way, but heights are in points: 15 points are 190500
      // EMU.
      heightOf: (row) => (cells.heightOf(row + 1) ?? frame.defaultRowHeight) * EMU_PER_POINT,
      ...this.#art,
      context: drawingContext(plainTheme, standardColorMap, (id) =>
        this.#storedPicture(Number(id)),
      ),
      fontOf: this.#globals.fontOf,
      decode: this.#globals.edition.decode,
      textsOf: (formula) => reader.textsOf(formula, sheet.place),
      // The chart's own records begin behind the one at this position, just as a chart sheet is
      // read from behind its beginning.
      readChart: (at) => reader.read(recordAt(this.#stream, at)?.end ?? at),
    };
    const drawing = records.get(recordType.drawing) ?? [];
    // Some programs write such objects into workbooks of the newer edition, too.
    if (drawing.length === 0) return readOlderDrawings(objects, surroundings);
    const texts = records.get(recordType.drawnText) ?? [];
    return readDrawings({ drawing, objects, texts }, surroundings);
  }

  /** Places count from 1 in the workbook's list. If there is no list, they lie in the stream. */
  #pictureAt(place: number): ArtPicture | undefined {
    // With a list, a place of 0 or one past its end gives undefined and never falls through to the
    // stream.
    return this.#pictures.length > 0
      ? this.#pictures[place - 1]
      : readOlderPicture(recordAt(this.#stream, place));
  }

  #storedPicture(place: number): StoredPicture | undefined {
    const picture = this.#pictureAt(place);
    return picture && { imagePath: String(place), mimeType: picture.mimeType };
  }

  /**
   * The names of pictures that charts hold need not be numbers, so they are looked up first. They
   * are known only once the chart has been read; #ofCharts is not cleared with #opened, so they
   * remain readable when the next sheet is started.
   */
  #readPicture(part: string): Uint8Array<ArrayBuffer> {
    const picture = this.#ofCharts.get(part) ?? this.#pictureAt(Number(part));
    if (!picture) throw new Error(`The file has no part ${part}`);
    return new Uint8Array(picture.read());
  }

  /**
   * Sheets are cached by the object from the globals, not by name. One whose position does not
   * lead to a beginning record throws and leaves nothing in the map.
   */
  #open(sheet: StoredSheet): OpenedSheet {
    const known = this.#opened.get(sheet);
    if (known) return known;
    const beginning = recordAt(this.#stream, sheet.at);
    if (beginning?.type !== recordType.beginning) throw new Error(`${sheet.name} has no beginning`);
    const { end: start } = beginning;
    const records = collectRecords(this.#stream, start);
    // Results are worked in only if the globals ask for them; otherwise the rows pass through
    // unchanged.
    const cells = new XlsCells(this.#stream, start, this.#globals, (rows) =>
      this.#globals.wantsResults ? this.#results.addTo(sheet.name, rows) : rows,
    );
    const opened = { start, records, frame: readXlsFrame(records), cells };
    this.#opened.set(sheet, opened);
    return opened;
  }

  /**
   * Made anew for each reading of objects, yet it shares the opened sheets, so several charts that
   * name one sheet open it once. Sheets are found by place, and a chart sheet cannot be a chart's
   * source of cells.
   */
  #chartReader(): XlsCharts {
    return new XlsCharts(this.#stream, this.#globals, {
      sheetAt: (place) => {
        const sheet = this.#globals.sheets.find((one) => one.place === place && !one.isChart);
        return sheet && this.#open(sheet);
      },
      pictures: this.#storedPictures,
      art: this.#art,
      keepPicture: (part, picture) => this.#ofCharts.set(part, picture),
    });
  }
}
