// Underlines of words alone leave out the spaces between them.

import type { DecorationLine, RetainedCluster, RetainedPlacement } from "./placement-records.ts";

const spaces: ReadonlySet<string | undefined> = new Set([" ", "\u3000"]);

export function isWordUnderline({ kind, authoredStyle }: DecorationLine): boolean {
  return kind === "underline" && authoredStyle === "words";
}

interface UnderlinedText {
  readonly text: string;
  readonly clusters: readonly RetainedCluster[];
  readonly isRtl: boolean;
}

/** One line for each word, out of that of the whole text. */
export function underlineWords(line: DecorationLine, text: UnderlinedText): DecorationLine[] {
  const { from, to } = line;
  return wordSpans(text).map(({ startPt, endPt }) => {
    const [left, right] = text.isRtl
      ? [to.xPt - endPt, to.xPt - startPt]
      : [from.xPt + startPt, from.xPt + endPt];
    return { ...line, from: { ...from, xPt: left }, to: { ...to, xPt: right } };
  });
}

/** Places count from where the text begins to be read. */
function wordSpans({ text, clusters }: UnderlinedText) {
  const spans: { readonly startPt: number; endPt: number }[] = [];
  let word: (typeof spans)[number] | undefined;
  for (const { range, offsetPt, advancePt } of clusters) {
    if (spaces.has(text[range.start])) {
      word = undefined;
      continue;
    }
    if (!word) {
      word = { startPt: offsetPt, endPt: offsetPt };
      spans.push(word);
    }
    word.endPt = offsetPt + advancePt;
  }
  return spans;
}

/** Underlines of one strength lie at one height, though letters of some words reach lower. */
export function levelWordUnderlines(placements: RetainedPlacement[], isOverSide: boolean): void {
  const pick = isOverSide ? Math.min : Math.max;
  const heights = new Map<number, number>();
  for (const placement of placements) {
    for (const line of placement.kind === "text" ? placement.decorations : []) {
      if (!isWordUnderline(line)) continue;
      const { widthPt, from } = line;
      heights.set(widthPt, pick(from.yPt, heights.get(widthPt) ?? from.yPt));
    }
  }
  if (heights.size === 0) return;
  for (const [index, placement] of placements.entries()) {
    if (placement.kind !== "text") continue;
    const decorations = placement.decorations.map((line) => {
      const yPt = isWordUnderline(line) ? heights.get(line.widthPt) : undefined;
      if (yPt === undefined) return line;
      return { ...line, from: { ...line.from, yPt }, to: { ...line.to, yPt } };
    });
    placements[index] = { ...placement, decorations };
  }
}
