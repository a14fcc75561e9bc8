// How the text of a page is read, marked and copied: what belongs together, what stands
// between two pieces, and where the letters are.

import { invert, transformPoint } from "@orvane/core/canvas/affine";
import { getOrMake } from "@orvane/core/get-or-make";
import type { TextChange } from "@orvane/core/models/deleted-revision";
import type { RunLooks } from "@orvane/core/viewer/document-format";
import type { RunBox, TextPlane } from "@orvane/core/viewer/selection/text-map";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { PageRun } from "../paint/page-runs.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { rectOf } from "../text/rects.ts";

export function startsParagraph(previous: PageRun, run: PageRun): boolean {
  return previous.paragraph.id !== run.paragraph.id;
}

/** A paragraph goes on where the page before it has ended. */
export function goesOn({ paragraph: before }: PageRun, { paragraph: next }: PageRun): boolean {
  const [from, to] = [before.source, next.source];
  return (
    from.story === to.story &&
    from.storyInstance === to.storyInstance &&
    from.path.join() === to.path.join()
  );
}

/** For programs that take copies with their looks. */
export function looksOf({ paragraph, font, hyperlink, isNoteNumber, isLabel }: PageRun): RunLooks {
  const { source, parts } = paragraph;
  return {
    paragraph: sourceKey(source),
    parts,
    font,
    link: hyperlink,
    isRaised: isNoteNumber,
    isLabel,
  };
}

export function isNoteNumber(run: PageRun): boolean {
  return run.isNoteNumber === true;
}

/** Headers, footers and notes, and the headings of tables that go on from the page before. */
export function asideOf({ paragraph: { layer, isRepeated } }: PageRun): string | undefined {
  if (layer !== "body") return layer;
  return isRepeated ? "repeated" : undefined;
}

export function changeOf({ change }: PageRun): TextChange | undefined {
  return change === "formatting" ? undefined : change;
}

/** The way to a block leads through its table: block, row, cell, block, and so on. */
const STEPS = ["block", "row", "cell"] as const;

/**
 * Text files and sheets have it like this, too: a line for each paragraph or row, and tabs
 * between cells.
 */
export function textBetween(previous: PageRun, run: PageRun): string {
  const [from, to] = [previous.paragraph.source, run.paragraph.source];
  const isOneStory = from.story === to.story && from.storyInstance === to.storyInstance;
  if (!isOneStory) return "\n";
  const length = Math.max(from.path.length, to.path.length);
  const at = Array.from({ length }, (_, step) => step).find(
    (step) => from.path[step] !== to.path[step],
  );
  // A paragraph may go on on the next page.
  if (at === undefined) return previous.endsLine ? "\n" : "";
  const cellsBefore = (cell: number) => "\t".repeat(Math.max(0, to.path[cell] ?? 0));
  switch (STEPS[at % STEPS.length]) {
    case "cell":
      return "\t".repeat(Math.max(1, (to.path[at] ?? 0) - (from.path[at] ?? 0)));
    case "row":
      return `\n${cellsBefore(at + 1)}`;
    default:
      return `\n${cellsBefore(at + 2)}`;
  }
}

export function locatePageRuns(
  { widthPt, heightPt }: Pick<LaidOutPage, "widthPt" | "heightPt">,
  runs: readonly PageRun[],
): readonly RunBox[] {
  const planes = new Map<PageRun["pointToPage"], TextPlane>();
  const planeOf = (pointToPage: PageRun["pointToPage"]): TextPlane => {
    return getOrMake(planes, pointToPage, () => {
      const back = invert(pointToPage);
      return {
        toPlane: ({ x, y }) => back && transformPoint(back, { x: x * widthPt, y: y * heightPt }),
      };
    });
  };
  return runs.map((run): RunBox => {
    const { bounds, paragraph, pointToPage } = run;
    const { flowDomainId, flowBounds, source, paintOrder } = paragraph;
    return {
      plane: planeOf(pointToPage),
      box: rectOf(bounds),
      region: [flowDomainId, ...source.path.slice(0, -1)].join("/"),
      regionBox: rectOf(flowBounds),
      paintOrder,
      edges: () => letterEdges(run),
    };
  });
}

function letterEdges({ text, bounds, clusterBoxes }: PageRun): ReturnType<RunBox["edges"]> {
  const { xPt, yPt, widthPt } = bounds;
  if (clusterBoxes.length === 0) {
    return [
      { letter: 0, x: xPt },
      { letter: text.length, x: xPt + widthPt },
    ];
  }
  return clusterBoxes.flatMap(({ start, end, xPt: left, widthPt: width, rtl, ...across }) => {
    const { crossPt, crossWidthPt = 0 } = across;
    if (crossPt !== undefined) {
      // They stand from the bottom to the top of their line, as it lies.
      const x = xPt + left + width / 2;
      const y = yPt + crossPt;
      return [
        { letter: start, x, y: y + crossWidthPt },
        { letter: end, x, y },
      ];
    }
    const [from, to] = rtl ? [left + width, left] : [left, left + width];
    return [
      { letter: start, x: xPt + from },
      { letter: end, x: xPt + to },
    ];
  });
}
