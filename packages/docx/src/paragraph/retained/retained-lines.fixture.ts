// Whole paragraphs for the tests of their lines: runs in, lines out, each as high as its
// text asks, 200 points wide from the left edge of the page.

import type { Paragraph } from "@orvane/core/models/word-text";
import { defaultKinsokuRules } from "@orvane/core/text/kinsoku";
import { breakParagraphLines } from "../../text/breaking/break-paragraph-lines.ts";
import { breakRequest } from "../../text/breaking/break-request.fixture.ts";
import type { BreakRequest, MeasuredLine } from "../../text/lines/line-records.ts";
import type { RetainedLine } from "../../text/placement/placement-records.ts";
import type { ParagraphRun } from "../../text/runs/paragraph-run.ts";
import type { SegmentEnvironment } from "../../text/runs/text-environment.ts";
import { buildSegments } from "../../text/segments/build-segments.ts";
import { segmentEnvironment, textRun } from "../../text/segments/segments-of.fixture.ts";
import type { ParagraphLineContext } from "../line-context.ts";
import type { ParagraphLineLayout } from "../paragraph-line-layout.ts";
import { acquireRetainedLines } from "./retained-lines.ts";
import type { RetainedLinesRequest } from "./retained-lines-request.ts";
import { mapRunStarts } from "./source-ranges.ts";

/**
 * Each partial is spread over the defaults of its stage, so a test names only what it wants to
 * differ.
 */
export interface ParagraphSettings {
  readonly alignment?: Paragraph["alignment"];
  readonly widthPt?: number;
  readonly topPt?: number;
  readonly environment?: Partial<SegmentEnvironment>;
  readonly context?: Partial<ParagraphLineContext>;
  /**
   * Reaches only the line breaker; the retained request keeps the context's own values.
   */
  readonly breaking?: Partial<BreakRequest>;
  /**
   * Comes last and replaces whole fields of the finished request, but not the run starts, which
   * are mapped from the paragraph and lines built here.
   */
  readonly request?: Partial<RetainedLinesRequest>;
}

/**
 * Runs the real stages in their order: segments, line breaking, stacking, run starts and
 * retaining. Only the stacking is a simple one of this fixture.
 */
export function retainedLinesOf(
  texts: string | readonly (string | ParagraphRun)[],
  settings: ParagraphSettings = {},
): readonly RetainedLine[] {
  const { alignment, widthPt = 200, topPt = 0 } = settings;
  // Strings become text runs with the default style, and a single string works like a list of one.
  const runs = [texts].flat().map((run) => (typeof run === "string" ? textRun(run) : run));
  const context: ParagraphLineContext = {
    grid: {},
    physicalIndentLeftPt: 0,
    physicalIndentRightPt: 0,
    firstIndentPt: 0,
    spaceBeforePt: 0,
    spaceAfterPt: 0,
    baseRtl: false,
    inTable: false,
    isJustified: alignment === "both",
    stretchLastLine: false,
    tabStops: [],
    defaultTabPt: 36,
    hasRuby: false,
    hasEastAsianText: false,
    kinsoku: defaultKinsokuRules,
    overflowPunct: false,
    wordWrap: true,
    runDirectionUnauthored: false,
    endsAtHardBreak: false,
    ...settings.context,
  };
  // Read after the settings are merged, so that a changed direction, indent or list of tab stops
  // reaches the breaker and the paragraph alike.
  const { baseRtl, firstIndentPt, isJustified, tabStops } = context;
  // The direction comes from the context unless the test's own environment states another.
  const environment = segmentEnvironment({ paragraphRtl: baseRtl, ...settings.environment });
  const segments = buildSegments(runs, environment);
  const layouts = breakParagraphLines({
    ...breakRequest(segments, { maxWidth: widthPt }),
    layoutServices: environment.layoutServices,
    baseRtl,
    isJustified,
    tabStops,
    firstIndent: firstIndentPt,
    ...settings.breaking,
  });
  const measured = stackLines(layouts, topPt, widthPt);
  // A run has its own font; these are only what the paragraph falls back on.
  const fonts = { defaultFontSize: 10, defaultFontFamily: "Arial" };
  const paragraph = { type: "paragraph", runs, alignment, tabStops, ...fonts } as const;
  const request = {
    measured,
    paragraph,
    paragraphId: "p",
    source: { story: "body", storyInstance: "body", path: [0] },
    context,
    environment,
    textXPt: 0,
    availableWidthPt: widthPt,
    ...settings.request,
  } as const;
  const runStarts = mapRunStarts(paragraph, measured, environment);
  return acquireRetainedLines(request, runStarts);
}

/**
 * Puts each line right below the one before it. Line spacing and grid have no say in the advance,
 * so a test with exact spacing still gets lines as high as their text, and only the baseline
 * follows the rule.
 */
function stackLines(
  layouts: readonly MeasuredLine[],
  topPt: number,
  widthPt: number,
): ParagraphLineLayout {
  let bottomPt = topPt;
  const lines = layouts.map((layout) => {
    const topYPt = bottomPt;
    // An ascent of 9, a descent of 3 and an intended single of 14 give an advance of 14, and the
    // next line starts 14 lower.
    const advancePt = Math.max(layout.ascent + layout.descent, layout.intendedSingle);
    bottomPt += advancePt;
    return { layout, topYPt, advancePt };
  });
  // Without lines the content ends where it starts, at the given top.
  return {
    lines,
    requestedSpaceBeforePt: 0,
    requestedSpaceAfterPt: 0,
    uniformRubyAdvancePt: 0,
    contentStartYPt: topPt,
    contentEndYPt: bottomPt,
    lastLineBelowBaselinePt: 0,
    placement: {
      startYPt: topPt,
      paragraphXPt: 0,
      availableWidthPt: widthPt,
      neededYPt: Infinity,
      suppressSpaceBefore: false,
    },
  };
}
