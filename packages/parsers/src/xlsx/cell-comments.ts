// What people remarked on the cells of a sheet.

import { attribute, child, childrenOf } from "../xml/xml-element.ts";
import { readRichText } from "./rich-text.ts";
import type { WorkbookFile } from "./workbook-file.ts";

export interface CellComment {
  /** As in "B2". */
  readonly cell: string;
  readonly author?: string;
  readonly text: string;
}

/** Talks begin with an explanation for programs that know only single remarks. */
const explanation = /^\[[^\]]*\][\s\S]*?linkid=870924\s*/;

export function readCellComments(workbook: WorkbookFile, sheetPart: string): CellComment[] {
  const { file, colors } = workbook;
  const part = file.relationshipsOf(sheetPart).firstPart("comments");
  if (part === undefined) return [];
  const root = file.readXml(part);
  const authors = childrenOf(child(root, "x:authors"), "x:author").map(({ text }) => text);
  return childrenOf(child(root, "x:commentList"), "x:comment").map((comment) => {
    const written = child(comment, "x:text");
    const author = authors[Number(attribute(comment, "authorId"))];
    return {
      cell: attribute(comment, "ref") ?? "",
      // A talk names its first author by a number.
      ...(author && !author.startsWith("tc=") && { author }),
      text: written ? readRichText(written, colors).text.replace(explanation, "").trim() : "",
    };
  });
}
