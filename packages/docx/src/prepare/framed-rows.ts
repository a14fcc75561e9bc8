// Frames that are laid out as floating tables. Rows that begin with a framed paragraph stand
// where the frame does, with the text around them; successive rows in equal frames are one
// table. A frame whose lines run down or up the page is a table of one cell.

import type { Block } from "@orvane/core/models/word-document";
import type { Table, TablePosition, TableRow } from "@orvane/core/models/word-tables";
import type { FramePr, Paragraph } from "@orvane/core/models/word-text";
import { frameKey } from "./frame-groups.ts";

export function splitFramedRows(whole: Table): readonly Table[] {
  if (whole.tblpPr || !whole.rows.some(frameOf)) return [whole];
  const parts: { readonly frame?: FramePr | undefined; readonly rows: TableRow[] }[] = [];
  for (const row of whole.rows) {
    const frame = frameOf(row);
    const last = parts.at(-1);
    if (last && keyOf(last.frame) === keyOf(frame)) last.rows.push(row);
    else parts.push({ frame, rows: [row] });
  }
  return parts.map(({ frame, rows }): Table => {
    if (!frame) return { ...whole, rows };
    const { jc: _aligned, tblInd: _indented, ...table } = whole;
    return {
      ...table,
      rows: rows.map(withoutFrame),
      tblpPr: positionOf(frame),
      // Frames never cover each other.
      overlap: "never",
    };
  });
}

/** Text on its side, with the next paragraphs of its frame. Undefined for all other blocks. */
export function turnedFrame(
  blocks: readonly Block[],
  start: number,
): { readonly table: Table; readonly end: number } | undefined {
  const frame = turnedFrameOf(blocks[start]);
  if (!frame) return undefined;
  const key = frameKey(frame);
  const content: Paragraph[] = [];
  for (let block = blocks[start]; block?.type === "paragraph"; ) {
    if (keyOf(turnedFrameOf(block)) !== key) break;
    const { framePr: _turned, ...paragraph } = block;
    content.push(paragraph);
    block = blocks[start + content.length];
  }
  const { w, h, hRule, textDirection } = frame;
  const cell = { content, textDirection, widthPt: w };
  const height = h === undefined ? {} : { height: h, heightRule: hRule ?? "atLeast" };
  const table: Table = {
    type: "table",
    rows: [{ cells: [cell], ...height }],
    colWidths: [w ?? 0],
    layout: w === undefined ? "autofit" : "fixed",
    cellMarginTop: 0,
    cellMarginRight: 0,
    cellMarginBottom: 0,
    cellMarginLeft: 0,
    tblpPr: positionOf(frame),
    overlap: "never",
  };
  return { table, end: start + content.length };
}

function turnedFrameOf(block: Block | undefined): FramePr | undefined {
  const frame = block?.type === "paragraph" ? block.framePr : undefined;
  return frame?.textDirection && frame;
}

function frameOf({ cells }: TableRow): FramePr | undefined {
  const first = cells[0]?.content[0];
  const frame = first?.type === "paragraph" ? first.framePr : undefined;
  return frame?.dropCap === "none" ? frame : undefined;
}

function keyOf(frame: FramePr | undefined): string {
  return frame ? frameKey(frame) : "";
}

/** What stood in the frame stands in its table now. */
function withoutFrame(row: TableRow): TableRow {
  const key = keyOf(frameOf(row));
  const cells = row.cells.map((cell) => ({
    ...cell,
    content: cell.content.map((block) => {
      if (block.type !== "paragraph" || keyOf(block.framePr) !== key) return block;
      const { framePr: _own, ...paragraph } = block;
      return paragraph;
    }),
  }));
  return { ...row, cells };
}

function positionOf({ hAnchor, vAnchor, ...frame }: FramePr): TablePosition {
  const { x, y, xAlign, yAlign, wrap, hSpace = 0, vSpace = 0 } = frame;
  return {
    horzAnchor: hAnchor,
    vertAnchor: vAnchor,
    xPt: x,
    yPt: y,
    xAlign,
    yAlign,
    leftFromTextPt: hSpace,
    rightFromTextPt: hSpace,
    topFromTextPt: vSpace,
    bottomFromTextPt: vSpace,
    ...((wrap === "none" || wrap === "notBeside") && { standsAlone: true }),
  };
}
