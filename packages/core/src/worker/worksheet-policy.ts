// The limits of one worksheet, which a caller may set, and those of the viewer's
// cache of worksheets, which always holds at least one worksheet at its limits.

import { isRecord } from "../errors/record-checks.ts";

export interface WorksheetLimits {
  readonly maxRows: number;
  readonly maxCells: number;
  readonly maxOwnedUtf8Bytes: number;
  readonly maxJsonBytes: number;
}

export interface WorksheetPolicy {
  readonly worksheet: WorksheetLimits;
  readonly cache: WorksheetLimits;
  /**
   * Never less than the default number of cells, 250,000, even when a caller allows a worksheet
   * fewer.
   */
  readonly maxCoordinateIndexEntries: number;
}

export interface WorksheetLimitOptions {
  readonly xlsxWorksheetLimits?: Partial<WorksheetLimits>;
}

const MEBIBYTE = 1024 * 1024;
/** One below the largest safe integer, so that a limit can be passed by one. */
const largestLimit = Number.MAX_SAFE_INTEGER - 1;

const worksheetDefaults: WorksheetLimits = {
  maxRows: 100_000,
  maxCells: 250_000,
  maxOwnedUtf8Bytes: 32 * MEBIBYTE,
  maxJsonBytes: 64 * MEBIBYTE,
};

/**
 * Twice the defaults of one worksheet. A caller's limits can raise the cache above these but not
 * lower it.
 */
const cacheFloors: WorksheetLimits = {
  maxRows: 200_000,
  maxCells: 500_000,
  maxOwnedUtf8Bytes: 64 * MEBIBYTE,
  maxJsonBytes: 128 * MEBIBYTE,
};

/**
 * Made while the module loads, so worksheetDefaults and cacheFloors have to stand above this line.
 * The functions it calls may stand below.
 */
export const defaultWorksheetPolicy: WorksheetPolicy = normalizeWorksheetLimits({});

export function normalizeWorksheetLimits(options: WorksheetLimitOptions): WorksheetPolicy {
  const given: unknown = options.xlsxWorksheetLimits;
  if (given !== undefined && !isRecord(given)) {
    throw new TypeError("xlsxWorksheetLimits must be a non-null, non-array object");
  }
  const worksheet = mapLimits((key) => readLimit(given?.[key], key));
  // A caller's maxRows of 300,000 raises the cache to 300,000 rows as well, while one of 10 leaves
  // it at 200,000. The result is frozen, as are both sets of limits in it.
  return Object.freeze({
    worksheet,
    cache: mapLimits((key) => Math.max(cacheFloors[key], worksheet[key])),
    maxCoordinateIndexEntries: Math.max(worksheetDefaults.maxCells, worksheet.maxCells),
  });
}

function mapLimits(limitOf: (key: keyof WorksheetLimits) => number): WorksheetLimits {
  return Object.freeze({
    maxRows: limitOf("maxRows"),
    maxCells: limitOf("maxCells"),
    maxOwnedUtf8Bytes: limitOf("maxOwnedUtf8Bytes"),
    maxJsonBytes: limitOf("maxJsonBytes"),
  });
}

/**
 * A missing limit takes its default, but null is refused as not being a number.
 */
function readLimit(value: unknown, key: keyof WorksheetLimits): number {
  if (value === undefined) return worksheetDefaults[key];
  if (typeof value !== "number") {
    throw new TypeError(`xlsxWorksheetLimits.${key} must be a number`);
  }
  // The first check also turns away NaN, infinities and fractions. Zero is no way to switch a
  // limit off.
  if (!Number.isSafeInteger(value) || value <= 0 || value > largestLimit) {
    throw new RangeError(
      `xlsxWorksheetLimits.${key} must be a positive safe integer no greater than ${largestLimit}`,
    );
  }
  return value;
}
