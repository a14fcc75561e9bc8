// The one walk over a laid-out page, in the order in which it is painted: what frames the
// page, then what it says, and of both the drawings behind the text, the text, and the
// drawings before it.

import { type Affine, identity, multiply } from "@orvane/core/canvas/affine";
import { colorToCss } from "@orvane/core/drawingml/colours";
import { getOrMake } from "@orvane/core/get-or-make";
import type { DrawingNode } from "../anchors/drawing-node.ts";
import type { TextBoxNode } from "../anchors/text-box-node.ts";
import type { LaidOutPage, PageLayer } from "../layout/laid-out-page.ts";
import type { BlockNode, ParagraphNode } from "../paragraph/paragraph-node.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import type { TableNode } from "../tables/table-node.ts";
import type { RetainedPlacement } from "../text/placement/placement-records.ts";
import { TextLine } from "../text/placement/text-line.ts";
import type { RectPt } from "../text/rects.ts";
import type { CountedCell, PageVisitor, PaintFrame } from "./page-visitor.ts";
import { visiblePart } from "./visible-part.ts";

/**
 * A letterhead may fill its page, from the header as well as from the footer, and covers the
 * text of neither.
 */
const fromBelow: readonly (readonly PageLayer[])[] = [
  ["background"],
  ["header", "footer"],
  ["body", "notes"],
];

/** `defaultTextColor` is for text that nobody gave a colour. */
export function walkPage(page: LaidOutPage, visitor: PageVisitor, defaultTextColor?: string): void {
  // A walk keeps the current layer and cells as it goes, so every call gets its own.
  new PageWalk(visitor).walk(page, defaultTextColor);
}

/**
 * The layer goes with the block because header and footer are walked as one group.
 */
interface PlacedBlock {
  readonly node: BlockNode;
  readonly frame: PaintFrame;
  readonly layer: PageLayer;
}

interface PlacedDrawing {
  readonly drawing: DrawingNode;
  readonly textBoxes: readonly TextBoxNode[];
  readonly frame: PaintFrame;
}

/**
 * Goes down from the page through blocks, tables, paragraphs and drawings to text boxes, whose
 * blocks start the same round again. Position, clips and colours are handed down in frames; the
 * layer and the cells are state, set before the lines that are reported with them.
 */
class PageWalk {
  readonly #visitor: PageVisitor;
  #layer: PageLayer = "body";
  /**
   * Outermost first. Anchored drawings are painted from `#blocks` and not from within their table,
   * so text in their boxes does not carry the cell that they hang in.
   */
  #cells: readonly CountedCell[] = [];

  constructor(visitor: PageVisitor) {
    this.#visitor = visitor;
  }

