// This turns a prepared paragraph into the record that its layout reads. What the parser keeps
// beside the runs becomes members of theirs, and what is painted gets its key.

import { mathLinearText } from "@orvane/core/equations/linear-text";
import { getOrMake } from "@orvane/core/get-or-make";
import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { Paragraph, Run, TextRun } from "@orvane/core/models/word-text";
import { buildFontFactsShapeInput, paragraphFontSize } from "../paragraph/font-shape-input.ts";
import type { ParagraphAcquisitionInput } from "../paragraph/paragraph-acquisition-input.ts";
import {
  chartResourceKey,
  imageResourceKey,
  mathResourceKey,
  sourceKey,
} from "../paragraph/resource-keys.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { ParagraphRun } from "../text/runs/paragraph-run.ts";
import type { TextRange } from "../text/shaping/shaping-records.ts";
import { isAnchorCarrier } from "./anchor-carriers.ts";

/**
 * Keyed by the paragraph object, so an entry lasts no longer than its paragraph.
 */
const acquired = new WeakMap<Paragraph, ParagraphAcquisitionInput>();

/** The same record every time: a paragraph has one source for the life of its document. */
export function paragraphAcquisitionInput(
  paragraph: Paragraph,
  source: StorySource,
): ParagraphAcquisitionInput {
  // The source is not part of the key: the first call settles it. Anchor carriers must be noted
  // before that call too, or the stored record lacks `joinsNextParagraph` for good.
  return getOrMake(acquired, paragraph, () => {
    const { runs, numbering, paragraphMarkFontFacts: mark, ...rest } = paragraph;
    // The boundaries are taken out by name because the filter below drops keys with two leading
    // underscores. They return under a plain name, if there are any.
    const { __complexFieldBoundaries: boundaries, ...properties } = rest;
    return {
      ...withoutSideData(properties),
      runs: runs.map((run, index) => acquireRun(run, source, index)),
      ...(numbering && {
        numbering: withoutFontFacts(numbering),
        numberingMarkerShapeInput: buildFontFactsShapeInput(
          numbering.fontFacts ?? numbering,
          paragraph,
          paragraphFontSize(paragraph),
        ),
      }),
      ...(mark && { paragraphMarkShapeInput: buildFontFactsShapeInput(mark, paragraph) }),
      ...(isAnchorCarrier(paragraph) && { joinsNextParagraph: true }),
      ...(boundaries?.length && { complexFieldBoundaries: boundaries }),
    };
  });
}

export function scopedOccurrenceId(source: StorySource, occurrenceId: string): string {
  // An anchor host and an object with the same id in one paragraph still match, because both ids
  // get the same prefix.
  return `${sourceKey(source)}:${occurrenceId}`;
}

function acquireRun(run: Run, paragraph: StorySource, index: number): ParagraphRun {
  // A run's address is the paragraph's path with the run's index behind it: run 2 of a paragraph
  // at [4] is [4, 2]. It is a function because only painted runs need it.
  const sourceOfRun = () => ({ ...paragraph, path: [...paragraph.path, index] });
  switch (run.type) {
    case "break":
    case "ptab":
      return run;
    case "math": {
      // The nodes don't enter the record. The key and a linear text stand for them.
      const { nodes, ...rest } = run;
      const resourceKey = mathResourceKey(sourceOfRun(), run.display);
      return { ...rest, resourceKey, fallbackText: mathLinearText(nodes) };
    }
    case "anchorHost":
      return {
        ...withoutSideData(run),
        anchorOccurrenceId: scopedOccurrenceId(paragraph, run.__anchorOccurrenceId),
      };
    case "text":
      // A run without side data is passed on as the same object, so such runs cost no copy.
      if (!hasSideData(run)) return run;
      return { ...withoutSideData(run), ...settledOptions(run) };
    case "field":
      if (!hasSideData(run)) return run;
      return { ...withoutSideData(run), typographyInput: run.__typographyAcquisition };
    case "chart": {
      // The chart's data is left out here, and the record refers to it by its key.
      const { chart: _painted, ...rest } = run;
      const resourceKey = chartResourceKey(sourceOfRun());
      return { ...withoutSideData(rest), ...settledObject(run, paragraph), resourceKey };
    }
    case "image": {
      const resourceKey = imageResourceKey(sourceOfRun(), run.imagePath);
      return { ...withoutSideData(run), ...settledObject(run, paragraph), resourceKey };
    }
    case "shape":
    case "unavailableDrawing":
      return { ...withoutSideData(run), ...settledObject(run, paragraph) };
  }
}

function settledOptions(run: TextRun) {
  const { text, __noBreakHyphenOffsets: offsets = [] } = run;
  // Each offset is the end of a hyphen and becomes the range of the one letter before it. In a
  // text of three letters, offset 2 gives 1 to 2, while 0, 4 and 1.5 give nothing.
  const noBreakRanges = offsets.flatMap((end): TextRange[] =>
    Number.isInteger(end) && end > 0 && end <= text.length ? [{ start: end - 1, end }] : [],
  );
  return {
    typographyInput: run.__typographyAcquisition,
    ...(run.__optionalHyphen && { optionalHyphen: true as const }),
    ...(run.__rubyBaseContinuation && { rubyBaseContinuation: true as const }),
    ...(run.__noteSeparatorMarker && { noteSeparatorMarker: true as const }),
    ...(noBreakRanges.length > 0 && { noBreakRanges }),
  };
}

function settledObject(
  run: Extract<Run, { type: "image" | "chart" | "shape" | "unavailableDrawing" }>,
  paragraph: StorySource,
) {
  const {
    __anchorAcquisition: anchor,
    __inlinePosition: inlinePositionPt,
    __inlineObjectOrigin: inlineObjectOrigin,
    __inlineObjectFontFacts: facts,
  } = run;
  // `inlineObjectOrigin` is always a member, even if undefined; the others are there only with a
  // value.
  return {
    ...(anchor && { anchorAcquisitionInput: scopedAnchor(anchor, paragraph) }),
    ...(inlinePositionPt && { inlinePositionPt }),
    inlineObjectOrigin,
    ...(facts && { inlineObjectShapeInput: buildFontFactsShapeInput(facts) }),
  };
}

function scopedAnchor(anchor: AnchorAcquisition, paragraph: StorySource): AnchorAcquisition {
  // Copies the anchor, so the parser's record keeps its unscoped id.
  return { ...anchor, occurrenceId: scopedOccurrenceId(paragraph, anchor.occurrenceId) };
}

/**
 * The font facts have already gone into the marker's shape input.
 */
function withoutFontFacts({ fontFacts: _settled, ...rest }: NonNullable<Paragraph["numbering"]>) {
  return rest;
}

/**
 * The type says what `withoutSideData` does at run time, so the prefix must be the same in both.
 */
type WithoutSideData<T> = { [Key in keyof T as Key extends `__${string}` ? never : Key]: T[Key] };

/** Most text has none, and is taken as it is. */
function hasSideData(record: object): boolean {
  // The key alone decides, even if its value is undefined.
  for (const key in record) if (key.startsWith("__")) return true;
  return false;
}

/**
 * Only the top level is filtered: nested objects are shared with the original, along with whatever
 * keys they have.
 */
function withoutSideData<T extends object>(record: T): WithoutSideData<T> {
  const kept = Object.entries(record).filter(([key]) => !key.startsWith("__"));
  return Object.fromEntries(kept) as WithoutSideData<T>;
}
