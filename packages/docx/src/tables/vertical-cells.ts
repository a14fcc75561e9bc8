// Cells whose text stands on its side. Their lines are as long as the row is high, so the
// text is laid out at the shortest length at which its lines fit side by side.

import { type Affine, multiply, rotationAbout, translation } from "@orvane/core/canvas/affine";
import type { Block } from "@orvane/core/models/word-document";
import type { TableCell } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { FlowPart } from "../flow/flow-cursor.ts";
import { type RectPt, unionBounds } from "../text/rects.ts";
import { mostOf } from "./column-limits.ts";

/** "vert" reads downwards, "vert270" upwards. */
export type VerticalMode = "vert" | "vert270" | "eaVert";

const LONGEST_LINE_PT = 1584;
const PRECISION_PT = 0.5;

const modes: ReadonlyMap<TableCell["textDirection"], VerticalMode> = new Map([
  ["tbRl", "vert"],
  ["btLr", "vert270"],
  ["tbRlV", "eaVert"],
]);

/**
 * Every turned cell is laid out several times. One that holds others of its kind stands
 * upright, as nested ones would take longer with every level.
 */
export function verticalModeOf(cell: TableCell): VerticalMode | undefined {
  const mode = modes.get(cell.textDirection);
  return mode && !holdsTurnedCell(cell) ? mode : undefined;
}

function holdsTurnedCell({ content }: TableCell): boolean {
  return content.some(
    (block) =>
      block.type === "table" &&
      block.rows.some(({ cells }) =>
        cells.some((cell) => modes.has(cell.textDirection) || holdsTurnedCell(cell)),
      ),
  );
}

export function layoutVerticalText(
  authoredPt: number,
  isExact: boolean,
  widthPt: number,
  blocks: readonly Block[],
  layoutAt: (lineLengthPt: number) => FlowPart,
): { readonly content: FlowPart; readonly lineLengthPt: number } {
  const fits = ({ heightPt }: FlowPart) => heightPt <= widthPt + 0.01;
  let lineLengthPt = Math.max(1, authoredPt);
  let content = layoutAt(lineLengthPt);
  if (isExact || (authoredPt > 0 && fits(content))) return { content, lineLengthPt };
  const endless = layoutAt(LONGEST_LINE_PT);
  const indentPt = mostOf(blocks, (block) => (block.type === "paragraph" ? indentOf(block) : 0));
  const neededBy = (part: FlowPart) => longestLineOf(part) + indentPt;
  let [lowPt, highPt] = [lineLengthPt, Math.min(LONGEST_LINE_PT, neededBy(endless))];
  content = layoutAt(highPt);
  lineLengthPt = highPt;
  const holdsTable = content.blocks.some(({ kind }) => kind === "table");
  if (holdsTable || !fits(content)) return { content, lineLengthPt };
  while (highPt - lowPt > PRECISION_PT) {
    const middlePt = (lowPt + highPt) / 2;
    const tried = layoutAt(middlePt);
    if (fits(tried) && neededBy(tried) <= middlePt + 0.01) {
      highPt = middlePt;
      content = tried;
      lineLengthPt = middlePt;
    } else lowPt = middlePt;
  }
  return { content, lineLengthPt };
}

function indentOf({ indentLeft = 0, indentRight = 0, indentFirst = 0 }: Paragraph): number {
  return Math.max(0, indentLeft) + Math.max(0, indentRight) + Math.max(0, indentFirst);
}

/** From its first letter to its last: where it begins depends on its alignment. */
function longestLineOf({ blocks }: FlowPart): number {
  const lengthsPt = blocks.flatMap((block) =>
    block.kind === "paragraph"
      ? block.lines
          .filter(({ placements }) => placements.length > 0)
          .map(({ placements }) => unionBounds(placements.map(({ bounds }) => bounds)).widthPt)
      : [block.flowBounds.widthPt],
  );
  return Math.max(1, ...lengthsPt) + 0.01;
}

/** Leads from the lying text to the box that it stands in. */
export function verticalTransform(mode: VerticalMode, box: RectPt): Affine {
  const { xPt, yPt, widthPt, heightPt } = box;
  const turn = rotationAbout({ x: 0, y: 0 }, mode === "vert270" ? -Math.PI / 2 : Math.PI / 2);
  const corner = mode === "vert270" ? [xPt, yPt + heightPt] : [xPt + widthPt, yPt];
  return multiply(translation(corner[0] ?? 0, corner[1] ?? 0), turn);
}
