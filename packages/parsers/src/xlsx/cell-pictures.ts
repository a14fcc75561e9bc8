// Pictures that stand in cells, not over them. Such a cell has an error as its value, for
// programs that know nothing of this, and a number from which a long way leads to the picture.

import type { PictureElement } from "@orvane/core/models/slide";
import type { SheetCell, SheetObject, SheetRow, Worksheet } from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import { isUnreadable } from "../source/coded-failure.ts";
import {
  attribute,
  child,
  childrenOf,
  descendant,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { WorkbookFile } from "./workbook-file.ts";

const EMU_PER_POINT = 12_700;
/** A digit of the usual font is 7 pixels wide. */
const EMU_PER_DIGIT = 7 * 9525;
const KIND = "XLRICHVALUE";

type Size = Pick<PictureElement, "width" | "height">;
type Frame = Pick<Worksheet, "colWidths" | "defaultColWidth" | "defaultRowHeight">;

export class CellPictures {
  readonly #workbook: WorkbookFile;
  readonly #frame: Frame;
  /** The parts of the pictures, by the numbers of their cells. */
  readonly #parts: ReadonlyMap<number, string>;
  readonly #sizes = new Map<string, Size | undefined>();
  readonly objects: SheetObject[] = [];

  constructor(workbook: WorkbookFile, frame: Frame) {
    this.#workbook = workbook;
    this.#frame = frame;
    this.#parts = readParts(workbook);
  }

  /** The rows, without what only stands for a picture. */
  *takeFrom(rows: Iterable<SheetRow>): Iterable<SheetRow> {
    for (const row of rows) {
      const hasPicture = this.#parts.size > 0 && row.cells.some((cell) => this.#partOf(cell));
      yield hasPicture ? { ...row, cells: row.cells.map((cell) => this.#take(cell, row)) } : row;
    }
  }

  #partOf({ richValue }: SheetCell): string | undefined {
    return richValue === undefined ? undefined : this.#parts.get(richValue);
  }

  #take(cell: SheetCell, { height }: SheetRow): SheetCell {
    const part = this.#partOf(cell);
    if (part === undefined) return cell;
    const { colWidths, defaultColWidth, defaultRowHeight } = this.#frame;
    const across = (colWidths[cell.col] ?? defaultColWidth) * EMU_PER_DIGIT;
    const down = (height ?? defaultRowHeight) * EMU_PER_POINT;
    const { file } = this.#workbook;
    if (!this.#sizes.has(part)) this.#sizes.set(part, pictureSize(file.read(part)));
    const own = this.#sizes.get(part) ?? { width: across, height: down };
    const scale = Math.min(across / own.width, down / own.height);
    const size = { width: own.width * scale, height: own.height * scale };
    const from = {
      col: cell.col - 1,
      colOff: (across - size.width) / 2,
      row: cell.row - 1,
      rowOff: (down - size.height) / 2,
    };
    const picture: PictureElement = {
      type: "picture",
      imagePath: part,
      mimeType: file.pictureTypeOf(part),
      x: 0,
      y: 0,
      ...size,
      rotation: 0,
      flipH: false,
      flipV: false,
    };
    this.objects.push({ anchor: { from, ...size }, elements: [picture], ...size });
    return { ...cell, value: { type: "text", text: "" } };
  }
}

/** A workbook can be shown without them. */
function readParts(workbook: WorkbookFile): ReadonlyMap<number, string> {
  try {
    return new Map(partsByNumber(workbook));
  } catch (failure) {
    if (!isUnreadable(failure)) throw failure;
    return new Map();
  }
}

function* partsByNumber(workbook: WorkbookFile): Generator<[number, string]> {
  const listPart = workbook.firstPart("richValueRel");
  const metadata = workbook.readFirst("sheetMetadata");
  if (listPart === undefined || !metadata) return;
  const { file } = workbook;
  const relationships = file.relationshipsOf(listPart);
  const pictures = childrenOf(file.readXml(listPart), "xlrr:rel").map((relationship) =>
    relationships.partOf(attribute(relationship, "r:id")),
  );
  const structures = childrenOf(workbook.readFirst("rdRichValueStructure"), "xlrd:s");
  const values = childrenOf(workbook.readFirst("rdRichValue"), "xlrd:rv");
  const isOfKind = (element: XmlElement | undefined) => attribute(element, "name") === KIND;
  const kinds = childrenOf(child(metadata, "x:metadataTypes"), "x:metadataType");
  const records = childrenOf(childrenOf(metadata, "x:futureMetadata").find(isOfKind), "x:bk");
  for (const [at, block] of childrenOf(child(metadata, "x:valueMetadata"), "x:bk").entries()) {
    const named = childrenOf(block, "x:rc").find((one) =>
      isOfKind(kinds[(numberAttribute(one, "t") ?? 0) - 1]),
    );
    const record = records[numberAttribute(named, "v") ?? -1];
    const link = descendant(record, "x:extLst", "x:ext", "xlrd:rvb");
    const value = values[numberAttribute(link, "i") ?? -1];
    const keys = childrenOf(structures[numberAttribute(value, "s") ?? -1], "xlrd:k");
    const place = keys.findIndex((key) => attribute(key, "n") === "_rvRel:LocalImageIdentifier");
    const picture = pictures[Number(childrenOf(value, "xlrd:v")[place]?.text ?? -1)];
    if (picture !== undefined) yield [at + 1, picture];
  }
}

/** As far as the beginning of a .png or .jpeg tells it. */
function pictureSize(bytes: Uint8Array): Size | undefined {
  const view = viewOf(bytes);
  const sized = (width: number, height: number) =>
    width > 0 && height > 0 ? { width, height } : undefined;
  if (bytes.length > 24 && view.getUint32(0) === 0x89504e47)
    return sized(view.getUint32(16), view.getUint32(20));
  if (bytes.length < 4 || view.getUint16(0) !== 0xffd8) return undefined;
  for (let at = 2; at + 9 < bytes.length; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint16(at);
    const isFrame =
      marker >= 0xffc0 && marker <= 0xffcf && ![0xffc4, 0xffc8, 0xffcc].includes(marker);
    if (isFrame) return sized(view.getUint16(at + 7), view.getUint16(at + 5));
    if (marker < 0xff00) return undefined;
  }
  return undefined;
}
