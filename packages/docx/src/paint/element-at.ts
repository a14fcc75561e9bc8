// Which element of a page lies at a point: the uppermost picture, chart, formula, drawing or
// paragraph that is seen there. Points.

import { invert, transformPoint } from "@orvane/core/canvas/affine";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import type { StorySource } from "../blocks/story-source.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { type Point, type Rect, transformedBounds } from "../text/rects.ts";
import { collectPageRuns } from "./page-runs.ts";
import type { PaintClip, PaintFrame } from "./page-visitor.ts";
import { walkPage } from "./walk-page.ts";

export interface PageElement {
  readonly elementType: "paragraph" | "drawing" | "image" | "chart" | "math";
  /** On the page. */
  readonly bounds: Rect;
  /** Of the paragraph that holds it. */
  readonly source?: StorySource | undefined;
  readonly text: string;
}

export function elementAt(page: LaidOutPage, point: Point): PageElement | undefined {
  let found: (Omit<PageElement, "text"> & { readonly paragraph?: ParagraphNode }) | undefined;
  const look = (
    elementType: PageElement["elementType"],
    rect: Rect,
    { pointToPage, clips }: PaintFrame,
    paragraph?: ParagraphNode,
  ) => {
    const isHit = [{ pointToPage, rects: [rect] }, ...clips].every((clip) => isIn(clip, point));
    if (!isHit) return;
    const bounds = transformedBounds(rect, pointToPage);
    found = { elementType, bounds, source: paragraph?.source, ...(paragraph && { paragraph }) };
  };
  walkPage(page, {
    placements: (placements, { paragraph, line }, frame) => {
      const { flowBounds } = paragraph;
      // Of a paragraph, only its lines are in the way of what lies below.
      if (isIn({ pointToPage: frame.pointToPage, rects: [line.bounds] }, point)) {
        look("paragraph", flowBounds, frame, paragraph);
      }
      for (const item of placements) {
        if (item.kind !== "resource") continue;
        const type = item.resourceKind === "picture-bullet" ? "image" : item.resourceKind;
        look(type, item.bounds, frame, paragraph);
      }
    },
    drawing: ({ flowBounds }, frame) => {
      if (flowBounds) look("drawing", flowBounds, frame);
    },
  });
  if (!found) return undefined;
  const { paragraph, ...element } = found;
  const isText = element.elementType === "paragraph";
  return { ...element, text: isText && paragraph ? textOf(page, paragraph) : "" };
}

function isIn({ pointToPage, rects }: PaintClip, { xPt, yPt }: Point): boolean {
  const back = invert(pointToPage);
  if (!back) return false;
  const { x, y } = transformPoint(back, { x: xPt, y: yPt });
  return rects.some(
    (rect) =>
      x >= rect.xPt &&
      x <= rect.xPt + rect.widthPt &&
      y >= rect.yPt &&
      y <= rect.yPt + rect.heightPt,
  );
}

function textOf(page: LaidOutPage, paragraph: ParagraphNode): string {
  const runs = collectPageRuns(page).filter((run) => run.paragraph === paragraph);
  return runs.map(({ text }) => text).join("");
}
