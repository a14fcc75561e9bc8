// Where on a page that is seen which comments are about. Points, from the page's corner.

import type { CommentAnchors, CommentedRuns } from "../document/comment-anchors.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { splitTextPaintRuns } from "../text/placement/cluster-boxes.ts";
import type { RetainedPlacement } from "../text/placement/placement-records.ts";
import { type RectPt, transformedBounds, unionBounds } from "../text/rects.ts";
import { visiblePart } from "./visible-part.ts";
import { walkPage } from "./walk-page.ts";

/** One for each line, in reading order. */
export interface CommentArea {
  readonly rect: RectPt;
  readonly isRightToLeft: boolean;
}

export function commentAreas(
  page: LaidOutPage,
  anchors: CommentAnchors,
): ReadonlyMap<string, readonly CommentArea[]> {
  const areas = new Map<string, CommentArea[]>();
  if (anchors.size === 0) return areas;
  walkPage(page, {
    placements: (placements, { paragraph }, frame) => {
      for (const commented of anchors.get(sourceKey(paragraph.source)) ?? []) {
        const boxes = placements
          .flatMap((placement) => boxesOf(placement, commented))
          .map((box) => visiblePart(box, frame) ?? box)
          .filter(({ widthPt, heightPt }) => widthPt > 0 && heightPt > 0);
        if (boxes.length === 0) continue;
        const rect = transformedBounds(unionBounds(boxes), frame.pointToPage);
        const isRightToLeft = placements.some(
          (item) => item.kind === "text" && item.direction === "rtl",
        );
        const known = areas.get(commented.commentId) ?? [];
        known.push({ rect, isRightToLeft });
        areas.set(commented.commentId, known);
      }
    },
  });
  return areas;
}

function boxesOf(placement: RetainedPlacement, { start, end }: CommentedRuns): RectPt[] {
  const isMeant = ({ sourceRunIndex = -1 }: { readonly sourceRunIndex?: number }) =>
    sourceRunIndex >= start && sourceRunIndex < end;
  if (placement.kind === "text") {
    return splitTextPaintRuns(placement)
      .filter(isMeant)
      .map(({ highlightBounds }) => highlightBounds);
  }
  return placement.kind === "anchor-host" || !isMeant(placement) ? [] : [placement.bounds];
}
