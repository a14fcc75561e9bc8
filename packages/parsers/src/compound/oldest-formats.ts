// Texts and workbooks from before 1993 are no compound files: they begin with a mark of the
// edition that wrote them. They are known here only so that nobody is told they are damaged.

import { OoxmlError } from "@orvane/core/errors/coded-errors";
import { viewOf } from "./byte-view.ts";

const textMarks = new Set([0xa59b, 0xa5db]);
/** What begins a workbook is a record, whose length follows. */
const workbookMarks = new Set([0x0009, 0x0209, 0x0409]);
const recordLengths = new Set([4, 6]);

export function refuseOldest(bytes: Uint8Array): void {
  if (bytes.length < 4) return;
  const view = viewOf(bytes);
  const [mark, length] = [view.getUint16(0, true), view.getUint16(2, true)];
  if (textMarks.has(mark)) throw tooOld("document");
  if (workbookMarks.has(mark) && recordLengths.has(length)) throw tooOld("workbook");
}

export function tooOld(what: "document" | "presentation" | "workbook"): OoxmlError {
  const advice = "Save it in a newer format to see it here.";
  return new OoxmlError("legacy-binary-format", `The ${what} is older than 1997. ${advice}`);
}
