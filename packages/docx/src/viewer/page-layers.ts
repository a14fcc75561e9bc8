// What lies over the picture of a page: its text, invisible but there to be selected, and
// the marks of found text. Places are shares of the page, which survive zooming.

import type { FindHighlight } from "@orvane/core/viewer/find-controller";
import { percentOf } from "@orvane/core/viewer/layer-measures";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { PageRun } from "../paint/page-runs.ts";
import type { Rect } from "../text/float-records.ts";

export type PageHyperlink = NonNullable<PageRun["hyperlink"]>;

/** `pixelsPerPt` is that of the page as it was painted. */
export function buildTextLayer(
  layer: HTMLElement,
  page: LaidOutPage,
  runs: readonly PageRun[],
  pixelsPerPt: number,
  onHyperlink: (link: PageHyperlink) => void,
): void {
  const spans: HTMLElement[] = [];
  const pieces = joinWords(runs);
  for (const [index, run] of pieces.entries()) {
    const span = layer.ownerDocument.createElement("span");
    span.textContent = run.text;
    // Letters between wider gaps are spread as they were painted.
    span.style.cssText =
      "position:absolute;overflow:clip;white-space:pre;text-align:justify;text-align-last:justify;" +
      "color:transparent;cursor:text;pointer-events:all;transform-origin:0 0";
    if (run.font) span.style.font = inPixels(run.font, pixelsPerPt);
    span.style.letterSpacing = `${run.letterSpacingPt * pixelsPerPt}px`;
    span.style.fontKerning = run.kerning;
    // Letters stand in the middle of their line's height; painted ones may stand lower.
    const { bounds, textBounds } = run;
    const middlePt = textBounds.yPt + textBounds.heightPt / 2 - bounds.yPt;
    span.style.lineHeight = `${2 * middlePt * pixelsPerPt}px`;
    place(span, page, run, bounds);
    if (run.hyperlink) followOnClick(span, run.hyperlink, onHyperlink);
    spans.push(span);
    // Copied text breaks where the author's does, not where the page's size made it.
    const { id, continuation } = run.paragraph;
    const next = pieces[index + 1];
    const endsParagraph = next ? next.paragraph.id !== id : !continuation.continuesOnNext;
    if (endsParagraph) spans.push(layer.ownerDocument.createElement("br"));
  }
  layer.replaceChildren(...spans);
}

/** Every word is a run; an element for each would take longer than painting the page. */
function joinWords(runs: readonly PageRun[]): PageRun[] {
  const joined: PageRun[] = [];
  for (const run of runs) {
    const last = joined.at(-1);
    if (!last || !continues(last, run)) {
      joined.push(run);
      continue;
    }
    const widthPt = last.bounds.widthPt + run.bounds.widthPt;
    joined[joined.length - 1] = {
      ...last,
      text: last.text + run.text,
      bounds: { ...last.bounds, widthPt },
    };
  }
  return joined;
}

function continues({ bounds, textBounds, ...last }: PageRun, run: PageRun): boolean {
  return (
    last.paragraph === run.paragraph &&
    last.pointToPage === run.pointToPage &&
    last.font !== "" &&
    last.font === run.font &&
    last.letterSpacingPt === run.letterSpacingPt &&
    last.kerning === run.kerning &&
    last.hyperlink === run.hyperlink &&
    textBounds.yPt === run.textBounds.yPt &&
    Math.abs(bounds.xPt + bounds.widthPt - run.bounds.xPt) < 0.01
  );
}

export interface HighlightColors {
  readonly match?: string;
  /** Of the match that the reader has stepped to. */
  readonly active?: string;
}

export function buildHighlightLayer(
  layer: HTMLElement,
  page: LaidOutPage,
  runs: readonly PageRun[],
  highlights: readonly FindHighlight[],
  colors: HighlightColors = {},
): void {
  const { match = "rgba(255, 214, 0, 0.42)", active = "rgba(255, 140, 0, 0.55)" } = colors;
  layer.replaceChildren();
  for (const { slices, active: isActive } of highlights) {
    for (const { runIndex, start, end } of slices) {
      const run = runs[runIndex];
      const found = run?.clusterBoxes.filter((box) => box.start < end && box.end > start) ?? [];
      if (!run || found.length === 0) continue;
      const left = Math.min(...found.map(({ xPt }) => xPt));
      const right = Math.max(...found.map(({ xPt, widthPt }) => xPt + widthPt));
      const mark = layer.ownerDocument.createElement("div");
      mark.style.cssText = "position:absolute;pointer-events:none;transform-origin:0 0";
      mark.style.background = isActive ? active : match;
      const { textBounds } = run;
      const xPt = textBounds.xPt + left;
      place(mark, page, run, { ...textBounds, xPt, widthPt: right - left });
      layer.append(mark);
    }
  }
}

function place(
  element: HTMLElement,
  { widthPt, heightPt }: LaidOutPage,
  { pointToPage }: PageRun,
  rect: Rect,
): void {
  const { a, b, c, d, e, f } = pointToPage;
  const { style } = element;
  style.left = percentOf(a * rect.xPt + c * rect.yPt + e, widthPt);
  style.top = percentOf(b * rect.xPt + d * rect.yPt + f, heightPt);
  style.width = percentOf(rect.widthPt, widthPt);
  style.height = percentOf(rect.heightPt, heightPt);
  const isUpright = a === 1 && b === 0 && c === 0 && d === 1;
  if (!isUpright) style.transform = `matrix(${a},${b},${c},${d},0,0)`;
}

function inPixels(font: string, pixelsPerPt: number): string {
  return font.replace(/([\d.]+)px/, (_, size) => `${Number(size) * pixelsPerPt}px`);
}

function followOnClick(
  span: HTMLElement,
  link: PageHyperlink,
  onHyperlink: (link: PageHyperlink) => void,
): void {
  span.style.cursor = "pointer";
  span.title = link.kind === "external" ? link.url : "";
  span.addEventListener("click", (event) => {
    event.preventDefault();
    onHyperlink(link);
  });
}
