// What lies over the cells: pictures and charts. The shapes of a sheet stand in one tree
// that is cut into records; behind each piece follows the object that its last shape is.

import { joinBytes } from "@orvane/core/join-bytes";
import type {
  AnchorCorner,
  SheetAnchor,
  SheetChart,
  SheetImage,
} from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { readCrop } from "../drawing/fills.ts";
import { type Frame, type Placement, placementIn } from "../drawing/frames.ts";
import { readBlip } from "../drawing/picture-effects.ts";
import { type ArtSurroundings, pictureMarkup } from "../office-art/art-markup.ts";
import { artProperty } from "../office-art/art-properties.ts";
import { type ArtRecord, artType, findArtRecord } from "../office-art/art-records.ts";
import { type ArtRect, type ArtShape, readArtShapes } from "../office-art/art-shapes.ts";
import type { SheetObjects } from "../xlsx/worksheet-units.ts";
import { child } from "../xml/xml-element.ts";
import { RecordReader, wholeData, type XlsRecord } from "./xls-records.ts";

export interface SheetSurroundings extends ArtSurroundings {
  /** Of a column and a row, which count from 0; in EMU. */
  readonly widthOf: (column: number) => number;
  readonly heightOf: (row: number) => number;
  readonly context: DrawingContext;
  /** Of the stream that begins at a place. */
  readonly readChart: (at: number) => SheetChart["chart"] | undefined;
}

const CHART_OBJECT = 5;
const PICTURE_OBJECT = 8;

interface PlacedShape {
  readonly shape: ArtShape;
  readonly anchor: SheetAnchor | undefined;
}

export function readDrawings(
  drawing: readonly XlsRecord[],
  objects: readonly XlsRecord[],
  surroundings: SheetSurroundings,
): SheetObjects {
  const images: SheetImage[] = [];
  const charts: SheetChart[] = [];
  const tree = findArtRecord(joinBytes(drawing.map(wholeData)), artType.drawing);
  const placed = tree ? readArtShapes(tree).flatMap((one) => withMembers(one, surroundings)) : [];
  const linked = placed.filter(({ shape }) => shape.clientData);
  for (const [index, { shape, anchor }] of linked.entries()) {
    const object = objects[index];
    if (!object || !anchor) continue;
    const chart = kindOf(object) === CHART_OBJECT && surroundings.readChart(object.end);
    if (chart) charts.push({ chart, anchor });
    const image = readImage(shape, surroundings);
    if (image) images.push({ ...image, anchor });
  }
  return { images, charts };
}

const OLDER_ANCHOR_AT = 10;

/** Before there were trees of shapes, each object told itself where it stands. */
export function readOlderDrawings(
  objects: readonly XlsRecord[],
  surroundings: SheetSurroundings,
): SheetObjects {
  const images: SheetImage[] = [];
  const charts: SheetChart[] = [];
  for (const object of objects) {
    if (object.data.length < OLDER_ANCHOR_AT + 16) continue;
    const anchor = anchorAt(viewOf(object.data), OLDER_ANCHOR_AT, surroundings);
    const kind = kindOf(object);
    const chart = kind === CHART_OBJECT && surroundings.readChart(object.end);
    if (chart) charts.push({ chart, anchor });
    const picture = kind === PICTURE_OBJECT && surroundings.context.findPicture(String(object.end));
    if (picture) images.push({ ...picture, anchor });
  }
  return { images, charts };
}

function kindOf(object: XlsRecord): number {
  const reader = new RecordReader(object);
  reader.skip(4);
  return reader.u16();
}

function readImage(
  { properties, flipH, flipV }: ArtShape,
  surroundings: SheetSurroundings,
): Omit<SheetImage, "anchor"> | undefined {
  const fill = pictureMarkup("a:blipFill", properties, surroundings);
  const picture = readBlip(child(fill, "a:blip"), surroundings.context);
  if (!picture) return undefined;
  const srcRect = readCrop(fill);
  const rotation = properties.fraction(artProperty.rotation);
  return {
    ...picture,
    ...(srcRect && { srcRect }),
    ...(rotation && { rotation: ((rotation % 360) + 360) % 360 }),
    ...(flipH && { flipH }),
    ...(flipV && { flipV }),
  };
}

/** A group comes before its members, whose places are those within it. */
function withMembers(shape: ArtShape, surroundings: SheetSurroundings): PlacedShape[] {
  const anchor = readAnchor(shape.clientAnchor, surroundings);
  const own = { shape, anchor };
  if (!shape.group || !anchor) return [own];
  return [own, ...membersOf(shape, frameOf(anchor, surroundings), (frame) => frame)];
}

function membersOf({ group }: ArtShape, frame: Frame, outer: Placement): PlacedShape[] {
  if (!group) return [];
  const place = placementIn(frame, frameIn(group.space), outer);
  return group.shapes.flatMap((shape) => {
    const inside = shape.childAnchor && frameIn(shape.childAnchor);
    if (!inside) return [{ shape, anchor: undefined }];
    const { x, y, width, height } = place(inside);
    const from = { col: 0, colOff: Math.round(x), row: 0, rowOff: Math.round(y) };
    const anchor = { from, width: Math.round(width), height: Math.round(height) };
    return [{ shape, anchor }, ...membersOf(shape, inside, place)];
  });
}

function frameIn({ left, top, right, bottom }: ArtRect): Frame {
  const size = { width: Math.max(0, right - left), height: Math.max(0, bottom - top) };
  return { x: left, y: top, ...size, rotation: 0, flipH: false, flipV: false };
}

function frameOf({ from, to = from }: SheetAnchor, surroundings: SheetSurroundings): Frame {
  const { widthOf, heightOf } = surroundings;
  const sum = (count: number, sizeOf: (index: number) => number) => {
    let size = 0;
    for (let index = 0; index < count; index++) size += sizeOf(index);
    return size;
  };
  const [left, right] = [from, to].map(({ col, colOff }) => sum(col, widthOf) + colOff);
  const [top, bottom] = [from, to].map(({ row, rowOff }) => sum(row, heightOf) + rowOff);
  return frameIn({ left: left ?? 0, top: top ?? 0, right: right ?? 0, bottom: bottom ?? 0 });
}

const ANCHOR_BYTES = 18;
/** Places within a cell are stored in these shares of it. */
const COLUMN_SHARES = 1024;
const ROW_SHARES = 256;

function readAnchor(
  record: ArtRecord | undefined,
  surroundings: SheetSurroundings,
): SheetAnchor | undefined {
  if (!record || record.data.length < ANCHOR_BYTES) return undefined;
  const view = viewOf(record.data);
  return anchorAt(view, 2, surroundings);
}

/** Of both corners. */
function anchorAt(
  view: DataView,
  start: number,
  { widthOf, heightOf }: SheetSurroundings,
): SheetAnchor {
  const corner = (at: number): AnchorCorner => {
    const [col = 0, x = 0, row = 0, y = 0] = [0, 2, 4, 6].map((offset) =>
      view.getUint16(at + offset, true),
    );
    return {
      col,
      colOff: Math.round((widthOf(col) * Math.min(x, COLUMN_SHARES)) / COLUMN_SHARES),
      row,
      rowOff: Math.round((heightOf(row) * Math.min(y, ROW_SHARES)) / ROW_SHARES),
    };
  };
  return { from: corner(start), to: corner(start + 8) };
}
