// What shapes of all formats have in common, told in the markup of newer drawings: a frame,
// a picture, a room for text. Lengths are EMU, but for members of a group, which count in
// the group's own coordinates.

import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ArtSurroundings, lookMarkup, pictureMarkup } from "./art-markup.ts";
import { type ArtProperties, artProperty, artSwitch } from "./art-properties.ts";
import type { ArtRect, ArtShape } from "./art-shapes.ts";

export interface ShapeFrame {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** Shapes of this kind show a picture, also where it is missing. */
export const PICTURE_KIND = 75;
const UNITS_PER_DEGREE = 60_000;
const emptyRect: ArtRect = { left: 0, top: 0, right: 0, bottom: 0 };

export function frameOf({ left, top, right, bottom } = emptyRect): ShapeFrame {
  return { left, top, width: right - left, height: bottom - top };
}

/** Files store a shape that lies on its side with the frame that it then fills. */
export function uprightFrame(shape: ArtShape, frame: ShapeFrame): ShapeFrame {
  const turned = Math.abs((shape.properties.fraction(artProperty.rotation) ?? 0) % 180);
  if (turned < 45 || turned >= 135) return frame;
  const { left, top, width, height } = frame;
  const shift = (width - height) / 2;
  return { left: left + shift, top: top - shift, width: height, height: width };
}

/** An `a:xfrm`; that of a group tells the coordinates of its members as well. */
export function transformMarkup(shape: ArtShape, frame: ShapeFrame): XmlElement {
  const { left, top, width, height } = frame;
  const { flipH, flipV, group, properties } = shape;
  const degrees = properties.fraction(artProperty.rotation) ?? 0;
  const turn = {
    ...(degrees !== 0 && { rot: Math.round(degrees * UNITS_PER_DEGREE) }),
    ...(flipH && { flipH }),
    ...(flipV && { flipV }),
  };
  const space = group && frameOf(group.space);
  return element("a:xfrm", turn, [
    element("a:off", { x: Math.round(left), y: Math.round(top) }),
    element("a:ext", { cx: Math.round(width), cy: Math.round(height) }),
    space && element("a:chOff", { x: space.left, y: space.top }),
    space && element("a:chExt", { cx: space.width, cy: space.height }),
  ]);
}

/** What stands in a `pic:pic` or `p:pic` below its names. */
export function pictureParts(
  prefix: "pic" | "p",
  shape: ArtShape,
  frame: ShapeFrame,
  surroundings: ArtSurroundings,
): readonly (XmlElement | undefined)[] {
  // Pictures have no line unless they say so.
  const hasLine = shape.properties.isOn(artSwitch.hasLine) === true;
  const look = hasLine ? lookMarkup(shape, surroundings) : [];
  return [
    pictureMarkup(`${prefix}:blipFill`, shape.properties, surroundings),
    element(`${prefix}:spPr`, {}, [
      transformMarkup(shape, frame),
      element("a:prstGeom", { prst: "rect" }),
      look.find(({ name }) => name === "a:ln"),
    ]),
  ];
}

const flows = [undefined, "vert", "vert270", "vert", undefined, "vert"];
const anchors = ["t", "ctr", "b"];
/** From here on, the text also stands in the middle between both sides, as wide as it is. */
const FIRST_CENTRED = 3;
const LAST_CENTRED = 5;
const NO_WRAP = 2;
const usualInsets = { side: 91_440, top: 45_720 };

/** An `a:bodyPr` or `wps:bodyPr`. */
export function bodyMarkup(name: string, properties: ArtProperties): XmlElement {
  const inset = (property: number, usual: number) => properties.number(property) ?? usual;
  const anchor = properties.number(artProperty.textAnchor) ?? 0;
  const isCentred = anchor >= FIRST_CENTRED && anchor <= LAST_CENTRED;
  return element(
    name,
    {
      lIns: inset(artProperty.textLeft, usualInsets.side),
      tIns: inset(artProperty.textTop, usualInsets.top),
      rIns: inset(artProperty.textRight, usualInsets.side),
      bIns: inset(artProperty.textBottom, usualInsets.top),
      vert: flows[properties.number(artProperty.textFlow) ?? 0],
      anchor: anchors[isCentred ? anchor - FIRST_CENTRED : anchor],
      anchorCtr: isCentred || undefined,
      wrap: properties.number(artProperty.textWrap) === NO_WRAP ? "none" : undefined,
    },
    properties.isOn(artSwitch.fitsShapeToText) ? [element("a:spAutoFit")] : [],
  );
}
