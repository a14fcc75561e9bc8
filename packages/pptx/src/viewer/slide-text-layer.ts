// The text of a slide, invisible over its picture, so that it can be selected and copied
// and its links followed. It is made of the runs that painting reports, each in the
// place and width that it was painted with.

import type { Slide, SlideElement } from "@orvane/core/models/slide";
import { pauses } from "@orvane/core/next-task";
import { withFewerMarks } from "@orvane/core/text/fewer-marks";
import { ReadingTree } from "@orvane/core/viewer/reading-tree";
import { makeLink } from "@orvane/core/viewer/text-link";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import { createRunElement } from "./run-element.ts";
import { ShapeBoxes } from "./shape-boxes.ts";
import { elementText } from "./slide-context.ts";
import { partsAround, partsWithin, slideAsideOf } from "./slide-reading.ts";

type SlideHyperlink = NonNullable<SlideTextRunReport["hyperlink"]>;

type TextLayer = readonly [
  layer: HTMLElement,
  runs: readonly SlideTextRunReport[],
  /** The slide was painted with this width and height. */
  width: number,
  height: number,
  onHyperlink?: (link: SlideHyperlink, words: string) => void,
  slideIndex?: number,
  deck?: ReadDeck,
  isCovered?: (element: number, event: MouseEvent) => boolean,
];

/** Those who hear the slide are told what its text is, and what its pictures show. */
interface ReadDeck extends Pick<PptxPresentation, "slideWidth" | "slideHeight"> {
  slideAt(index: number): Slide | undefined;
}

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
    if (!text[0].contains(latest)) return;
  }
}

const RUNS_IN_STEP = 30;

/** Stops after every few runs, and tells the box that was filled last. */
function* layText(
  ...[layer, runs, width, height, onHyperlink, slideIndex, deck, isCovered]: TextLayer
): Generator<HTMLElement> {
  layer.replaceChildren();
  layer.dataset.ooxmlSelectionSurface = "pptx";
  if (slideIndex === undefined) delete layer.dataset.slideIndex;
  else layer.dataset.slideIndex = String(slideIndex);

  const boxes = new ShapeBoxes(layer, width, height, "pointer-events:all;overflow:visible");
  const slide = slideIndex === undefined ? undefined : deck?.slideAt(slideIndex);
  const tree = new ReadingTree(layer);
  const trees = new Map<HTMLElement, ReadingTree>();
  const pictures = describedElements(slide).reverse();
  const readPictures = (before: number) => {
    while (deck && pictures.length > 0 && pictures.at(-1)!.index < before) {
      const { element, description } = pictures.pop()!;
      const { x, y, width: w, height: h } = element;
      const whole = { w: deck.slideWidth, h: deck.slideHeight };
      const picture = tree.addPicture([], description, { x, y, w, h }, whole);
      // Pointers reach what lies below.
      if (element.hyperlink && onHyperlink) makeLink(picture, element.hyperlink, onHyperlink);
    }
  };
  for (const [runIndex, run] of runs.entries()) {
    readPictures(run.elementIndex ?? 0);
    const box = boxes.boxOf(run, () => tree.enter(partsAround(run, slide)));
    const inside = trees.get(box.element) ?? new ReadingTree(box.element);
    trees.set(box.element, inside);
    const span = createRunElement(run, box);
    span.textContent = withFewerMarks(run.text);
    span.style.cursor = "text";
    const aside = slideAsideOf(run);
    const reading = { ooxmlSelectionRun: "pptx", runIndex, ...(aside && { aside }) };
    Object.assign(span.dataset, reading, sourceOf(run));
    if (run.hyperlink && onHyperlink) {
      const before = runs[runIndex - 1]?.hyperlink;
      const goesOn = JSON.stringify(before) === JSON.stringify(run.hyperlink);
      const { elementIndex } = run;
      makeLink(span, run.hyperlink, onHyperlink, {
        goesOn,
        ...(isCovered &&
          elementIndex !== undefined && { isCovered: (event) => isCovered(elementIndex, event) }),
      });
    }
    // Copied text breaks where the author's does, not where the slide's width made it. Inside
    // the span, the break is marked where the text ends.
    if (run.endsLine) span.append(layer.ownerDocument.createElement("br"));
    inside.enter(partsWithin(run, slide)).append(span);
    if ((runIndex + 1) % RUNS_IN_STEP === 0) yield box.element;
  }
  readPictures(Number.POSITIVE_INFINITY);
}

interface DescribedElement {
  readonly element: SlideElement;
  readonly index: number;
  readonly description: string;
}

/**
 * What layouts and masters show is on every slide, and says nothing about this one, unless it
 * leads elsewhere.
 */
function describedElements(slide: Slide | undefined): DescribedElement[] {
  return (slide?.elements ?? []).flatMap((element, index) => {
    const { hyperlink } = element;
    const target = hyperlink?.kind === "external" ? hyperlink.url : hyperlink?.ref;
    const description = element.description ?? (ownWords(element) || target);
    const isOwn = slide?.elementSources[index]?.origin === "slide";
    return description && (isOwn || hyperlink) ? [{ element, index, description }] : [];
  });
}

/** Text is heard by itself, but for that of a button. */
function ownWords(element: SlideElement): string | undefined {
  if (element.type === "chart") return element.chart.title;
  return element.hyperlink && elementText(element);
}

function sourceOf({ shapeId, elementIndex, origin }: SlideTextRunReport): DOMStringMap {
  return {
    ...(shapeId !== undefined && { shapeId }),
    ...(elementIndex !== undefined && { elementIndex: String(elementIndex) }),
    ...(origin && { elementOrigin: origin }),
  };
}
