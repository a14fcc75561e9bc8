// A sheet leaves in units: first what is around its rows, then some of them at a time, and at
// the end what lies over them. One that passes its limits ends there; what has been read of
// it can be shown, and so can the other sheets.

import { OoxmlResourceLimitError } from "@orvane/core/errors/coded-errors";
import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type {
  BorrowedCells,
  SheetRow,
  Worksheet,
  WorksheetSize,
  WorksheetUnit,
} from "@orvane/core/models/workbook";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import {
  addWorksheetMeasures,
  checkWorksheetJsonLimit,
  checkWorksheetModelLimits,
  measureWorksheetRows,
} from "@orvane/core/worker/worksheet-measures";
import { defaultWorksheetPolicy, type WorksheetPolicy } from "@orvane/core/worker/worksheet-policy";
import { isDamage, isUnreadable, toldFailure } from "../source/coded-failure.ts";
import { emptyWorksheet } from "./sheet-measures.ts";

export interface WorkbookLimits extends ResourcePolicy {
  readonly worksheets?: WorksheetPolicy;
}

/**
 * A unit ends with the row that reaches this size. Each costs both threads some waiting, and
 * holds the page up while it is taken in.
 */
const UNIT_BYTES = 256 * 1024;
/** Somebody waits for the first one, which fills a window at least. */
const FIRST_UNIT_BYTES = 64 * 1024;

export type SheetObjects = Pick<Worksheet, "objects" | "partFailures">;

export interface SheetContent {
  /** The worksheet without its rows and objects. */
  readonly worksheet: Worksheet;
  readonly rows: Iterable<SheetRow>;
  /** Asked for once the rows are read: they may show what stands in them. */
  readObjects(): SheetObjects;
  /** The cells of other sheets that this one's formulas need. */
  borrowCells(): readonly BorrowedCells[];
}

const nothing: WorksheetSize = { rows: 0, cells: 0, ownedUtf8Bytes: 0, jsonBytes: 0 };

/** A sheet that is damaged says so itself; the others can still be shown. */
export function* readSheetUnits(
  { name, part }: { readonly name: string; readonly part?: string | undefined },
  open: () => SheetContent,
  { worksheets = defaultWorksheetPolicy }: WorkbookLimits,
  usage: () => ResourceUsage,
): Generator<WorksheetUnit> {
  try {
    const content = open();
    const { worksheet, rows } = content;
    yield { kind: "begun", worksheet };
    const { size, isCut } = yield* readRowUnits(rows, worksheets, usage);
    const drawn = worksheet.isChart ? content.readObjects() : objectsUnlessBroken(content);
    const added = { ...drawn, borrowed: content.borrowCells(), ...(isCut && { isCut }) };
    yield { kind: "finished", size, added };
  } catch (failure) {
    if (!isDamage(failure)) throw failure;
    yield { kind: "begun", worksheet: { ...emptyWorksheet, name } };
    const parseError = toldFailure(failure.message, part, `The sheet "${name}"`);
    yield { kind: "finished", size: nothing, added: { parseError } };
  }
}

/** Cells can be shown without what lies over them. */
function objectsUnlessBroken(content: SheetContent): SheetObjects {
  try {
    return content.readObjects();
  } catch (failure) {
    if (!isUnreadable(failure)) throw failure;
    return { objects: [], partFailures: [{ message: failure.message }] };
  }
}

interface ReadRows {
  readonly size: WorksheetSize;
  /** The sheet has more of them than it may have. */
  readonly isCut: boolean;
}

function* readRowUnits(
  all: Iterable<SheetRow>,
  policy: WorksheetPolicy,
  usage: () => ResourceUsage,
): Generator<WorksheetUnit, ReadRows> {
  const operation = { operation: "get-worksheet", usage: usage() };
  let size = nothing;
  let rows: SheetRow[] = [];
  let room = FIRST_UNIT_BYTES;
  let isCut = false;
  try {
    for (const row of all) {
      const added = measureWorksheetRows([row], policy);
      const next = addWorksheetMeasures(size, added, policy);
      checkWorksheetModelLimits(next, operation, policy);
      checkWorksheetJsonLimit(next.jsonBytes, operation, policy);
      size = next;
      rows.push(row);
      room -= added.jsonBytes;
      if (room > 0) continue;
      yield { kind: "rows", rows };
      rows = [];
      room = UNIT_BYTES;
    }
  } catch (failure) {
    if (!(failure instanceof OoxmlResourceLimitError)) throw failure;
    isCut = true;
  }
  if (rows.length > 0) yield { kind: "rows", rows };
  return { size, isCut };
}
