// What lies over the cells, as the drawing that a newer workbook has. The shapes of a sheet
// stand in one tree that is cut into records; behind each piece follows the object that its
// last shape is, and then its text.

import { joinBytes } from "@orvane/core/join-bytes";
import type { AnchorCorner, SheetAnchor } from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { artProperty } from "../office-art/art-properties.ts";
import { type ArtRecord, artType, findArtRecord } from "../office-art/art-records.ts";
import { type ArtShape, readArtShapes } from "../office-art/art-shapes.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { type Relationship, Relationships } from "../package/office-package.ts";
import type { DrawingScope } from "../pptx/slide-scope.ts";
import { readSheetDrawing, twoCellAnchor } from "../xlsx/sheet-drawings.ts";
import type { SheetObjects } from "../xlsx/worksheet-units.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type DrawnObject, readDrawnObject } from "./drawn-objects.ts";
import { readDrawnText } from "./drawn-text.ts";
import { MadeParts } from "./made-parts.ts";
import { olderShapeMarkup } from "./older-shapes.ts";
import {
  olderMarkup,
  type ShapeParts,
  type ShapeSurroundings,
  shapeLinkId,
  sheetShapeMarkup,
} from "./sheet-shapes.ts";
import { readTarget } from "./xls-links.ts";
import { RecordReader, wholeData, type XlsRecord } from "./xls-records.ts";

/**
 * Rebuilds the drawing of a sheet as markup of a newer workbook and lets the reader for those make
 * the objects. Newer sheets bring a tree of shapes, to which objects and texts are matched by
 * order; in older ones each object holds its own anchor. Both ways meet in one step that wraps the
 * anchors in a made-up part, with charts and links as its relationships. The sizes of columns and
 * rows turn stored corners into offsets and frames.
 */
export interface SheetSurroundings extends ShapeSurroundings {
  /** The size of a column and of a row in EMU. Both count from 0. */
  readonly widthOf: (column: number) => number;
  readonly heightOf: (row: number) => number;
  readonly context: DrawingContext;
  /** Reads the chart whose stream begins at a place. */
  readonly readChart: (at: number) => ReturnType<DrawingScope["readChart"]>;
}

/** The records stand in the order in which the sheet stores them. */
export interface DrawingRecords {
  readonly drawing: readonly XlsRecord[];
  readonly objects: readonly XlsRecord[];
  readonly texts: readonly XlsRecord[];
}

interface DrawnShapes {
  readonly shapes: readonly ArtShape[];
  /** With the members of groups. */
  readonly all: readonly ArtShape[];
  readonly parts: ShapeParts;
}

/** Finds the object that each shape is, and its text. */
export function readDrawnShapes(
  { drawing, objects, texts }: DrawingRecords,
  surroundings: ShapeSurroundings,
): DrawnShapes {
  // The pieces are joined before anything is parsed, because the tree is cut without regard to
  // where its records end.
  const tree = findArtRecord(joinBytes(drawing.map(wholeData)), artType.drawing);
  const shapes = tree ? readArtShapes(tree) : [];
  // Members of groups have objects and texts too, so they must be in the list before it is paired.
  const all = shapes.flatMap(withMembers);
  const parts = {
    ...surroundings,
    objects: pairedWith(
      all.filter(({ clientData }) => clientData),
      objects.map(readDrawnObject),
    ),
    texts: pairedWith(
      all.filter(({ text }) => text),
      texts.map((record) => readDrawnText(record, surroundings.fontOf)),
    ),
  };
  return { shapes, all, parts };
}

export function readDrawings(
  records: DrawingRecords,
  surroundings: SheetSurroundings,
): SheetObjects {
  const { shapes, all, parts } = readDrawnShapes(records, surroundings);
  const size = sizeMeter(surroundings);
  // A shape without a readable anchor gives undefined here. Links are gathered from members of
  // groups as well, charts from all paired objects.
  return readMarkup(
    shapes.map((shape) => {
      const anchor = readAnchor(shape.clientAnchor, surroundings);
      return anchor && twoCellAnchor(anchor, sheetShapeMarkup(shape, size(anchor), parts));
    }),
    [...chartLinks([...parts.objects.values()]), ...shapeLinks(all)],
    surroundings,
  );
}

function pairedWith<Value>(shapes: readonly ArtShape[], values: readonly (Value | undefined)[]) {
  return new Map(
    shapes.flatMap((shape, index) => {
      // Pairs by position alone. A value that could not be read leaves its shape out but keeps its
      // place, so that later pairs do not shift.
      const value = values[index];
      return value === undefined ? [] : [[shape, value] as const];
    }),
  );
}

function withMembers(shape: ArtShape): readonly ArtShape[] {
  // The group comes before its members, at any depth; the pairing relies on this order.
  return [shape, ...(shape.group?.shapes.flatMap(withMembers) ?? [])];
}

export const OLDER_ANCHOR_AT = 10;

