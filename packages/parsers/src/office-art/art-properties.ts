// What a shape says of itself: numbered properties, each a number of 32 bits, behind some
// of which texts or lists are stored. Switches share one property for each subject; its
// upper half tells which of them are set at all.

import { viewOf } from "../compound/byte-view.ts";
import type { ArtRecord } from "./art-records.ts";

export const artProperty = {
  rotation: 0x0004,
  /** Which text it is, and the number of the box among those that it runs through. */
  textPlace: 0x0080,
  textLeft: 0x0081,
  textTop: 0x0082,
  textRight: 0x0083,
  textBottom: 0x0084,
  textWrap: 0x0085,
  textAnchor: 0x0087,
  textFlow: 0x0088,
  /** The text is turned clockwise by this many quarters. */
  textTurn: 0x0089,
  /** The shape in which the text goes on. */
  nextBox: 0x008a,
  textSwitches: 0x00bf,
  wordArtText: 0x00c0,
  wordArtAlignment: 0x00c2,
  wordArtSize: 0x00c3,
  wordArtFont: 0x00c5,
  wordArtSwitches: 0x00ff,
  cropTop: 0x0100,
  cropBottom: 0x0101,
  cropLeft: 0x0102,
  cropRight: 0x0103,
  /** Counts from 1. */
  picture: 0x0104,
  /** The file that the picture is linked to. */
  pictureName: 0x0105,
  transparentColor: 0x0107,
  contrast: 0x0108,
  brightness: 0x0109,
  pictureSwitches: 0x013f,
  spaceLeft: 0x0140,
  spaceTop: 0x0141,
  spaceRight: 0x0142,
  spaceBottom: 0x0143,
  pathKind: 0x0144,
  points: 0x0145,
  segments: 0x0146,
  firstAdjustment: 0x0147,
  formulas: 0x0156,
  textRects: 0x0157,
  fillKind: 0x0180,
  fillColor: 0x0181,
  fillOpacity: 0x0182,
  fillBackColor: 0x0183,
  fillBackOpacity: 0x0184,
  fillPicture: 0x0186,
  fillAngle: 0x018b,
  fillFocus: 0x018c,
  fillToLeft: 0x018d,
  fillToTop: 0x018e,
  fillToRight: 0x018f,
  fillToBottom: 0x0190,
  fillStops: 0x0197,
  fillSwitches: 0x01bf,
  lineColor: 0x01c0,
  lineOpacity: 0x01c1,
  lineWidth: 0x01cb,
  lineCompound: 0x01cd,
  lineDash: 0x01ce,
  lineStart: 0x01d0,
  lineEnd: 0x01d1,
  lineStartWidth: 0x01d2,
  lineStartLength: 0x01d3,
  lineEndWidth: 0x01d4,
  lineEndLength: 0x01d5,
  lineJoin: 0x01d6,
  lineCap: 0x01d7,
  lineSwitches: 0x01ff,
  shadowColor: 0x0201,
  shadowOpacity: 0x0204,
  shadowOffsetX: 0x0205,
  shadowOffsetY: 0x0206,
  shadowBlur: 0x021c,
  shadowSwitches: 0x023f,
  /** The shape that this one follows; 0 for a placeholder that no longer does. */
  masterShape: 0x0301,
  name: 0x0380,
  description: 0x0381,
  link: 0x0382,
  wrapPoints: 0x0383,
  wrapLeft: 0x0384,
  wrapTop: 0x0385,
  wrapRight: 0x0386,
  wrapBottom: 0x0387,
  horizontalPlace: 0x038f,
  horizontalFrame: 0x0390,
  verticalPlace: 0x0391,
  verticalFrame: 0x0392,
  tableSwitches: 0x039f,
  /** How high its rows are at least. */
  tableRows: 0x03a0,
  shapeSwitches: 0x03bf,
} as const;

/** A property of switches, and the bit of one of them. */
export type ArtSwitch = readonly [property: number, bit: number];

export const artSwitch = {
  fitsShapeToText: [artProperty.textSwitches, 0x2],
  hasAutomaticMargins: [artProperty.textSwitches, 0x8],
  isBold: [artProperty.wordArtSwitches, 0x20],
  isItalic: [artProperty.wordArtSwitches, 0x10],
  isGray: [artProperty.pictureSwitches, 0x4],
  isBlackAndWhite: [artProperty.pictureSwitches, 0x2],
  isFilled: [artProperty.fillSwitches, 0x10],
  turnsFill: [artProperty.fillSwitches, 0x20],
  hasLine: [artProperty.lineSwitches, 0x8],
  hasShadow: [artProperty.shadowSwitches, 0x2],
  isBehindText: [artProperty.shapeSwitches, 0x20],
  isHidden: [artProperty.shapeSwitches, 0x2],
} as const satisfies Readonly<Record<string, ArtSwitch>>;

