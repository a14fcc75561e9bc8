// The pictures, charts, formulas, drawings and lines of text that a page shows, from the lowest
// to the uppermost, for whoever asks what lies at a point.

import type { DocumentLink } from "@orvane/core/viewer/document-format";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { type RectPt, transformedBounds } from "../text/rects.ts";
import type { PaintClip, PaintFrame } from "./page-visitor.ts";
import { walkPage } from "./walk-page.ts";

export interface ElementArea {
  readonly elementType: "paragraph" | "drawing" | "image" | "chart" | "math";
  /** The place on the page. A line has that of its paragraph. */
  readonly bounds: RectPt;
  /** The paragraph that holds the element. */
  readonly source?: StorySource | undefined;
  /** A line of text has the id of its paragraph. */
  readonly paragraphId?: string;
  /** Where a click on it leads. */
  readonly link?: DocumentLink | undefined;
  /** Nobody sees what lies below it. */
  readonly isOpaque?: boolean;
  /** A point of the element lies in each of them. */
  readonly within: readonly PaintClip[];
}

export function collectElements(page: LaidOutPage): readonly ElementArea[] {
  const elements: ElementArea[] = [];
  const add = (
    elementType: ElementArea["elementType"],
    rect: RectPt,
    { pointToPage, clips }: PaintFrame,
    paragraph?: ParagraphNode,
    link?: DocumentLink,
  ) => {
    const bounds = transformedBounds(rect, pointToPage);
    const within = [{ pointToPage, rects: [rect] }, ...clips];
    elements.push({ elementType, bounds, source: paragraph?.source, link, within });
  };
  walkPage(page, {
    placements: (placements, { paragraph, line }, frame) => {
      const { flowBounds, source, id: paragraphId } = paragraph;
      const { pointToPage, clips } = frame;
      const bounds = transformedBounds(flowBounds, pointToPage);
      // Only the lines of a paragraph are in the way of what lies below.
      const lines = [line.bounds, flowBounds].map((rect) => ({ pointToPage, rects: [rect] }));
      const within = [...lines, ...clips];
      elements.push({ elementType: "paragraph", bounds, source, paragraphId, within });
      for (const item of placements) {
        if (item.kind !== "resource") continue;
        const type = item.resourceKind === "picture-bullet" ? "image" : item.resourceKind;
        const link = paragraph.pictureLinks?.get(item.sourceRunIndex ?? -1);
        add(type, item.bounds, frame, paragraph, link);
      }
    },
    drawing: ({ flowBounds, commands }, frame) => {
      if (!flowBounds) return;
      add("drawing", flowBounds, frame);
      if (commands.some(hidesWhatIsBehind)) elements.push({ ...elements.pop()!, isOpaque: true });
    },
  });
  return elements;
}

function hidesWhatIsBehind(command: DrawingCommand): boolean {
  if (command.kind !== "drawingml-shape") return command.kind === "resource";
  return (command.plan.fill?.fillType ?? "none") !== "none";
}
