// The node that a paragraph leaves on its page: lines, label, shading and borders.

import { getOrMake } from "@orvane/core/get-or-make";
import { isDeletion } from "@orvane/core/models/deleted-revision";
import { hasEastAsianText } from "@orvane/core/text/script-slots";
import type { DocumentLink } from "@orvane/core/viewer/document-format";
import type { AnchorOccurrenceLayout } from "../anchors/drawing-node.ts";
import { inlineShapes } from "../anchors/inline-shapes.ts";
import {
  type BorderLine,
  borderLineOf,
  borderWidthByStyle,
  isDrawn,
} from "../text/placement/border-lines.ts";
import type { ResourcePlacement, RetainedLine } from "../text/placement/placement-records.ts";
import { placedLine } from "../text/placement/text-line.ts";
import type { RectPt } from "../text/rects.ts";
import type { ParagraphRun } from "../text/runs/paragraph-run.ts";
import { hasUprightLines } from "../text/runs/text-environment.ts";
import { hyperlinkOf } from "../text/segments/run-format.ts";
import { textBandOf } from "./lines-request.ts";
import type { NumberingMarkerGeometry } from "./numbering-marker-geometry.ts";
import {
  numberingMarkerPlacements,
  numberingMarkerStartX,
  paragraphBorderBox,
} from "./numbering-placement.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { ParagraphLayoutRequest } from "./paragraph-layout-request.ts";
import type { ParagraphLineLayout } from "./paragraph-line-layout.ts";
import type { ParagraphNode } from "./paragraph-node.ts";
import { imageResourceKey } from "./resource-keys.ts";
import {
  acquireRetainedLines,
  attachBarTabRules,
  markOnlyLinePlacement,
  shiftContinuationRanges,
} from "./retained/retained-lines.ts";
import { mapRunStarts } from "./retained/source-ranges.ts";

/**
 * Joins the measured numbers, the placed lines and the anchors into one node. Apart from the
 * border box it works out no new positions: everything vertical comes from the measured values and
 * the start of the placement. Most optional properties are spread in behind a condition, so a
 * reader sees the key missing and not an empty list or map.
 */
export function assembleParagraph(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
  lines: readonly RetainedLine[],
  anchors: readonly AnchorOccurrenceLayout[],
): ParagraphNode {
  const { placement, source } = request;
  const { startYPt, paragraphXPt, availableWidthPt, suppressSpaceBefore } = placement;
  // These edges name which border each side takes. A top edge other than "top" means that the
  // paragraph shares its box with the one above, which joinsBoxAbove then reports, but not on a
  // page that it merely goes on to.
  const { top, bottom } = request.paragraphBorderEdges;
  // The border below and the space after both count towards the advance. With a start at 100,
  // content that ends at 130, a border extent of 2 and 8 after, the height is 130 + 10 - 100 = 40.
  // It is taken from startYPt, so what lies above the content is in it too.
  const belowPt = borderEdgeExtent(paragraph, bottom) + measured.requestedSpaceAfterPt;
  const heightPt = measured.contentEndYPt + belowPt - startYPt;
  const flowBounds = { xPt: paragraphXPt, yPt: startYPt, widthPt: availableWidthPt, heightPt };
  const box = borderBox(paragraph, request, measured, lines);
  const color = paragraph.shading;
  // Only a paragraph without lines uses these bounds. They cover the content alone, without the
  // border below or the space after.
  const markBounds = {
    ...flowBounds,
    yPt: measured.contentStartYPt,
    heightPt: measured.contentEndYPt - measured.contentStartYPt,
  };
  const { paragraphId, styleId, outlineLevel, numbering, bookmarkStarts, bookmarkRuns } = paragraph;
  const { descriptions, pictureLinks, typedText, language } = signsOf(paragraph);
  const inline = inlineShapes(paragraph, request, lines);
  const diagnostics = anchors.flatMap((anchor) => anchor.diagnostics ?? []);
  return {
    kind: "paragraph",
    id: request.id,
    source,
    flowDomainId: request.flowDomainId,
    flowBounds,
    inkBounds: box,
    advancePt: heightPt,
    paragraphId,
    styleId,
    outlineLevel,
    ...(numbering && { listLevel: numbering.level ?? 0, label: numbering.text }),
    ...(descriptions.size > 0 && { descriptions }),
    ...(pictureLinks.size > 0 && { pictureLinks }),
    typedText,
    ...(language && { language }),
    ...(bookmarkStarts?.length && { bookmarkStarts }),
    bookmarkRuns,
    spacing: {
      beforePt: suppressSpaceBefore ? 0 : measured.requestedSpaceBeforePt,
      afterPt: measured.requestedSpaceAfterPt,
    },
    contextualSpacing: paragraph.contextualSpacing === true,
    ...(paragraph.suppressLineNumbers && { suppressLineNumbers: true }),
    lines,
    ...(lines.length === 0 && {
      paragraphMark: {
        bounds: markBounds,
        hidden: paragraph.markVanish === true,
        wrapBounds: measured.mark?.wrapBounds,
        gridAfterLeadingPt: measured.mark?.gridAfterLeadingPt,
        multipleLeadingPt: measured.mark?.multipleLeadingPt,
      },
    }),
    continuation: {
      continuesFromPrevious: request.continuesFromPrevious === true,
      continuesOnNext: measured.goesOn === true,
    },
    ...(color && { shading: { color } }),
    borders: borderLines(paragraph, request, box),
    ...(top !== "top" && !request.continuesFromPrevious && { joinsBoxAbove: true }),
    drawings: [...inline.drawings, ...anchors.flatMap(({ drawing }) => drawing ?? [])],
    textBoxes: [...inline.textBoxes, ...anchors.flatMap(({ textBoxes }) => textBoxes)],
    exclusions: [...request.exclusions, ...anchors.flatMap(({ exclusion }) => exclusion ?? [])],
    anchorCollisions: anchors.flatMap(({ collision }) => collision ?? []),
    anchorFrames: anchors.map(({ result }) => result),
    ...(diagnostics.length > 0 && { diagnostics }),
  };
}

