// An .xlsx as its viewer reads it: first what all its sheets share, then one sheet at a time.

import type { WorkbookModel, WorksheetUnit } from "@orvane/core/models/workbook";
import type { OfficePackage } from "../package/office-package.ts";
import type { DocumentSource } from "../source/document-source.ts";
import { borrowCells } from "./borrowed-cells.ts";
import { CellPictures } from "./cell-pictures.ts";
import { readStyles } from "./cell-styles.ts";
import { prepareObjects, readObjects } from "./late-objects.ts";
import { type PageTexts, readPageTexts } from "./page-texts.ts";
import { readRows } from "./sheet-cells.ts";
import { pivotsOf } from "./sheet-tables.ts";
import { WorkbookFile } from "./workbook-file.ts";
import { readWorksheet } from "./worksheet.ts";
import { readSheetUnits, type SheetContent, type WorkbookLimits } from "./worksheet-units.ts";

/**
 * Compared with the size the package declares for a sheet's part, so the limit is chosen before
 * that part is parsed. A part of exactly 160 MiB does not yet count as long.
 */
const LONG_MARKUP = 160 * 1024 * 1024;
const CELLS_OF_LONG_MARKUP = 500_000;

export class XlsxSource implements DocumentSource<WorkbookModel, number, WorksheetUnit> {
  readonly #workbook: WorkbookFile;

  readonly file: OfficePackage;
  readonly #limits: WorkbookLimits;

  constructor(file: OfficePackage, limits: WorkbookLimits) {
    this.file = file;
    this.#limits = limits;
    this.#workbook = new WorkbookFile(file);
  }

  /**
   * Dates from 1904 and defined names are put into the model when there are some; a reader must
   * take a missing key as "no", not as an error.
   */
  readFrame(): WorkbookModel {
    const workbook = this.#workbook;
    const { sheets, usesDate1904, activeSheet, colors, names } = workbook;
    return {
      workbook: {
        sheets,
        activeSheet,
        ...(usesDate1904 && { date1904: true }),
        ...(names.length > 0 && { names }),
      },
      styles: readStyles(workbook.readFirst("styles"), colors),
      sharedStrings: workbook.readSharedStrings(),
    };
  }

  /**
   * The reading methods below are synchronous, so what needs waiting for is done here: the part is
   * inflated and its objects are prepared, side by side. A sheet without a part resolves at once,
   * with nothing done.
   */
  async prepareReading(sheet: number): Promise<void> {
    const part = this.#partOf(sheet);
    if (part === undefined) return;
    await Promise.all([this.file.inflatePart(part), prepareObjects(this.file, part)]);
  }

  /**
   * Opening is handed over as a function, and usage too, so that it can be asked for anew while
   * the units are read. A sheet that does not exist goes in with an empty name and no part.
   */
  readPieces(sheet: number): Iterable<WorksheetUnit> {
    const { file } = this;
    const workbook = this.#workbook;
    const name = workbook.sheets[sheet]?.name ?? "";
    return readSheetUnits(
      { name, part: this.#partOf(sheet) },
      () => this.#openSheet(sheet, name),
      this.#limitsOf(sheet),
      () => file.usage,
    );
  }

  readPageTexts(sheet: number): PageTexts | undefined {
    const part = this.#partOf(sheet);
    return part === undefined ? undefined : readPageTexts(this.#workbook, part);
  }

  /** Long markup takes the memory that its cells would have. */
  #limitsOf(sheet: number): WorkbookLimits {
    // With a limit of 2,000,000 cells, a part declared at 200 MiB gets 500,000; a limit of 100,000
    // stays as it is, since the smaller one counts. The limits are copied level by level, because
    // the other sheets share the same object.
    const { worksheets } = this.#limits;
    const part = this.#partOf(sheet);
    const isLong = part !== undefined && this.file.declaredBytesOf(part) > LONG_MARKUP;
    if (!worksheets || !isLong) return this.#limits;
    const maxCells = Math.min(worksheets.worksheet.maxCells, CELLS_OF_LONG_MARKUP);
    const worksheet = { ...worksheets.worksheet, maxCells };
    return { ...this.#limits, worksheets: { ...worksheets, worksheet } };
  }

  /**
   * An index outside the list gives undefined here, which each caller handles in its own way.
   */
  #partOf(sheet: number): string | undefined {
    const place = this.#workbook.sheets[sheet];
    return place && this.#workbook.partOfSheet(place);
  }

  #openSheet(index: number, name: string): SheetContent {
    const workbook = this.#workbook;
    const part = this.#partOf(index);
    if (part === undefined) throw new Error("The package does not have the sheet");
    // The rows come apart from the tree: the tree serves the worksheet and its objects, the
    // children serve the cells.
    const { tree, children } = workbook.file.readLongXml(part, "x:sheetData", { item: "row" });
    const pivots = pivotsOf(workbook, part);
    const worksheet = readWorksheet(workbook, tree, part, name, pivots);
    const rows = workbook.results.addTo(name, readRows(children, workbook));
    const pictures = new CellPictures(workbook, worksheet);
    return {
      worksheet,
      rows: pictures.takeFrom(rows),
      // Runs when called, not when the sheet is opened, so it takes the pictures gathered from
      // cells up to then. They stand before the objects read from the part.
      readObjects: () => {
        const { objects, ...others } = readObjects(workbook, part, tree, pivots);
        return { ...others, objects: [...pictures.objects, ...objects] };
      },
      borrowCells: () => borrowCells(worksheet, workbook),
    };
  }
}
