// Where on a page that is seen which comments are about. Points, from the page's corner.

import { getOrMake } from "@orvane/core/get-or-make";
import type { CommentAnchors } from "../document/comment-anchors.ts";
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
  /** What is tinted of it. The line may go on behind a picture, which nobody speaks of. */
  readonly parts: readonly RectPt[];
  readonly isRightToLeft: boolean;
}

export function commentAreas(
  page: LaidOutPage,
  anchors: CommentAnchors,
): ReadonlyMap<string, readonly CommentArea[]> {
  const areas = new Map<string, CommentArea[]>();
  if (anchors.size === 0) return areas;
  walkPage(page, {
    wants: ({ source }) => anchors.has(sourceKey(source)),
    placements: (placements, { paragraph }, frame) => {
      const comments = anchors.get(sourceKey(paragraph.source));
      if (!comments) return;
      // Many comments may be about the same line.
      const pieces = placements.flatMap(piecesOf).flatMap(({ sourceRunIndex, box }) => {
        const seen = visiblePart(box, frame) ?? box;
        return seen.widthPt > 0 && seen.heightPt > 0 ? { sourceRunIndex, box: seen } : [];
      });
      const isRightToLeft = placements.some(
        (item) => item.kind === "text" && item.direction === "rtl",
      );
      for (const { commentId, start, end } of comments) {
        const boxes = pieces.flatMap(({ sourceRunIndex: run = -1, box }) =>
          run >= start && run < end ? box : [],
        );
        if (boxes.length === 0) continue;
        const onPage = (box: RectPt) => transformedBounds(box, frame.pointToPage);
        const rect = onPage(unionBounds(boxes));
        const parts = joinNear(boxes).map(onPage);
        getOrMake(areas, commentId, () => []).push({ rect, parts, isRightToLeft });
      }
    },
  });
  return areas;
}

/** Between words there is less room than the line is high. */
function joinNear(boxes: readonly RectPt[]): readonly RectPt[] {
  const joined: RectPt[] = [];
  for (const box of boxes.toSorted((one, other) => one.xPt - other.xPt)) {
    const last = joined.at(-1);
    const isNear = last && box.xPt <= last.xPt + last.widthPt + last.heightPt;
    if (isNear) joined[joined.length - 1] = unionBounds([last, box]);
    else joined.push(box);
  }
  return joined;
}

interface Piece {
  readonly sourceRunIndex?: number | undefined;
  readonly box: RectPt;
}

function piecesOf(placement: RetainedPlacement): readonly Piece[] {
  if (placement.kind === "text") {
    return splitTextPaintRuns(placement).map(({ sourceRunIndex, highlightBounds: box }) => {
      return { sourceRunIndex, box };
    });
  }
  const { sourceRunIndex, bounds: box } = placement;
  return placement.kind === "anchor-host" ? [] : [{ sourceRunIndex, box }];
}
