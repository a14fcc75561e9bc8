/*
 * Resolves font facts into the input that text shaping takes. What the facts name comes first,
 * then the defaults of the paragraph, then a fixed size. Whether the facts are complex script
 * decides which size, weight and slant count.
 */
import type { FontFacts, Paragraph, Run } from "@orvane/core/models/word-text";
import type { ParagraphRun } from "../text/runs/paragraph-run.ts";
import { DEFAULT_FONT_SIZE_PT, isComplexScriptRun, runFonts } from "../text/segments/run-format.ts";
import type { FontShapeInput } from "../text/shaping/layout-services.ts";

interface SizeSource
  extends Pick<Paragraph, "defaultFontSize" | "defaultFontFamily" | "defaultFontFamilyEastAsia"> {
  readonly runs: readonly (Run | ParagraphRun)[];
}

/** The font of a paragraph mark, a list label or an object in the line. */
export function buildFontFactsShapeInput(
  facts: FontFacts,
  paragraph?: SizeSource,
  fallbackPt = paragraph ? paragraphFontSize(paragraph) : DEFAULT_FONT_SIZE_PT,
): FontShapeInput {
  const complexScript = isComplexScriptRun(facts);
  const ownPt = facts.fontSize ?? fallbackPt;
  // A fontSize of 10 with a fontSizeCs of 14 gives 14 for complex script and 10 otherwise. Without
  // fontSizeCs both give 10.
  const fontSizePt = complexScript ? (facts.fontSizeCs ?? ownPt) : ownPt;
  const named = {
    ...facts,
    fontFamily: facts.fontFamily ?? paragraph?.defaultFontFamily ?? null,
    fontFamilyEastAsia: facts.fontFamilyEastAsia ?? paragraph?.defaultFontFamilyEastAsia ?? null,
  };
  // The kerning value is the least size that is kerned: 14 turns it on at 14 and leaves it off at
  // 12.
  const { kerning, fontHint, lang, langBidi, langEastAsia } = facts;
  return {
    ...runFonts(named),
    fontSizePt,
    weight: (complexScript ? facts.boldCs : facts.bold) ? 700 : 400,
    style: (complexScript ? facts.italicCs : facts.italic) ? "italic" : "normal",
    complexScript,
    kerning: kerning !== undefined && fontSizePt >= kerning,
    fontHint,
    ...(lang && { language: lang }),
    ...(langBidi && { complexScriptLanguage: langBidi }),
    ...(langEastAsia && { eastAsiaLanguage: langEastAsia }),
  };
}

/**
 * Only the first text or field run is asked. If it names no size the default follows, not the next
 * run.
 */
export function paragraphFontSize({ runs, defaultFontSize }: SizeSource): number {
  const first = runs.find((run) => run.type === "text" || run.type === "field");
  return first?.fontSize ?? defaultFontSize ?? DEFAULT_FONT_SIZE_PT;
}