  walk({ roots, rules, border, background }: LaidOutPage, defaultTextColor?: string): void {
    // Keyed by the transform object itself: two equal matrices that are separate objects get
    // separate records.
    const frames = new Map<Affine, PaintFrame>();
    /** One record for each transform, so that a visitor sees when nothing has changed. */
    const rootFrame = (pointToPage: Affine): PaintFrame => {
      const ground = background?.color;
      return getOrMake(frames, pointToPage, () => ({
        pointToPage,
        clips: [],
        ...(ground && { ground }),
        ...(defaultTextColor && { defaultTextColor }),
      }));
    };
    if (background) this.#visitor.drawing?.(background, rootFrame(identity));
    const paintBorder = () => {
      if (border) this.#visitor.borders?.(border.lines, rootFrame(border.pointToPage));
    };
    if (border?.zOrder === "back") paintBorder();
    for (const layers of fromBelow) {
      // The blocks of a group are collected before any is painted, so that drawings behind one
      // layer also lie below the text of the other.
      const blocks = layers.flatMap((layer) => {
        const own = roots.filter((root) => root.layer === layer);
        return own.map(({ node, pointToPage }) => ({ node, frame: rootFrame(pointToPage), layer }));
      });
      const isText = layers.includes("body");
      // The rules go with the body, after the drawings behind its text and before the text itself.
      this.#blocks(blocks, () => {
        if (!isText) return;
        for (const { line, pointToPage } of rules)
          this.#visitor.borders?.([line], rootFrame(pointToPage));
      });
    }
    if (border?.zOrder === "front") paintBorder();
  }

  /** `paintRules` adds the lines between the blocks, which objects before the text cover. */
  #blocks(blocks: readonly PlacedBlock[], paintRules?: () => void): void {
    // Taken from all blocks at once, since a drawing that hangs in the last paragraph may lie
    // behind the first. Lower ones come first, and equal heights follow the source: heights 5, 2,
    // 2 with orders 1, 3, 0 are painted as 2/0, 2/3, 5/1.
    const anchored = blocks
      .flatMap(({ node, frame, layer }) =>
        anchoredDrawings(node, frame).map((one) => ({ ...one, layer })),
      )
      .toSorted((one, other) => heightOf(one) - heightOf(other) || orderOf(one) - orderOf(other));
    const paint = (isBehind: boolean) => {
      for (const one of anchored) {
        if ((one.drawing.anchorLayer?.behindDoc === true) !== isBehind) continue;
        this.#layer = one.layer;
        this.#drawing(one);
      }
    };
    paint(true);
    paintRules?.();
    for (const { node, frame, layer } of blocks) {
      // Set again for each block, as the drawings before it may have left another layer behind.
      this.#layer = layer;
      this.#node(node, frame);
    }
    paint(false);
  }

  /** `beyondCell` is the frame without the clip of the cell that the node stands in. */
  #node(node: BlockNode, frame: PaintFrame, beyondCell = frame): void {
    // A nested table gets the clipped frame alone, so what escapes one of its cells still ends at
    // the cell around the table.
    if (node.kind === "table") this.#table(node, frame);
    else this.#paragraph(node, frame, beyondCell);
  }

  #paragraph(paragraph: ParagraphNode, outer: PaintFrame, beyondCell: PaintFrame): void {
    const { shading, lines, lineNumbers, borders, clipBounds } = paragraph;
    // Used for both frames, so that what escapes its cell keeps the ground and the clip of the
    // paragraph and loses just the clip of the cell.
    const within = (around: PaintFrame) => {
      const ground = shading ? { ...around, ground: colorToCss(shading.color) } : around;
      return clipBounds ? clipped(ground, clipBounds) : ground;
    };
    const frame = within(outer);
    const escaped = beyondCell === outer ? frame : within(beyondCell);
    const visitor = this.#visitor;
    if (lineNumbers?.length) visitor.lineNumbers?.(lineNumbers, frame);
    if (shading) visitor.fill?.(shadedAreas(paragraph), colorToCss(shading.color), frame);
    visitor.grounds?.(lines, frame);
    const context = { paragraph, layer: this.#layer, cells: this.#cells };
    // A visitor that does not want the paragraph is spared its lines, but still gets shading,
    // borders and drawings.
    for (const line of visitor.wants?.(paragraph) === false ? [] : lines) {
      // The cheap way: texts are handed over without being placed. A line that is partly cut off
      // has to be placed, and so has one whose `unplacedTexts` is undefined.
      const isRead = visitor.texts && line instanceof TextLine && isWhole(line, paragraph, frame);
      const texts = isRead ? line.unplacedTexts : undefined;
      if (texts) visitor.texts?.(texts, { ...context, line });
      if (texts) continue;
      // Must come before `line.placements` is read, so that a visitor with `unplaced` is told of
      // the line instead of getting its placements.
      if (visitor.unplaced && line instanceof TextLine && !line.isPlaced) {
        visitor.unplaced();
        continue;
      }
      for (const { placements, escapes } of byCellClip(line.placements))
        visitor.placements?.(placements, { ...context, line }, escapes ? escaped : frame);
    }
    if (borders.length > 0) visitor.borders?.(borders, frame);
    // Drawings in the text come after text and borders. Anchored ones are left to `#blocks`, or
    // they would be painted twice.
    for (const one of drawingsOf(paragraph, frame))
      if (!one.drawing.anchorLayer) this.#drawing(one);
  }

  #table({ source, rows, borders }: TableNode, frame: PaintFrame): void {
    // All backgrounds come before any content; otherwise the next cell would cover what reaches
    // out of this one.
    for (const { cells } of rows) {
      for (const { background, flowBounds } of cells)
        if (background) this.#visitor.fill?.([flowBounds], colorToCss(background), frame);
    }
    const outer = this.#cells;
    const table = sourceKey(source);
    for (const { cells, logicalRowIndex: row, isHeader = false, repeatedHeader } of rows) {
      const place = { table, row, isHeader, isRepeated: repeatedHeader };
      for (const { blocks, clipBounds, background, verticalText, column, columns } of cells) {
        if (column !== undefined) this.#cells = [...outer, { ...place, column, columns }];
        const ground = background ? { ...frame, ground: colorToCss(background) } : frame;
        const standing = (upright: PaintFrame) =>
          verticalText ? turned(upright, verticalText.transform) : upright;
        const beyondCell = standing(ground);
        // The clip is added before the turn, because its rectangle is measured in the table and
        // not in the turned text. `beyondCell` has the same ground and turn without that clip.
        const inner = clipBounds ? standing(clipped(ground, clipBounds)) : beyondCell;
        for (const { layout } of blocks) this.#node(layout, inner, beyondCell);
      }
    }
    // What follows the table stands in the outer cells again.
    this.#cells = outer;
    if (borders.length > 0) this.#visitor.borders?.(borders, frame);
  }

  #drawing({ drawing, textBoxes, frame: outer }: PlacedDrawing): void {
    const { commands, upright, shared, clipBounds } = drawing;
    const frame = clipBounds ? clipped(outer, clipBounds) : outer;
    const flowBounds = upright?.bounds ?? drawing.flowBounds;
    // The turn is for the commands alone. Text boxes get `frame`, as each brings a transform of
    // its own.
    const own = upright ? turned(frame, upright.transform) : frame;
    const paint = () => {
      this.#visitor.drawing?.({ commands, flowBounds }, own);
      for (const box of textBoxes) this.#textBox(box, frame);
    };
    // The visitor gets `paint` to call for the contents; one without `together` has them painted
    // straight away.
    if (shared && this.#visitor.together)
      this.#visitor.together({ commands, flowBounds, shared }, own, paint);
    else paint();
  }

  #textBox(
    { story, transform, defaultTextColor, ground, isBent, clipRects: rects }: TextBoxNode,
    frame: PaintFrame,
  ): void {
    const pointToPage = multiply(frame.pointToPage, transform);
    // What the box does not set is inherited, so a box without a ground keeps the one around it.
    const inner: PaintFrame = {
      ...frame,
      pointToPage,
      ...(rects && { clips: [...frame.clips, { pointToPage, rects }] }),
      ...(defaultTextColor && { defaultTextColor: colorToCss(defaultTextColor) }),
      ...(ground && { ground: colorToCss(ground) }),
      ...(isBent && { isPainted: true }),
    };
    // Drawings anchored in the box are sorted among themselves and stay within its turn in the
    // order of the page.
    const layer = this.#layer;
    this.#blocks(story.blocks.map((node) => ({ node, frame: inner, layer })));
  }
}

