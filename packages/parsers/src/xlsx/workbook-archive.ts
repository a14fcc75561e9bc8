// An opened .xlsx as the parse worker drives it. The workbook comes at once, its sheets
// one at a time and in pieces: some rows, and at the end the sheet around them.

import { OoxmlResourceLimitError } from "@orvane/core/errors/coded-errors";
import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { SheetRow, WorkbookModel, WorksheetUnit } from "@orvane/core/models/workbook";
import {
  addWorksheetMeasures,
  checkWorksheetJsonLimit,
  checkWorksheetModelLimits,
  measureWorksheetRows,
  type WorksheetMeasures,
} from "@orvane/core/worker/worksheet-measures";
import { normalizeWorksheetLimits } from "@orvane/core/worker/worksheet-policy";
import { callArchive, encodeRecord, isDamage } from "../package/archive-call.ts";
import { OfficePackage } from "../package/office-package.ts";
import { type ArchiveLimits, packageLimits } from "../package/parser-limits.ts";
import { readStyles } from "./cell-styles.ts";
import { readRows } from "./sheet-cells.ts";
import { WorkbookFile } from "./workbook-file.ts";
import { emptyWorksheet, readWorksheet } from "./worksheet.ts";

/** Of one unit, whose size is estimated. */
const mostRows = 128;
/**
 * A unit ends at whichever of the two limits comes first. The size is compared after a row is
 * added, so a unit may go over by part of its last row.
 */
const mostBytes = 1024 * 1024;
/**
 * A flat cost for each cell, on top of its measured text: 100 cells with 600 bytes of text count
 * as 7000.
 */
const bytesOfCell = 64;

/**
 * Holds one workbook and at most one sheet being read. A sheet is opened, then pulled until
 * `sheet_cursor_pull_finished` is true. Opening another replaces the one before.
 */
export class WorkbookArchive {
  /**
   * Undefined while the constructor runs and after `free`. Methods that need it go through
   * `opened`, which throws then.
   */
  private workbook: WorkbookFile | undefined;
  private policy = normalizeWorksheetLimits({});
  private units: Iterator<WorksheetUnit> | undefined;
  private hasFinished = false;
  /** Of the sheet that is being read, as far as it has been handed over. */
  private jsonBytes = 0;

  /**
   * Goes through `call` and not `run`, as `run` needs a workbook that is already open.
   */
  constructor(bytes: Uint8Array, ...limits: ArchiveLimits) {
    this.workbook = this.call("open", () => {
      const file = new OfficePackage(bytes, packageLimits(limits));
      return new WorkbookFile(file);
    });
  }

  set_worksheet_limits(
    maxRows: bigint,
    maxCells: bigint,
    maxOwnedUtf8Bytes: bigint,
    maxJsonBytes: bigint,
  ): void {
    const xlsxWorksheetLimits = {
      maxRows: Number(maxRows),
      maxCells: Number(maxCells),
      maxOwnedUtf8Bytes: Number(maxOwnedUtf8Bytes),
      maxJsonBytes: Number(maxJsonBytes),
    };
    // `readSheet` looks at the policy for each row, so limits should be set before the first pull
    // of a sheet.
    this.policy = normalizeWorksheetLimits({ xlsxWorksheetLimits });
  }

  parse(): Uint8Array<ArrayBuffer> {
    return this.run("parse", (workbook) => {
      const { sheets, usesDate1904, activeSheet, colors } = workbook;
      const model: WorkbookModel = {
        workbook: { sheets, activeSheet, ...(usesDate1904 && { date1904: true }) },
        styles: readStyles(workbook.readFirst("styles"), colors),
        sharedStrings: workbook.readSharedStrings(),
      };
      return encodeRecord(model);
    });
  }

  /**
   * Nothing is read yet: the generator starts with the first pull, so a wrong index fails there
   * and not here. The operation begins once for the whole sheet, and pulls don't begin another.
   */
  open_sheet_cursor(sheetIndex: number, _sheetName: string): void {
    this.opened().file.beginOperation();
    this.hasFinished = false;
    this.jsonBytes = 0;
    this.units = this.readUnits(sheetIndex);
  }

  /** The caller always asks for as many rows; there are fewer when they hold much. */
  pull_sheet_cursor(_rows: typeof mostRows): Uint8Array<ArrayBuffer> {
    const { units } = this;
    if (!units || this.hasFinished) throw new Error("No sheet is being read");
    return this.call("sheet", () => {
      const { value: unit } = units.next();
      // A generator that has thrown is over, so pulling again after a failure ends here instead of
      // going on with the sheet.
      if (!unit) throw new Error("The sheet has no further piece");
      this.hasFinished = unit.kind === "finished";
      const record = encodeRecord(unit);
      // Counted once a unit is encoded. The limit on JSON is therefore checked against units
      // already handed over, not against the rows still being gathered.
      this.jsonBytes += record.length;
      return record;
    });
  }

