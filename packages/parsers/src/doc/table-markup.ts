// A table as its rows have been read, told as a `w:tbl`. Rows only know where the edges of
// their own cells lie; the columns of the table are all edges together.

import { countFirst } from "@orvane/core/count-first";
import { getOrMake } from "@orvane/core/get-or-make";
import { element } from "../xml/build-element.ts";
import { attribute, child, numberAttribute, type XmlElement } from "../xml/xml-element.ts";
import type { CellFormat, RowFormat } from "./row-format.ts";
import { deletionMarkup, setting } from "./word-markup.ts";

/**
 * Rows may share one `format` object. Work is saved by that identity, so equal formats in separate
 * objects are planned separately.
 */
export interface StoredRow {
  readonly format: RowFormat;
  /** The blocks of each cell. */
  readonly cells: readonly (readonly XmlElement[])[];
  /** Who deleted it, and when. */
  readonly deletion?: XmlElement["attributes"];
  /** The sign at its end is hidden. */
  readonly isHidden?: boolean;
}

/** Twips; edges that lie closer are one. */
const SAME_EDGE = 8;
/**
 * Bounds the grid. Cells beyond the last edge kept are counted as lying at it.
 */
const MOST_COLUMNS = 1000;

/**
 * Rows are aligned first, since the edges must come from where the cells end up. Each row is then
 * measured against the edges of all rows, and its table settings against those of the first.
 */
export function tableMarkup(stored: readonly StoredRow[], isNested: boolean): XmlElement {
  const rows = alignRows(stored);
  const edges = edgesOf(rows);
  const first = rows[0]?.format;
  const start = first?.cells[0]?.left ?? 0;
  // A first cell that begins at -108 with a left margin of 108 gives an indent of 0. In a nested
  // table the cell's edge counts as it is.
  const indent = start + (isNested ? 0 : leftMarginOf(first));
  const properties = element("w:tblPr", {}, [
    ...(first?.table.values() ?? []),
    element("w:tblInd", { "w:w": indent, "w:type": "dxa" }),
  ]);
  // The edges 0, 300 and 900 make columns of 300 and 600. Because of the `slice`, `index` points
  // at the edge before.
  const columns = edges
    .slice(1)
    .map((edge, index) => element("w:gridCol", { "w:w": edge - (edges[index] ?? 0) }));
  const plans = new Map<RowFormat, RowPlan>();
  const planOf = ({ format, cells }: StoredRow) => {
    const known = plans.get(format);
    // A format can come with another number of cells than last time. The plan is then made anew
    // and takes the place of the older one.
    if (known?.cellCount === cells.length) return known;
    const plan = planRow(format, cells.length, edges, first);
    plans.set(format, plan);
    return plan;
  };
  return element("w:tbl", {}, [
    properties,
    element("w:tblGrid", {}, columns),
    ...rows.map((row) => rowMarkup(row, planOf(row))),
  ]);
}

/** Each row is aligned by itself: a narrow one stands at the right of wider ones, or amid them. */
function alignRows(rows: readonly StoredRow[]): readonly StoredRow[] {
  // The first row speaks for the table; at the left nothing has to move.
  const side = sideOf(rows[0]?.format);
  const share = side === "right" ? 1 : side === "center" ? 0.5 : 0;
  if (share === 0) return rows;
  // A row without cells must not count when the furthest right edge is sought.
  const rightOf = ({ cells }: RowFormat) => cells.at(-1)?.right ?? Number.NEGATIVE_INFINITY;
  const end = rows.reduce((most, { format }) => Math.max(most, rightOf(format)), 0);
  const moved = new Map<RowFormat, RowFormat>();
  const move = (format: RowFormat): RowFormat => {
    // Where the widest row ends at 900, one that ends at 300 moves by 600 at the right and by 300
    // in the center.
    const shift = Math.round((end - rightOf(format)) * share);
    // A row that states another side than the first stays where it is.
    if (format.cells.length === 0 || shift === 0 || sideOf(format) !== side) return format;
    const cells = format.cells.map((cell) => ({
      ...cell,
      left: cell.left + shift,
      right: cell.right + shift,
    }));
    return { ...format, cells };
  };
  // Rows that shared a format share the moved one too, so that they still share a plan later.
  return rows.map((row) => ({
    ...row,
    format: getOrMake(moved, row.format, () => move(row.format)),
  }));
}

function sideOf(format: RowFormat | undefined): string | undefined {
  return attribute(format?.table.get("jc"), "w:val");
}

/** Indents count from the text in the first cell. */
function leftMarginOf(row: RowFormat | undefined): number {
  // The cell's own margin goes before the one that the table states for all its cells.
  const own = row?.cells[0]?.margins.get("left");
  const margin = own ?? child(row?.table.get("tblCellMar"), "w:left");
  return numberAttribute(margin, "w:w") ?? 0;
}

/** What rows of one format share. */
interface RowPlan {
  /**
   * Part of what makes a plan fit, as the same format gives other cells for another count.
   */
  readonly cellCount: number;
  readonly properties: readonly XmlElement[];
  readonly cells: readonly { readonly properties: XmlElement; readonly content: number }[];
}

const noAttributes: ReadonlyMap<string, string> = new Map();