interface ClippedPlacements {
  readonly placements: readonly RetainedPlacement[];
  /** They are seen where they reach beyond their cell. */
  readonly escapes: boolean;
}

/** Most lines stay together. */
function byCellClip(placements: readonly RetainedPlacement[]): readonly ClippedPlacements[] {
  const escapes = (item: RetainedPlacement | undefined) =>
    item !== undefined && "escapesCellClip" in item && item.escapesCellClip === true;
  if (!placements.some(escapes)) return [{ placements, escapes: false }];
  // A run starts wherever the answer changes. With just the second of four items escaping, the
  // starts are 0, 1 and 2, and the slices hold one, one and two items; the last has no next start
  // and goes to the end.
  const starts = placements.flatMap((item, at) =>
    at === 0 || escapes(item) !== escapes(placements[at - 1]) ? at : [],
  );
  return starts.map((start, index) => ({
    placements: placements.slice(start, starts[index + 1]),
    escapes: escapes(placements[start]),
  }));
}

/** Beside floats, only what the text has for itself is shaded. */
function shadedAreas({ lines, inkBounds, paragraphMark }: ParagraphNode): readonly RectPt[] {
  // Without floats one rectangle does for the whole paragraph. With them each line has its own:
  // its fragments, else its wrap bounds, else its height at the full width of the ink.
  if (!lines.some(({ wrapBounds, wrapFragments }) => wrapBounds ?? wrapFragments))
    return [paragraphMark?.wrapBounds ?? inkBounds];
  const { xPt, widthPt } = inkBounds;
  return lines.flatMap(
    ({ wrapFragments, wrapBounds, bounds }) =>
      wrapFragments ?? wrapBounds ?? { ...bounds, xPt, widthPt },
  );
}

/** Tells it without placing the text, which takes much longer. */
function isWhole(line: TextLine, { flowBounds }: ParagraphNode, frame: PaintFrame): boolean {
  if (frame.clips.length === 0) return true;
  // Takes the width of the paragraph and the height of the line. A line of 12 points from 95 under
  // a clip that ends at 100 shows 5 points, and is not whole.
  const { topPt: yPt, advancePt: heightPt } = line;
  return visiblePart({ ...flowBounds, yPt, heightPt }, frame) === undefined;
}

function clipped(frame: PaintFrame, rect: RectPt): PaintFrame {
  const { pointToPage, clips } = frame;
  // Frames are shared, so a copy is made. The clip keeps the transform it was measured in, and
  // stays right when the frame is turned later.
  return { ...frame, clips: [...clips, { pointToPage, rects: [rect] }] };
}

function turned(frame: PaintFrame, transform: Affine): PaintFrame {
  return { ...frame, pointToPage: multiply(frame.pointToPage, transform) };
}

function drawingsOf({ drawings, textBoxes }: ParagraphNode, frame: PaintFrame): PlacedDrawing[] {
  if (drawings.length === 0) return [];
  // An id without a box in this paragraph is passed over.
  const boxes = new Map(textBoxes.map((box) => [box.id, box]));
  return drawings.map((drawing) => ({
    drawing,
    textBoxes: drawing.textBoxIds.flatMap((id) => boxes.get(id) ?? []),
    frame,
  }));
}

function anchoredDrawings(node: BlockNode, frame: PaintFrame): PlacedDrawing[] {
  if (node.kind === "paragraph")
    return drawingsOf(node, frame).filter(({ drawing }) => drawing.anchorLayer);
  return node.rows.flatMap(({ cells }) =>
    cells.flatMap(({ blocks, verticalText }) => {
      // The turn of the cell is passed on but not its clip, so anchored drawings may reach out of
      // their cell.
      const inner = verticalText ? turned(frame, verticalText.transform) : frame;
      return blocks.flatMap(({ layout }) => anchoredDrawings(layout, inner));
    }),
  );
}

function heightOf({ drawing }: PlacedDrawing): number {
  return drawing.anchorLayer?.relativeHeight ?? 0;
}

function orderOf({ drawing }: PlacedDrawing): number {
  return drawing.anchorLayer?.sourceOrder ?? 0;
}
