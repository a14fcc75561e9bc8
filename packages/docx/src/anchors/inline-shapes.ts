// Shapes that stand in the text like a large letter. Their lines hold only their places.

import { rotationAbout } from "@orvane/core/canvas/affine";
import { textBandOf } from "../paragraph/lines-request.ts";
import type { ParagraphAcquisitionInput } from "../paragraph/paragraph-acquisition-input.ts";
import type { ParagraphLayoutRequest } from "../paragraph/paragraph-layout-request.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { objectsOn } from "../text/placement/text-line.ts";
import { type RectPt, withinLine } from "../text/rects.ts";
import type { ParagraphRun, ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import type { ResourceOrientation } from "../text/runs/text-environment.ts";
import type { DrawingNode } from "./drawing-node.ts";
import { shapeCode } from "./late-shapes.ts";
import type { TextBoxNode } from "./text-box-node.ts";

/**
 * Sizes and paints the shapes that sit inside a paragraph's lines, in two steps around line
 * breaking. Before it, withFittedShapes swaps in sizes that follow from the text or the line.
 * After it, inlineShapes takes the places from the broken lines and makes a drawing for each
 * shape, with a text box where the layout yields one. The index of a run ties shapes to their
 * places, so runs must keep their order between the steps.
 */
export interface InlineShapes {
  readonly drawings: readonly DrawingNode[];
  readonly textBoxes: readonly TextBoxNode[];
}

/** What remembers a paragraph finds the same one as long as its shapes keep their sizes. */
const latest = new WeakMap<ParagraphAcquisitionInput, ParagraphAcquisitionInput>();

/** Before any line is broken around them, shapes that fit their text are as high as that. */
export function withFittedShapes(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
): ParagraphAcquisitionInput {
  if (!paragraph.runs.some(isFitted)) return paragraph;
  const known = latest.get(paragraph);
  // One shape of another size is enough to make this false, and a new paragraph then replaces the
  // remembered one. Only the last result is kept: heights that go from 20 to 30 and back to 20
  // give three different objects.
  let isKnown = known !== undefined;
  const runs = paragraph.runs.map((run, index): ParagraphRun => {
    if (!isFitted(run)) return run;
    const { widthPt, heightPt } = fittedSize(run, index, request);
    const before = known?.runs[index];
    isKnown &&=
      before?.type === "shape" && before.widthPt === widthPt && before.heightPt === heightPt;
    return { ...run, widthPt, heightPt };
  });
  if (known && isKnown) return known;
  const fitted = { ...paragraph, runs };
  latest.set(paragraph, fitted);
  return fitted;
}

function isFitted(run: ParagraphRun): run is ParagraphShapeRun {
  if (run.type !== "shape" || !run.inline) return false;
  return run.textAutofit === "sp" || run.lineShare !== undefined;
}

function fittedSize(
  run: ParagraphShapeRun,
  index: number,
  request: ParagraphLayoutRequest,
): Pick<ParagraphShapeRun, "widthPt" | "heightPt"> {
  const { widthPt, heightPt, lineShare } = run;
  // A share of the line wins over a fit to the text and leaves the height alone: 0.5 of a band 400
  // points wide gives 200. A band of negative width counts as zero.
  if (lineShare !== undefined) {
    const band = textBandOf(request.context, request.placement);
    return { widthPt: lineShare * Math.max(0, band.widthPt), heightPt };
  }
  // This layout only serves to learn the size, so the rectangle can start at zero. inlineShapes
  // lays the text out again in its real place, under another id. Without a result the shape keeps
  // its own size.
  const rect = { xPt: 0, yPt: 0, widthPt, heightPt };
  const source = { ...request.source, path: [...request.source.path, index] };
  const id = `${request.id}:fitted:${index}`;
  return shapeCode().layoutTextBoxStory(run, { rect }, id, source, request)?.flowBounds ?? run;
}

export function inlineShapes(
  { runs }: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  lines: readonly RetainedLine[],
): InlineShapes {
  const drawings: DrawingNode[] = [];
  const textBoxes: TextBoxNode[] = [];
  for (const item of lines.flatMap(objectsOn)) {
    // Without a run index, -1 finds no run, and the check below skips the object.
    const index = item.sourceRunIndex ?? -1;
    const run = runs[index];
    if (item.kind !== "drawing" || run?.type !== "shape") continue;
    const { drawingId: id, bounds, orientation, lineClip } = item;
    // A turned shape is laid out and painted in its upright rectangle, while flowBounds stays that
    // of the lying line.
    const upright = orientation && uprightIn(bounds, orientation);
    const rect = upright?.bounds ?? bounds;
    const source = { ...request.source, path: [...request.source.path, index] };
    const box = shapeCode().layoutTextBoxStory(run, { rect }, `${id}:textbox`, source, request);
    if (box) textBoxes.push(box);
    // Needed before the commands, since planShapePaint takes it too.
    const shared = box && shapeCode().effectsWithText(run, { rect });
    const { text } = request.environment.layoutServices;
    const commands = shapeCode().planShapePaint(run, { rect }, text, shared);
    drawings.push({
      kind: "drawing",
      id,
      source,
      flowDomainId: request.flowDomainId,
      flowBounds: bounds,
      inkBounds: bounds,
      ...(lineClip && { clipBounds: withinLine(bounds, lineClip) }),
      upright,
      advancePt: 0,
      commands,
      textBoxIds: box ? [box.id] : [],
      shared,
    });
  }
  return { drawings, textBoxes };
}

/** Where a picture is painted that keeps its middle, and how it comes into the lying line. */
function uprightIn(
  { xPt, yPt, widthPt, heightPt }: RectPt,
  orientation: ResourceOrientation,
): NonNullable<DrawingNode["upright"]> {
  // Both rectangles share this middle. Bounds at (100, 50), 40 wide and 20 high, have it at (120,
  // 60), so the upright one starts at (110, 40), 20 wide and 40 high. The quarter turn lays it
  // back over the first.
  const middle = { x: xPt + widthPt / 2, y: yPt + heightPt / 2 };
  const quarter = orientation === "upright-physical" ? -Math.PI / 2 : Math.PI / 2;
  return {
    transform: rotationAbout(middle, quarter),
    bounds: {
      xPt: middle.x - heightPt / 2,
      yPt: middle.y - widthPt / 2,
      widthPt: heightPt,
      heightPt: widthPt,
    },
  };
}
