// What a row of a table looks like. The file states it behind the row's last cell, for the
// row and for each of its cells; cells are named by their places in the row.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import { booleanAttribute, type XmlElement } from "../xml/xml-element.ts";
import { readModifiers } from "./modifiers.ts";
import { readFrames, readPlace, turnedSide } from "./paragraph-markup.ts";
import { textFlow } from "./section-markup.ts";
import { type PartStatement, StatedMarkup, type Statement } from "./stated-markup.ts";
import {
  borderMarkup,
  isOn,
  olderShadingMarkup,
  setting,
  shadingMarkup,
  wordOf,
} from "./word-markup.ts";

export interface CellFormat {
  /** Twips from where the text beside the table begins. */
  readonly left: number;
  /**
   * At least `left`, since `readCells` lifts a smaller edge to it, so a width taken from the two
   * can't be negative.
   */
  readonly right: number;
  /** Joined with its neighbours; not 0. */
  joining: number;
  /** Content of a `w:tcPr`, by name. */
  readonly settings: Map<string, XmlElement>;
  /**
   * Keyed by the side's bare name. A side that was stored as 0 and not stated later has no entry
   * here.
   */
  readonly borders: Map<string, XmlElement>;
  readonly margins: Map<string, XmlElement>;
}

export interface RowFormat {
  readonly cells: readonly CellFormat[];
  /** Content of a `w:trPr`. */
  readonly settings: ReadonlyMap<string, XmlElement>;
  /** Content of a `w:tblPr`, but for the indent; rows of one table usually agree. */
  readonly table: ReadonlyMap<string, XmlElement>;
}

const MOST_CELLS = 64;
/**
 * Flags and what stands beside them take the first 4 bytes, then four borders of 4 bytes each: 4 +
 * 4 * 4 = 20.
 */
const CELL_BYTES = 20;
const borderSides = ["top", "left", "bottom", "right"];
/**
 * The order is that of the bits that name sides: bit 0 is the top, bit 3 the right, bit 5 the
 * second diagonal. Moving an entry would put borders and margins on other sides.
 */
const allSides = [...borderSides, "tl2br", "tr2bl"];
/**
 * Borders of a table are stored in this order, one behind the other, so the index gives the
 * offset.
 */
const tableSides = [...borderSides, "insideH", "insideV"];
const verticalPlaces = ["top", "center", "bottom"];
const justifications = ["left", "center", "right"];
/** How a width counts. */
const widthKinds = ["nil", "auto", "pct", "dxa"];
/**
 * The index of "dxa" in `widthKinds`, for widths that are stored without a kind.
 */
const IN_TWIPS = 3;

/** What states an element of the row. */
const rowElements = new Map<number, Statement>([
  [0x3403, ["cantSplit", isOn]],
  [0x3466, ["cantSplit", isOn]],
  [0x3404, ["tblHeader", isOn]],
  [0x9407, ["trHeight", readHeight]],
]);

/** What states an element of the table around it. */
const tableElements = new Map<number, Statement>([
  [0x560b, ["bidiVisual", (value) => value.word(0) !== 0]],
  [0x5664, ["bidiVisual", (value) => value.word(0) !== 0]],
  [0x563a, ["tblStyle", wordOf]],
  [0x740a, ["tblLook", (value) => value.word(2).toString(16).padStart(4, "0")]],
  [0x3615, ["tblLayout", (value) => layoutMarkup(isOn(value) ? "autofit" : "fixed")]],
  [0xf614, ["tblW", (value) => widthMarkup("tblW", value.byte(0), value.signedWord(1))]],
  [0xd605, ["tblBorders", (value) => readTableBorders(value, false)]],
  [0xd613, ["tblBorders", (value) => readTableBorders(value, true)]],
  [
    0xd633,
    ["tblCellSpacing", (value) => widthMarkup("tblCellSpacing", value.byte(3), value.word(4))],
  ],
  [0x3465, ["tblOverlap", (value) => (value.byte(0) ? "never" : "overlap")]],
]);

