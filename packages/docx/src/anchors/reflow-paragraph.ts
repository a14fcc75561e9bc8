// Lays a paragraph out among the floats of its page, its own included: an object hangs on
// a line, and the lines flow around the object.

import { assembleParagraph, borderEdgeExtent } from "../blocks/assemble-paragraph.ts";
import { layoutParagraphLines } from "../blocks/layout-paragraph-lines.ts";
import type { ParagraphLineContext } from "../blocks/line-context.ts";
import { numberingMarkerOf } from "../blocks/numbering-marker.ts";
import type { ParagraphAcquisitionInput } from "../blocks/paragraph-acquisition-input.ts";
import type {
  ParagraphLayoutRequest,
  ReflowedParagraph,
} from "../blocks/paragraph-layout-request.ts";
import type { ParagraphContinuation } from "../blocks/paragraph-line-layout.ts";
import { buildParagraphWrap } from "../blocks/paragraph-wrap.ts";
import { layoutAnchoredObjects } from "./anchored-objects.ts";
import type { WrapExclusion } from "./wrap-exclusion.ts";

/** Objects that do not settle stay where the last pass left them. */
const MAX_PASSES = 16;

export function reflowParagraphAnchors(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  continuation?: ParagraphContinuation,
): ReflowedParagraph {
  const context = withLabelGeometry(paragraph, request);
  const ownRequest = { ...request, context };
  const known = new Set(request.exclusions.map(({ anchorOccurrenceId }) => anchorOccurrenceId));
  let own: readonly WrapExclusion[] = [];
  for (let pass = 1; ; pass += 1) {
    const exclusions = [...request.exclusions, ...own];
    const measured = layoutParagraphLines(
      paragraph,
      context,
      placementAround(paragraph, ownRequest, exclusions),
      request.environment,
      continuation,
    );
    const anchors = layoutAnchoredObjects(paragraph, ownRequest, measured);
    // What the page knows already is not counted twice.
    const found = anchors.flatMap(({ exclusion }) =>
      exclusion && !known.has(exclusion.anchorOccurrenceId) ? [exclusion] : [],
    );
    if (pass === MAX_PASSES || isEqual(found, own))
      return { measured, layout: assembleParagraph(paragraph, ownRequest, measured, anchors) };
    own = found;
  }
}

function withLabelGeometry(
  paragraph: ParagraphAcquisitionInput,
  { context, environment, continuesFromPrevious }: ParagraphLayoutRequest,
): ParagraphLineContext {
  if (continuesFromPrevious) return { ...context, firstIndentPt: 0 };
  if (context.numberingMarkerGeometry) return context;
  const { compat, layoutServices } = environment;
  const geometry = numberingMarkerOf(paragraph, context, compat, layoutServices.text);
  if (!geometry) return context;
  return { ...context, firstIndentPt: geometry.bodyOffsetPt, numberingMarkerGeometry: geometry };
}

function placementAround(
  paragraph: ParagraphAcquisitionInput,
  { placement, context, anchorFrames, paragraphBorderEdges }: ParagraphLayoutRequest,
  exclusions: readonly WrapExclusion[],
) {
  const topPt = borderEdgeExtent(paragraph, paragraphBorderEdges.top);
  const { paragraphXPt, availableWidthPt } = placement;
  const page = anchorFrames?.page;
  const wrap = buildParagraphWrap(exclusions, {
    xLeftPt: page?.xPt ?? paragraphXPt,
    xRightPt: page ? page.xPt + page.widthPt : paragraphXPt + availableWidthPt,
    readingDirection: context.baseRtl ? "rtl" : "ltr",
  });
  return { ...placement, startYPt: placement.startYPt + topPt, ...(wrap && { wrap }) };
}

function isEqual(one: readonly WrapExclusion[], other: readonly WrapExclusion[]): boolean {
  const rounded = (length: number) => Math.round(length * 1000);
  return (
    one.length === other.length &&
    one.every(({ bounds, wrap }, at) => {
      const same = other[at];
      return (
        same?.wrap === wrap &&
        rounded(same.bounds.xPt) === rounded(bounds.xPt) &&
        rounded(same.bounds.yPt) === rounded(bounds.yPt) &&
        rounded(same.bounds.widthPt) === rounded(bounds.widthPt) &&
        rounded(same.bounds.heightPt) === rounded(bounds.heightPt)
      );
    })
  );
}
