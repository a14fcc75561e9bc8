// A table is stored as a group: a shape for each cell, and lines between them. It becomes a
// table again, as its rows have to grow with their text.

import { type ArtSurroundings, lookMarkup } from "../office-art/art-markup.ts";
import { artProperty } from "../office-art/art-properties.ts";
import type { ArtRect, ArtShape } from "../office-art/art-shapes.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { EMU_PER_UNIT } from "./format-markup.ts";

const IS_TABLE_BIT = 0x1;
const LINE_KIND = 20;
/**
 * DrawingML wants the borders of `a:tcPr` in this order, with the fill behind them.
 */
const sides = ["L", "R", "T", "B"] as const;
type Side = (typeof sides)[number];

/**
 * A member of the group with its place in the grid: rows and columns count from 0, and spans are
 * at least 1.
 */
interface Cell {
  readonly shape: ArtShape;
  readonly row: number;
  readonly column: number;
  readonly rowSpan: number;
  readonly gridSpan: number;
}

/** More rows or columns than these no program writes. */
const MOST_EDGES = 250;

/** An `a:tbl` in a frame of this size; nothing for a group whose members aren't laid as cells. */
export function tableMarkup(
  { group, properties }: ArtShape,
  frame: ShapeFrame,
  sources: ArtSurroundings,
  textOf: (cell: ArtShape) => XmlElement | undefined,
): XmlElement | undefined {
  const flags = properties.number(artProperty.tableSwitches) ?? 0;
  if (!group || !(flags & IS_TABLE_BIT)) return undefined;
  // Members without an anchor have no place in the grid. Lines are then kept apart from the cells,
  // so that a border can't add a row or a column of its own.
  const members = group.shapes.filter(({ childAnchor }) => childAnchor !== undefined);
  const shapes = members.filter(({ kind }) => kind !== LINE_KIND);
  const columns = edgesOf(shapes, "left", "right");
  const rows = edgesOf(shapes, "top", "bottom");
  // This has to come before the cells are placed: each one searches the edges, and the markup
  // below visits every place of the grid. With 250 edges each way that is at most 249 × 249
  // places.
  if (Math.max(columns.length, rows.length) > MOST_EDGES) return undefined;
  const cells = shapes.map((shape) => placeOf(shape, rows, columns));
  // Counts the places that the cells claim. A total above that of the grid means that some
  // overlap; a lower one is fine, as empty places are filled in below.
  const taken = cells.reduce((sum, { rowSpan, gridSpan }) => sum + rowSpan * gridSpan, 0);
  // Cells lie side by side.
  if (taken > (rows.length - 1) * (columns.length - 1)) return undefined;
  const borders = bordersOf(
    members.filter(({ kind }) => kind === LINE_KIND),
    rows,
    columns,
    sources,
  );
  // The lower bound of 1 keeps a group without width or height from dividing by zero.
  const across = frame.width / Math.max(1, group.space.right - group.space.left);
  const down = frame.height / Math.max(1, group.space.bottom - group.space.top);
  // These are told in the units of the slide, not in those of the group.
  const heights = properties.list(artProperty.tableRows, 4).map((row) => row.getInt32(0, true));
  // The distance from one edge to the next, scaled: edges 0 and 50 with a scale of 2 give 100.
  const size = (edges: readonly number[], index: number, scale: number) =>
    Math.round(((edges[index + 1] ?? 0) - (edges[index] ?? 0)) * scale);
  const byPlace = new Map(cells.map((cell) => [`${cell.row} ${cell.column}`, cell]));
  // Filled while the cells are written, row by row and from left to right. That order matters: a
  // cell comes before the places that it covers, so their marks are there when their turn comes.
  const covered = new Map<string, "hMerge" | "vMerge">();
  return element("a:tbl", {}, [
    element(
      "a:tblGrid",
      {},
      columns
        .slice(1)
        .map((_, column) => element("a:gridCol", { w: size(columns, column, across) })),
    ),
    ...rows.slice(1).map((_, row) =>
      element(
        "a:tr",
        { h: Math.max(size(rows, row, down), Math.round((heights[row] ?? 0) * EMU_PER_UNIT)) },
        columns.slice(1).map((_, column) => {
          const cell = byPlace.get(`${row} ${column}`);
          const place = `${row} ${column}`;
          // A place where no cell begins still needs an `a:tc`, or the cells behind it would move
          // to the left. One that no cell covers counts as `vMerge`.
          if (!cell) return element("a:tc", { [covered.get(place) ?? "vMerge"]: true });
          // Here `down` and `across` are steps in the grid, not the scales above. A cell of two by
          // two at 0 0 marks 0 1 and 1 1 as `hMerge` and 1 0 as `vMerge`; the mark on its own
          // place is never read, as the cell is found first.
          for (let down = 0; down < cell.rowSpan; down += 1)
            for (let across = 0; across < cell.gridSpan; across += 1)
              covered.set(`${row + down} ${column + across}`, across > 0 ? "hMerge" : "vMerge");
          return cellMarkup(cell, borders, sources, textOf);
        }),
      ),
    ),
  ]);
}

