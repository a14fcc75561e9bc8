// An organisation chart that was never drawn: a row of boxes for each level, every box in the
// middle above those that belong to it, with lines between them.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { element } from "../xml/build-element.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { diagramBox, fittingPoints, LEAST_POINTS } from "./diagram-boxes.ts";
import { diagramPoints, lettersOf } from "./diagram-points.ts";
import { type Frame, frameMarkup } from "./frames.ts";

const MOST_LEVELS = 8;
const MOST_BOXES = 200;
/** The shares of its place that a box fills. */
const BOX_WIDTH = 0.9;
const BOX_HEIGHT = 0.6;

/** Nothing for other diagrams, and where the boxes would be too small for their texts. */
export function diagramLevels(
  data: XmlElement | undefined,
  { width, height }: Pick<Frame, "width" | "height">,
): XmlElement | undefined {
  if (!isChart(data)) return undefined;
  const points = diagramPoints(data).flat();
  if (points.length > MOST_BOXES) return undefined;
  const levels = 1 + Math.max(0, ...points.map(({ level }) => level));
  if (levels < 2 || levels > MOST_LEVELS) return undefined;
  const spans = spansOf(points.map(({ level }) => level));
  const column = width / Math.max(...spans.map(({ end }) => end));
  const row = height / (levels - 1 + BOX_HEIGHT);
  const box = { width: column * BOX_WIDTH, height: row * BOX_HEIGHT };
  const boxes = points.map(({ level, texts }, index) => {
    const { start, end, parent } = spans[index]!;
    const middle = ((start + end) / 2) * column;
    const place = { x: middle - box.width / 2, y: level * row, ...box };
    return { paragraphs: texts.map((markup) => ({ markup, level: 0 })), place, middle, parent };
  });
  const size = Math.min(
    ...boxes.map(({ paragraphs }) => {
      const words = paragraphs.flatMap(({ markup }) => lettersOf(markup).split(/\s+/));
      const longest = Math.max(1, ...words.map((word) => word.length));
      // A letter is about half as wide as it is high, and a fifth of the box stays free.
      const wordPoints = (box.width * 1.6) / EMU_PER_POINT / longest;
      return Math.min(fittingPoints(paragraphs, box), Math.floor(wordPoints));
    }),
  );
  if (size <= LEAST_POINTS) return undefined;
  const lines = boxes.flatMap(({ middle, place, parent }) => {
    const above = parent === undefined ? undefined : boxes[parent];
    if (!above) return [];
    const startY = above.place.y + above.place.height;
    const turnY = (startY + place.y) / 2;
    return [
      line(above.middle, startY, above.middle, turnY),
      line(above.middle, turnY, middle, turnY),
      line(middle, turnY, middle, place.y),
    ];
  });
  const drawn = boxes.map(({ paragraphs, place }) => diagramBox(paragraphs, size, place));
  return element("p:spTree", {}, [...lines, ...drawn]);
}

/** The kind of a diagram stands with the point that all others belong to. */
function isChart(data: XmlElement | undefined): boolean {
  return childrenOf(child(data, "dgm:ptLst"), "dgm:pt").some((point) =>
    /\/(?:orgChart|hierarchy)\d*$/i.test(attribute(child(point, "dgm:prSet"), "loTypeId") ?? ""),
  );
}

interface Span {
  /** The columns above which the box stands: one for each box that has none below it. */
  readonly start: number;
  readonly end: number;
  readonly parent: number | undefined;
}

function spansOf(levels: readonly number[]): readonly Span[] {
  let columns = 0;
  const starts = levels.map((level, index) => {
    const hasParts = (levels[index + 1] ?? 0) > level;
    return hasParts ? columns : columns++;
  });
  /** The last box of each level so far. */
  const above: number[] = [];
  const parents = levels.map((level, index) => {
    above[level] = index;
    return level === 0 ? undefined : above[level - 1];
  });
  const ends = starts.map((start) => start + 1);
  for (let index = levels.length - 1; index >= 0; index--) {
    const parent = parents[index];
    if (parent !== undefined) ends[parent] = Math.max(ends[parent]!, ends[index]!);
  }
  return starts.map((start, index) => ({ start, end: ends[index]!, parent: parents[index] }));
}

function line(fromX: number, fromY: number, toX: number, toY: number): XmlElement {
  return element("p:cxnSp", {}, [
    element("p:spPr", {}, [
      frameMarkup({
        left: Math.min(fromX, toX),
        top: Math.min(fromY, toY),
        width: Math.abs(toX - fromX),
        height: Math.abs(toY - fromY),
      }),
      element("a:prstGeom", { prst: "line" }),
      element("a:ln", { w: EMU_PER_POINT }, [
        element("a:solidFill", {}, [element("a:schemeClr", { val: "accent1" })]),
      ]),
    ]),
  ]);
}
