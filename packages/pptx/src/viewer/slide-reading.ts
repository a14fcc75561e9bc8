// How the text of a slide is read, marked and copied: what belongs together, what stands
// between two pieces, where the letters are, and what all of it is.

import type { Slide } from "@orvane/core/models/slide";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import type { RunLooks, ShownUnit } from "@orvane/core/viewer/document-format";
import type { MeasureFactory } from "@orvane/core/viewer/find-highlights";
import { measureTextSlice } from "@orvane/core/viewer/layer-measures";
import type { ReadingPart } from "@orvane/core/viewer/reading-tree";
import type { RunBox, TextPlane } from "@orvane/core/viewer/selection/text-map";
import { type SlideTextRunReport, toTextPlane } from "@orvane/drawing/paint/element-text-run";
import { shapeBoxKey } from "./shape-boxes.ts";

export function startsSlidePassage(previous: SlideTextRunReport, run: SlideTextRunReport): boolean {
  return previous.endsLine === true || shapeBoxKey(previous) !== shapeBoxKey(run);
}

/** Slides share what their layout and master say, like numbers and footers. */
export function slideAsideOf({ origin = "slide" }: SlideTextRunReport): string | undefined {
  return origin === "slide" ? undefined : origin;
}

/**
 * Text files and sheets have it like this, too: a line for each paragraph or row, and tabs
 * between cells.
 */
export function textBetweenOnSlide(previous: SlideTextRunReport, run: SlideTextRunReport): string {
  const [from, to] = [previous.tableCell, run.tableCell];
  const isInside = previous.shapeId === run.shapeId && shapeBoxKey(previous) === shapeBoxKey(run);
  if (isInside) return previous.endsLine ? "\n" : "";
  if (!to) return "\n";
  const isOneTable = from && previous.renderElementIndex === run.renderElementIndex;
  if (isOneTable && from.row === to.row) return "\t".repeat(Math.max(1, to.column - from.column));
  return `\n${"\t".repeat(to.column)}`;
}

/** What the box of a run is part of. */
export function partsAround(
  { elementIndex = -1, tableCell }: SlideTextRunReport,
  slide: Slide | undefined,
): readonly ReadingPart[] {
  const element = slide?.elements[elementIndex];
  if (!tableCell || element?.type !== "table") return [];
  const { row, column } = tableCell;
  const role = element.hasHeader && row === 0 ? "columnheader" : "cell";
  return [
    { role: "table", key: elementIndex },
    { role: "row", key: row, index: row },
    { role, key: column, index: column },
  ];
}

/** What a run is part of in its box. */
export function partsWithin(
  { elementIndex = -1, tableCell, paragraphIndex: key }: SlideTextRunReport,
  slide: Slide | undefined,
): readonly ReadingPart[] {
  const element = slide?.elements[elementIndex];
  if (element?.type === "shape" && element.isTitle) return [{ role: "heading", key: 0, level: 1 }];
  const body =
    element?.type === "table" && tableCell
      ? element.rows[tableCell.row]?.cells[tableCell.column]?.textBody
      : element?.type === "shape"
        ? element.textBody
        : undefined;
  const { bullet, lvl = 0 } = body?.paragraphs[key] ?? {};
  const isListed = bullet && bullet.type !== "none" && bullet.type !== "inherit";
  if (!isListed) return [{ role: "paragraph", key }];
  return [
    { role: "list", key: "list" },
    { role: "listitem", key, level: lvl + 1 },
  ];
}

/** For programs that take copies with their looks. */
export function looksOnSlide(
  run: SlideTextRunReport,
  slide: Slide | undefined,
  unit: number,
): RunLooks {
  // Each slide counts its elements anew.
  const around = partsAround(run, slide).map((part) =>
    part.role === "table" ? { ...part, key: `${unit} ${part.key}` } : part,
  );
  return {
    paragraph: `${unit} ${shapeBoxKey(run)} ${run.paragraphIndex}`,
    parts: [...around, ...partsWithin(run, slide)],
    font: run.font,
    link: run.hyperlink,
    isLabel: run.isLabel,
  };
}

/** The shown size is that with which the runs were painted. */
export function locateSlideRuns(
  { width, height }: ShownUnit,
  runs: readonly SlideTextRunReport[],
  measure: MeasureFactory,
): readonly RunBox[] {
  const planes = new Map<string, TextPlane>();
  return runs.map((run): RunBox => {
    const { shapeX: x, shapeY: y, shapeW: w, shapeH: h, inShapeX, inShapeY } = run;
    const region = shapeBoxKey(run);
    const plane = planes.get(region) ?? planeOf(run, width, height);
    planes.set(region, plane);
    const box = { x: x + inShapeX, y: y + inShapeY, w: run.w, h: run.h };
    let edges: ReturnType<RunBox["edges"]> | undefined;
    return {
      plane,
      region,
      box,
      regionBox: { x, y, w, h },
      edges: () => {
        edges ??= letterEdges(run, box, measure);
        return edges;
      },
    };
  });
}

function planeOf(run: SlideTextRunReport, width: number, height: number): TextPlane {
  const toPlane = toTextPlane(run);
  return { toPlane: ({ x, y }) => toPlane({ x: x * width, y: y * height }) };
}

/**
 * How many letters before one can change how wide it is. Measured from the start of its line,
 * each would cost as much as all before it together.
 */
const NEAR_LETTERS = 32;

function letterEdges(
  { text, font, letterSpacingPx = 0, wordSpacingPx = 0, isRtl }: SlideTextRunReport,
  { x, w }: RunBox["box"],
  measure: MeasureFactory,
): ReturnType<RunBox["edges"]> {
  const widthOf = measure(font);
  const letters = [0, ...graphemeClusterOffsets(text), text.length];
  let way = 0;
  return letters.map((letter, index) => {
    const last = letters[index - 1] ?? 0;
    const near = letters[index - NEAR_LETTERS] ?? 0;
    const spaces = text.slice(last, letter).split(" ").length - 1;
    way += measureTextSlice(text.slice(near, letter), last - near, letter - near, widthOf).width;
    way += (letter - last) * letterSpacingPx + spaces * wordSpacingPx;
    const shown = Math.min(way, w);
    return { letter, x: isRtl ? x + w - shown : x + shown };
  });
}
