// Tables written as text, one row a line.

import { fileExtension } from "../../design/files/names.ts";

export type DelimitedKind = "csv" | "tsv";

export function delimitedKindOf(name: string): DelimitedKind | undefined {
  const extension = fileExtension(name);
  return extension === "csv" || extension === "tsv" ? extension : undefined;
}

export interface DelimitedTable {
  readonly headers: readonly string[];
  readonly rows: readonly (readonly string[])[];
}

/** Every row has as many cells as the widest. */
export function parseDelimitedText(
  text: string,
  delimiter: string,
  maxRows = 2000,
): DelimitedTable {
  const rows = readRows(text.replace(/^\ufeff/, ""), delimiter, maxRows);
  const width = rows.reduce((widest, { length }) => Math.max(widest, length), 0);
  for (const row of rows) while (row.length < width) row.push("");
  const [headers = [], ...data] = rows;
  return { headers, rows: data };
}

/** Quotes count only where a field begins. The header comes on top of `maxRows`. */
function readRows(text: string, delimiter: string, maxRows: number): string[][] {
  const rows: string[][] = [];
  let row: string[] = [];
  let field = "";
  let quoted = false;
  const endRow = () => {
    row.push(field);
    if (row.length > 1 || field !== "") rows.push(row);
    row = [];
    field = "";
  };
  for (let at = 0; at < text.length; at += 1) {
    const character = text.charAt(at);
    if (quoted) {
      if (character !== '"') field += character;
      else if (text.charAt(at + 1) === '"') {
        field += character;
        at += 1;
      } else quoted = false;
    } else if (character === '"' && field === "") quoted = true;
    else if (character === delimiter) {
      row.push(field);
      field = "";
    } else if (character === "\n" || character === "\r") {
      if (character === "\r" && text.charAt(at + 1) === "\n") at += 1;
      endRow();
      if (rows.length > maxRows) return rows;
    } else field += character;
  }
  if (field !== "" || row.length > 0) endRow();
  return rows;
}
