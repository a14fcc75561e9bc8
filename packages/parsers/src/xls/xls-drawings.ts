// What lies over the cells: pictures and charts. The shapes of a sheet stand in one tree
// that is cut into records; behind each piece follows the object that its last shape is.

import { joinBytes } from "@orvane/core/join-bytes";
import type {
  AnchorCorner,
  SheetAnchor,
  SheetChart,
  SheetImage,
  Worksheet,
} from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import type { StoredPicture } from "../drawing/drawing-context.ts";
import { artProperty } from "../office-art/art-properties.ts";
import { type ArtRecord, artType, findArtRecord } from "../office-art/art-records.ts";
import { type ArtShape, readArtShapes } from "../office-art/art-shapes.ts";
import { RecordReader, wholeData, type XlsRecord } from "./xls-records.ts";

export interface SheetSurroundings {
  /** Of a column and a row, which count from 0; in EMU. */
  readonly widthOf: (column: number) => number;
  readonly heightOf: (row: number) => number;
  /** By its place in the workbook's list; counts from 1. */
  readonly pictureAt: (index: number) => StoredPicture | undefined;
  /** Of the stream that begins at a place. */
  readonly readChart: (at: number) => SheetChart["chart"] | undefined;
}

const objectKind = { chart: 5 } as const;

export function readDrawings(
  drawing: readonly XlsRecord[],
  objects: readonly XlsRecord[],
  surroundings: SheetSurroundings,
): Pick<Worksheet, "images" | "charts"> {
  const images: SheetImage[] = [];
  const charts: SheetChart[] = [];
  const tree = findArtRecord(joinBytes(drawing.map(wholeData)), artType.drawing);
  const shapes = tree ? readArtShapes(tree).flatMap(withMembers) : [];
  const linked = shapes.filter(({ clientData }) => clientData);
  for (const [index, shape] of linked.entries()) {
    const object = objects[index];
    const anchor = readAnchor(shape.clientAnchor, surroundings);
    if (!object || !anchor) continue;
    const chart = kindOf(object) === objectKind.chart && surroundings.readChart(object.end);
    if (chart) charts.push({ chart, anchor });
    const picture = surroundings.pictureAt(shape.properties.number(artProperty.picture) ?? 0);
    if (picture) images.push({ ...picture, anchor });
  }
  return { images, charts };
}

/** A group comes before its members. */
function withMembers(shape: ArtShape): ArtShape[] {
  return [shape, ...(shape.group?.shapes.flatMap(withMembers) ?? [])];
}

function kindOf(object: XlsRecord): number {
  const reader = new RecordReader(object);
  reader.skip(4);
  return reader.u16();
}

const anchorBytes = 18;
/** Places within a cell are stored in these shares of it. */
const columnShares = 1024;
const rowShares = 256;

function readAnchor(
  record: ArtRecord | undefined,
  { widthOf, heightOf }: SheetSurroundings,
): SheetAnchor | undefined {
  if (!record || record.data.length < anchorBytes) return undefined;
  const view = viewOf(record.data);
  const corner = (at: number): AnchorCorner => {
    const [col, x, row, y] = [0, 2, 4, 6].map((offset) => view.getUint16(at + offset, true));
    return cornerAt(col, x, row, y);
  };
  const cornerAt = (col = 0, x = 0, row = 0, y = 0): AnchorCorner => ({
    ...{ col, colOff: Math.round((widthOf(col) * Math.min(x, columnShares)) / columnShares) },
    ...{ row, rowOff: Math.round((heightOf(row) * Math.min(y, rowShares)) / rowShares) },
  });
  return { from: corner(2), to: corner(10) };
}
