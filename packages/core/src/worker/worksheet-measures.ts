// How large a worksheet is, and the error that says which of its limits it passes.

import { OoxmlResourceLimitError } from "../errors/coded-errors.ts";
import {
  noResourceUsage,
  type ResourceLimitDetails,
  type ResourceUsage,
  resourceLimitMessage,
} from "../errors/resource-limit-record.ts";
import { utf8ByteLength } from "../text/text-measures.ts";
import { measureJsonValue, saturatingAdd } from "./json-size.ts";
import { defaultWorksheetPolicy, type WorksheetPolicy } from "./worksheet-policy.ts";

export interface MeasuredRow {
  readonly cells: readonly { readonly value: unknown; readonly formula?: string }[];
}

export interface WorksheetMeasures {
  readonly rows: number;
  readonly cells: number;
  /** What the texts in the cells' values and their formulas take. */
  readonly ownedUtf8Bytes: number;
}

export function measureWorksheetRows(
  rows: readonly MeasuredRow[],
  { worksheet }: WorksheetPolicy = defaultWorksheetPolicy,
): WorksheetMeasures {
  const { maxCells, maxOwnedUtf8Bytes } = worksheet;
  let cells = 0;
  for (const row of rows) cells = saturatingAdd(cells, row.cells.length, maxCells);
  let ownedUtf8Bytes = 0;
  const own = (bytes: number) => {
    ownedUtf8Bytes = saturatingAdd(ownedUtf8Bytes, bytes, maxOwnedUtf8Bytes);
  };
  for (const row of rows) {
    for (const { value, formula } of row.cells) {
      own(measureJsonValue(value, maxOwnedUtf8Bytes).stringValueUtf8Bytes);
      if (formula !== undefined) own(utf8ByteLength(formula, maxOwnedUtf8Bytes));
    }
    if (ownedUtf8Bytes > maxOwnedUtf8Bytes) break;
  }
  return { rows: rows.length, cells, ownedUtf8Bytes };
}

export function addWorksheetMeasures(
  one: WorksheetMeasures,
  other: WorksheetMeasures,
  { worksheet }: WorksheetPolicy = defaultWorksheetPolicy,
): WorksheetMeasures {
  return {
    rows: saturatingAdd(one.rows, other.rows, worksheet.maxRows),
    cells: saturatingAdd(one.cells, other.cells, worksheet.maxCells),
    ownedUtf8Bytes: saturatingAdd(
      one.ownedUtf8Bytes,
      other.ownedUtf8Bytes,
      worksheet.maxOwnedUtf8Bytes,
    ),
  };
}

export interface WorksheetOperation {
  readonly operation: string;
  readonly part?: string;
  readonly usage?: ResourceUsage;
}

export interface PassedWorksheetLimit extends WorksheetOperation {
  readonly resource: string;
  readonly metric: string;
  readonly limit: number;
  readonly observed: number;
  /** Every limit can be raised by the caller, but for that of delimited text. */
  readonly configurable?: boolean;
}

export function worksheetLimitError(passed: PassedWorksheetLimit): OoxmlResourceLimitError {
  const { operation, part, resource, metric, limit, observed, usage = noResourceUsage } = passed;
  const isDelimitedText = resource === "delimited-text-source";
  const configurable = passed.configurable ?? !isDelimitedText;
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
      configurable,
      scalable: !configurable && isDelimitedText,
      usage,
    },
  });
  // People read the whole number; the record says no more than that the limit was passed.
  return new OoxmlResourceLimitError(
    resourceLimitMessage(details(observed)),
    details(Math.min(observed, limit + 1)),
  );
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

export function checkWorksheetJsonLimit(
  jsonBytes: number,
  operation: WorksheetOperation,
  { worksheet }: WorksheetPolicy = defaultWorksheetPolicy,
): void {
  check(operation, "worksheet-json", "bytes", jsonBytes, worksheet.maxJsonBytes);
}

function check(
  operation: WorksheetOperation,
  resource: string,
  metric: string,
  observed: number,
  limit: number,
): void {
  if (observed > limit) {
    throw worksheetLimitError({ ...operation, resource, metric, limit, observed });
  }
}
