// Pictures in the text make their line as high as themselves. What a multiple of the single
// line adds, and how low the line may get, comes from the font around them.

import { paragraphMarkLineMetrics } from "../text/line-heights/paragraph-mark-metrics.ts";
import type { ParagraphRun } from "../text/runs/paragraph-run.ts";
import type { MeasuredSegment, PictureSegment } from "../text/segments/segment-records.ts";
import type { FontShapeInput } from "../text/shaping/layout-services.ts";
import { pictureBulletHeight } from "./line-advances.ts";
import type { LinesRequest } from "./lines-request.ts";

type ObjectRun = Extract<ParagraphRun, { type: "image" | "shape" | "unavailableDrawing" }>;

/** The first of a paragraph follow one for the picture that stands for its bullet. */
export function withObjectLineHeights(
  segments: MeasuredSegment[],
  request: LinesRequest,
  opensParagraph = true,
): MeasuredSegment[] {
  // A paragraph without segments gets no bullet picture here, and neither does a later stretch of
  // the same paragraph.
  const hasBullet = opensParagraph && segments.length > 0;
  const bulletPt = hasBullet ? pictureBulletHeight(request) : undefined;
  // The bullet goes into a new array, so the caller's array keeps its length. The picture segments
  // themselves are shared and get their heights written into them below.
  const all = bulletPt === undefined ? segments : [pictureBullet(bulletPt), ...segments];
  const pictures = all.filter((segment) => segment.kind === "picture");
  if (pictures.length === 0) return all;
  const { lineSpacing } = request.context;
  // Spacing of 1.5 lines takes the first branch, absent or exactly single spacing the second.
  // Multiples below 1 and rules other than "auto" leave the pictures as they are.
  const isMultiple = lineSpacing?.rule === "auto" && lineSpacing.value > 1;
  const isSingle = !lineSpacing || (lineSpacing.rule === "auto" && lineSpacing.value === 1);
  if (isMultiple) setTextSingles(pictures as PictureSegment[], request);
  else if (isSingle) setLeastHeights(pictures as PictureSegment[], request);
  return all;
}

/**
 * The width is 0 because this segment only lends its height to the line. It names no source run,
 * so `objectRun` finds nothing for it and it never has a font of its own.
 */
function pictureBullet(heightPt: number): PictureSegment {
  return {
    kind: "picture",
    content: "marker",
    widthPt: 0,
    heightPt,
    measuredWidth: 0,
  };
}

function setTextSingles(pictures: readonly PictureSegment[], request: LinesRequest): void {
  const { paragraph } = request;
  // The font of the object itself counts only if the paragraph holds nothing but inline objects
  // and has no numbering. One text run is enough to make all pictures use the paragraph mark.
  const isPicturesOnly =
    admitsObjectFonts(request) && !paragraph.numbering && paragraph.runs.every(isInlineObject);
  let markPt: number | undefined;
  for (const picture of pictures) {
    const own = isPicturesOnly ? objectFont(picture, request) : undefined;
    // The mark is measured at most once, for the first picture without a font of its own, and
    // reused for later ones. Pictures with a font are measured one by one.
    markPt ??= own ? undefined : markSingle(request, paragraph.paragraphMarkShapeInput);
    picture.paragraphMarkSinglePt = own ? markSingle(request, own) : markPt;
  }
}

function setLeastHeights(pictures: readonly PictureSegment[], request: LinesRequest): void {
  const { paragraph, context } = request;
  // Numbered paragraphs and those with ruby get no minimum.
  if (!admitsObjectFonts(request) || paragraph.numbering || context.hasRuby) return;
  const isObjectsOnly = paragraph.runs.every(isInlineObject);
  for (const picture of pictures) {
    const font = objectFont(picture, request);
    if (!font) continue;
    const origin = objectRun(picture, request)?.inlineObjectOrigin;
    // A DrawingML object gets a minimum above the baseline even beside text. An object of another
    // known origin gets one for the whole advance, and only among inline objects alone. Without an
    // origin nothing is set.
    if (origin === "drawingml") picture.objectRunBaselineMinimumPt = markSingle(request, font);
    else if (origin && isObjectsOnly) picture.objectRunAdvanceMinimumPt = markSingle(request, font);
  }
}

/** Plain paragraphs of the body. */
function admitsObjectFonts({ paragraph, context, environment }: LinesRequest): boolean {
  // If one condition fails, `setLeastHeights` does nothing and `setTextSingles` falls back to the
  // paragraph mark. An absent `closingPairRootSource` counts as failed.
  const { grid, baseRtl } = context;
  return (
    environment.closingPairRootSource === true &&
    environment.compat.inlinePictureAutoLeading &&
    environment.pageWritingMode === "horizontal-tb" &&
    !environment.verticalCJK &&
    !environment.verticalPageFrame &&
    !paragraph.framePr &&
    !grid.type &&
    !baseRtl
  );
}

/**
 * A shape must say that it is inline, while pictures and unavailable drawings are inline unless
 * they have anchor data.
 */
function isInlineObject(run: ParagraphRun): boolean {
  if (run.type === "shape") return run.inline === true;
  return (run.type === "image" || run.type === "unavailableDrawing") && !run.anchorAcquisitionInput;
}

/**
 * A segment without a source index looks up -1, which no run has, and so gives undefined.
 */
function objectRun({ sourceRunIndex = -1 }: PictureSegment, request: LinesRequest) {
  const run = request.paragraph.runs[sourceRunIndex];
  const isObject = run?.type === "image" || run?.type === "shape";
  return isObject || run?.type === "unavailableDrawing" ? (run as ObjectRun) : undefined;
}

function objectFont(picture: PictureSegment, request: LinesRequest): FontShapeInput | undefined {
  return objectRun(picture, request)?.inlineObjectShapeInput;
}

/**
 * Measures the line of the paragraph mark as if it were set in the given font, and returns its
 * advance.
 */
function markSingle(
  { paragraph, context, environment }: LinesRequest,
  shapeInput: FontShapeInput | undefined,
): number {
  const mark = {
    paragraph,
    shapeInput,
    eastAsian: measuresMarkAsEastAsian({ context, environment }),
  };
  return paragraphMarkLineMetrics(mark, environment.layoutServices.text).advancePt;
}

/**
 * East Asian text anywhere in the document is enough. Otherwise the compatibility setting counts
 * only together with a line pitch other than 0.
 */
export function measuresMarkAsEastAsian({
  context,
  environment: { documentHasEastAsianText, compat },
}: Pick<LinesRequest, "context" | "environment">): boolean {
  return documentHasEastAsianText || (compat.useFeLayout && !!context.grid.linePitchPt);
}
