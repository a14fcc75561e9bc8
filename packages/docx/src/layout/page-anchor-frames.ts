/*
 * Works out the rectangles that anchored objects are placed against, first for a whole page and
 * then for a story that stands somewhere on it. The page's frames come from the section's geometry
 * and the span of its text, measured from the corner of the page. The second function takes such
 * frames and shifts them, leaving parity and band distances as they are.
 */
import { multiply, translation } from "@orvane/core/canvas/affine";
import type { PageAnchorFrames } from "../anchors/anchor-records.ts";
import { standUpObjects } from "../prepare/vertical-section.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { PageScene } from "./layout-session.ts";

/** What anchored objects are measured from, as far as the page knows it. */
export function pageAnchorFrames({
  section,
  pageIndex,
  textSpan,
}: Pick<PageScene, "section" | "pageIndex" | "textSpan">): PageAnchorFrames {
  const { geometry } = section;
  const standUp = standUpObjects(section);
  const { pageWidth, pageHeight, marginLeft, marginRight, headerDistance, footerDistance } =
    geometry;
  // Without a span the margins decide, and only their size counts: a top margin of -36 starts the
  // text at 36.
  const { topPt, endPt } = textSpan ?? {
    topPt: Math.abs(geometry.marginTop),
    endPt: pageHeight - Math.abs(geometry.marginBottom),
  };
  const margin = {
    xPt: marginLeft,
    yPt: topPt,
    widthPt: Math.max(0, pageWidth - marginLeft - marginRight),
    heightPt: Math.max(0, endPt - topPt),
  };
  // The index counts from zero, so the first page is odd.
  return {
    page: { xPt: 0, yPt: 0, widthPt: pageWidth, heightPt: pageHeight },
    margin,
    column: margin,
    pageParity: pageIndex % 2 === 0 ? "odd" : "even",
    standUp,
    pageBandDistances: { headerPt: headerDistance, footerPt: footerDistance },
  };
}

/** The same frames in the coordinates of a story that begins at `origin`. */
export function anchorFramesFrom(frames: PageAnchorFrames, origin: PointPt): PageAnchorFrames {
  const seen = (rect: RectPt): RectPt => ({
    ...rect,
    xPt: rect.xPt - origin.xPt,
    yPt: rect.yPt - origin.yPt,
  });
  // Rectangles move back by the origin: with an origin at 50, a margin at 72 is seen at 22. The
  // matrix gets the origin added instead, as it has to start from the story's own coordinates.
  const { page, margin, column, standUp, ...others } = frames;
  return {
    ...others,
    page: seen(page),
    margin: seen(margin),
    column: seen(column),
    ...(standUp && { standUp: multiply(standUp, translation(origin.xPt, origin.yPt)) }),
  };
}
