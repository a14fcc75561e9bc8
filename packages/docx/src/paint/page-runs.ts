// The text of a page as it is painted: what can be selected, copied and found. Points.

import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { type ClusterBox, splitTextPaintRuns } from "../text/cluster-boxes.ts";
import type { Rect } from "../text/float-records.ts";
import { routeCanvasFont } from "../text/font-routes.ts";
import type { RetainedText } from "../text/placement-records.ts";
import type { PageVisitor, PaintFrame } from "./page-visitor.ts";
import { walkPage } from "./walk-page.ts";

export interface PageRun {
  readonly text: string;
  /** A canvas font, in points. */
  readonly font: string;
  readonly letterSpacingPt: number;
  readonly kerning: "normal" | "none";
  /** In the coordinates that the transform brings onto the page. */
  readonly bounds: Rect;
  /** The part of the bounds that is as high as the letters. */
  readonly textBounds: Rect;
  readonly pointToPage: PaintFrame["pointToPage"];
  readonly clusterBoxes: readonly ClusterBox[];
  readonly hyperlink?: RetainedText["hyperlink"];
  readonly paragraph: ParagraphNode;
}

/** In reading order. */
export function collectPageRuns(page: LaidOutPage): PageRun[] {
  const runs: { run: PageRun; order: number }[] = [];
  const placements: NonNullable<PageVisitor["placements"]> = (items, line, frame) => {
    const { paragraph, readingOrder: order } = line;
    const common = { pointToPage: frame.pointToPage, paragraph };
    const addTab = (bounds: Rect) => {
      const tab = {
        text: "\t",
        font: "",
        letterSpacingPt: 0,
        kerning: "none" as const,
        bounds,
        textBounds: bounds,
        clusterBoxes: [],
      };
      runs.push({ run: { ...common, ...tab }, order });
    };
    // They come from left to right, which is not how every language is read.
    const inOrder = items.toSorted((one, other) => one.range.start - other.range.start);
    for (const [index, item] of inOrder.entries()) {
      if (item.kind === "tab") addTab(item.bounds);
      if (item.kind !== "text") continue;
      const { kerning = "none" } = item.paintOps[0] ?? {};
      for (const part of splitTextPaintRuns(item)) {
        const { text, bounds, clusterBoxes, hyperlink, fontRoute, fontSizePt, fontWeight } = part;
        const { letterSpacingPt, highlightBounds } = part;
        const { yPt, heightPt } = highlightBounds;
        const textBounds = { ...bounds, yPt, heightPt };
        const style = part.fontStyle === "italic" ? "italic" : "normal";
        const font = routeCanvasFont(fontRoute, fontSizePt, fontWeight, style);
        const link = hyperlink && { hyperlink };
        const run = {
          ...common,
          text,
          font,
          letterSpacingPt,
          kerning,
          bounds,
          textBounds,
          clusterBoxes,
          ...link,
        };
        runs.push({ run, order });
      }
      const next = inOrder[index + 1];
      const endsLabel = item.role === "numbering-marker" && next && next.range.start >= 0;
      if (endsLabel) addTab(gapBetween(item.bounds, next.bounds));
    }
  };
  walkPage(page, { placements });
  return runs.sort((one, other) => one.order - other.order).map(({ run }) => run);
}

function gapBetween(one: Rect, other: Rect): Rect {
  const xPt = Math.min(one.xPt + one.widthPt, other.xPt + other.widthPt);
  return { ...one, xPt, widthPt: Math.max(0, one.xPt - xPt, other.xPt - xPt) };
}
