// A sheet leaves in units: some rows at a time, and at the end the sheet around them. One
// that passes its limits ends there; what has been read of it can be shown, and so can the
// other sheets.

import { OoxmlResourceLimitError } from "@orvane/core/errors/coded-errors";
import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { SheetRow, Worksheet, WorksheetUnit } from "@orvane/core/models/workbook";
import { measureJsonValue } from "@orvane/core/worker/json-size";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import {
  addWorksheetMeasures,
  checkWorksheetJsonLimit,
  checkWorksheetModelLimits,
  measureWorksheetRows,
  type WorksheetMeasures,
} from "@orvane/core/worker/worksheet-measures";
import { defaultWorksheetPolicy, type WorksheetPolicy } from "@orvane/core/worker/worksheet-policy";
import { isDamage } from "../source/coded-failure.ts";

export interface WorkbookLimits extends ResourcePolicy {
  readonly worksheets?: WorksheetPolicy;
}

/** Of one unit, whose size is estimated. */
const mostRows = 128;
const mostBytes = 1024 * 1024;
const bytesOfCell = 64;

export const emptyWorksheet = {
  rows: [],
  colWidths: {},
  /** 64 pixels in the usual font. */
  defaultColWidth: 64 / 7,
  defaultRowHeight: 15,
  mergeCells: [],
  freezeRows: 0,
  freezeCols: 0,
  conditionalFormats: [],
  images: [],
  charts: [],
} as const;

export interface SheetContent {
  readonly rows: Iterable<SheetRow>;
  /** Without its rows; asked for once they are read. */
  readWorksheet(): Worksheet;
}

/** A sheet that is damaged says so itself; the others can still be shown. */
export function* readSheetUnits(
  name: string,
  open: () => SheetContent,
  { worksheets = defaultWorksheetPolicy }: WorkbookLimits,
  usage: () => ResourceUsage,
): Generator<WorksheetUnit> {
  try {
    const content = open();
    const isCut = yield* readRowUnits(content.rows, worksheets, usage);
    const worksheet = content.readWorksheet();
    yield { kind: "finished", worksheet: isCut ? { ...worksheet, isCut } : worksheet };
  } catch (failure) {
    if (!isDamage(failure)) throw failure;
    const worksheet = { ...emptyWorksheet, name, parseError: failure.message };
    yield { kind: "finished", worksheet };
  }
}

/** Answers whether the sheet has more rows than it may have. */
function* readRowUnits(
  all: Iterable<SheetRow>,
  policy: WorksheetPolicy,
  usage: () => ResourceUsage,
): Generator<WorksheetUnit, boolean> {
  let measures: WorksheetMeasures = { rows: 0, cells: 0, ownedUtf8Bytes: 0 };
  let rows: SheetRow[] = [];
  let bytes = 0;
  let jsonBytes = 0;
  let isCut = false;
  try {
    for (const row of all) {
      const added = measureWorksheetRows([row], policy);
      measures = addWorksheetMeasures(measures, added, policy);
      jsonBytes += measureJsonValue(row, policy.worksheet.maxJsonBytes).jsonBytes;
      const operation = { operation: "get-worksheet", usage: usage() };
      checkWorksheetModelLimits(measures, operation, policy);
      checkWorksheetJsonLimit(jsonBytes, operation, policy);
      rows.push(row);
      bytes += added.cells * bytesOfCell + added.ownedUtf8Bytes;
      if (rows.length < mostRows && bytes < mostBytes) continue;
      yield { kind: "rows", rows };
      rows = [];
      bytes = 0;
    }
  } catch (failure) {
    if (!(failure instanceof OoxmlResourceLimitError)) throw failure;
    isCut = true;
  }
  if (rows.length > 0) yield { kind: "rows", rows };
  return isCut;
}
