/*
 * Checks which places of a line count as gaps that may stretch, and how slack is shared among
 * them. Lines are given as plain strings, and the gaps found become short texts such as "space
 * 0.2", which the table compares in order. Later tests hand the state of a scan from piece to
 * piece, and turn gaps into the stretch of each segment.
 */
import { describe, expect, test } from "vitest";
import {
  collectJustificationGaps,
  distributeJustificationSlack,
  type GapScanOptions,
  type GapSegment,
} from "./justification-gaps.ts";

/** Texts, and objects where there is none. */
function segments(...texts: (string | undefined)[]): GapSegment[] {
  return texts.map((text) => ({ text }));
}

/**
 * No segment has the index Infinity, so none is closed; without it nothing stretches behind
 * characters of the last segment.
 */
const open: GapScanOptions = { lastDrawnSi: Infinity };

function places(line: readonly GapSegment[], options: GapScanOptions): string[] {
  return collectJustificationGaps(line, options).gaps.map(
    ({ kind, segIndex, cpOffset, trailing }) =>
      `${kind} ${segIndex}.${cpOffset}${trailing ? " end" : ""}`,
  );
}

// A space waits for what follows: in " a b " the first has no content before it and is dropped,
// and the last counts only because "c" comes next. In "a b !" the second is taken back, as no line
// may break before the sign.
test.each<[string, GapSegment[], GapScanOptions, string[]]>([
  ["spaces inside a line do", segments(" a b ", "c"), open, ["space 0.2", "space 0.4 end"]],
  ["spaces at its end do not", segments("a b "), open, ["space 0.1"]],
  ["nor do those of its last segment", segments("a ", "b c"), {}, ["space 0.1 end"]],
  [
    "nor those beside an object, when asked",
    segments("a ", undefined, " b"),
    { ...open, textCellSpaceGaps: true },
    [],
  ],
  [
    "nor those that must stay before a sign",
    segments("a b !"),
    { ...open, atomicSpaceGaps: true },
    ["space 0.1"],
  ],
  [
    "ideographs part everywhere",
    segments("漢字", "𠮷a"),
    open,
    ["boundary 0.0", "boundary 0.1 end", "boundary 1.0"],
  ],
  ["or nowhere", segments("漢字"), { ...open, isGapChar: () => false }, []],
  [
    "Thai parts between syllables",
    segments("กำน้ำ"),
    { ...open, seaClusterGaps: true },
    ["boundary 0.1"],
  ],
  [
    "and before spaces, when asked",
    segments("ก ข"),
    { ...open, seaClusterGaps: true, seaClusterSpaceGaps: true },
    ["boundary 0.0", "space 0.1"],
  ],
  [
    "a segment may want room before it",
    segments("漢", "abc"),
    { ...open, isGapChar: () => false, leadingGapWidth: (index) => index * 3 },
    ["leading 0.0 end"],
  ],
])("what stretches: %s", (_name, line, options, expected) => {
  expect(places(line, options)).toEqual(expected);
});

test("a line scanned piece by piece adds up to the whole", () => {
  const line = segments("one two ", "(three) ", "four ", undefined, " five");
  const widths = (index: number, offset: number) => index + offset + 1;
  const options = { ...open, atomicSpaceGaps: true, collect: false };
  let prefix: GapScanOptions["prefix"];
  for (const [segmentOffset, segment] of line.entries()) {
    // Within a piece the index starts at 0 again, so the offset is added to get the widths of the
    // whole line.
    const gapWidth = (index: number, offset: number) => widths(index + segmentOffset, offset);
    const piece = { ...options, prefix, segmentOffset, gapWidth };
    // Spaces that end a piece stay pending in its state until the next piece shows what follows
    // them.
    prefix = collectJustificationGaps([segment], piece).state;
  }
  const whole = collectJustificationGaps(line, { ...options, gapWidth: widths });
  expect(prefix).toEqual(whole.state);
  expect(whole.state).toMatchObject({ gapCount: 5, naturalGapSum: 4 + 8 + 9 + 7 + 5 });
});

describe("sharing slack out", () => {
  const line = segments("a b ", "c d", "e");

  test("every gap gets the same, unless widths are known", () => {
    // The space at offset 1 splits its segment before 2; the one at 3 ends the segment and becomes
    // trailing room.
    expect(distributeJustificationSlack(line, 9)).toEqual({
      perGap: 3,
      perSeg: new Map([
        [
          0,
          {
            splitBefore: [2],
            gapDeltas: [3],
            internalStretch: 3,
            trailingGap: true,
            trailingDelta: 3,
          },
        ],
        [
          1,
          {
            splitBefore: [2],
            gapDeltas: [3],
            internalStretch: 3,
            trailingGap: false,
            trailingDelta: 0,
          },
        ],
      ]),
    });
    const gapWidth = (index: number) => index + 1;
    const plan = distributeJustificationSlack(line, 8, { gapWidth });
    // Widths of 1, 1 and 2 share 8, so the factor is 2 and the wider gap grows by 4.
    expect(plan?.perGap).toBe(0);
    expect(plan?.perSeg.get(0)).toMatchObject({ internalStretch: 2, trailingDelta: 2 });
    expect(plan?.perSeg.get(1)).toMatchObject({ internalStretch: 4 });
  });

  test("half a pixel is left alone, and gaps shrink no farther than allowed", () => {
    expect(distributeJustificationSlack(line, 0.4)).toBeUndefined();
    expect(distributeJustificationSlack(line, 0.4, { proportional: true })).toBeDefined();
    // An equal share would be -3 for each of three gaps; the limit stops it at -1.
    expect(distributeJustificationSlack(line, -9, { minPerGap: -1 })?.perGap).toBe(-1);
    expect(distributeJustificationSlack(segments("word"), 9)).toBeUndefined();
  });

  test("other gaps than spaces replace the spaces of a line that grows", () => {
    const ideographs = collectJustificationGaps(segments("漢字漢"), open).gaps;
    const spaces = collectJustificationGaps(line).gaps;
    const share = (slack: number, gaps = ideographs) =>
      distributeJustificationSlack(line, slack, { unweightedExpansion: { gaps, slack: 8 } });
    // Two boundaries share the 8 that came with them, not the 9; ordinary spaces or a negative
    // slack leave the line's own three gaps in use.
    expect(share(9)).toMatchObject({ perGap: 4, usedUnweightedExpansion: true });
    expect(share(9, spaces)).toMatchObject({ perGap: 3 });
    expect(share(-9)).toMatchObject({ perGap: -3 });
  });
});
