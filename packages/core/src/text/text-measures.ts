// Lengths and cuts of text that never fall inside a character.

import { graphemeClusterOffsets } from "./grapheme-clusters.ts";

const ellipsis = "…";
const ELLIPSIS_BYTES = 3;

/** UTF-8 length; counting stops at `limit` + 1. A lone surrogate counts 3, as its replacement. */
export function utf8ByteLength(text: string, limit = Number.MAX_SAFE_INTEGER): number {
  let bytes = 0;
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    if (unit < 0x80) bytes += 1;
    else if (unit < 0x800) bytes += 2;
    else if (isHighSurrogate(unit) && isLowSurrogate(text.charCodeAt(at + 1))) {
      bytes += 4;
      at++;
    } else bytes += 3;
    if (bytes > limit) return limit + 1;
  }
  return bytes;
}

/** The first `length` units, one fewer where the cut would split a surrogate pair. */
export function utf16Prefix(text: string, length: number): string {
  const splitsPair =
    length < text.length &&
    isHighSurrogate(text.charCodeAt(length - 1)) &&
    isLowSurrogate(text.charCodeAt(length));
  return text.slice(0, splitsPair ? length - 1 : length);
}

function isHighSurrogate(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}

export function isLowSurrogate(unit: number): boolean {
  return unit >= 0xdc00 && unit <= 0xdfff;
}

/**
 * The text has at most `maxBytes` of UTF-8, the ellipsis included. It is cut between
 * characters.
 */
export function clampPartFailureMessage(text: string, maxBytes = 1024): string {
  // A longer text cannot fit, so whatever lies behind need not be looked at.
  const prefix = utf16Prefix(text, maxBytes + 1);
  if (prefix.length === text.length && utf8ByteLength(text, maxBytes) <= maxBytes) return text;
  let kept = 0;
  let bytes = 0;
  // The prefix may end inside its last character, which is why that one never counts.
  for (const boundary of graphemeClusterOffsets(prefix)) {
    bytes += utf8ByteLength(prefix.slice(kept, boundary));
    if (bytes > maxBytes - ELLIPSIS_BYTES) break;
    kept = boundary;
  }
  return prefix.slice(0, kept) + ellipsis;
}