/** What objects in the text say and lead to, by their run. */
type ObjectSigns = Required<Pick<ParagraphNode, "descriptions" | "pictureLinks">> &
  Pick<ParagraphNode, "typedText"> & { readonly language: string | undefined };

/** Every page that a paragraph goes on to asks for them again. */
const knownSigns = new WeakMap<ParagraphAcquisitionInput["runs"], ObjectSigns>();

/**
 * The cache goes by the identity of the runs array, so the array must not change once it has been
 * asked about. The indexes in both maps are positions in that array. The typed text is only built
 * when some run shows capitals, because elsewhere the shown text already has the typed letters.
 */
function signsOf({ runs }: ParagraphAcquisitionInput): ObjectSigns {
  return getOrMake(knownSigns, runs, () => {
    const descriptions = new Map<number, string>();
    const pictureLinks = new Map<number, DocumentLink>();
    runs.forEach((run, index) => {
      // A formula is described by its fallback text, whatever that is, while other runs count only
      // with a description that isn't empty.
      if (run.type === "math") descriptions.set(index, run.fallbackText);
      else if ("description" in run && run.description) descriptions.set(index, run.description);
      const link = run.type === "image" ? hyperlinkOf(run) : undefined;
      if (link) pictureLinks.set(index, link);
    });
    return {
      descriptions,
      pictureLinks,
      language: languageOf(runs),
      ...(runs.some(showsCapitals) && { typedText: runs.map(typedTextOf).join("") }),
    };
  });
}

/** That of most letters. Runs name one for each kind of script. */
function languageOf(runs: ParagraphAcquisitionInput["runs"]): string | undefined {
  // Adds up text lengths by language and keeps the leader as it goes. Only a greater count takes
  // the lead, so on a tie the earlier leader stays. Runs of 5 in "en", 3 in "de" and 3 in "de"
  // give "de", whose 6 passes 5 at the last run.
  const counts = new Map<string, number>();
  let most: string | undefined;
  for (const run of runs) {
    if (run.type !== "text") continue;
    const { text, lang, langEastAsia, langBidi } = run;
    // One East Asian character is enough to count the whole run under its East Asian language.
    // Right-to-left and complex script go before that and take langBidi.
    const ofScript = hasEastAsianText(text) ? langEastAsia : lang;
    const language = run.rtl || run.cs ? langBidi : ofScript;
    // A run that names no language for its own kind of script is left out, even if it names one
    // for another kind.
    if (!language) continue;
    const count = (counts.get(language) ?? 0) + text.length;
    counts.set(language, count);
    if (count > (counts.get(most ?? "") ?? 0)) most = language;
  }
  return most;
}

const showsCapitals = (run: ParagraphRun): boolean =>
  run.type === "text" && Boolean(run.allCaps || run.smallCaps);

/**
 * Deleted text and note references add nothing. Breaks and positioned tabs become one space, so
 * that the words on either side stay apart once the runs are joined without a separator.
 */
function typedTextOf(run: ParagraphRun): string {
  if (run.type === "anchorHost" || isDeletion(run.revision)) return "";
  switch (run.type) {
    case "text":
      return run.noteRef ? "" : run.text;
    case "field":
    case "math":
      return run.fallbackText;
    case "break":
    case "ptab":
      return " ";
    default:
      return "";
  }
}

