// Marks found text on a slide.

import { getOrMake } from "@orvane/core/get-or-make";
import { withFewerMarks } from "@orvane/core/text/fewer-marks";
import type { FindHighlight } from "@orvane/core/viewer/find-controller";
import type { MeasureFactory } from "@orvane/core/viewer/find-highlights";
import type { MatchSlice } from "@orvane/core/viewer/text-matcher";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import { createRunElement } from "./run-element.ts";
import { ShapeBoxes } from "./shape-boxes.ts";

/** CSS colours. */
export interface FindHighlightColors {
  readonly match?: string;
  /** The colour of the match that the reader has stepped to. */
  readonly active?: string;
}

/** `width` and `height` are those that the slide was painted with. */
export function buildPptxHighlightLayer(
  layer: HTMLElement,
  runs: readonly SlideTextRunReport[],
  highlights: readonly FindHighlight[],
  width: number,
  height: number,
  _measure: MeasureFactory,
  colors: FindHighlightColors = {},
): void {
  const { match = "rgba(255, 214, 0, 0.42)", active = "rgba(255, 140, 0, 0.55)" } = colors;
  // Comes before anything else, so that a call without highlights clears the old marks.
  layer.replaceChildren();
  // Turns matches into marks by run: a match may spread over several runs, and a run may hold
  // parts of several matches, but gets one element.
  const marks = new Map<number, (Pick<MatchSlice, "start" | "end"> & { isActive: boolean })[]>();
  for (const { slices, active: isActive } of highlights) {
    for (const { runIndex, start, end } of slices) {
      getOrMake(marks, runIndex, () => []).push({ start, end, isActive });
    }
  }
  const boxes = new ShapeBoxes(layer, width, height, "pointer-events:none");
  for (const [runIndex, own] of marks) {
    const run = runs[runIndex];
    if (!run) continue;
    const box = boxes.boxOf(run);
    const text = createRunElement(run, box);
    // These words repeat the slide's text for the sake of the marks, so they are kept from
    // selection and from screen readers.
    text.style.userSelect = "none";
    text.ariaHidden = "true";
    // The end of the last mark. Text between marks is added too, as it pushes them to their
    // places: with "Hello world" and a slice from 6 to 11, "Hello " goes in before the mark.
    // Slices of a run must come in order and apart, or words would be repeated.
    let done = 0;
    for (const { start, end, isActive } of own) {
      const mark = layer.ownerDocument.createElement("mark");
      mark.textContent = withFewerMarks(run.text.slice(start, end));
      // The mark is higher than the line, which clips it.
      mark.style.cssText = `color:transparent;padding:${run.h}px 0`;
      // Has to follow `cssText`, which replaces the whole inline style.
      mark.style.background = isActive ? active : match;
      mark.dataset.active = String(isActive);
      text.append(withFewerMarks(run.text.slice(done, start)), mark);
      done = end;
    }
    text.append(withFewerMarks(run.text.slice(done)));
    box.element.append(text);
  }
}
