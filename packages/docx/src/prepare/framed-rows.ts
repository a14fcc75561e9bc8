// Rows that begin with a framed paragraph stand where the frame does, with the text around
// them. Successive rows in equal frames are one floating table.

import type { Table, TablePosition, TableRow } from "@orvane/core/models/word-tables";
import type { FramePr } from "@orvane/core/models/word-text";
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
    ...(x !== undefined && { xPt: x }),
    ...(y !== undefined && { yPt: y }),
    ...(xAlign && { xAlign }),
    ...(yAlign && { yAlign }),
    leftFromTextPt: hSpace,
    rightFromTextPt: hSpace,
    topFromTextPt: vSpace,
    bottomFromTextPt: vSpace,
    ...((wrap === "none" || wrap === "notBeside") && { standsAlone: true }),
  };
}
