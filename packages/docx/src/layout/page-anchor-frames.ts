import { multiply, translation } from "@orvane/core/canvas/affine";
import type { PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { SectionColumn, SectionLayout } from "../prepare/section-layout.ts";
import { standUpObjects } from "../prepare/vertical-section.ts";
import type { Point, RectPt } from "../text/rects.ts";

/** What anchored objects are measured from, as far as the page knows it. */
export function pageAnchorFrames(
  section: SectionLayout,
  column: SectionColumn | undefined,
  pageIndex: number,
): PageAnchorFrames {
  const { geometry } = section;
  const standUp = standUpObjects(section);
  const { pageWidth, pageHeight, marginLeft, marginRight, headerDistance, footerDistance } =
    geometry;
  const [topPt, bottomPt] = [Math.abs(geometry.marginTop), Math.abs(geometry.marginBottom)];
  const margin = {
    xPt: marginLeft,
    yPt: topPt,
    widthPt: Math.max(0, pageWidth - marginLeft - marginRight),
    heightPt: Math.max(0, pageHeight - topPt - bottomPt),
  };
  return {
    page: { xPt: 0, yPt: 0, widthPt: pageWidth, heightPt: pageHeight },
    margin,
    column: column ? { ...margin, xPt: column.xPt, widthPt: column.wPt } : margin,
    pageParity: pageIndex % 2 === 0 ? "odd" : "even",
    ...(standUp && { standUp }),
    pageBandDistances: { headerPt: headerDistance, footerPt: footerDistance },
  };
}

/** The same frames in the coordinates of a story that begins at `origin`. */
export function anchorFramesFrom(frames: PageAnchorFrames, origin: Point): PageAnchorFrames {
  const seen = (rect: RectPt): RectPt => ({
    ...rect,
    xPt: rect.xPt - origin.xPt,
    yPt: rect.yPt - origin.yPt,
  });
  const { page, margin, column, standUp, ...others } = frames;
  return {
    ...others,
    page: seen(page),
    margin: seen(margin),
    column: seen(column),
    ...(standUp && { standUp: multiply(standUp, translation(origin.xPt, origin.yPt)) }),
  };
}
