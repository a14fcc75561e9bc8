// Pictures that stand in cells, not over them. Such a cell has an error as its value, for
// programs that know nothing of this, and a number from which a long way leads to the picture.
// Some programs write a formula instead, which names it. Companies, countries and currencies
// that were looked up have such a number, too, and a text.

import type { PictureElement } from "@orvane/core/models/slide";
import type {
  CellRange,
  SheetCell,
  SheetObject,
  SheetRow,
  Worksheet,
} from "@orvane/core/models/workbook";
import { unlessUnreadable } from "../source/coded-failure.ts";
import {
  attribute,
  child,
  childrenOf,
  descendant,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { WorkbookFile } from "./workbook-file.ts";

/**
 * Two things must bear this exact name to count: the metadata type that a cell's record points to,
 * and the block of future metadata that holds the records.
 */
const KIND = "XLRICHVALUE";

/**
 * The text that is undefined lets the union be told apart by text alone: after a check that it is
 * missing, the type checker knows that there is a part.
 */
interface Picture {
  readonly part: string;
  readonly text?: undefined;
}
type Shown = Picture | { readonly text: string };

export class CellPictures {
  readonly #workbook: WorkbookFile;
  /** The areas of merged cells, by their first cells. */
  readonly #merged: ReadonlyMap<string, CellRange>;
  /** By what their cells know of them. */
  readonly #shown: ReadonlyMap<number | string, Shown>;
  /**
   * Filled while the rows of takeFrom are consumed, so it is complete only after the last row has
   * been taken. Taking the same rows twice would add their pictures twice.
   */
  readonly objects: SheetObject[] = [];

  constructor(workbook: WorkbookFile, { mergeCells }: Pick<Worksheet, "mergeCells">) {
    this.#workbook = workbook;
    this.#merged = new Map(
      mergeCells.map((range) => [`${range.startRow} ${range.startCol}`, range]),
    );
    // Generators run lazily, so they are spread inside the callback; a failure to read would
    // otherwise arise outside unlessUnreadable. Numbers and names share the map without clashes,
    // as a Map tells 1 from "1".
    this.#shown = new Map<number | string, Shown>(
      unlessUnreadable(() => [...shownByNumber(workbook), ...picturesByName(workbook)]),
    );
  }

  /** The rows, without what only stands for a picture. */
  *takeFrom(rows: Iterable<SheetRow>): Iterable<SheetRow> {
    for (const row of rows) {
      // Rows without such a cell are passed on as the same objects, without a copy.
      const isChanged = this.#shown.size > 0 && row.cells.some((cell) => this.#shownIn(cell));
      yield isChanged ? { ...row, cells: row.cells.map((cell) => this.#take(cell)) } : row;
    }
  }

  /**
   * The number goes first, and the formula is looked at only if there is none. From
   * DISPIMG("ID_7",1) the key is ID_7.
   */
  #shownIn({ richValue, formula = "" }: SheetCell): Shown | undefined {
    const known = richValue ?? /\bDISPIMG\("([^"]+)"/i.exec(formula)?.[1];
    return known === undefined ? undefined : this.#shown.get(known);
  }

  #take(cell: SheetCell): SheetCell {
    const shown = this.#shownIn(cell);
    if (!shown) return cell;
    if (shown.text !== undefined) return { ...cell, value: { type: "text", text: shown.text } };
    const { part } = shown;
    const { row, col } = cell;
    // Only the first cell of a merged area finds its range here; a picture there spreads over the
    // whole area.
    const { endRow, endCol } = this.#merged.get(`${row} ${col}`) ?? { endRow: row, endCol: col };
    const size = { width: 1, height: 1 };
    const picture: PictureElement = {
      type: "picture",
      imagePath: part,
      mimeType: this.#workbook.file.pictureTypeOf(part),
      keepsShape: true,
      x: 0,
      y: 0,
      ...size,
      rotation: 0,
      flipH: false,
      flipV: false,
    };
    // Cells count from 1 and anchors from 0, and the end is the edge behind the last cell. B3
    // alone runs from column 1, row 2 to column 2, row 3; merged as B3:D5, it ends at column 4,
    // row 5.
    const anchor = {
      from: { col: col - 1, colOff: 0, row: row - 1, rowOff: 0 },
      to: { col: endCol, colOff: 0, row: endRow, rowOff: 0 },
    };
    this.objects.push({ anchor, elements: [picture], ...size });
    return { ...cell, value: { type: "text", text: "" } };
  }
}

