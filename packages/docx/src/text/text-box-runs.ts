// Runs of a simple text box as runs of a paragraph, so that both are laid out alike.

import type { ShapeText, TextBlockRun } from "@orvane/core/models/word-drawings";
import type { ParagraphTextRun } from "./paragraph-run.ts";
import { verticalTextKind } from "./vertical-cells.ts";

/**
 * A run marked `rtl` or `cs` hands its family, weight and slant to complex script as well. They
 * are spread before the run's other fields, so a value the run carries under the same name wins.
 */
export function makeShapingTextRun(
  run: TextBlockRun,
  direction?: ShapeText["textVert"],
): ParagraphTextRun {
  const { bold = false, italic = false, color = null, fontFamily = null, ...rest } = run;
  const { fontSizePt, fontSizeCsPt, fontFamilyEastAsia = null, ...others } = rest;
  const isComplex = run.rtl || run.cs;
  // A right-to-left run of 12 pt without a complex size gets `fontSizeCs` 12; an ordinary run gets
  // none.
  const complexSize = fontSizeCsPt ?? (isComplex ? fontSizePt : undefined);
  return {
    type: "text",
    ...(isComplex && { fontFamilyCs: fontFamily, boldCs: bold, italicCs: italic }),
    ...others,
    ...(complexSize !== undefined && { fontSizeCs: complexSize }),
    fontSize: fontSizePt,
    bold,
    italic,
    color,
    fontFamily,
    fontFamilyEastAsia,
    textBoxLineFloor: true,
    textBoxVertical: verticalTextKind(direction) !== undefined,
  };
}
