// The text of a run over its picture, invisible: letter for letter in the place where it
// was painted. What is selected or marked in it lies over what the reader sees.

import { percentOf } from "@orvane/core/viewer/layer-measures";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import type { ShapeBox } from "./shape-boxes.ts";

/** Not yet in the box, and still empty. */
export function createRunElement(run: SlideTextRunReport, box: ShapeBox): HTMLElement {
  const { letterSpacingPx = 0, wordSpacingPx = 0, isRtl = false } = run;
  const element = box.element.ownerDocument.createElement("span");
  const { style } = element;
  // Whatever is left of the width goes to the spaces.
  style.cssText =
    "position:absolute;overflow:clip;white-space:pre;text-align:justify;text-align-last:justify;" +
    "color:transparent";
  style.font = run.font;
  style.lineHeight = `${run.h}px`;
  style.letterSpacing = `${letterSpacingPx}px`;
  style.wordSpacing = `${wordSpacingPx}px`;
  style.direction = isRtl ? "rtl" : "ltr";
  // The spacing behind the last letter is no part of the run, but of the text's own width.
  const trailing = isRtl ? letterSpacingPx : Math.min(0, letterSpacingPx);
  style.left = percentOf(run.inShapeX, box.width);
  style.top = percentOf(run.inShapeY, box.height);
  style.width = percentOf(run.w + trailing, box.width);
  return element;
}
