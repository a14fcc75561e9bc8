// Moves what is laid out already. Everything in a block lies in the coordinates of its
// flow, so all of it moves together, except objects that stand on the page itself.

import {
  type Affine,
  invert,
  multiply,
  transformPoint,
  translation,
} from "@orvane/core/canvas/affine";
import type { AnchorOwnership } from "../anchors/anchor-records.ts";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import type { AnchorLayer, DrawingNode } from "../anchors/drawing-node.ts";
import type { LaidOutStory, TextBoxNode } from "../anchors/text-box-node.ts";
import type { PlacedBlock, TableCellNode, TableNode } from "../tables/table-node.ts";
import type { BorderLine } from "../text/placement/border-lines.ts";
import type {
  DecorationLine,
  PlacedLine,
  RetainedLine,
  RetainedPlacement,
  TextPlacement,
} from "../text/placement/placement-records.ts";
import { TextLine } from "../text/placement/text-line.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { BlockNode, ParagraphNode } from "./paragraph-node.ts";

/**
 * Without a shift the caller gets the very same node, otherwise a copy. The cast holds because a
 * paragraph comes back as a paragraph and a table as a table.
 */
export function translateBlock<Node extends BlockNode>(node: Node, xPt: number, yPt: number): Node {
  if (xPt === 0 && yPt === 0) return node;
  return mover(xPt, yPt).block(node) as Node;
}

/** What the page holds keeps its place on it. */
export function translateStory(story: LaidOutStory, xPt: number, yPt: number): LaidOutStory {
  return xPt === 0 && yPt === 0 ? story : mover(xPt, yPt).story(story);
}

/**
 * Cells move their text, and their objects by themselves, once their row has its height. What
 * the text flows around goes with the text.
 */
export function translateInCell(
  node: BlockNode,
  { xPt, yPt }: PointPt,
  cell: Pick<RectPt, "yPt" | "heightPt">,
): BlockNode {
  // First everything moves with the text; the objects' own way is added afterwards, on the moved
  // copy.
  const moved = translateBlock(node, xPt, yPt);
  if (moved.kind !== "paragraph") return moved;
  // Objects that appear among the exclusions have text flowing around them, so they get no further
  // move.
  const inText = new Set(moved.exclusions.map(({ anchorOccurrenceId }) => anchorOccurrenceId));
  return translateObjects(moved, (anchor) => {
    const place = anchor.cellPlace;
    if (!place || inText.has(anchor.occurrenceId)) return undefined;
    // Takes the text's shift back and puts the cell's in its place. With a cell at 100 and 60
    // high, text moved by 110, a share of 0.5 and a place height of 20, this gives 100 - 110 + 0.5
    // * 40 = 10. An object that went along with the text has then moved by 120 in all, which is
    // the cell's top plus half of the spare 40.
    return cell.yPt - yPt + place.share * (cell.heightPt - place.heightPt);
  });
}

/** Moves anchored objects, and not the text around them. `byPt` says how far down each goes. */
export function translateObjects(
  node: ParagraphNode,
  byPt: (anchor: AnchorLayer) => number | undefined,
): ParagraphNode {
  const places = new Map(
    node.drawings.flatMap(({ textBoxIds, id, anchorLayer }) => {
      // A drawing without an anchor layer, an undefined answer and a shift of 0 all count as no
      // move. If that goes for all of them, the node is returned as it is.
      const ownPt = anchorLayer && byPt(anchorLayer);
      // The text boxes of a drawing are entered under the same shift, so that they don't come
      // apart from it.
      return ownPt ? [id, ...textBoxIds].map((one): [string, number] => [one, ownPt]) : [];
    }),
  );
  if (places.size === 0) return node;
  // Those without an entry are copied with a shift of 0. Page ownership isn't asked about here:
  // the shift from `byPt` applies as given.
  const byOf = ({ id }: { readonly id: string }) => mover(0, places.get(id) ?? 0);
  return {
    ...node,
    drawings: node.drawings.map((one) => byOf(one).drawing(one)),
    textBoxes: node.textBoxes.map((one) => byOf(one).textBox(one)),
  };
}

/** Something in it is held by the page, and stays where it is when the block moves down. */
export function holdsPageObjects(block: BlockNode): boolean {
  // Only the vertical axis counts. For a table its own ownership is asked first, then the blocks
  // of its cells, down through nested tables.
  if (block.kind === "paragraph")
    return (
      block.drawings.some(({ anchorLayer }) => anchorLayer?.verticalOwnership === "page") ||
      block.textBoxes.some(({ story }) => story.bandDependent)
    );
  if (block.ownership?.verticalOwnership === "page") return true;
  const cells = block.rows.flatMap((row) => row.cells);
  return cells.some(({ blocks }) => blocks.some(({ layout }) => holdsPageObjects(layout)));
}