  sheet_cursor_pull_finished(): boolean {
    return this.hasFinished;
  }

  /**
   * `hasFinished` keeps its value until the next sheet is opened, so the caller can still ask for
   * it afterwards.
   */
  acknowledge_sheet_cursor_terminal(): void {
    this.units = undefined;
  }

  cancel_sheet_cursor(): void {
    this.units = undefined;
  }

  close_sheet_cursor(): void {
    this.units = undefined;
  }

  assert_healthy(): void {
    this.opened();
  }

  extract_image(path: string): Uint8Array<ArrayBuffer> {
    return this.run("image", ({ file }) => file.read(path));
  }

  resource_usage(): Uint8Array<ArrayBuffer> {
    return encodeRecord(this.opened().file.usage);
  }

  sheet_cursor_resource_usage(): Uint8Array<ArrayBuffer> {
    return this.resource_usage();
  }

  free(): void {
    this.workbook = undefined;
    this.units = undefined;
  }

  /** A sheet that is damaged says so itself; the others can still be shown. */
  private *readUnits(sheetIndex: number): Generator<WorksheetUnit> {
    const sheet = this.opened().sheets[sheetIndex];
    if (!sheet) throw new Error(`The workbook has no sheet ${sheetIndex}`);
    try {
      yield* this.readSheet(sheetIndex, sheet.name);
    } catch (failure) {
      // Only damage becomes a last piece with `parseError`; other failures go on to the caller.
      // Rows that were yielded before it remain with the caller.
      if (!isDamage(failure)) throw failure;
      const worksheet = { ...emptyWorksheet, name: sheet.name, parseError: failure.message };
      yield { kind: "finished", worksheet };
    }
  }

  private *readSheet(sheetIndex: number, name: string): Generator<WorksheetUnit> {
    const workbook = this.opened();
    const part = workbook.partOfSheet(workbook.sheets[sheetIndex]!);
    if (part === undefined) throw new Error("The package does not have the sheet");
    const root = workbook.file.readXml(part);
    let measures: WorksheetMeasures = { rows: 0, cells: 0, ownedUtf8Bytes: 0 };
    let rows: SheetRow[] = [];
    let bytes = 0;
    let isCut = false;
    // Throws once a limit is passed. It reads `measures` and `jsonBytes` as they are at the time
    // of the call.
    const check = () => {
      const operation = { operation: "get-worksheet", usage: workbook.file.usage };
      checkWorksheetModelLimits(measures, operation, this.policy);
      checkWorksheetJsonLimit(this.jsonBytes, operation, this.policy);
    };
    try {
      for (const row of readRows(root, workbook.colors)) {
        const added = measureWorksheetRows([row], this.policy);
        measures = addWorksheetMeasures(measures, added, this.policy);
        // Checked before the row is kept, so the row that goes too far is never handed over. If
        // that is row 301 and units were cut by count, two of 128 are out already and the other 44
        // follow after the loop.
        check();
        rows.push(row);
        bytes += added.cells * bytesOfCell + added.ownedUtf8Bytes;
        if (rows.length < mostRows && bytes < mostBytes) continue;
        yield { kind: "rows", rows };
        // A new array, because the old one now belongs to the unit that was yielded.
        rows = [];
        bytes = 0;
      }
    } catch (failure) {
      // What has been read of a sheet that is too large can be shown, and so can the others.
      if (!(failure instanceof OoxmlResourceLimitError)) throw failure;
      isCut = true;
    }
    if (rows.length > 0) yield { kind: "rows", rows };
    // Read for sheets that were cut short as well, so they still end with a finished piece, marked
    // `isCut`.
    const worksheet = readWorksheet(workbook, part, root, name);
    yield { kind: "finished", worksheet: isCut ? { ...worksheet, isCut } : worksheet };
  }

  private opened(): WorkbookFile {
    if (!this.workbook) throw new Error("The workbook is closed");
    return this.workbook;
  }

  /**
   * For work that is done in one go. The operation begins before `read` runs, and a closed
   * workbook throws before either.
   */
  private run<Result>(operation: string, read: (workbook: WorkbookFile) => Result): Result {
    const workbook = this.opened();
    workbook.file.beginOperation();
    return this.call(operation, () => read(workbook));
  }

  private call<Result>(operation: string, run: () => Result): Result {
    const isOpening = operation === "open" || operation === "parse";
    // A function, so that usage is taken when it is asked for. While the package is being opened
    // there is no workbook to ask, and `noResourceUsage` stands in.
    const usage = () => this.workbook?.file.usage ?? noResourceUsage;
    return callArchive({ format: "xlsx", operation, isOpening, usage }, run);
  }
}
