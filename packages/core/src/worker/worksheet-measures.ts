// How large a worksheet is, and the error that says which of its limits it passes.

import { OoxmlResourceLimitError } from "../errors/coded-errors.ts";
import {
  noResourceUsage,
  type ResourceLimitDetails,
  type ResourceUsage,
  resourceLimitMessage,
} from "../errors/resource-limit-record.ts";
import { measureJsonValue, saturatingAdd } from "./json-size.ts";
import { defaultWorksheetPolicy, type WorksheetPolicy } from "./worksheet-policy.ts";

/**
 * Beyond the number of cells nothing is read by name: a row is measured whole, so further strings
 * in it would count as well.
 */
export interface MeasuredRow {
  readonly cells: readonly { readonly value: unknown; readonly formula?: string }[];
}

/**
 * Apart from the rows, which are counted in full, a measured size that passes its limit is one
 * more than the limit and not the true size.
 */
export interface WorksheetMeasures {
  readonly rows: number;
  readonly cells: number;
  /** What the texts in the cells' values and their formulas take. */
  readonly ownedUtf8Bytes: number;
  /**
   * The rows' own JSON added up, without the brackets and commas of a list around them.
   */
  readonly jsonBytes: number;
}

/** Rows have no other texts than those of their values and formulas: one walk finds both sizes. */
export function measureWorksheetRows(
  rows: readonly MeasuredRow[],
  { worksheet }: WorksheetPolicy = defaultWorksheetPolicy,
): WorksheetMeasures {
  const { maxCells, maxOwnedUtf8Bytes, maxJsonBytes } = worksheet;
  // One walk serves two limits, so it may stop no earlier than the larger one. By default that is
  // 64 MiB, though texts may take 32.
  const limit = Math.max(maxOwnedUtf8Bytes, maxJsonBytes);
  let [cells, ownedUtf8Bytes, jsonBytes] = [0, 0, 0];
  // Cells are counted in a loop of their own, because the next one may end early and would leave
  // their number too low.
  for (const row of rows) cells = saturatingAdd(cells, row.cells.length, maxCells);
  for (const row of rows) {
    const size = measureJsonValue(row, limit);
    ownedUtf8Bytes = saturatingAdd(ownedUtf8Bytes, size.stringValueUtf8Bytes, maxOwnedUtf8Bytes);
    jsonBytes = saturatingAdd(jsonBytes, size.jsonBytes, maxJsonBytes);
    // The texts have passed their limit and the model check will fail. From here on jsonBytes
    // covers just the rows seen so far.
    if (ownedUtf8Bytes > maxOwnedUtf8Bytes) break;
  }
  return { rows: rows.length, cells, ownedUtf8Bytes, jsonBytes };
}

/**
 * Joins the sizes of two parts. Sums stop one above their limits, so a limit that is passed stays
 * passed.
 */
export function addWorksheetMeasures(
  one: WorksheetMeasures,
  other: WorksheetMeasures,
  { worksheet }: WorksheetPolicy = defaultWorksheetPolicy,
): WorksheetMeasures {
  const { maxRows, maxCells, maxOwnedUtf8Bytes, maxJsonBytes } = worksheet;
  return {
    rows: saturatingAdd(one.rows, other.rows, maxRows),
    cells: saturatingAdd(one.cells, other.cells, maxCells),
    ownedUtf8Bytes: saturatingAdd(one.ownedUtf8Bytes, other.ownedUtf8Bytes, maxOwnedUtf8Bytes),
    jsonBytes: saturatingAdd(one.jsonBytes, other.jsonBytes, maxJsonBytes),
  };
}

/**
 * What an error tells about its circumstances. Without a part the record has no such key, and
 * without usage it says noResourceUsage.
 */
export interface WorksheetOperation {
  readonly operation: string;
  readonly part?: string;
  readonly usage?: ResourceUsage;
}

/** Fails with the first limit that is passed. */
export function checkWorksheetModelLimits(
  { rows, cells, ownedUtf8Bytes }: WorksheetMeasures,
  operation: WorksheetOperation,
  { worksheet }: WorksheetPolicy = defaultWorksheetPolicy,
): void {
  check(operation, "worksheet-model", "rows", rows, worksheet.maxRows);
  check(operation, "worksheet-model", "cells", cells, worksheet.maxCells);
  check(
    operation,
    "worksheet-cell-content",
    "owned-utf8-bytes",
    ownedUtf8Bytes,
    worksheet.maxOwnedUtf8Bytes,
  );
}

/**
 * Kept apart from the model's limits, which do not look at jsonBytes.
 */
export function checkWorksheetJsonLimit(
  jsonBytes: number,
  operation: WorksheetOperation,
  { worksheet }: WorksheetPolicy = defaultWorksheetPolicy,
): void {
  check(operation, "worksheet-json", "bytes", jsonBytes, worksheet.maxJsonBytes);
}

function check(
  { operation, part, usage = noResourceUsage }: WorksheetOperation,
  resource: string,
  metric: string,
  observed: number,
  limit: number,
): void {
  // A size equal to its limit still passes.
  if (observed <= limit) return;
  // Built twice for one error: for the message with the size as it was given, and for the record
  // with the limit plus one.
  const details = (seen: number): ResourceLimitDetails => ({
    stage: resource === "worksheet-json" ? "serialization" : "parsing",
    violation: {
      format: "xlsx",
      operation,
      resource,
      metric,
      ...(part !== undefined && { part }),
      limit,
      observed: seen,
      configurable: true,
      scalable: false,
      usage,
    },
  });
  // People read the whole number; the record says no more than that the limit was passed.
  throw new OoxmlResourceLimitError(resourceLimitMessage(details(observed)), details(limit + 1));
}