/** Text may wait for it as long as its document is open: it holds on to nothing else. */
function movedLine(xPt: number, yPt: number): (line: PlacedLine) => PlacedLine {
  // The mover is made when the returned function is called, so until then two numbers are all that
  // is kept.
  return (line) => mover(xPt, yPt).placed(line);
}

/**
 * Makes the functions for one shift. They call each other down the tree, so nested content gets
 * the same dx and dy, and whatever needs another shift gets a mover of its own. All of them return
 * copies and leave their input unchanged.
 */
function mover(dx: number, dy: number) {
  const point = <P extends PointPt>(at: P): P => ({ ...at, xPt: at.xPt + dx, yPt: at.yPt + dy });
  const rect = (area: RectPt): RectPt => point(area);
  // The translation is the left factor, so it acts after the transform: dx and dy are distances in
  // the surrounding coordinates, not in turned ones.
  const moved = (transform: Affine) => multiply(translation(dx, dy), transform);
  const border = (line: BorderLine): BorderLine => ({
    ...line,
    from: point(line.from),
    to: point(line.to),
  });
  const decoration = (line: DecorationLine): DecorationLine => ({
    ...line,
    from: point(line.from),
    to: point(line.to),
    path: line.path?.map(point),
  });
  const base = <N extends { flowBounds: RectPt; inkBounds: RectPt; clipBounds?: RectPt }>(
    node: N,
  ): N => ({
    ...node,
    flowBounds: rect(node.flowBounds),
    inkBounds: rect(node.inkBounds),
    ...(node.clipBounds && { clipBounds: rect(node.clipBounds) }),
  });
  const letters = <Letter extends { readonly origin: PointPt }>(
    list: readonly Letter[],
  ): Letter[] => list.map((one) => ({ ...one, origin: point(one.origin) }));
  const groundAndFrame = ({
    highlightFragments,
    runBorderFragments,
  }: Pick<TextPlacement, "highlightFragments" | "runBorderFragments">) => ({
    highlightFragments: highlightFragments?.map((one) => ({ ...one, rect: rect(one.rect) })),
    runBorderFragments: runBorderFragments?.map(border),
  });
  // Each position inside a placement has to be named here. A new kind that carries more than
  // `bounds` needs its own case, because the default moves nothing else.
  const placement = (item: RetainedPlacement): RetainedPlacement => {
    const bounds = rect(item.bounds);
    switch (item.kind) {
      case "text":
        return {
          ...item,
          bounds,
          origin: point(item.origin),
          highlightBounds: rect(item.highlightBounds),
          decorations: item.decorations.map(decoration),
          ruby: item.ruby && { ...item.ruby, paintOps: letters(item.ruby.paintOps) },
          ...(item.emphasisGlyphs && { emphasisGlyphs: letters(item.emphasisGlyphs) }),
          ...groundAndFrame(item),
        };
      case "tab":
        return {
          ...item,
          bounds,
          ...(item.leaderGlyphs && { leaderGlyphs: letters(item.leaderGlyphs) }),
          decorations: item.decorations?.map(decoration),
          ...groundAndFrame(item),
        };
      case "anchor-host":
        // A baseline is a height alone, so it takes dy and never dx.
        return { ...item, bounds, baselinePt: item.baselinePt + dy };
      default:
        return { ...item, bounds };
    }
  };
  const placed = (one: PlacedLine): PlacedLine => ({
    ...one,
    bounds: rect(one.bounds),
    baselinePt: one.baselinePt + dy,
    placements: one.placements.map(placement),
    ...(one.wrapBounds && { wrapBounds: rect(one.wrapBounds) }),
    wrapFragments: one.wrapFragments?.map(rect),
    barTabRules: one.barTabRules?.map(decoration),
  });
  const line = (one: RetainedLine): RetainedLine => {
    // A TextLine is not taken apart. It gets its moved positions at once, and a function that
    // shifts a placed line for the rest.
    if (!(one instanceof TextLine)) return placed(one);
    const { topPt, baselinePt, wrapBounds } = one;
    const facts = {
      topPt: topPt + dy,
      baselinePt: baselinePt + dy,
      wrapBounds: wrapBounds && rect(wrapBounds),
    };
    return one.changed(facts, movedLine(dx, dy));
  };
  const command = (one: DrawingCommand): DrawingCommand => {
    if (one.kind !== "drawingml-shape") return { ...one, rect: rect(one.rect) };
    const { x, y, w, h } = one.plan.rect;
    // A shape has its place in its plan, and just x and y change; width and height stay.
    return { ...one, plan: { ...one.plan, rect: { x: x + dx, y: y + dy, w, h } } };
  };
  const drawing = (node: DrawingNode): DrawingNode => ({
    ...base(node),
    ...(node.upright
      ? { upright: { ...node.upright, transform: moved(node.upright.transform) } }
      : { commands: node.commands.map(command) }),
  });
  /** The story keeps its place, and its way into the flow changes, unless the page holds some. */
  const textBox = (node: TextBoxNode): TextBoxNode => {
    const { story, transform, clipRects } = node;
    // The shift is a distance and not a place, so the transform's own offset, e and f, is left out
    // before inverting. Without an inverse the box moves like one that doesn't depend on the band.
    const inverse = story.bandDependent && invert({ ...transform, e: 0, f: 0 });
    if (!inverse) return { ...base(node), transform: moved(transform) };
    // Turns the shift into the box's own coordinates. In a box turned by a quarter, which takes
    // (x, y) to (-y, x), a move of (0, 10) becomes (10, 0) inside.
    const { x, y } = transformPoint(inverse, { x: dx, y: dy });
    // The transform stays here and the content moves instead, so that objects inside which the
    // page holds can keep their axis.
    const inside = mover(x, y);
    return {
      ...base(node),
      story: inside.story(story),
      ...(clipRects && { clipRects: clipRects.map(inside.rect) }),
    };
  };
  /** An axis that belongs to the page stays. */
  const byAnchor = (anchor: AnchorOwnership | undefined) => {
    const x = anchor?.horizontalOwnership === "page" ? 0 : dx;
    const y = anchor?.verticalOwnership === "page" ? 0 : dy;
    // If no axis is held, the present mover serves again. `own` is assigned at the end of `mover`,
    // which is early enough, as this runs only once a block is being moved.
    return x === dx && y === dy ? own : mover(x, y);
  };
  /** Each moves as the drawing does that it belongs to. */
  const textBoxes = ({ textBoxes: boxes, drawings }: ParagraphNode) => {
    if (boxes.length === 0) return boxes;
    // Boxes don't know their anchor, so it is looked up through the drawing that lists their id. A
    // box that no drawing lists takes the whole shift.
    const anchors = new Map(
      drawings.flatMap(({ textBoxIds, anchorLayer }) => textBoxIds.map((id) => [id, anchorLayer])),
    );
    return boxes.map((one) => byAnchor(anchors.get(one.id)).textBox(one));
  };
  // Drawings and text boxes may keep an axis; lines, borders, exclusions and collisions take the
  // whole shift.
  const paragraph = (node: ParagraphNode): ParagraphNode => ({
    ...base(node),
    lines: node.lines.map(line),
    borders: node.borders.map(border),
    drawings: node.drawings.map((one) => byAnchor(one.anchorLayer).drawing(one)),
    textBoxes: textBoxes(node),
    exclusions: node.exclusions.map((one) => ({
      ...one,
      bounds: rect(one.bounds),
      polygon: one.polygon.map(point),
      ...(one.exemptLinePt && { exemptLinePt: point(one.exemptLinePt) }),
    })),
    anchorCollisions: node.anchorCollisions.map((one) => ({ ...one, bounds: rect(one.bounds) })),
    paragraphMark: node.paragraphMark && {
      ...node.paragraphMark,
      bounds: rect(node.paragraphMark.bounds),
    },
    ...(node.lineNumbers && { lineNumbers: letters(node.lineNumbers) }),
  });
  // A table that the page holds on one axis keeps that axis for its rows, cells and nested blocks
  // too, since the mover chosen here goes on down.
  const block = (node: BlockNode): BlockNode =>
    node.kind === "paragraph" ? paragraph(node) : byAnchor(node.ownership).table(node);
  const placedBlock = ({ layout, ...place }: PlacedBlock): PlacedBlock => ({
    ...place,
    layout: block(layout),
  });
  // The text keeps its place; its way into the table changes.
  const turnedText = (text: NonNullable<TableCellNode["verticalText"]>) => ({
    ...text,
    transform: moved(text.transform),
  });
  // Vertical text moves by its transform, and the blocks of such a cell stay untouched; in other
  // cells the blocks themselves move.
  const table = (node: TableNode): TableNode => ({
    ...base(node),
    borders: node.borders.map(border),
    rows: node.rows.map((row) => ({
      ...row,
      flowBounds: rect(row.flowBounds),
      cells: row.cells.map((cell) => ({
        ...cell,
        flowBounds: rect(cell.flowBounds),
        ...(cell.clipBounds && { clipBounds: rect(cell.clipBounds) }),
        ...(cell.verticalText
          ? { verticalText: turnedText(cell.verticalText) }
          : { blocks: cell.blocks.map(placedBlock) }),
      })),
    })),
  });
  const story = (one: LaidOutStory): LaidOutStory => ({
    ...base(one),
    blocks: one.blocks.map(block),
  });
  const own = { block, table, drawing, textBox, story, rect, placed };
  return own;
}