/**
 * Turns measured lines into retained ones. The order matters: ranges are shifted first, then bar
 * tab rules are attached, and the label comes last, so that neither of those steps gets to see the
 * label's placements.
 */
export function assembleLines(
  paragraph: ParagraphAcquisitionInput,
  {
    context,
    placement,
    source,
    id,
    environment,
    continuesFromPrevious,
    sourceRangeStart,
  }: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
): readonly RetainedLine[] {
  // On a page that the paragraph goes on to there is no marker, so the label shows only where the
  // paragraph begins.
  const numbering = continuesFromPrevious ? undefined : context.numberingMarkerGeometry;
  const band = textBandOf(context, placement);
  const base = {
    measured,
    paragraph,
    paragraphId: id,
    source,
    context,
    environment,
    textXPt: band.xPt,
    availableWidthPt: band.widthPt,
  };
  // A marker without text still counts if it takes up width, as a picture bullet may. One with
  // neither gets no placements, though its geometry still goes to acquireRetainedLines.
  const hasLabel = numbering && (numbering.markerText !== "" || numbering.markerWidthPt > 0);
  // Without a label the empty result stands, and with no lines assembleParagraph describes the
  // paragraph mark instead. A label needs a line to stand on, so it gets one made for the mark
  // alone.
  if (measured.lines.length === 0) {
    if (!hasLabel) return [];
    return withLabel([markOnlyLinePlacement(base)], numbering, paragraph, base);
  }
  const retained = acquireRetainedLines(
    numbering ? { ...base, numbering } : base,
    mapRunStarts(paragraph, measured, environment, continuesFromPrevious),
  );
  // The test is for undefined and not for a falsy value, so a start of 0 goes through the shift as
  // well.
  const shifted =
    sourceRangeStart === undefined ? retained : shiftContinuationRanges(retained, sourceRangeStart);
  const { lookRevision } = paragraph;
  // The bar tab rules get a colour for the change only if the look of the paragraph was revised
  // and tracked changes are shown.
  const changeColor =
    lookRevision && environment.showTrackedChanges
      ? environment.revisionAuthorColor(lookRevision.author)
      : undefined;
  const lines = attachBarTabRules(shifted, placement, context, changeColor);
  return hasLabel ? withLabel(lines, numbering, paragraph, base) : lines;
}

interface LabelBand extends Pick<ParagraphLayoutRequest, "context" | "environment" | "source"> {
  readonly textXPt: number;
  readonly availableWidthPt: number;
  readonly measured: ParagraphLineLayout;
}

/**
 * Puts the label in front of the first line's own placements, the picture before the text. Whoever
 * looks for the label can take the first placement of the first line. The other lines are passed
 * on as they are.
 */
function withLabel(
  [first, ...rest]: readonly RetainedLine[],
  numbering: NumberingMarkerGeometry,
  paragraph: ParagraphAcquisitionInput,
  { context, environment, source, textXPt, availableWidthPt, measured }: LabelBand,
): readonly RetainedLine[] {
  if (!first) return [];
  // The edge comes from the first measured line or, if nothing was measured but the mark, from the
  // mark. It may be undefined in both.
  const leadingEdgePt =
    measured.lines[0]?.layout.numberingFirstLine?.leadingEdgePt ??
    measured.mark?.numberingLeadingEdgePt;
  const band = { textXPt, availableWidthPt, leadingEdgePt };
  const text = numberingMarkerPlacements(numbering, paragraph, context, first, band, environment);
  const xPt = numberingMarkerStartX(numbering, paragraph, context.baseRtl, first, band);
  const picture = pictureBullet(paragraph, numbering, first, xPt, { environment, source });
  return [
    { ...placedLine(first), placements: [...picture, ...text, ...first.placements] },
    ...rest,
  ];
}

function pictureBullet(
  { numbering }: ParagraphAcquisitionInput,
  { markerWidthPt }: NumberingMarkerGeometry,
  { baselinePt }: RetainedLine,
  xPt: number,
  { environment, source }: Pick<ParagraphLayoutRequest, "environment" | "source">,
): ResourcePlacement[] {
  if (!numbering?.picBulletImagePath) return [];
  // Without a height of its own the picture is as high as the marker is wide.
  const heightPt = numbering.picBulletHeightPt ?? markerWidthPt;
  // With upright lines the picture is centred on the baseline, otherwise it stands on it. A height
  // of 12 puts its top 6 above the baseline in the first case and 12 in the second.
  const abovePt = hasUprightLines(environment) ? heightPt / 2 : heightPt;
  return [
    {
      kind: "resource",
      resourceKind: "picture-bullet",
      resourceKey: imageResourceKey(source, numbering.picBulletImagePath),
      orientation: environment.uprightResourceOrientation,
      range: { start: 0, end: 0 },
      bounds: {
        xPt,
        yPt: baselinePt - abovePt,
        widthPt: markerWidthPt,
        heightPt,
      },
      advancePt: markerWidthPt,
    },
  ];
}

