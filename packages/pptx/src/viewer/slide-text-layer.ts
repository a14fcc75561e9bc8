// The text of a slide, invisible over its picture, so that it can be selected and copied
// and its links followed. It is made of the runs that painting reports, each in the
// place and width that it was painted with.

import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import { createRunElement } from "./run-element.ts";
import { ShapeBoxes } from "./shape-boxes.ts";

export type SlideHyperlink = NonNullable<SlideTextRunReport["hyperlink"]>;

/** `width` and `height` are those that the slide was painted with. */
export function buildPptxTextLayer(
  layer: HTMLElement,
  runs: readonly SlideTextRunReport[],
  width: number,
  height: number,
  onHyperlink?: (link: SlideHyperlink) => void,
  slideIndex?: number,
): void {
  layer.replaceChildren();
  layer.dataset.ooxmlSelectionSurface = "pptx";
  if (slideIndex === undefined) delete layer.dataset.slideIndex;
  else layer.dataset.slideIndex = String(slideIndex);

  const boxes = new ShapeBoxes(layer, width, height, "pointer-events:all;overflow:visible");
  for (const [runIndex, run] of runs.entries()) {
    const box = boxes.boxOf(run);
    const span = createRunElement(run, box);
    span.textContent = run.text;
    span.style.cursor = "text";
    Object.assign(span.dataset, { ooxmlSelectionRun: "pptx", runIndex }, sourceOf(run));
    if (run.hyperlink && onHyperlink) followOnClick(span, run.hyperlink, onHyperlink);
    box.element.append(span);
    // Copied text breaks where the author's does, not where the slide's width made it.
    if (run.endsLine) box.element.append(layer.ownerDocument.createElement("br"));
  }
}

function sourceOf({ shapeId, elementIndex, origin }: SlideTextRunReport): DOMStringMap {
  return {
    ...(shapeId !== undefined && { shapeId }),
    ...(elementIndex !== undefined && { elementIndex: String(elementIndex) }),
    ...(origin && { elementOrigin: origin }),
  };
}

function followOnClick(
  span: HTMLElement,
  link: SlideHyperlink,
  onHyperlink: (link: SlideHyperlink) => void,
): void {
  span.style.cursor = "pointer";
  span.title = link.kind === "external" ? link.url : link.ref;
  span.addEventListener("click", (event) => {
    event.preventDefault();
    onHyperlink(link);
  });
}
