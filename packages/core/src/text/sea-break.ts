// Where the characters that a reader sees begin. Latin, kana and the usual
// ideographs need no segmenter: there every unit is a character of its own.

import { segmentStarts } from "./segment-starts.ts";

const needsSegmenter =
  /[\u0100-\u2fff\u302a-\u302f\u3040\u3097-\u309a\u3100-\u33ff\u4dc0-\u4dff\ua000-\uff00\uff9e-\uffff]|\r\n/;

/** Undefined until first needed; null when the platform has none. */
let segmenter: Intl.Segmenter | null | undefined;

function platformSegmenter(): Intl.Segmenter | null {
  if (segmenter === undefined) {
    try {
      segmenter = new Intl.Segmenter(undefined, { granularity: "grapheme" });
    } catch {
      segmenter = null;
    }
  }
  return segmenter;
}

/** Offsets in UTF-16 units, ascending, without 0 and without the text's length. */
export function graphemeClusterOffsets(text: string): number[] {
  if (text.length < 2) return [];
  if (!needsSegmenter.test(text)) {
    return Array.from({ length: text.length - 1 }, (_, at) => at + 1);
  }
  try {
    const own = platformSegmenter();
    if (own) return segmentStarts(own, text);
  } catch {
    // Code points below are the next best thing.
  }
  const offsets: number[] = [];
  let offset = 0;
  for (const character of text) {
    if (offset > 0) offsets.push(offset);
    offset += character.length;
  }
  return offsets;
}
