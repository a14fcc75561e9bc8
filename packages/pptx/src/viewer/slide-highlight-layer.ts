// Marks found text on a slide.

import type { FindHighlight } from "@orvane/core/viewer/find-controller";
import type { MeasureFactory } from "@orvane/core/viewer/find-highlights";
import { measureTextSlice } from "@orvane/core/viewer/layer-measures";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import { placeIn, ShapeBoxes } from "./shape-boxes.ts";

/** CSS colours. */
export interface FindHighlightColors {
  readonly match?: string;
  /** Of the match that the reader has stepped to. */
  readonly active?: string;
}

/** `width` and `height` are those that the slide was painted with. */
export function buildPptxHighlightLayer(
  layer: HTMLElement,
  runs: readonly SlideTextRunReport[],
  highlights: readonly FindHighlight[],
  width: number,
  height: number,
  measure: MeasureFactory,
  colors: FindHighlightColors = {},
): void {
  const { match = "rgba(255, 214, 0, 0.42)", active = "rgba(255, 140, 0, 0.55)" } = colors;
  layer.replaceChildren();
  const boxes = new ShapeBoxes(layer, width, height, "pointer-events:none;overflow:hidden");
  for (const { slices, active: isActive } of highlights) {
    for (const { runIndex, start, end } of slices) {
      const run = runs[runIndex];
      if (!run) continue;
      const slice = measureTextSlice(run.text, start, end, measure(run.font));
      if (slice.width <= 0) continue;
      const box = boxes.boxOf(run);
      const mark = layer.ownerDocument.createElement("div");
      mark.style.cssText = "position:absolute;pointer-events:none";
      mark.style.background = isActive ? active : match;
      const left = run.inShapeX + slice.x;
      placeIn(mark, box.width, box.height, left, run.inShapeY, slice.width, run.h);
      box.element.append(mark);
    }
  }
}
