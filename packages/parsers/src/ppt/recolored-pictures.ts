// Formulas and other drawings that were made black on white, on slides with dark grounds: the
// shape lists which of their colours became which other one.

import type { ColorExchange } from "@orvane/core/metafile/exchange-colors";
import { StreamBytes } from "../compound/stream-bytes.ts";
import type { ArtRecord } from "../office-art/art-records.ts";
import { PptRecord, pptType } from "./ppt-records.ts";

const HEADER_BYTES = 12;
const ENTRY_BYTES = 44;
const MOST_ENTRIES = 256;
const SCHEME_COLORS = 8;
/** Others exchange the patterns of areas. */
const IS_COLOR = 0;
const COUNTS = 1;

/** Undefined where all colours stay. */
export function readRecoloring(
  clientData: ArtRecord | undefined,
  schemeHex: (index: number) => string | undefined,
): ColorExchange | undefined {
  const stored = clientData && new PptRecord(clientData).find(pptType.recoloring);
  if (!stored) return undefined;
  const bytes = new StreamBytes(stored.data);
  const count = bytes.word(2) + bytes.word(4);
  const isWhole = bytes.length === HEADER_BYTES + count * ENTRY_BYTES;
  if (!isWhole || count > MOST_ENTRIES || !(bytes.word(0) & COUNTS)) return undefined;
  const exchange = new Map<number, number>();
  for (let at = HEADER_BYTES; at < bytes.length; at += ENTRY_BYTES) {
    if (!(bytes.word(at) & COUNTS) || bytes.word(at + 10) !== IS_COLOR) continue;
    const index = bytes.byte(at + 8);
    const scheme = index < SCHEME_COLORS ? schemeHex(index) : undefined;
    const to = scheme === undefined ? wideColor(bytes, at + 2) : fromHex(scheme);
    exchange.set(wideColor(bytes, at + 12), to);
  }
  return exchange.size > 0 ? exchange : undefined;
}

/** Each of red, green and blue takes 16 bits, of which the upper ones count. */
function wideColor(bytes: StreamBytes, at: number): number {
  const [red, green, blue] = [0, 2, 4].map((offset) => bytes.word(at + offset) >>> 8);
  return red! | (green! << 8) | (blue! << 16);
}

function fromHex(color: string): number {
  const value = Number.parseInt(color, 16);
  return (value >>> 16) | (value & 0xff00) | ((value & 0xff) << 16);
}