/** What states an element of some cells. */
const cellSettings = new Map<number, (value: StreamBytes) => XmlElement>([
  [0x7629, (value) => setting("textDirection", textFlow(value.word(2)))],
  [0xd62c, (value) => setting("vAlign", verticalPlaces[value.byte(2)])],
  [0xd635, (value) => widthMarkup("tcW", value.byte(2), value.signedWord(3))],
  [0xd639, (value) => setting("noWrap", value.byte(2) !== 0)],
  [0xd642, (value) => setting("hideMark", value.byte(2) !== 0)],
  [0xd62d, (value) => shadingMarkup(value, 2)],
]);

/** The first of the cells whose shades follow. */
const shadedFrom: ReadonlyMap<number, number> = new Map([
  [0xd612, 0],
  [0xd616, 22],
  [0xd60c, 44],
]);

/** Where a table stands that text flows around. */
const positions = new Map<number, PartStatement<"tblpPr">>([
  [0x360d, ["tblpPr", (value) => readFrames(value, ["w:vertAnchor", "w:horzAnchor"])]],
  [0x940e, ["tblpPr", (value) => readPlace(value.signedWord(0), ["w:tblpX", "w:tblpXSpec"], true)]],
  [
    0x940f,
    ["tblpPr", (value) => readPlace(value.signedWord(0), ["w:tblpY", "w:tblpYSpec"], false)],
  ],
  [0x9410, ["tblpPr", (value) => ({ "w:leftFromText": value.word(0) })]],
  [0x9411, ["tblpPr", (value) => ({ "w:topFromText": value.word(0) })]],
  [0x941e, ["tblpPr", (value) => ({ "w:rightFromText": value.word(0) })]],
  [0x941f, ["tblpPr", (value) => ({ "w:bottomFromText": value.word(0) })]],
]);

/** Markup goes by the name that it has behind its prefix. */
function put(into: Map<string, XmlElement>, markup: XmlElement): void {
  // Cuts off the two letters of "w:". Markup put under a name that is there already replaces it,
  // so the last modifier counts.
  into.set(markup.name.slice(2), markup);
}

/**
 * Modifiers are taken in stored order, and the result is built only when the last one is in,
 * because some of them change how others are read.
 */
export function readRow(bytes: Uint8Array): RowFormat {
  const reader = new RowReader();
  for (const { code, value } of readModifiers(bytes)) reader.take(code, value);
  return reader.format();
}

/**
 * Gathers one row. The cells exist only once their definition was taken; modifiers that name cells
 * before that find none and leave no trace, so the order of calls to `take` matters.
 */
class RowReader {
  #cells: readonly CellFormat[] = [];
  readonly #row = new StatedMarkup(undefined, rowElements, {});
  readonly #table = new StatedMarkup(undefined, tableElements, { tblpPr: {} }, positions);
  readonly #margins = new Map<string, XmlElement>();

  constructor() {
    // Set before the first modifier comes, so that a row that says nothing about its layout has a
    // fixed one.
    this.#table.set("tblLayout", layoutMarkup("fixed"));
  }

