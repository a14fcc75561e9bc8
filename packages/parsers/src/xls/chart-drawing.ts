// What somebody drew on a chart, as the drawing that a newer chart has. Its places are stored
// in the chart's own units, where those of a sheet name cells.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { viewOf } from "../compound/byte-view.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ChartNode, chartType, UNITS_OF_CHART } from "./chart-records.ts";
import { readDrawnObject } from "./drawn-objects.ts";
import { olderShapeMarkup } from "./older-shapes.ts";
import { olderMarkup, type ShapeSurroundings, sheetShapeMarkup } from "./sheet-shapes.ts";
import { OLDER_ANCHOR_AT, readDrawnShapes } from "./xls-drawings.ts";
import { recordType } from "./xls-records.ts";
import type { SheetRecords } from "./xls-sheet.ts";

export function chartDrawing(
  records: SheetRecords,
  nodes: readonly ChartNode[],
  surroundings: ShapeSurroundings,
): XmlElement {
  const size = sizeOfChart(nodes);
  const [drawing = [], objects = [], texts = []] = [
    recordType.drawing,
    recordType.object,
    recordType.drawnText,
  ].map((type) => records.get(type));
  if (drawing.length === 0) {
    return element(
      "c:userShapes",
      {},
      objects.map((record) => {
        // In the older edition, the units stand where a sheet has places within its cells.
        const frame = frameAt(record.data, OLDER_ANCHOR_AT + 2, size);
        if (!frame) return undefined;
        const object = readDrawnObject(record);
        const content = olderMarkup(object, frame) ?? olderShapeMarkup(record, frame, surroundings);
        return content && anchorMarkup(frame, size, content);
      }),
    );
  }
  const { shapes, parts } = readDrawnShapes({ drawing, objects, texts }, surroundings);
  return element(
    "c:userShapes",
    {},
    shapes.map((shape) => {
      const frame = shape.clientAnchor && frameAt(shape.clientAnchor.data, 2, size);
      const content = frame && sheetShapeMarkup(shape, frame, parts);
      return content && anchorMarkup(frame, size, content);
    }),
  );
}

type Size = Pick<ShapeFrame, "width" | "height">;

/** The size that the chart had when it was stored, which tells how long its units are. */
function sizeOfChart(nodes: readonly ChartNode[]): Size {
  const data = nodes.find(({ record }) => record.type === chartType.chart)?.record.data;
  const [width = 0, height = 0] = [8, 12].map((at) =>
    data && data.length >= at + 4 ? (viewOf(data).getInt32(at, true) / 65_536) * EMU_PER_POINT : 0,
  );
  return width > 0 && height > 0 ? { width, height } : { width: 4e6, height: 4e6 };
}

/** Two corners, of which each number takes four bytes. */
function frameAt(data: Uint8Array, start: number, size: Size): ShapeFrame | undefined {
  if (data.length < start + 14) return undefined;
  const view = viewOf(data);
  const [left = 0, top = 0, right = 0, bottom = 0] = [0, 4, 8, 12].map(
    (at) => view.getUint16(start + at, true) / UNITS_OF_CHART,
  );
  return {
    left: left * size.width,
    top: top * size.height,
    width: Math.max(0, right - left) * size.width,
    height: Math.max(0, bottom - top) * size.height,
  };
}

function anchorMarkup(
  { left, top, width, height }: ShapeFrame,
  size: Size,
  content: XmlElement,
): XmlElement {
  const corner = (name: string, x: number, y: number) =>
    element(name, {}, [
      element("p:x", {}, String(x / size.width)),
      element("p:y", {}, String(y / size.height)),
    ]);
  return element("p:relSizeAnchor", {}, [
    corner("p:from", left, top),
    corner("p:to", left + width, top + height),
    content,
  ]);
}
