// Two fonts that no machine has, made in memory. Their "A" is 8 and 9 em high. Put
// behind a list of families they tell whether the canvas drew a character with one
// of these families: if it did, both sentinels give the same measures.

import type { Context2d } from "../canvas/context-2d.ts";
import { joinBytes } from "../join-bytes.ts";
import { cssString } from "./css-family.ts";
import { acquireRegisteredFace, awaitFaceLoad, releaseRegisteredFaces } from "./face-registry.ts";
import { canCreateFontFaces } from "./font-set.ts";
import { MEASURING_SIZE_PX } from "./measuring-size.ts";
import { writeFont } from "./tables/write-font.ts";

export interface RouteSentinel {
  readonly family: string;
  readonly advance: number;
  readonly ascent: number;
  readonly descent: number;
  readonly inkUp: number;
  readonly inkDown: number;
}

/** Where texts are measured, a unit of the sentinels is a pixel. */
const UNITS_PER_EM = MEASURING_SIZE_PX;

export const ROUTE_SENTINELS: readonly [RouteSentinel, RouteSentinel] = [
  {
    family: "__ooxml_route_sentinel_a_6d2e91__",
    advance: 512,
    ascent: 716,
    descent: 204,
    inkUp: 8192,
    inkDown: 3072,
  },
  {
    family: "__ooxml_route_sentinel_b_6d2e91__",
    advance: 768,
    ascent: 614,
    descent: 307,
    inkUp: 9216,
    inkDown: 4096,
  },
];

/** Both faces, loaded and held by the caller, or nothing. */
export async function probeNativeRouteSentinels(
  fontSet: FontFaceSet | undefined,
): Promise<readonly FontFace[] | undefined> {
  if (!fontSet || !canCreateFontFaces()) return undefined;
  const faces: FontFace[] = [];
  try {
    for (const sentinel of ROUTE_SENTINELS) {
      const key = `native-route-sentinel:${sentinel.family}`;
      const { face } = acquireRegisteredFace(key, fontSet, {
        family: sentinel.family,
        source: sentinelBytes(sentinel),
      });
      faces.push(face);
    }
    if (await awaitFaceLoad(Promise.all(faces.map((face) => face.load())))) return faces;
  } catch {
    // Without sentinels the symbol mapping goes by its rules for unanswered questions.
  }
  releaseRegisteredFaces(faces);
  return undefined;
}

function sentinelBytes(sentinel: RouteSentinel): Uint8Array<ArrayBuffer> {
  const { family, advance, ascent, descent, inkUp, inkDown } = sentinel;
  return buildSentinelFont(advance, ascent, descent, inkUp, inkDown, family.replaceAll("_", ""));
}

/** Whether the context draws with both sentinels as they were built. */
export function measureRouteSentinels(context: Context2d): boolean {
  try {
    return ROUTE_SENTINELS.every(({ family, advance, ascent, descent, inkUp }) => {
      context.font = `${MEASURING_SIZE_PX}px ${cssString(family)}`;
      const measured = context.measureText("A");
      return (
        Math.abs(measured.width - advance) <= 0.01 &&
        Math.abs(measured.actualBoundingBoxAscent - inkUp) <= 1 &&
        Math.abs(measured.fontBoundingBoxAscent - ascent) <= 0.01 &&
        Math.abs(measured.fontBoundingBoxDescent - descent) <= 0.01
      );
    });
  } catch {
    return false;
  }
}

/**
 * A TrueType font whose one glyph, a rectangle, stands for every character.
 * Lengths are in units of 1/1024 em.
 */
export function buildSentinelFont(
  advance: number,
  ascent: number,
  descent: number,
  inkUp: number,
  inkDown: number,
  name: string,
): Uint8Array<ArrayBuffer> {
  const tables = {
    "OS/2": join(
      u16(4, advance, 400, 5, 0),
      u16(0, 0, 0, 0, 0, 0, 0, 0),
      u16(50, 250, 0),
      new Uint8Array(10),
      u32(0, 0, 0, 0),
      ascii("OOXM"),
      u16(0x00c0, 0x0020, 0xffff),
      u16(ascent, -descent, 0, ascent, descent),
      u32(1, 0),
      u16(inkUp, inkUp, 0, 0x0020, 1),
    ),
    cmap: join(
      u16(0, 1, 3, 10),
      u32(12),
      u16(13, 0),
      u32(40, 0, 2),
      u32(0x0000, 0xd7ff, 1),
      u32(0xe000, 0x10ffff, 1),
    ),
    glyf: join(
      u16(1, 0, -inkDown, advance, inkUp),
      u16(3, 0),
      new Uint8Array([1, 1, 1, 1]),
      u16(0, advance, 0, -advance),
      u16(-inkDown, 0, inkUp + inkDown, 0),
      new Uint8Array(2),
    ),
    head: join(
      u32(0x00010000, 0x00010000, 0, 0x5f0f3cf5),
      u16(0x000b, UNITS_PER_EM),
      u32(0, 0, 0, 0),
      u16(0, -inkDown, advance, inkUp),
      u16(0, 8, 2, 0, 0),
    ),
    hhea: join(
      u32(0x00010000),
      u16(ascent, -descent, 0, advance, 0, 0, advance, 1, 0, 0),
      u16(0, 0, 0, 0, 0, 2),
    ),
    hmtx: u16(advance, 0, advance, 0),
    loca: u16(0, 0, 18),
    maxp: join(u32(0x00010000), u16(2, 4, 1, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0)),
    name: nameTable(name),
    post: join(u32(0x00030000, 0), u16(-100, 50), u32(0, 0, 0, 0, 0)),
  };
  return writeFont(new Map(Object.entries(tables)));
}

function nameTable(name: string): Uint8Array {
  const strings: readonly (readonly [id: number, text: string])[] = [
    [1, name],
    [2, "Regular"],
    [4, name],
    [6, name],
  ];
  const records: Uint8Array[] = [];
  let offset = 0;
  for (const [id, text] of strings) {
    records.push(u16(3, 1, 0x0409, id, text.length * 2, offset));
    offset += text.length * 2;
  }
  const units = strings.map(([, text]) => u16(...Array.from(text, (c) => c.charCodeAt(0))));
  return join(u16(0, 4, 54), ...records, ...units);
}

/** Negative values come out as their two's complement. */
function u16(...values: readonly number[]): Uint8Array {
  const view = new DataView(new ArrayBuffer(values.length * 2));
  values.forEach((value, index) => {
    view.setUint16(index * 2, value);
  });
  return new Uint8Array(view.buffer);
}

function u32(...values: readonly number[]): Uint8Array {
  const view = new DataView(new ArrayBuffer(values.length * 4));
  values.forEach((value, index) => {
    view.setUint32(index * 4, value);
  });
  return new Uint8Array(view.buffer);
}

function ascii(text: string): Uint8Array {
  return Uint8Array.from(text, (character) => character.charCodeAt(0));
}

function join(...parts: readonly Uint8Array[]): Uint8Array {
  return joinBytes(parts);
}
