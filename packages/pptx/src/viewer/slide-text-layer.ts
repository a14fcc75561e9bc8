// The text of a slide, invisible over its picture, so that it can be selected and copied
// and its links followed. It is made of the runs that painting reports, each in the
// place and width that it was painted with.

import { pauses } from "@orvane/core/next-task";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import { createRunElement } from "./run-element.ts";
import { ShapeBoxes } from "./shape-boxes.ts";
import { slideAsideOf } from "./slide-reading.ts";

type SlideHyperlink = NonNullable<SlideTextRunReport["hyperlink"]>;

type TextLayer = readonly [
  layer: HTMLElement,
  runs: readonly SlideTextRunReport[],
  /** With which the slide was painted, as is the height. */
  width: number,
  height: number,
  onHyperlink?: (link: SlideHyperlink) => void,
  slideIndex?: number,
];

export function buildPptxTextLayer(...text: TextLayer): void {
  for (const _step of layText(...text));
}

const SLICE_MS = 6;

/** The text of large tables takes the page many times as long as a frame. */
export async function buildTextLayerInSlices(...text: TextLayer): Promise<void> {
  const pause = pauses(SLICE_MS);
  for (const latest of layText(...text)) {
    const rest = pause();
    if (!rest) continue;
    await rest;
    // Another slide has the layer.
    if (latest.parentElement !== text[0]) return;
  }
}

const RUNS_IN_STEP = 30;

/** Stops after every few runs, and tells the box that was filled last. */
function* layText(
  ...[layer, runs, width, height, onHyperlink, slideIndex]: TextLayer
): Generator<HTMLElement> {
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
    const aside = slideAsideOf(run);
    const reading = { ooxmlSelectionRun: "pptx", runIndex, ...(aside && { aside }) };
    Object.assign(span.dataset, reading, sourceOf(run));
    if (run.hyperlink && onHyperlink) followOnClick(span, run.hyperlink, onHyperlink);
    // Copied text breaks where the author's does, not where the slide's width made it. Inside
    // the span, the break is marked where the text ends.
    if (run.endsLine) span.append(layer.ownerDocument.createElement("br"));
    box.element.append(span);
    if ((runIndex + 1) % RUNS_IN_STEP === 0) yield box.element;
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