/** Before there were trees of shapes, each object told itself where it stands. */
export function readOlderDrawings(
  objects: readonly XlsRecord[],
  surroundings: SheetSurroundings,
): SheetObjects {
  const size = sizeMeter(surroundings);
  // Both corners take 16 bytes from byte 10 on, so shorter records are left out before their
  // anchor is read.
  const placed = objects
    .filter(({ data }) => data.length >= OLDER_ANCHOR_AT + 16)
    .map((record) => ({ record, object: readDrawnObject(record) }));
  return readMarkup(
    placed.map(({ record, object }) => {
      const anchor = anchorAt(viewOf(record.data), OLDER_ANCHOR_AT, surroundings);
      const frame = size(anchor);
      // The general markup is tried first; the older shape is read from the record only if that
      // gives nothing.
      const content = olderMarkup(object, frame) ?? olderShapeMarkup(record, frame, surroundings);
      return content && twoCellAnchor(anchor, content);
    }),
    chartLinks(placed.map(({ object }) => object)),
    surroundings,
  );
}

const drawingPart = "xl/drawing";

function readMarkup(
  anchors: readonly (XmlElement | undefined)[],
  links: readonly Relationship[],
  { context, readChart }: SheetSurroundings,
): SheetObjects {
  const root = element("p:wsDr", {}, anchors);
  return readSheetDrawing({
    file: new MadeParts(new Map([[drawingPart, root]]), new Relationships(links)),
    part: drawingPart,
    context,
    // The name of a chart part is the number that its relationship was given, so it is turned back
    // into a place in the stream.
    readChart: (chart) => (chart === undefined ? undefined : readChart(Number(chart))),
  });
}

function chartLinks(objects: readonly DrawnObject[]): Relationship[] {
  // Made for each object, chart or not. The place where its record ends serves as id and as part,
  // since a chart's stream begins there.
  return objects.map(({ end }) => ({ id: String(end), kind: "chart", part: String(end) }));
}

function shapeLinks(shapes: readonly ArtShape[]): Relationship[] {
  return shapes.flatMap((shape) => {
    const data = shape.properties.content(artProperty.link);
    const target = data && readTarget(new RecordReader({ data, rest: [] }));
    if (!target) return [];
    // A place in the workbook is written as a fragment: Sheet2!A1 becomes #Sheet2!A1.
    const external = target.kind === "external" ? target.url : `#${target.ref}`;
    return [{ id: shapeLinkId(shape), kind: "hyperlink", external }];
  });
}

/** Measures what lies between both corners. Where it stands is left to the anchor. */
function sizeMeter({ widthOf, heightOf }: SheetSurroundings): (anchor: SheetAnchor) => ShapeFrame {
  const [columnAt, rowAt] = [startsOf(widthOf), startsOf(heightOf)];
  // An anchor without a second corner measures 0 by 0.
  return ({ from, to = from }) => {
    // With columns 100 wide, from column 1 plus 20 to column 3 plus 10 makes 300 + 10 - 100 - 20 =
    // 190.
    const width = columnAt(to.col) + to.colOff - columnAt(from.col) - from.colOff;
    const height = rowAt(to.row) + to.rowOff - rowAt(from.row) - from.rowOff;
    // Corners in the wrong order would give a negative size, which becomes 0.
    return { left: 0, top: 0, width: Math.max(0, width), height: Math.max(0, height) };
  };
}

/** Summed up once for all objects. */
function startsOf(sizeOf: (index: number) => number): (index: number) => number {
  // Entry n is the sum of all sizes before n: sizes 10 and 20 give 0, 10, 30. The list grows only
  // as far as an index asks, and later calls reuse it.
  const starts = [0];
  return (index) => {
    while (starts.length <= index) {
      const last = starts.length - 1;
      starts.push(starts[last]! + sizeOf(last));
    }
    return starts[index]!;
  };
}

/**
 * Two bytes that are skipped, then two corners of 8 bytes each.
 */
const ANCHOR_BYTES = 18;
/** Places within a cell are stored in these shares of it. */
const COLUMN_SHARES = 1024;
const ROW_SHARES = 256;

function readAnchor(
  record: ArtRecord | undefined,
  surroundings: SheetSurroundings,
): SheetAnchor | undefined {
  if (!record || record.data.length < ANCHOR_BYTES) return undefined;
  return anchorAt(viewOf(record.data), 2, surroundings);
}

/** Reads both corners of an anchor. */
function anchorAt(
  view: DataView,
  start: number,
  { widthOf, heightOf }: SheetSurroundings,
): SheetAnchor {
  const corner = (at: number): AnchorCorner => {
    // A corner is four little-endian numbers of 16 bits: column, share of it, row, share of it.
    const [col = 0, x = 0, row = 0, y = 0] = [0, 2, 4, 6].map((offset) =>
      view.getUint16(at + offset, true),
    );
    // A share of 512 in a column 640,000 wide gives 320,000. Larger shares than the whole are cut
    // to it, so an offset never leaves its cell.
    return {
      col,
      colOff: Math.round((widthOf(col) * Math.min(x, COLUMN_SHARES)) / COLUMN_SHARES),
      row,
      rowOff: Math.round((heightOf(row) * Math.min(y, ROW_SHARES)) / ROW_SHARES),
    };
  };
  return { from: corner(start), to: corner(start + 8) };
}
