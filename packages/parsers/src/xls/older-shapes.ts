// Lines and boxes as workbooks stored them before they had trees of shapes: each object says
// itself how it looks, and what is written in it.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { frameMarkup } from "../drawing/frames.ts";
import { rgbMarkup } from "../office-art/art-colors.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type DrawnText, drawnText, readChanges } from "./drawn-text.ts";
import { automaticMargins, type ShapeSurroundings } from "./sheet-shapes.ts";
import { RecordReader, type XlsRecord } from "./xls-records.ts";
import { richText } from "./xls-text.ts";

type Surroundings = Pick<ShapeSurroundings, "schemeColor" | "fontOf" | "decode">;

const LINE = 1;
const TEXT_BOX = 6;
const BUTTON = 7;
const outlines: Readonly<Record<number, string>> = {
  [LINE]: "line",
  2: "rect",
  3: "ellipse",
  [TEXT_BOX]: "rect",
  [BUTTON]: "rect",
};

const KIND_AT = 4;
/** The sizes of a macro and of a name stand there. */
const SIZES_AT = 26;
/** Up to here, the objects of all kinds are alike. */
const COMMON_BYTES = 34;

/** Nothing for objects of other kinds. */
export function olderShapeMarkup(
  record: XlsRecord,
  frame: ShapeFrame,
  surroundings: Surroundings,
): XmlElement | undefined {
  const reader = new RecordReader(record);
  reader.skip(KIND_AT);
  const kind = reader.u16();
  const prst = outlines[kind];
  if (!prst) return undefined;
  reader.skip(SIZES_AT - KIND_AT - 2);
  const macroBytes = reader.u16();
  reader.skip(2);
  const hasName = reader.u16() > 0;
  reader.skip(COMMON_BYTES - SIZES_AT - 6);
  const fill = kind === LINE ? element("a:noFill") : readFill(reader, surroundings);
  const line = readLine(reader, surroundings);
  // Behind its look, a line says where it ends, and any other shape whether it has a shadow.
  const flags = reader.u16();
  const start = kind === LINE ? reader.u8() : 0;
  const hasText = kind === TEXT_BOX || kind === BUTTON;
  const text = hasText ? readBoxText(reader, hasName, macroBytes, surroundings) : undefined;
  const turn = { flipH: start === 1 || start === 2, flipV: start >= 2 };
  const ends = kind === LINE ? endsMarkup(flags & 0xf) : [];
  return element("p:sp", {}, [
    element("p:spPr", {}, [
      frameMarkup(frame, turn),
      element("a:prstGeom", { prst }),
      fill,
      { ...line, children: [...line.children, ...ends] },
    ]),
    text &&
      element("p:txBody", {}, [
        element("a:bodyPr", { ...automaticMargins, ...text.body }),
        ...text.paragraphs,
      ]),
  ]);
}

const IS_AUTOMATIC = 0x1;

function solid(index: number, { schemeColor }: Surroundings, usual: string): XmlElement {
  const color = schemeColor(index) ?? rgbMarkup(usual);
  return element("a:solidFill", {}, [color]);
}

function readFill(reader: RecordReader, surroundings: Surroundings): XmlElement {
  const [ground, ink, pattern] = [reader.u8(), reader.u8(), reader.u8()];
  if (reader.u8() & IS_AUTOMATIC) return solid(-1, surroundings, "FFFFFF");
  if (pattern === 0) return element("a:noFill");
  // Of two colours, that of the ground covers more.
  return solid(pattern === 1 ? ink : ground, surroundings, "FFFFFF");
}

const dashes = ["solid", "dash", "sysDot", "dashDot", "lgDashDotDot"];
const NO_LINE = 255;
const HAIRLINE = 9525;

function readLine(reader: RecordReader, surroundings: Surroundings): XmlElement {
  const [color, style, width] = [reader.u8(), reader.u8(), reader.u8()];
  const isAutomatic = (reader.u8() & IS_AUTOMATIC) !== 0;
  if (style === NO_LINE && !isAutomatic) return element("a:ln", {}, [element("a:noFill")]);
  const w = isAutomatic ? HAIRLINE : Math.max(HAIRLINE, width * EMU_PER_POINT);
  return element("a:ln", { w }, [
    solid(isAutomatic ? -1 : color, surroundings, "000000"),
    element("a:prstDash", { val: (!isAutomatic && dashes[style]) || "solid" }),
  ]);
}

/** An arrow is open or filled, and from the third kind on both ends have one. */
function endsMarkup(kind: number): XmlElement[] {
  if (kind === 0 || kind > 4) return [];
  const type = kind % 2 === 1 ? "arrow" : "triangle";
  return [...(kind > 2 ? ["a:headEnd"] : []), "a:tailEnd"].map((name) => element(name, { type }));
}

function readBoxText(
  reader: RecordReader,
  hasName: boolean,
  macroBytes: number,
  { decode, fontOf }: Surroundings,
): DrawnText | undefined {
  const length = reader.u16();
  reader.skip(2);
  const changeBytes = reader.u16();
  reader.skip(4);
  const [flags, direction] = [reader.u16(), reader.u16()];
  reader.skip(12);
  if (hasName) skipName(reader);
  reader.skip(macroBytes);
  if (length === 0) return undefined;
  const text = decode(reader.bytes(length));
  reader.skip(length % 2);
  const changes = readChanges(reader.bytes(changeBytes));
  return drawnText(richText({ text, changes }, fontOf), flags, direction);
}

/** What follows begins at an even place: the name and the byte of its length are filled up. */
function skipName(reader: RecordReader): void {
  const length = reader.u8();
  reader.skip(length + ((length + 1) % 2));
}