/** Space and width of a border; a line between two paragraphs keeps away from both. */
export function borderEdgeExtent(
  { borders }: Pick<ParagraphAcquisitionInput, "borders">,
  edge: "top" | "bottom" | "between" | "none",
): number {
  // An edge of "none", a missing border and one that isn't drawn all take no room, not even their
  // space.
  const border = edge === "none" ? undefined : borders?.[edge];
  if (!border || !isDrawn(border)) return 0;
  const { style, width, space = 0 } = border;
  // With a space of 4 and a width of 0.5 this gives 4.5 for a top or bottom border, and 4 * 2 +
  // 0.5 = 8.5 for one between paragraphs.
  return space * (edge === "between" ? 2 : 1) + borderWidthByStyle(style, width);
}

function borderBox(
  paragraph: ParagraphAcquisitionInput,
  { placement, context, paragraphBorderEdges: edges }: ParagraphLayoutRequest,
  { contentStartYPt, contentEndYPt }: ParagraphLineLayout,
  lines: readonly RetainedLine[],
): RectPt {
  const { physicalIndentLeftPt, physicalIndentRightPt, baseRtl } = context;
  // The box belongs to the whole paragraph: it is as wide on the pages that the paragraph goes
  // on to.
  const hangPt = Math.min(0, paragraph.indentFirst ?? 0);
  // A hanging first line widens the box on the side where lines begin, which is the right one if
  // the base direction is right to left. A left indent of 36 with a first indent of -18 starts the
  // box at 18. A positive first indent is cut to 0 and doesn't narrow it.
  const leftPt = physicalIndentLeftPt + (baseRtl ? 0 : hangPt);
  const rightPt = physicalIndentRightPt + (baseRtl ? hangPt : 0);
  return paragraphBorderBox(lines, {
    xPt: placement.paragraphXPt + leftPt,
    widthPt: placement.availableWidthPt - leftPt - rightPt,
    topPt: contentStartYPt,
    heightPt: contentEndYPt - contentStartYPt,
    extendAbovePt: spaceOf(paragraph, edges.top),
    extendBelowPt: spaceOf(paragraph, edges.bottom),
    extendLeftPt: spaceOf(paragraph, "left"),
    extendRightPt: spaceOf(paragraph, "right"),
  });
}

/** The distance from the text to the middle of the border, whose lines all stay clear of it. */
function spaceOf(
  { borders }: ParagraphAcquisitionInput,
  edge: "top" | "bottom" | "left" | "right" | "between" | "none",
): number {
  const border = edge === "none" ? undefined : borders?.[edge];
  if (!border || !isDrawn(border)) return 0;
  // Half the width leads to the middle of the stroke, while borderEdgeExtent counts all of it. A
  // space of 4 with a width of 0.5 gives 4.25.
  return (border.space ?? 0) + borderWidthByStyle(border.style, border.width) / 2;
}

function borderLines(
  { borders }: ParagraphAcquisitionInput,
  { paragraphBorderEdges }: ParagraphLayoutRequest,
  { xPt, yPt, widthPt, heightPt }: RectPt,
): readonly BorderLine[] {
  if (!borders) return [];
  const corner = (x: number, y: number) => ({ xPt: xPt + x, yPt: yPt + y });
  const { top, bottom } = paragraphBorderEdges;
  // Each side runs from left to right or from top to bottom. withBoxTo relies on that when it
  // lengthens a box: it moves only the far end of the left and right lines. The first two entries
  // carry the edge that was chosen for them, which may be "between" or "none".
  const sides = [
    [top, corner(0, 0), corner(widthPt, 0)],
    [bottom, corner(0, heightPt), corner(widthPt, heightPt)],
    ["left", corner(0, 0), corner(0, heightPt)],
    ["right", corner(widthPt, 0), corner(widthPt, heightPt)],
  ] as const;
  return sides.flatMap(([edge, from, to]) => {
    if (edge === "none") return [];
    const border = borders[edge];
    // A border that isn't set, or for which borderLineOf returns nothing, leaves no entry in the
    // list.
    return (border && borderLineOf(border, from, to, edge)) ?? [];
  });
}
