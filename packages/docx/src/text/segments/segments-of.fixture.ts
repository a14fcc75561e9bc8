// Segments for the tests of everything that is done with them: runs in, segments out,
// measured by the estimate, half an em a character.

import { defaultCompatSwitches } from "../runs/compat-switches.ts";
import type { ParagraphRun, ParagraphTextRun } from "../runs/paragraph-run.ts";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { estimatingTextMeasurer } from "../shaping/canvas-text-measurer.ts";
import { createLayoutServices } from "../shaping/create-layout-services.ts";
import { createFontRouteResolver, type RegisteredFace } from "../shaping/font-routes.ts";
import type { TextMeasurer } from "../shaping/shaping-records.ts";
import { createTextLayoutService } from "../shaping/text-layout-service.ts";
import { buildSegments } from "./build-segments.ts";
import type { MeasuredSegment, TextSegment } from "./segment-records.ts";

/**
 * Fields in `format` are spread last and win over the defaults. At half an em a character, the
 * default size of 10 makes a character 5 points wide.
 */
export function textRun(text: string, format: Partial<ParagraphTextRun> = {}): ParagraphTextRun {
  return { type: "text", text, fontSize: 10, fontFamily: "Arial", ...format };
}

/**
 * `settings` replaces whole fields and is not merged into them, so a test that passes `compat` has
 * to pass a full set of switches. The clock stands at 0 and the page is the first of one, which
 * keeps results the same on each run.
 */
export function segmentEnvironment(settings: Partial<SegmentEnvironment> = {}): SegmentEnvironment {
  return {
    layoutServices: createLayoutServices({}),
    compat: defaultCompatSwitches,
    documentHasEastAsianText: false,
    showTrackedChanges: false,
    revisionAuthorColor: () => "#C00000",
    noteNumbers: new Map(),
    pageIndex: 0,
    allPages: () => ({ totalPages: 1, bookmarkPages: new Map(), styledTexts: new Map() }),
    currentDateMs: 0,
    pageWritingMode: "horizontal-tb",
    lineGridActive: false,
    characterGridActive: false,
    paragraphRtl: false,
    paragraphMark: textRun(""),
    characterSpacingKeepsPunctuationCells: false,
    closingPairAdvanceAdmitted: false,
    ...settings,
  };
}

/** A text stands for a run of it. */
export function segmentsOf(
  runs: string | readonly (string | ParagraphRun)[],
  settings?: Partial<SegmentEnvironment>,
): MeasuredSegment[] {
  // One string is one run, while `["a", "b"]` makes two runs of the same format.
  const list = typeof runs === "string" ? [runs] : runs;
  return buildSegments(
    list.map((run) => (typeof run === "string" ? textRun(run) : run)),
    segmentEnvironment(settings),
  );
}

/**
 * Indexes count text segments alone: where `segmentsOf` gives a word, a tab and a word, the second
 * word is at 1 here and not at 2.
 */
export function textSegmentsOf(...parameters: Parameters<typeof segmentsOf>): TextSegment[] {
  return segmentsOf(...parameters).filter((segment) => segment.kind === "text");
}

/** Some tests need a certain ink of characters, or a certain font. */
export function measuredBy(
  measurer: Partial<TextMeasurer>,
  faces: readonly RegisteredFace[] = [],
): Pick<SegmentEnvironment, "layoutServices"> {
  // Methods that `measurer` does not name still come from the estimate. Family names reach the
  // resolver unchanged, without substitutes.
  const text = createTextLayoutService({
    measurer: { ...estimatingTextMeasurer, ...measurer },
    fonts: createFontRouteResolver({ faces, familyList: (family) => family }),
  });
  // `text` comes last so that it replaces the default text service. The other services stay.
  return { layoutServices: { ...createLayoutServices({}), text } };
}
