// Paragraphs for the tests of lines: 100 points wide, left-aligned, measured by the
// estimate, so that a line of ten points type holds 20 characters.

import { defaultKinsokuRules } from "@orvane/core/text/kinsoku";
import type { FloatRecord } from "../floats/float-records.ts";
import { compileFloatExclusions, floatLineWindow } from "../floats/float-windows.ts";
import type { BreakRequest, MeasuredLine, WrapContext } from "../lines/line-records.ts";
import type { MeasuredSegment } from "../segments/segment-records.ts";
import { segmentEnvironment, segmentsOf } from "../segments/segments-of.fixture.ts";
import { breakParagraphLines } from "./break-paragraph-lines.ts";

export function breakRequest(
  segments: readonly MeasuredSegment[],
  settings: Partial<BreakRequest> = {},
): BreakRequest {
  const { maxWidth = 100 } = settings;
  return {
    segments,
    layoutServices: segmentEnvironment().layoutServices,
    widthPolicy: "bounded",
    maxWidth,
    firstIndent: 0,
    tabOrigin: 0,
    marginRight: maxWidth,
    tabStops: [],
    defaultTab: 36,
    baseRtl: false,
    isJustified: false,
    kinsoku: defaultKinsokuRules,
    overflowPunct: false,
    ...settings,
  };
}

/** The lines of the runs, and with them their texts. */
export function brokenLines(
  runs: Parameters<typeof segmentsOf>[0],
  settings?: Partial<BreakRequest>,
): { lines: readonly MeasuredLine[]; texts: string[] } {
  const lines = breakParagraphLines(breakRequest(segmentsOf(runs), settings));
  return { lines, texts: lines.map(lineText) };
}

export function lineText({ segments }: Pick<MeasuredLine, "segments">): string {
  return segments
    .map((segment) => {
      if (segment.kind === "text") return segment.text;
      return segment.kind === "tab" ? "\t" : "\ufffc";
    })
    .join("");
}

/** Lines from the top of the page down, each ten points high unless its text is larger. */
export function wrapAround(
  floats: readonly FloatRecord[],
  settings: Partial<WrapContext> = {},
): WrapContext {
  const exclusions = compileFloatExclusions(floats);
  const lineBoxH: WrapContext["lineBoxH"] = ({ ascent, descent }) => ascent + descent;
  return {
    startPageY: 0,
    paraX: 0,
    columnXPt: 0,
    columnWidthPt: 100,
    paragraphMarkLineStartWidth: 10,
    preservePre15AnchorLine: false,
    lineWindow: (request) => floatLineWindow(exclusions, request),
    resolveLineAdvances: (lines) => lines.map(lineBoxH),
    lineBoxH,
    ...settings,
  };
}
