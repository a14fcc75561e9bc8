// Shapes and text boxes. A shape's outline and fill come from itself, its group or its
// style in the theme; its text is a story with tables and drawings of its own.

import type { Fill, Line } from "@orvane/core/drawingml/drawing-records";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import type { Block } from "@orvane/core/models/word-document";
import type { ShapeEdge, ShapeRun, ShapeText } from "@orvane/core/models/word-drawings";
import { opaqueHex, readColor } from "../../drawing/colours.ts";
import { readFrame } from "../../drawing/frames.ts";
import { readCustomGeometry, readPreset } from "../../drawing/geometry.ts";
import { oneOf } from "../../drawing/measures.ts";
import { readLook } from "../../drawing/shape-look.ts";
import { attribute, booleanAttribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { readBlocks } from "../text/blocks.ts";
import { pointsOfEmu } from "./anchor.ts";
import { readDrawnText, readTextPlace } from "./drawing-text.ts";
import type { DrawingPlace } from "./graphic.ts";
import { linkText } from "./linked-boxes.ts";

/**
 * The size is handed in and copied to the run as it is. The `a:xfrm` of a shape gives only its
 * turn here, and the box that a custom outline is read with.
 */
export type DrawingSize = Pick<ShapeRun, "widthPt" | "heightPt" | "lineShare">;

/** Reads a `wps:wsp`. */
export function readShape(
  element: XmlElement,
  size: DrawingSize,
  { story }: DrawingPlace,
  groupFill?: Fill,
): ShapeRun {
  const context = story.part.drawing;
  const properties = child(element, "wps:spPr");
  const style = child(element, "wps:style");
  const look = readLook(
    [
      { properties, context },
      { style, context },
    ],
    groupFill,
  );
  const { fill, stroke } = look;
  // The colour that the style names for text is used twice: it goes to the reader of `a:txBody`,
  // and it becomes the default colour of the run.
  const letters = readColor(child(style, "a:fontRef"), context);
  // Later fields replace earlier ones of the same name, so what `readDrawnText` gives wins over
  // `readShapeText`. A fill of type "none" is told as no fill at all.
  return {
    type: "shape",
    ...size,
    ...readTurn(properties),
    ...readGeometry(properties),
    fill: fill?.fillType === "none" ? undefined : fill,
    ...strokeFields(stroke),
    ...effectsOf(look),
    ...readShapeText(element, size, story),
    ...readDrawnText(child(element, "a:txBody"), context, letters && opaqueHex(letters)),
    ...(letters && { defaultTextColor: opaqueHex(letters) }),
  };
}

/**
 * A look holds the fill and the stroke too. Picking fields by name keeps those out when the result
 * is spread into a run, where they would overwrite the `fill` and `stroke` made before it.
 */
export function effectsOf(look: ShapeEffects): ShapeEffects {
  const { fillOverlay, blur, shadow, innerShadow, glow, softEdge, reflection } = look;
  return { fillOverlay, blur, shadow, innerShadow, glow, softEdge, reflection };
}

type Turn = Pick<ShapeRun, "rotation" | "flipH" | "flipV">;

export function readTurn(properties: XmlElement | undefined): Turn {
  return turnFields(readFrame(child(properties, "a:xfrm")));
}

/**
 * A rotation of 0 and a flip of false become undefined, so a shape that says so reads like one
 * that says nothing. The default lets a missing frame through.
 */
export function turnFields({ rotation, flipH, flipV }: Turn = {}): Turn {
  return {
    rotation: rotation || undefined,
    flipH: flipH || undefined,
    flipV: flipV || undefined,
  };
}

type Geometry = Pick<
  ShapeRun,
  "presetGeometry" | "adjValues" | "subpaths" | "subpathPaint" | "textRect"
>;

/**
 * An outline of its own comes first, then a preset, then a plain rectangle. A custom outline that
 * yields no paths isn't returned, so such a shape still gets its preset or the rectangle.
 */
export function readGeometry(properties: XmlElement | undefined): Geometry {
  const custom = child(properties, "a:custGeom");
  if (custom) {
    // Without a frame the custom outline is read for a box of 0 by 0.
    const { width = 0, height = 0 } = readFrame(child(properties, "a:xfrm")) ?? {};
    const { custGeom, custGeomPaint, textRect } = readCustomGeometry(custom, width, height);
    if (custGeom.length > 0)
      return { subpaths: custGeom, subpathPaint: custGeomPaint, ...(textRect && { textRect }) };
  }
  const preset = child(properties, "a:prstGeom");
  if (!preset) return { presetGeometry: "rect" };
  const { name, adjustments } = readPreset(preset);
  return {
    presetGeometry: name,
    ...(adjustments.length > 0 && { adjValues: [...adjustments] }),
  };
}

type Stroke = Pick<
  ShapeRun,
  Exclude<keyof ShapeEdge, "side"> | "strokeAlignment" | "headEnd" | "tailEnd"
>;

/**
 * No line gives undefined, which adds nothing when it is spread into a run.
 */
export function strokeFields(line: Line | null): Stroke | undefined {
  if (!line) return undefined;
  const { fill } = line;
  const isPainted = fill?.fillType === "gradient" || fill?.fillType === "pattern";
  const color = fill?.fillType === "gradient" ? fill.stops[0]?.color : undefined;
  // `stroke` is one plain colour even where the line is painted with more: the line's own colour,
  // else the first stop of a gradient, else the foreground of a pattern, else black. A gradient
  // from FF0000 to 0000FF without a line colour gives FF0000 here, and `strokeFill` carries the
  // whole gradient.
  return {
    stroke: line.color ?? color ?? (fill?.fillType === "pattern" ? fill.fg : "000000"),
    strokeWidth: pointsOfEmu(line.width),
    strokeDash: line.dashStyle,
    strokeCustomDash: line.customDash,
    strokeCap: line.lineCap,
    strokeJoin: line.lineJoin,
    strokeMiterLimit: line.miterLimit,
    strokeCompound: line.cmpd,
    strokeAlignment: line.align,
    ...(isPainted && { strokeFill: fill }),
    headEnd: line.headEnd,
    tailEnd: line.tailEnd,
  };
}

/**
 * The values of `vert` that turn or stack the text. The usual "horz" isn't among them.
 */
const directions = [
  "vert",
  "vert270",
  "eaVert",
  "mongolianVert",
  "wordArtVert",
  "wordArtVertRtl",
] as const;

function readShapeText(shape: XmlElement, size: DrawingSize, story: Story): ShapeText | undefined {
  const own = child(shape, "wps:txbx");
  const linked = child(shape, "wps:linkedTxbx");
  const content = child(own, "w:txbxContent");
  // A box that goes on from another has only `wps:linkedTxbx`, and starts with an empty list so
  // that it still counts as a text box. A shape with neither element has no text, and so has one
  // whose content is refused by `readBoxContent`.
  const textBoxContent = content ? readBoxContent(content, story) : linked && [];
  if (!textBoxContent) return undefined;
  const body = child(shape, "wps:bodyPr");
  const bend = child(body, "a:prstTxWarp");
  const warp = bend && readPreset(bend);
  const text: ShapeText = {
    textBoxContent,
    textVert: oneOf(attribute(body, "vert"), directions),
    ...readTextPlace(body),
    // Letters are never made smaller here, so what is left over is cut off all the same.
    textAutofit: child(body, "a:spAutoFit") ? "sp" : "none",
    textUpright: booleanAttribute(body, "upright") || undefined,
    ...(warp && { textWarp: { preset: warp.name, adjust: warp.adjustments } }),
  };
  // A box that continues a text gives the same id for both ends, since it takes from the chain and
  // may hand on to it. A first box has no `from`, and hands on by the id of its own `wps:txbx`.
  // The boxes find one another through `linkedTexts`, which belongs to the part and not to the
  // shape.
  const from = attribute(linked, "id");
  return linkText(text, size, story.part.linkedTexts, { from, to: from ?? attribute(own, "id") });
}

/** Reads a `w:txbxContent`. There is no content when boxes hold one another without end. */
export function readBoxContent(content: XmlElement, story: Story): ShapeText["textBoxContent"] {
  // `boxStory` gives nothing when boxes are nested too far. That undefined passes through here and
  // leaves the shape without text, which ends the recursion.
  const box = story.boxStory();
  return box && [...readBlocks(content, box, story.document.cascade)].map(withoutFrame);
}

/** Nothing floats out of a box. Styles of floating tables have frames that mean nothing there. */
function withoutFrame<Part extends Block>(block: Part): Part {
  // Only a frame whose `dropCap` is "none" is taken off. Paragraphs without a frame, and real drop
  // caps, come back as the same object.
  if (block.type !== "paragraph" || block.framePr?.dropCap !== "none") return block;
  const { framePr: _frame, ...paragraph } = block;
  return paragraph as Part;
}
