// A table of a web page. Its cells may reach over several rows, and are then told in each of them.

import { TWIPS_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { type MarkStyle, numberIn } from "./html-style.ts";
import type {
  ParagraphShape,
  TextWriter,
  WrittenCell,
  WrittenRow,
  WrittenWidth,
} from "./text-writer.ts";

interface PageCell extends WrittenCell {
  readonly rows: number;
}

interface PageRow
  extends Pick<WrittenRow, "heightTwips" | "isHeader">,
    Pick<WrittenCell, "vertical"> {
  readonly cells: PageCell[];
}

const MOST_COLUMNS = 63;
/** Of the cells that go on from the row above. */
const MOST_CONTINUED = 20_000;

export class HtmlTable {
  readonly #style: MarkStyle;
  readonly #alignment: string | undefined;
  readonly #isRightToLeft: boolean | undefined;
  /** What the page has before the table, and what stands between its cells. */
  readonly #before: TextWriter["blocks"];
  readonly #rows: PageRow[] = [];
  /** Those that the page states for all of their cells. */
  readonly #columnWidths: (WrittenWidth | undefined)[] = [];

  /** `alignment`: that of what stands around it. */
  constructor(
    writer: TextWriter,
    style: MarkStyle,
    { alignment, isRightToLeft }: Pick<ParagraphShape, "alignment" | "isRightToLeft">,
  ) {
    this.#style = style;
    this.#isRightToLeft = isRightToLeft;
    const own = style.isInMiddle ? "center" : style.attributes.get("align")?.toLowerCase();
    const end = isRightToLeft ? "left" : "right";
    const side = [own, alignment].find((one) => one === "center" || one === end);
    // Documents call the side right on which a row ends.
    this.#alignment = side === end ? "right" : side;
    this.#before = writer.blocks;
  }

  addColumn(style: MarkStyle): void {
    const span = Math.min(Math.max(1, numberIn(style.attributes, "span")), MOST_COLUMNS);
    if (this.#columnWidths.length < MOST_COLUMNS)
      this.#columnWidths.push(...Array.from({ length: span }, () => widthOf(style)));
  }

  beginRow(
    { height, vertical }: Partial<Pick<MarkStyle, "height" | "vertical">> = {},
    isHeader = false,
  ): void {
    this.#rows.push({ cells: [], heightTwips: twipsOf(height), vertical, isHeader });
  }

  /** What is written from here on stands in the cell, until the result is called. */
  beginCell(writer: TextWriter, style: MarkStyle, ground: string | undefined): () => void {
    const { attributes, lines, room } = style;
    if (this.#rows.length === 0) this.beginRow();
    const row = this.#rows.at(-1)!;
    const span = Math.min(Math.max(1, numberIn(attributes, "colspan")), MOST_COLUMNS);
    const rows = Math.max(1, numberIn(attributes, "rowspan"));
    const outside = writer.blocks;
    writer.blocks = [];
    return () => {
      row.cells.push({
        blocks: writer.blocks,
        span,
        rows,
        ground,
        width: widthOf(style),
        lines,
        room,
        vertical: style.vertical ?? row.vertical ?? "center",
      });
      writer.blocks = outside;
    };
  }

  finish(writer: TextWriter): void {
    writer.blocks = this.#before;
    const rows = this.#wholeRows().filter(({ cells }) => cells.length > 0);
    const { hasGrid, lines, attributes } = this.#style;
    const isPadded = attributes.has("cellpadding");
    const padding = isPadded ? twipsOf(numberIn(attributes, "cellpadding")) : undefined;
    const room = { top: padding, left: padding, bottom: padding, right: padding };
    const [width, alignment] = [widthOf(this.#style), this.#alignment];
    const isRightToLeft = this.#isRightToLeft;
    if (rows.length > 0)
      writer.addTable({ rows, hasGrid, lines, width, alignment, isRightToLeft, room });
  }

  #wholeRows(): readonly WrittenRow[] {
    /** Cells of the rows above that go on, by their column. */
    let open = new Map<number, { readonly span: number; readonly left: number }>();
    let continued = 0;
    return this.#rows.map(({ cells, heightTwips, isHeader }) => {
      const next: typeof open = new Map();
      const row: WrittenCell[] = [];
      let column = 0;
      const goOn = () => {
        for (let above = open.get(column); above; above = open.get(column)) {
          row.push({ blocks: [], span: above.span, down: "continue" });
          continued += 1;
          if (above.left > 1) next.set(column, { ...above, left: above.left - 1 });
          column += above.span;
        }
      };
      for (const { span = 1, rows, ...cell } of cells) {
        goOn();
        const reachesDown = rows > 1 && continued < MOST_CONTINUED;
        const width = cell.width ?? (span === 1 ? this.#columnWidths[column] : undefined);
        row.push({ ...cell, span, width, ...(reachesDown && { down: "restart" }) });
        if (reachesDown) next.set(column, { span, left: rows - 1 });
        column += span;
      }
      goOn();
      open = continued < MOST_CONTINUED ? next : new Map();
      return { cells: row, heightTwips, isHeader };
    });
  }
}

function widthOf({ width, widthPercent }: MarkStyle): WrittenWidth | undefined {
  if (widthPercent) return { percent: widthPercent };
  return width ? { twips: twipsOf(width) } : undefined;
}

function twipsOf(pixels = 0): number {
  return Math.round(pixels * TWIPS_PER_PIXEL);
}
