// Lines, polygons and curves of an enhanced metafile. Their points take 16 or 32 bits a
// number. A record may promise more points than it holds: what is there is drawn.

import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import type { DeviceContext } from "../device-context.ts";
import type { Coordinates } from "../outline.ts";
import type { RecordCursor } from "../record-cursor.ts";
import {
  drawAngleArc,
  drawCurves,
  drawCurvesTo,
  drawFigures,
  drawLines,
  drawLinesTo,
  drawMixedFigures,
  drawPolygon,
} from "../shapes.ts";
import { BOUNDS_BYTES, type EmfHandler, type EmfHandlers } from "./handlers.ts";

/**
 * The limits hold for one record, not for the whole file.
 */
const MOST_POINTS = 1_048_576;
const MOST_POINTS_OF_FIGURES = 2_097_152;
const MOST_FIGURES = 65_536;

type Bits = 16 | 32;
type DrawPoints = (dc: DeviceContext, points: Coordinates) => void;

export const shapeRecords: EmfHandlers = {
  POLYBEZIER: withPoints(drawCurves, 32),
  POLYBEZIER16: withPoints(drawCurves, 16),
  POLYGON: withPoints(drawPolygon, 32),
  POLYGON16: withPoints(drawPolygon, 16),
  POLYLINE: withPoints(drawLines, 32),
  POLYLINE16: withPoints(drawLines, 16),
  POLYBEZIERTO: withPoints(drawCurvesTo, 32),
  POLYBEZIERTO16: withPoints(drawCurvesTo, 16),
  POLYLINETO: withPoints(drawLinesTo, 32),
  POLYLINETO16: withPoints(drawLinesTo, 16),
  POLYPOLYLINE: withFigures("line", 32),
  POLYPOLYLINE16: withFigures("line", 16),
  POLYPOLYGON: withFigures("area", 32),
  POLYPOLYGON16: withFigures("area", 16),
  POLYDRAW: polyDraw(32),
  POLYDRAW16: polyDraw(16),
  // This record has no bounds to skip. Arguments are evaluated from left to right, so their order
  // here is the order of the numbers in the record.
  ANGLEARC: (dc, record) => {
    const center = { x: record.i32(), y: record.i32() };
    drawAngleArc(dc, center, record.u32(), record.f32(), record.f32());
  },
};

/** None where a record promises more than the limit, and does not hold it. */
function readPoints(record: RecordCursor, count: number, bits: Bits, most: number): Coordinates {
  if (count <= most) return record.points(count, bits);
  // A point is two numbers, so count points take count * bits / 4 bytes; multiplying the other
  // side avoids the fraction. 2,000,000 points of 16 bits need 8,000,000 bytes: with fewer left
  // the result is empty, otherwise the limit error follows.
  if (record.remaining * 4 < count * bits) return [];
  throw new OoxmlDecodedImageLimitError("metafile-record-points", most, count);
}

function withPoints(draw: DrawPoints, bits: Bits): EmfHandler {
  return (dc, record) => {
    record.skip(BOUNDS_BYTES);
    draw(dc, readPoints(record, record.u32(), bits, MOST_POINTS));
  };
}

/** Records whose numbers do not add up are passed over. */
function withFigures(form: "line" | "area", bits: Bits): EmfHandler {
  return (dc, record) => {
    record.skip(BOUNDS_BYTES);
    const [figures, total] = [record.u32(), record.u32()];
    // Each figure has a count of 4 bytes. This is checked before the counts are read, so a huge
    // number of figures cannot ask for a huge list.
    if (figures * 4 > record.remaining) return;
    const counts = record.numbers(figures, 32);
    let sum = 0;
    // Counts are summed as unsigned: 5 and -1 do not pass for a total of 4, because -1 counts as
    // 4294967295.
    for (const count of counts) sum += count >>> 0;
    if (sum !== total) return;
    const points = readPoints(record, total, bits, MOST_POINTS_OF_FIGURES);
    // Reached only when the counts add up and the points are read, so a record beyond both limits
    // fails with the one for points.
    if (figures > MOST_FIGURES) {
      throw new OoxmlDecodedImageLimitError("metafile-record-polygons", MOST_FIGURES, figures);
    }
    drawFigures(dc, form, points, counts);
  };
}

function polyDraw(bits: Bits): EmfHandler {
  return (dc, record) => {
    record.skip(BOUNDS_BYTES);
    const points = readPoints(record, record.u32(), bits, MOST_POINTS);
    // One byte for each point stands behind the points. Coordinates are a flat list of x and y, so
    // 6 numbers are 3 points and ask for 3 bytes.
    drawMixedFigures(dc, points, record.bytes(points.length / 2));
  };
}