interface StoredProperty {
  readonly value: number;
  readonly content?: Uint8Array;
}

const PROPERTY_BYTES = 6;
const LIST_HEADER_BYTES = 6;
const lists: ReadonlySet<number> = new Set([
  ...[0x0145, 0x0146, 0x0151, 0x0152, 0x0153, 0x0154, 0x0155, 0x0156, 0x0157],
  ...[0x0197, 0x01cf, 0x0383, 0x03a0],
]);
const HAS_CONTENT = 0x8000;

/** Most programs don't count the header of a list as part of it. */
function contentSize(id: number, stated: number, content: Uint8Array): number {
  if (!lists.has(id) || stated === 0 || content.length < LIST_HEADER_BYTES) return stated;
  const view = viewOf(content);
  const items = view.getUint16(2, true) * itemSize(view, 0);
  return items === stated ? stated + LIST_HEADER_BYTES : stated;
}

/** A mark stands for points whose coordinates were shortened to 16 bits. */
function itemSize(list: DataView, usual: number): number {
  const stated = list.getUint16(4, true);
  return stated === 0xfff0 ? 4 : stated || usual;
}

function isGroupOfSwitches(id: number): boolean {
  return (id & 0x3f) === 0x3f;
}

/** One group may stand in several records, each of which sets other switches. */
function joinSwitches(known: number, later: number): number {
  return ((known & ~(later >>> 16)) | later) >>> 0;
}

export class ArtProperties {
  readonly #stored = new Map<number, StoredProperty>();

  /** Takes the records `properties`, `secondProperties` and `thirdProperties` together. */
  constructor(records: readonly ArtRecord[]) {
    for (const { data, instance } of records) {
      const view = viewOf(data);
      const count = Math.min(instance, Math.floor(data.length / PROPERTY_BYTES));
      let contentAt = count * PROPERTY_BYTES;
      for (let index = 0; index < count; index++) {
        const kind = view.getUint16(index * PROPERTY_BYTES, true);
        const value = view.getUint32(index * PROPERTY_BYTES + 2, true);
        const id = kind & 0x3fff;
        const size = kind & HAS_CONTENT ? contentSize(id, value, data.subarray(contentAt)) : 0;
        const content = size > 0 ? data.subarray(contentAt, contentAt + size) : undefined;
        const known = isGroupOfSwitches(id) ? (this.#stored.get(id)?.value ?? 0) : 0;
        this.#stored.set(id, { value: joinSwitches(known, value), ...(content && { content }) });
        contentAt += size;
      }
    }
  }

  number(property: number): number | undefined {
    return this.#stored.get(property)?.value;
  }

  signed(property: number): number | undefined {
    const value = this.number(property);
    return value === undefined ? undefined : value | 0;
  }

  /** How far a handle of the outline was moved; counts from 0. */
  adjustment(index: number): number | undefined {
    return this.signed(artProperty.firstAdjustment + index);
  }

  /** Stored in 65,536ths. */
  fraction(property: number): number | undefined {
    const value = this.signed(property);
    return value === undefined ? undefined : value / 65_536;
  }

  /** Undefined where the shape leaves it to the usual. */
  isOn([property, bit]: ArtSwitch): boolean | undefined {
    const value = this.number(property) ?? 0;
    return (value >>> 16) & bit ? (value & bit) !== 0 : undefined;
  }

  content(property: number): Uint8Array | undefined {
    return this.#stored.get(property)?.content;
  }

  text(property: number): string | undefined {
    const content = this.content(property);
    return content && new TextDecoder("utf-16le").decode(content).replace(/\0.*$/s, "");
  }

  /** The bytes of each item of a list, with their usual size. */
  list(property: number, usualSize: number): readonly DataView[] {
    const content = this.#stored.get(property)?.content;
    if (!content || content.length < LIST_HEADER_BYTES) return [];
    const view = viewOf(content);
    const size = itemSize(view, usualSize);
    const room = Math.floor((content.length - LIST_HEADER_BYTES) / size);
    const count = Math.min(view.getUint16(0, true), room);
    return Array.from({ length: count }, (_, index) => {
      const start = LIST_HEADER_BYTES + index * size;
      return viewOf(content.subarray(start, start + size));
    });
  }
}