  /**
   * The row and the table are offered each code as well, as they hold their own lists of codes.
   * The switch handles the codes that need the cells or the margins.
   */
  take(code: number, value: StreamBytes): void {
    this.#row.take(code, value);
    this.#table.take(code, value);
    switch (code) {
      case 0xd608:
        // Replaces the cells as a whole: what earlier modifiers did to the former ones is gone.
        this.#cells = readCells(value);
        break;
      case 0x9602:
        // Half of the room between the texts of two cells.
        this.#setMargin("left", IN_TWIPS, Math.max(0, value.signedWord(0)));
        this.#setMargin("right", IN_TWIPS, Math.max(0, value.signedWord(0)));
        break;
      case 0xd634:
        this.#eachSide(value.byte(2), (side) => {
          this.#setMargin(side, value.byte(3), value.word(4));
        });
        break;
      default:
        this.#takeCells(code, value);
    }
  }

  /**
   * One margin is kept for each side, so a later statement for the same side wins over an earlier
   * one.
   */
  #setMargin(side: string, kind: number, width: number): void {
    this.#margins.set(side, widthMarkup(side, kind, width));
  }

  /**
   * Each set bit names a side by its index in `allSides`: 5, which is bits 0 and 2, gives top and
   * bottom. Bits above the sixth are ignored.
   */
  #eachSide(stated: number, act: (side: string) => void): void {
    allSides.forEach((side, index) => {
      if (stated & (1 << index)) act(side);
    });
  }

  /** The cells reach from the first that is named to before the last. */
  #someCells(value: StreamBytes): readonly CellFormat[] {
    // Bytes 1 and 3 give the cells 1 and 2. A range that runs past the row is cut at its end, and
    // one whose end isn't behind its start gives no cells.
    return this.#cells.slice(value.byte(0), value.byte(1));
  }

  #takeCells(code: number, value: StreamBytes): void {
    // Shades lie one after another, `size` bytes for each cell from `first` on. An incomplete one
    // at the end doesn't count: 25 bytes at 10 each shade two cells, and with `first` at 22 these
    // are the cells 22 and 23.
    const shadeFrom = (first: number, size: number, shade: (at: number) => XmlElement) => {
      const count = Math.floor(value.length / size);
      for (const [index, cell] of this.#cells.slice(first, first + count).entries())
        put(cell.settings, shade(index * size));
    };
    // Built once and shared by the cells of the range, so it must not be changed in place later.
    const markup = cellSettings.get(code)?.(value);
    if (markup) for (const cell of this.#someCells(value)) put(cell.settings, markup);
    const firstShaded = shadedFrom.get(code);
    if (firstShaded !== undefined) shadeFrom(firstShaded, 10, (at) => shadingMarkup(value, at));
    switch (code) {
      case 0x5624:
        // The first cell of the range gets 1 and those behind it 2, so bytes 1 and 4 mark the
        // cells 1, 2 and 3 with 1, 2 and 2. This overrides what their definition said.
        for (const [index, cell] of this.#someCells(value).entries()) {
          cell.joining = index === 0 ? 1 : 2;
        }
        break;
      case 0xd62b: {
        // The first byte names a single cell here, not the start of a range. There may be no such
        // cell, and then nothing happens.
        const cell = this.#cells[value.byte(0)];
        setVerticalJoining(cell?.settings, value.byte(1));
        break;
      }
      case 0xd620:
      case 0xd62f:
        // Two bytes for the range, one for the sides, then from byte 3 a single border that each
        // named side gets. The code tells which of two forms it is stored in.
        for (const cell of this.#someCells(value)) {
          this.#eachSide(value.byte(2), (side) => {
            cell.borders.set(side, borderMarkup(side, value, 3, code === 0xd62f));
          });
        }
        break;
      case 0xd632:
        for (const cell of this.#someCells(value)) {
          this.#eachSide(value.byte(2), (side) => {
            cell.margins.set(side, widthMarkup(side, value.byte(3), value.word(4)));
          });
        }
        break;
      case 0xd609:
        shadeFrom(0, 2, (at) => olderShadingMarkup(value.word(at)));
        break;
      case 0xd61a:
      case 0xd61b:
      case 0xd61c:
      case 0xd61d:
        // The four codes follow the order of `borderSides`: 0xd61c is 2 behind the first and so
        // means the bottom.
        this.#recolor(borderSides[code - 0xd61a] ?? "top", value);
        break;
    }
  }

  /** Borders are stored with numbered colours; their own follow for all cells at once. */
  #recolor(side: string, value: StreamBytes): void {
    // Changes only borders that are there already, so it works on what was stated before it. Cells
    // without four bytes of their own are left alone: 10 bytes reach the cells 0 and 1, as cell 2
    // would need 12.
    for (const [index, cell] of this.#cells.entries()) {
      const border = cell.borders.get(side);
      if (!border || index * 4 + 4 > value.length) continue;
      // The border made here serves only to have its colour read; the rest of it is dropped. The
      // cell's border is then replaced by a copy with that colour, not altered.
      const color = borderMarkup(side, value.part(index * 4, 4), 0, true).attributes.get("w:color");
      const attributes = new Map([...border.attributes, ["w:color", color ?? "auto"]]);
      cell.borders.set(side, { ...border, attributes });
    }
  }

  /**
   * Call it after the last modifier: the reading direction may be stated behind the alignment that
   * depends on it.
   */
  format(): RowFormat {
    const table = this.#table;
    // The first follows the reading direction, the second counts the paper's left and right.
    const [side, paperSide] = [0x548a, 0x5400].map(
      (code) => justifications[table.value(code)?.word(0) ?? -1],
    );
    const isRightToLeft = booleanAttribute(table.elements.get("bidiVisual"), "w:val") ?? false;
    // A side that follows the reading direction wins. Otherwise the paper's side is turned where
    // the table runs from right to left, so "left" becomes "right" and "center" stays.
    const jc = side ?? turnedSide(paperSide, isRightToLeft);
    if (jc !== undefined) table.set("jc", jc);
    if (this.#margins.size > 0)
      table.set("tblCellMar", element("w:tblCellMar", {}, [...this.#margins.values()]));
    return {
      cells: this.#cells,
      settings: this.#row.elements,
      table: new Map(table.markup().map((markup) => [markup.name.slice(2), markup])),
    };
  }
}

function layoutMarkup(type: "autofit" | "fixed"): XmlElement {
  return element("w:tblLayout", { "w:type": type });
}

function readHeight(value: StreamBytes): XmlElement {
  // The sign holds the rule: -400 is exactly 400, while 400 is at least 400. A height of 0 counts
  // as the least.
  const height = value.signedWord(0);
  const rule = height < 0 ? "exact" : "atLeast";
  return element("w:trHeight", { "w:val": Math.abs(height), "w:hRule": rule });
}

function widthMarkup(name: string, kind: number, width: number): XmlElement {
  return element(`w:${name}`, { "w:w": width, "w:type": widthKinds[kind] ?? "dxa" });
}

function readTableBorders(value: StreamBytes, isNew: boolean): XmlElement {
  // The size of one stored border. The last side, at index 5, thus begins at byte 40 in the newer
  // form and at 20 in the older.
  const size = isNew ? 8 : 4;
  return element(
    "w:tblBorders",
    {},
    tableSides.map((side, index) => borderMarkup(side, value, index * size, isNew)),
  );
}

function setVerticalJoining(settings: Map<string, XmlElement> | undefined, stated: number): void {
  // 0 takes the cell out of any vertical joining, even one that its definition set. With bit 1 set
  // (2 or 3) a joined stretch begins, and 1 goes on with the one above.
  if (stated === 0) settings?.delete("vMerge");
  else settings?.set("vMerge", setting("vMerge", stated & 2 ? "restart" : "continue"));
}

/** The edges of all cells, and then the cells, as far as they are stored. */
function readCells(value: StreamBytes): readonly CellFormat[] {
  const count = Math.min(MOST_CELLS, value.byte(0));
  // One byte for the count, then one edge more than there are cells, at two bytes each. With 2
  // cells the edges stand at 1, 3 and 5, and the cells begin at 7.
  const cellsAt = 1 + (count + 1) * 2;
  return Array.from({ length: count }, (_, index) => {
    const left = value.signedWord(1 + index * 2);
    // The right edge is the next cell's left one, read two bytes further on.
    const right = Math.max(left, value.signedWord(3 + index * 2));
    const stored = value.part(cellsAt + index * CELL_BYTES, CELL_BYTES);
    // Several small numbers share this word: joining in bits 0 and 1, text flow in 2 to 4,
    // vertical joining in 5 and 6, vertical place in 7 and 8. So 0x60 gives 3 for the vertical
    // joining, which starts a stretch.
    const flags = stored.word(0);
    const settings = new Map<string, XmlElement>();
    setVerticalJoining(settings, (flags >> 5) & 3);
    // 0 is left out rather than written as a setting, and so is a place of 0 below.
    const flow = (flags >> 2) & 7;
    if (flow !== 0) settings.set("textDirection", setting("textDirection", textFlow(flow)));
    const place = (flags >> 7) & 3;
    if (place !== 0) settings.set("vAlign", setting("vAlign", verticalPlaces[place]));
    if (flags & 0x2000) settings.set("noWrap", setting("noWrap"));
    if (flags & 0x4000) settings.set("hideMark", setting("hideMark"));
    // Four zero bytes mean that the cell states no border on that side. Without an entry,
    // `#recolor` passes over it too.
    const borders = borderSides.flatMap((side, at): [string, XmlElement][] =>
      stored.long(4 + at * 4) === 0 ? [] : [[side, borderMarkup(side, stored, 4 + at * 4)]],
    );
    // Each cell gets maps of its own, since later modifiers write into them cell by cell.
    return {
      left,
      right,
      settings,
      joining: flags & 3,
      borders: new Map(borders),
      margins: new Map(),
    };
  });
}
