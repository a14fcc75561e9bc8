/*
 * Turns what a cell holds into the plain value that formulas compute with: texts are cut to
 * MOST_LETTERS, errors are wrapped in an object, and empty cells become null.
 */
import type { CellValue, RichText } from "../models/workbook.ts";
import { MOST_LETTERS, type Value } from "./values.ts";

/** What formulas reckon with. */
export function storedValue(value: CellValue, sharedStrings: readonly RichText[]): Value {
  switch (value.type) {
    case "text":
      return value.text.slice(0, MOST_LETTERS);
    case "shared":
      // An index without an entry in the list counts as an empty text.
      return (sharedStrings[value.si]?.text ?? "").slice(0, MOST_LETTERS);
    case "number":
      return value.number;
    case "boolean":
      return value.boolean;
    case "error":
      return { error: value.error };
    case "empty":
      return null;
  }
}