function rowMarkup(
  { cells: contents, deletion, isHidden }: StoredRow,
  { properties, cells }: RowPlan,
): XmlElement {
  const markup = cells.map((cell) => ({
    name: "w:tc",
    attributes: noAttributes,
    children: [cell.properties, ...(contents[cell.content] ?? [])],
    text: "",
  }));
  const marks = [
    ...(deletion ? [deletionMarkup(deletion)] : []),
    ...(isHidden ? [setting("hidden", true)] : []),
  ];
  // The properties belong to the plan and appear in other rows as well, so a marked row gets a
  // copy of its `w:trPr`. There is one to find, as `planRow` makes it even when it is empty.
  const stated =
    marks.length > 0
      ? properties.map((one) =>
          one.name === "w:trPr" ? { ...one, children: [...one.children, ...marks] } : one,
        )
      : properties;
  return element("w:tr", {}, [...stated, ...markup]);
}

function edgesOf(rows: readonly StoredRow[]): readonly number[] {
  const stated = new Set(
    rows.flatMap(({ format }) => format.cells.flatMap(({ left, right }) => [left, right])),
  );
  const edges: number[] = [];
  // Compared with the last edge kept, not with the neighbor: of 0, 5 and 10, the 5 is dropped and
  // the 10 stays. The leftmost of close edges is kept, so `columnAt` still leads from a dropped
  // one back to it.
  for (const edge of [...stated].sort((one, other) => one - other)) {
    if (edge - (edges.at(-1) ?? Number.NEGATIVE_INFINITY) >= SAME_EDGE) edges.push(edge);
  }
  // There is one edge more than there are columns.
  return edges.slice(0, MOST_COLUMNS + 1);
}

function planRow(
  format: RowFormat,
  cellCount: number,
  edges: readonly number[],
  first: RowFormat | undefined,
): RowPlan {
  // The number of the last edge at or before a place. With edges 0, 300 and 900, both 300 and 305
  // give 1; a place before all edges gives 0.
  const columnAt = (place: number) => Math.max(0, countFirst(edges, (edge) => edge <= place) - 1);
  const places = joined(format.cells, cellCount);
  const before = columnAt(places[0]?.left ?? edges[0] ?? 0);
  // With those three edges, a row that ends at 300 leaves 2 - 1 = 1 column behind it.
  const after = edges.length - 1 - columnAt(places.at(-1)?.right ?? edges.at(-1) ?? 0);
  // The table's own properties come from the first row, so a row repeats just those that differ.
  // The settings are kept by their names without the `w:`, hence the `slice`.
  const exceptions = [...format.table.values()].filter(
    (setting) => !isSame(setting, first?.table.get(setting.name.slice(2))),
  );
  return {
    cellCount,
    properties: [
      ...(exceptions.length > 0 ? [element("w:tblPrEx", {}, exceptions)] : []),
      element("w:trPr", {}, [
        ...format.settings.values(),
        ...(before > 0 ? [setting("gridBefore", before)] : []),
        ...(after > 0 ? [setting("gridAfter", after)] : []),
      ]),
    ],
    cells: places.map(({ format: cell, left, right, content }) => ({
      properties: cellProperties(cell, right - left, columnAt(right) - columnAt(left)),
      content,
    })),
  };
}

interface PlacedCell {
  /**
   * Absent where the row has more cells than its format describes.
   */
  readonly format?: CellFormat;
  readonly left: number;
  readonly right: number;
  /** The place in the row whose content the cell has. */
  readonly content: number;
}

/** Cells that are joined share the content of the first; all but it are stored empty. */
function joined(formats: readonly CellFormat[], cellCount: number): readonly PlacedCell[] {
  const cells: PlacedCell[] = [];
  let firstOfRow = 0;
  // Goes by the cells that have content; formats beyond them are left out.
  for (let content = 0; content < cellCount; content++) {
    const format = formats[content];
    const last = cells.at(-1);
    if (!format) {
      // A cell without a format gets no width, but its content stays in the row.
      const edge = last?.right ?? 0;
      cells.push({ left: edge, right: edge, content });
      continue;
    }
    const { joining, left, right } = format;
    // A cell joins the one before when both numbers are set and its own differs from the number
    // that began the group. So 1, 2, 2 become one cell, while in 1, 2, 1 the last begins another.
    // Joining just moves the right edge; the content stays that of the first.
    if (joining !== 0 && firstOfRow !== 0 && joining !== firstOfRow && last) {
      cells[cells.length - 1] = { ...last, right };
      continue;
    }
    firstOfRow = joining;
    cells.push({ format, left, right, content });
  }
  return cells;
}

function cellProperties(format: CellFormat | undefined, width: number, span: number): XmlElement {
  const { settings, borders, margins } = format ?? {};
  // A width that the format states goes before the one measured from the edges.
  const hasWidth = settings?.has("tcW") ?? false;
  return element("w:tcPr", {}, [
    ...(hasWidth ? [] : [element("w:tcW", { "w:w": width, "w:type": "dxa" })]),
    ...(span > 1 ? [setting("gridSpan", span)] : []),
    ...(settings?.values() ?? []),
    ...(borders && borders.size > 0 ? [element("w:tcBorders", {}, [...borders.values()])] : []),
    ...(margins && margins.size > 0 ? [element("w:tcMar", {}, [...margins.values()])] : []),
  ]);
}

/**
 * Attributes may stand in any order, but children must match place by place.
 */
function isSame(one: XmlElement, other: XmlElement | undefined): boolean {
  return (
    other !== undefined &&
    one.name === other.name &&
    one.attributes.size === other.attributes.size &&
    [...one.attributes].every(([name, value]) => other.attributes.get(name) === value) &&
    one.children.length === other.children.length &&
    one.children.every((child, index) => isSame(child, other.children[index]))
  );
}
