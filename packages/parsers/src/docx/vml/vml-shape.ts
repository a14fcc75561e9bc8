// Shapes, pictures and text boxes of older vector markup.

import type { PictureEffect } from "@orvane/core/drawingml/effect-records";
import type {
  ImageRun,
  ShapeRun,
  ShapeText,
  UnavailableRun,
} from "@orvane/core/models/word-drawings";
import { clamp } from "../../drawing/measures.ts";
import { angleOf, lengthOf, readStyleText, type StyleText, turnOf } from "../../vml/style-text.ts";
import {
  isTrue,
  readVmlFill,
  readVmlShadow,
  readVmlSkew,
  readVmlStroke,
  type VmlSource,
  vmlAttribute,
  vmlChild,
  vmlColor,
  vmlFraction,
} from "../../vml/vml-look.ts";
import { readVmlPath, type VmlSpace } from "../../vml/vml-path.ts";
import { attribute, child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import { linkText } from "../drawings/linked-boxes.ts";
import { type DrawingSize, readBoxContent, turnFields } from "../drawings/shape.ts";
import type { Story } from "../story.ts";
import { drawnPath } from "./drawn-points.ts";
import { readVmlEdges } from "./vml-edges.ts";

/**
 * Chooses the kind of run. An `v:imagedata` child makes it a picture, which `withFrame` may turn
 * into a shape; anything else is a shape put together from what the readers return. They return
 * partial records that are spread in turn, so a later one wins where two set the same field.
 */
export function readVmlShape(
  source: VmlSource,
  style: StyleText,
  size: DrawingSize,
  story: Story,
): ImageRun | ShapeRun | UnavailableRun {
  const { shape } = source;
  const turn = turnFields(turnOf(style));
  const { findPicture } = story.part.drawing;
  const data = child(shape, "v:imagedata");
  if (data) {
    const picture = readVmlPicture(data, { ...size, ...turn }, story);
    // A picture that could not be found is returned as it is and gets no frame.
    return picture.type === "image" ? withFrame(picture, source, size, story) : picture;
  }
  return {
    type: "shape",
    ...size,
    ...turn,
    ...readOutline(source),
    ...readVmlFill(source, findPicture),
    ...readVmlStroke(source, findPicture),
    ...readVmlShadow(source),
    ...readVmlSkew(source),
    ...readVmlEdges(source, findPicture),
    ...readTextPath(source),
    ...readVmlText(source, style, size, story),
  };
}

/** A picture with more about it than itself is a shape that it fills, and so is a rule. */
function withFrame(
  picture: ImageRun,
  source: VmlSource,
  { lineShare }: DrawingSize,
  story: Story,
): ImageRun | ShapeRun {
  const { findPicture } = story.part.drawing;
  // A picture gets a fill or a line only when one is clearly asked for. A plain shape goes to the
  // same readers without this check.
  const isSaid = (name: string) => isTrue(vmlAttribute(source, name)) === true;
  const frame: Partial<ShapeRun> = {
    ...(isSaid("filled") && readVmlFill(source, findPicture)),
    ...(isSaid("stroked") && readVmlStroke(source, findPicture)),
    ...readVmlShadow(source),
    ...readVmlSkew(source),
    ...readVmlEdges(source, findPicture),
  };
  // With nothing to add, the picture stays an image run. A `lineShare` alone is enough to make it
  // a shape.
  if (Object.keys(frame).length === 0 && lineShare === undefined) return picture;
  // Takes apart what belongs to the picture and what places it. `type` is pulled out because
  // `place` is spread after `type: "shape"` and would otherwise turn it back to "image".
  const { imagePath, mimeType, svgImagePath, srcRect, blipEffects, type: _, ...place } = picture;
  return {
    type: "shape",
    ...place,
    presetGeometry: "rect",
    picture: {
      fillType: "image",
      stretch: true,
      imagePath,
      mimeType,
      ...(svgImagePath && { svgImagePath }),
      ...(srcRect && { srcRect }),
      ...(blipEffects && { blipEffects }),
    },
    ...frame,
  };
}

function readVmlPicture(
  data: XmlElement,
  size: DrawingSize,
  story: Story,
): ImageRun | UnavailableRun {
  // Three attributes can name the picture; the first that is present is used, even if nothing is
  // found under it.
  const id = attribute(data, "r:id") ?? attribute(data, "o:relid") ?? attribute(data, "r:pict");
  const picture = story.part.drawing.findPicture(id);
  // The size is kept, so the place of the picture in the layout is not lost. The resource kind is
  // given only when there was an id to look up.
  if (!picture)
    return { type: "unavailableDrawing", ...(id && { resourceKind: "image" }), ...size };
  // A side that is not stated is cut by nothing. Values are shares of the picture: "16384f" takes
  // off a quarter.
  const side = (name: string) => vmlFraction(attribute(data, `crop${name}`)) ?? 0;
  const crop = { l: side("left"), t: side("top"), r: side("right"), b: side("bottom") };
  // Any part other than 0 counts, a negative one too; without one the `srcRect` key is left out.
  const isCropped = Object.values(crop).some((part) => part !== 0);
  return {
    type: "image",
    ...size,
    ...picture,
    ...(isCropped && { srcRect: crop }),
    ...effectsOf(data),
  };
}

/**
 * Collects the effects in a fixed order: transparent colour, recolouring, light and contrast, then
 * grey and black-and-white. Without any, the `blipEffects` key is left out.
 */
function effectsOf(data: XmlElement): Pick<ImageRun, "blipEffects"> {
  const blipEffects: PictureEffect[] = [];
  const glass = vmlColor(attribute(data, "chromakey"));
  if (glass) {
    // Maps the colour to itself with alpha 0, which makes just that colour transparent.
    const change = { from: glass, to: glass, useAlpha: false, fromAlpha: 1, toAlpha: 0 };
    blipEffects.push({ type: "colorChange", ...change });
  }
  const ink = vmlColor(attribute(data, "recolortarget"));
  if (ink) blipEffects.push({ type: "duotone", clr1: ink, clr2: "FFFFFF" });
  // Watermarks are written with little contrast and much light.
  const gain = vmlFraction(attribute(data, "gain")) ?? 1;
  // A gain of 1 and a black level of 0 are the neutral values, and no effect is added for them.
  const blackLevel = vmlFraction(attribute(data, "blacklevel")) ?? 0;
  if (gain !== 1 || blackLevel !== 0) {
    // Gain is a factor, contrast runs from -1 to 1: a gain of 2 gives 0.5, 0.5 gives -0.5, and 0.3
    // gives -0.7. The two formulas meet at 0 for a gain of 1.
    const contrast = clamp(gain > 1 ? 1 - 1 / gain : gain - 1, -1, 1);
    // The black level counts double: 0.35 gives a brightness of 0.7, and from 0.5 on it stays at
    // 1.
    blipEffects.push({ type: "luminance", bright: clamp(2 * blackLevel, -1, 1), contrast });
  }
  if (isTrue(attribute(data, "grayscale"))) blipEffects.push({ type: "grayscale" });
  if (isTrue(attribute(data, "bilevel"))) blipEffects.push({ type: "biLevel", thresh: 0.5 });
  return blipEffects.length > 0 ? { blipEffects } : {};
}

type Outline = Pick<
  ShapeRun,
  "presetGeometry" | "adjValues" | "subpaths" | "subpathPaint" | "vmlTextRects"
>;

/**
 * Looks for the outline in turn: the element's name, points drawn on the shape, then a path from
 * the shape or its type. A plain rectangle is the last resort, so a shape always has some outline.
 */
function readOutline(source: VmlSource): Outline {
  const { shape } = source;
  switch (shape.name) {
    case "v:rect":
      return { presetGeometry: "rect" };
    case "v:oval":
      return { presetGeometry: "ellipse" };
    case "v:arc": {
      // These angles count from the upward direction. Other outlines count from the right.
      const ends = [attribute(shape, "startangle"), attribute(shape, "endangle") ?? "90"];
      // Adding 270 turns the zero direction by a quarter, and the result is in 60,000ths of a
      // degree: 0 becomes 16,200,000 and the default end of 90 becomes 0.
      const adjValues = ends.map((end) => Math.round(60_000 * ((angleOf(end) + 270) % 360)));
      return { presetGeometry: "arc", adjValues };
    }
    case "v:roundrect": {
      // In 100,000ths, the default of 0.2 becomes 20,000.
      const share = vmlFraction(attribute(shape, "arcsize")) ?? 0.2;
      return { presetGeometry: "roundRect", adjValues: [Math.round(100_000 * share)] };
    }
  }
  const drawn = drawnPath(shape);
  if (drawn) return { subpaths: [drawn] };
  const path = vmlAttribute(source, "path") ?? attribute(vmlChild(source, "v:path"), "v");
  if (!path) return { presetGeometry: "rect" };
  // Adjustments are merged place by place: "1000,2000" on the type and ",5400" on the shape give
  // 1000 and 5400. A stated "0" is kept, as the test is on the text and not on the number.
  const adjustments = (attribute(source.type, "adj") ?? "").split(",");
  const own = (attribute(shape, "adj") ?? "").split(",");
  // The type's path is read apart from the shape's own, so a `v:path` on the shape without a text
  // rectangle does not hide the type's rectangle.
  const typed = child(source.type, "v:path");
  const outline = readVmlPath({
    path,
    textRects: attribute(child(shape, "v:path"), "textboxrect") ?? attribute(typed, "textboxrect"),
    formulas: childrenOf(vmlChild(source, "v:formulas"), "v:f").map(
      (formula) => attribute(formula, "eqn") ?? "",
    ),
    adjustments: Array.from(
      { length: Math.max(adjustments.length, own.length) },
      (_value, index) => Number(own[index]?.trim() || adjustments[index]) || 0,
    ),
    space: vmlSpace(source),
  });
  // A path that yields nothing to draw falls back to the rectangle as well.
  return outline.subpaths.length > 0 ? outline : { presetGeometry: "rect" };
}

/** The coordinates that a shape's path or a group's members run over. */
export function vmlSpace(source: VmlSource): VmlSpace {
  const pair = (name: string) =>
    (vmlAttribute(source, name) ?? "").split(",").map((value) => Number(value) || 0);
  const [width = 0, height = 0] = pair("coordsize");
  const [x = 0, y = 0] = pair("coordorigin");
  // A missing or zero extent becomes 1000, so the space never has a width or height of 0. The
  // origin defaults to 0.
  return { x, y, width: width || 1000, height: height || 1000 };
}

function readTextPath(source: VmlSource): Pick<ShapeRun, "textPath"> {
  const element = child(source.shape, "v:textpath");
  const text = attribute(element, "string");
  // The words must stand on the shape itself; an element without them, or with empty ones, is no
  // text path.
  if (!text) return {};
  const typed = child(source.type, "v:textpath");
  // Each flag falls back to the type by itself, so the shape's element need not repeat them.
  const flag = (name: string) => isTrue(attribute(element, name) ?? attribute(typed, name));
  const style = readStyleText(attribute(element, "style"));
  // `|| undefined` keeps "not stated" apart from "no": `fitShape` becomes true only without a
  // type, and bold and italic are either true or undefined.
  return {
    textPath: {
      string: text,
      textPathOk: isTrue(attribute(vmlChild(source, "v:path"), "textpathok")),
      on: flag("on"),
      // Types that are named and not described are those that stretch their text.
      fitShape: flag("fitshape") ?? (source.type === undefined || undefined),
      fitPath: flag("fitpath"),
      trim: flag("trim"),
      xScale: flag("xscale"),
      fontSizePt: lengthOf(style.get("font-size")),
      fontFamily: style.get("font-family")?.replace(/^["']|["']$/g, ""),
      bold: style.get("font-weight") === "bold" || undefined,
      italic: style.get("font-style") === "italic" || undefined,
    },
  };
}

const anchors = { middle: "ctr", bottom: "b" } as const;

function readFlow(boxStyle: StyleText): ShapeText["textVert"] {
  const flow = boxStyle.get("layout-flow");
  if (!flow?.startsWith("vertical")) return undefined;
  // The alternative flow is checked first and so wins over "vertical-ideographic".
  if (boxStyle.get("mso-layout-flow-alt") === "bottom-to-top") return "vert270";
  return flow === "vertical-ideographic" ? "eaVert" : "vert";
}

function readVmlText(
  { shape }: VmlSource,
  style: StyleText,
  size: DrawingSize,
  story: Story,
): ShapeText {
  const box = child(shape, "v:textbox");
  const content = child(box, "w:txbxContent");
  const textBoxContent = content && readBoxContent(content, story);
  // Without content there are no text fields at all, and insets or anchors stated on the shape are
  // passed over.
  if (!textBoxContent) return {};
  const boxStyle = readStyleText(attribute(box, "style"));
  // Insets come in the order left, top, right, bottom. A part that is missing or unreadable falls
  // back by itself, to 7.2 points at the sides and 3.6 above and below.
  const [left, top, right, bottom] = (attribute(box, "inset") ?? "").split(",");
  // The anchor is in the style of the shape, while flow, fitting and the next box are in the style
  // of the text box.
  const anchor = style.get("v-text-anchor");
  const text: ShapeText = {
    vmlTextBox: true,
    // Older shapes turn without their text.
    textUpright: true,
    textBoxContent,
    textInsetL: lengthOf(left) ?? 7.2,
    textInsetT: lengthOf(top) ?? 3.6,
    textInsetR: lengthOf(right) ?? 7.2,
    textInsetB: lengthOf(bottom) ?? 3.6,
    textVert: readFlow(boxStyle),
    textAnchor: anchor === "middle" || anchor === "bottom" ? anchors[anchor] : undefined,
    textAutofit: isTrue(boxStyle.get("mso-fit-shape-to-text")) ? "sp" : "none",
  };
  // The "#" gives the id the form in which another box names it in `mso-next-textbox`.
  const from = `#${attribute(shape, "id")}`;
  const to = boxStyle.get("mso-next-textbox");
  return linkText(text, size, story.part.linkedTexts, { from, to });
}
