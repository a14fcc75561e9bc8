// Where the platform's segmenter cuts a text. Its steps take the longer the longer the
// text is, so a long one is handed over in stretches.

const STRETCH_LENGTH = 512;

/**
 * Offsets of all segments but the first. The end of a stretch may cut a segment, so the
 * next one begins `again` segments before it.
 */
export function segmentStarts(segmenter: Intl.Segmenter, text: string, again = 1): number[] {
  const starts: number[] = [];
  let from = 0;
  let length = STRETCH_LENGTH;
  for (;;) {
    let to = Math.min(from + length, text.length);
    if (isInsidePair(text, to)) to += 1;
    const own = Array.from(segmenter.segment(text.slice(from, to)), ({ index }) => from + index);
    if (to === text.length) return starts.concat(own.slice(1));
    const certain = own.slice(1, own.length - again + 1);
    for (const start of certain) starts.push(start);
    // A segment may be longer than a stretch.
    length = certain.length > 0 ? STRETCH_LENGTH : length * 2;
    from = certain.at(-1) ?? from;
  }
}

function isInsidePair(text: string, offset: number): boolean {
  const [before, after] = [text.charCodeAt(offset - 1), text.charCodeAt(offset)];
  return before >= 0xd800 && before <= 0xdbff && after >= 0xdc00 && after <= 0xdfff;
}