function* picturesByName(workbook: WorkbookFile): Generator<[string, Picture]> {
  const listPart = workbook.firstPart("cellImage");
  if (listPart === undefined) return;
  const { file } = workbook;
  const relationships = file.relationshipsOf(listPart);
  for (const image of file.readXml(listPart).children) {
    const picture = child(image, "p:pic");
    const name = attribute(descendant(picture, "p:nvPicPr", "p:cNvPr"), "name");
    const id = attribute(descendant(picture, "p:blipFill", "a:blip"), "r:embed");
    const part = relationships.partOf(id);
    if (name !== undefined && part !== undefined) yield [name, { part }];
  }
}

/**
 * Follows a chain of positions: block of value metadata, record, rich value, structure, and last a
 * relationship or a text. A broken link gives undefined, which the next step takes as nothing
 * found, so that one bad entry doesn't stop the others.
 */
function* shownByNumber(workbook: WorkbookFile): Generator<[number, Shown]> {
  const metadata = workbook.readFirst("sheetMetadata");
  if (!metadata) return;
  const relationships = workbook.file.relationshipsOf(workbook.firstPart("richValueRel") ?? "");
  // Relationships without a part stay in the list as undefined, since values refer to pictures by
  // position.
  const pictures = childrenOf(workbook.readFirst("richValueRel"), "xlrr:rel").map((relationship) =>
    relationships.partOf(attribute(relationship, "r:id")),
  );
  const structures = childrenOf(workbook.readFirst("rdRichValueStructure"), "xlrd:s");
  const values = childrenOf(workbook.readFirst("rdRichValue"), "xlrd:rv");
  const isOfKind = (element: XmlElement | undefined) => attribute(element, "name") === KIND;
  const kinds = childrenOf(child(metadata, "x:metadataTypes"), "x:metadataType");
  const records = childrenOf(childrenOf(metadata, "x:futureMetadata").find(isOfKind), "x:bk");
  for (const [at, block] of childrenOf(child(metadata, "x:valueMetadata"), "x:bk").entries()) {
    // Types count from 1, so a "t" of 1 is the first kind. A missing one becomes -1 and matches
    // nothing.
    const named = childrenOf(block, "x:rc").find((one) =>
      isOfKind(kinds[(numberAttribute(one, "t") ?? 0) - 1]),
    );
    // Unlike "t", this and the positions below count from 0, and -1 stands for a missing one.
    const record = records[numberAttribute(named, "v") ?? -1];
    const link = descendant(record, "x:extLst", "x:ext", "xlrd:rvb");
    const value = values[numberAttribute(link, "i") ?? -1];
    const keys = childrenOf(structures[numberAttribute(value, "s") ?? -1], "xlrd:k");
    // Values don't carry names. The key at the same position in the structure names them: if the
    // name is the third key, the third value is read.
    const textAt = (name: string) =>
      childrenOf(value, "xlrd:v")[keys.findIndex((key) => attribute(key, "n") === name)]?.text;
    // Number would turn an empty text into 0, which is the first picture; -1 finds none.
    const part = pictures[Number(textAt("_rvRel:LocalImageIdentifier") || -1)];
    const text = textAt("_DisplayString");
    if (part !== undefined) yield [at + 1, { part }];
    else if (text !== undefined) yield [at + 1, { text }];
  }
}