/** Where cells begin and end, ascending. */
function edgesOf(
  shapes: readonly ArtShape[],
  start: keyof ArtRect,
  end: keyof ArtRect,
): readonly number[] {
  const edges = new Set(
    shapes.flatMap(({ childAnchor }) =>
      childAnchor ? [childAnchor[start], childAnchor[end]] : [],
    ),
  );
  // Without a comparison, numbers would be sorted as text, with 100 before 50.
  return [...edges].sort((one, other) => one - other);
}

/**
 * Turns an anchor into indexes of edges. With columns at 0, 50 and 100, a cell from 0 to 100 has
 * column 0 and a `gridSpan` of 2. Both lists have to be made from the same shapes, as edges are
 * looked up by their exact value.
 */
function placeOf(shape: ArtShape, rows: readonly number[], columns: readonly number[]): Cell {
  const { left = 0, top = 0, right = 0, bottom = 0 } = shape.childAnchor ?? {};
  const [row, column] = [rows.indexOf(top), columns.indexOf(left)];
  return {
    shape,
    row,
    column,
    rowSpan: Math.max(1, rows.indexOf(bottom) - row),
    gridSpan: Math.max(1, columns.indexOf(right) - column),
  };
}

/**
 * Keys are "isUpright edge index": "true 2 0" is the upright line on column edge 2, beside row 0.
 * `cellMarkup` builds the same keys, so the two have to change together.
 */
type Borders = ReadonlyMap<string, XmlElement>;

/** Finds the lines of a table by the edge that they lie on, and by the cell along it. */
function bordersOf(
  lines: readonly ArtShape[],
  rows: readonly number[],
  columns: readonly number[],
  sources: ArtSurroundings,
): Borders {
  const borders = new Map<string, XmlElement>();
  for (const line of lines) {
    const { left = 0, top = 0, right = 0, bottom = 0 } = line.childAnchor ?? {};
    const look = lookMarkup(line, sources).find(({ name }) => name === "a:ln");
    if (!look) continue;
    const isUpright = left === right;
    const [edges, along] = isUpright ? [columns, rows] : [rows, columns];
    // A line that lies on no edge gets -1 here, a key that no cell asks for.
    const edge = edges.indexOf(isUpright ? left : top);
    const [start, end] = isUpright ? [top, bottom] : [left, right];
    along.forEach((place, index) => {
      // One line may serve many cells: from 0 to 100 over edges 0, 50 and 100 it is stored for
      // indexes 0 and 1. The end is left out, as no cell begins there. Of two lines in the same
      // place the later one counts.
      if (place >= start && place < end) borders.set(`${isUpright} ${edge} ${index}`, look);
    });
  }
  return borders;
}

function cellMarkup(
  { shape, row, column, rowSpan, gridSpan }: Cell,
  borders: Borders,
  sources: ArtSurroundings,
  textOf: (cell: ArtShape) => XmlElement | undefined,
): XmlElement {
  // Neighbours share a key, so the line between them becomes the right border of one and the left
  // border of the other. For a merged cell, the line beside its first row or column stands for the
  // whole side.
  const keys: Record<Side, string> = {
    L: `true ${column} ${row}`,
    R: `true ${column + gridSpan} ${row}`,
    T: `false ${row} ${column}`,
    B: `false ${row + rowSpan} ${column}`,
  };
  const text = textOf(shape);
  // In a table the insets, the anchor and the direction of text belong to the cell, so they are
  // taken from the body of the text to `a:tcPr`.
  const frame = text?.children.find(({ name }) => name === "a:bodyPr")?.attributes;
  const fill = lookMarkup(shape, sources).find(({ name }) => /Fill$/.test(name));
  return element(
    "a:tc",
    {
      rowSpan: rowSpan > 1 ? rowSpan : undefined,
      gridSpan: gridSpan > 1 ? gridSpan : undefined,
    },
    [
      text && { ...text, name: "a:txBody" },
      element(
        "a:tcPr",
        {
          marL: frame?.get("lIns"),
          marR: frame?.get("rIns"),
          marT: frame?.get("tIns"),
          marB: frame?.get("bIns"),
          anchor: frame?.get("anchor"),
          vert: frame?.get("vert"),
        },
        [
          ...sides.map((side) => {
            // The look is copied under a new name, not changed, as other cells may use the same
            // one.
            const line = borders.get(keys[side]);
            return line && { ...line, name: `a:ln${side}` };
          }),
          fill,
        ],
      ),
    ],
  );
}
