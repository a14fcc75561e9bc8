// The line between the text and its notes. A document sets it as a paragraph with a mark;
// in place of the mark comes a line that is as long as the mark asks for.

import { getOrMake } from "@orvane/core/get-or-make";
import type { ShapeRun } from "@orvane/core/models/word-drawings";
import type { Paragraph, Run, TextRun } from "@orvane/core/models/word-text";
import type { SeparatorStory } from "./note-layout-settings.ts";

/** Two inches. */
const SHORT_RULE_PT = 144;

/** The line's thickness, and its height above the baseline, as shares of the font's size. */
const THICKNESS = 1 / 20;
const RAISE = 1 / 5;

/** What a document without a paragraph of its own gets: low, and with the section's direction. */
const plainParagraphs = [false, true].map((bidi): readonly Paragraph[] => [
  {
    type: "paragraph",
    bidi,
    lineSpacing: { rule: "exact", value: 6 },
    runs: [{ type: "text", text: "", fontSize: 10, __noteSeparatorMarker: true }],
  },
]);

const drawn = new WeakMap<SeparatorStory, Map<string, readonly Paragraph[]>>();

/** The same paragraphs for the same width: what is remembered of them hangs on them. */
export function separatorParagraphs(
  story: SeparatorStory,
  widthPt: number,
  isRtl: boolean,
): readonly Paragraph[] {
  const { mark, paragraphs = plainParagraphs[Number(isRtl)] ?? [] } = story;
  if (mark === "none") return paragraphs;
  const known = getOrMake(drawn, story, () => new Map());
  const key = `${widthPt} ${isRtl}`;
  return getOrMake(known, key, () => {
    const lengthPt = mark === "full" ? widthPt : Math.min(SHORT_RULE_PT, widthPt);
    return paragraphs.map((paragraph) => ({
      ...paragraph,
      runs: paragraph.runs.flatMap((run): Run[] =>
        run.type === "text" && run.__noteSeparatorMarker ? [ruleOf(run, lengthPt), run] : [run],
      ),
    }));
  });
}

function ruleOf({ fontSize = 10, color }: TextRun, lengthPt: number): ShapeRun {
  return {
    type: "shape",
    inline: true,
    widthPt: lengthPt,
    heightPt: 0,
    inlineOffsetYPt: -fontSize * RAISE,
    presetGeometry: "line",
    stroke: color ?? "000000",
    strokeWidth: fontSize * THICKNESS,
  };
}
