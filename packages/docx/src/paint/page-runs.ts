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
  /** In the coordinates that the transform brings onto the page. */
  readonly bounds: Rect;
  readonly pointToPage: PaintFrame["pointToPage"];
  readonly clusterBoxes: readonly ClusterBox[];
  readonly hyperlink?: RetainedText["hyperlink"];
  readonly paragraph: ParagraphNode;
  /** A tab, which has a width but no letters. */
  readonly isTab?: true;
}

/** In reading order. */
export function collectPageRuns(page: LaidOutPage): PageRun[] {
  const runs: { run: PageRun; order: number }[] = [];
  const placements: NonNullable<PageVisitor["placements"]> = (items, line, frame) => {
    const { paragraph, readingOrder: order } = line;
    const common = { pointToPage: frame.pointToPage, paragraph };
    for (const item of items) {
      if (item.kind === "tab") {
        const { bounds } = item;
        const run = { ...common, text: "\t", font: "", bounds, clusterBoxes: [], isTab: true };
        runs.push({ run: run as PageRun, order });
      }
      if (item.kind !== "text") continue;
      for (const part of splitTextPaintRuns(item)) {
        const { text, bounds, clusterBoxes, hyperlink, fontRoute, fontSizePt, fontWeight } = part;
        const style = part.fontStyle === "italic" ? "italic" : "normal";
        const font = routeCanvasFont(fontRoute, fontSizePt, fontWeight, style);
        const link = hyperlink && { hyperlink };
        runs.push({ run: { ...common, text, font, bounds, clusterBoxes, ...link }, order });
      }
    }
  };
  walkPage(page, { placements });
  return runs.sort((one, other) => one.order - other.order).map(({ run }) => run);
}
