// The ground of a cell: a colour, a pattern of dots or lines, or colours that run into
// each other. Patterns and gradients are those of drawings, under the names that cells have.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Fill } from "@orvane/core/drawingml/drawing-records";
import { fillBrush } from "@orvane/core/drawingml/fill-brush";
import { entryOf } from "@orvane/core/entry-of";
import type { CellFill } from "@orvane/core/models/workbook";
import type { CellArea } from "../sheet/cell-areas.ts";

const presets: Readonly<Record<string, string>> = {
  darkGray: "pct75",
  mediumGray: "pct50",
  lightGray: "pct25",
  gray125: "pct10",
  gray0625: "pct5",
  darkHorizontal: "dkHorz",
  darkVertical: "dkVert",
  darkDown: "dkDnDiag",
  darkUp: "dkUpDiag",
  darkGrid: "smCheck",
  darkTrellis: "trellis",
  lightHorizontal: "ltHorz",
  lightVertical: "ltVert",
  lightDown: "ltDnDiag",
  lightUp: "ltUpDiag",
  lightGrid: "smGrid",
  lightTrellis: "pct30",
};

export function paintCellFill(context: Context2d, area: CellArea, cellFill: CellFill): void {
  const fill = fillOf(cellFill);
  const { x, y, width, height } = area;
  const brush = fill && fillBrush(fill, context, { rect: { x, y, w: width, h: height } });
  if (!brush) return;
  context.fillStyle = brush;
  context.fillRect(x, y, width, height);
}

function fillOf({ patternType, fgColor, bgColor, gradient }: CellFill): Fill | undefined {
  if (gradient) return gradient;
  if (patternType === "solid") return fgColor ? { fillType: "solid", color: fgColor } : undefined;
  const preset = entryOf(presets, patternType);
  return preset === undefined
    ? undefined
    : { fillType: "pattern", preset, fg: fgColor ?? "000000", bg: bgColor ?? "FFFFFF" };
}
