// What shapes of all formats have in common, told in the markup of newer drawings: a frame,
// a picture, a room for text. Lengths are EMU, but for members of a group, which count in
// the group's own coordinates.

import { liesOnSide } from "@orvane/core/drawingml/lies-on-side";
import { frameMarkup } from "../drawing/frames.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ArtSurroundings, lookMarkup, pictureMarkup, pictureOf } from "./art-markup.ts";
import { type ArtProperties, artProperty, artSwitch } from "./art-properties.ts";
import { type ArtRect, type ArtShape, turnOfShape } from "./art-shapes.ts";

export interface ShapeFrame {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** Shapes of this kind show a picture, also where it is missing. */
export const PICTURE_KIND = 75;

export function showsPicture({ kind, properties }: ArtShape, surroundings: ArtSurroundings) {
  return (
    kind === PICTURE_KIND || pictureOf(properties, artProperty.picture, surroundings) !== undefined
  );
}

/**
 * A frame without a picture is what is left of one that was taken apart into shapes, unless it
 * stands for an object of the file.
 */
export function isNeverSeen({ kind, properties, isDeleted, clientData }: ArtShape): boolean {
  const names = [artProperty.picture, artProperty.pictureName];
  const isEmpty = !clientData && !names.some((name) => properties.number(name));
  const isLeftOver = kind === PICTURE_KIND && isEmpty;
  return isDeleted || isLeftOver || properties.isOn(artSwitch.isHidden) === true;
}

const UNITS_PER_DEGREE = 60_000;
const emptyRect: ArtRect = { left: 0, top: 0, right: 0, bottom: 0 };

export function frameOf({ left, top, right, bottom } = emptyRect): ShapeFrame {
  return { left, top, width: right - left, height: bottom - top };
}

/**
 * Files store a shape that lies on its side with the frame that it then fills. What counts is
 * the turn as it is stored, before it is mirrored.
 */
export function uprightFrame({ properties }: ArtShape, frame: ShapeFrame): ShapeFrame {
  if (!liesOnSide(properties.fraction(artProperty.rotation) ?? 0)) return frame;
  const { left, top, width, height } = frame;
  const shift = (width - height) / 2;
  return { left: left + shift, top: top - shift, width: height, height: width };
}

/** An `a:xfrm`; that of a group tells the coordinates of its members as well. */
export function transformMarkup(shape: ArtShape, frame: ShapeFrame): XmlElement {
  const { flipH, flipV, group } = shape;
  const degrees = turnOfShape(shape);
  const turn = {
    ...(degrees !== 0 && { rot: Math.round(degrees * UNITS_PER_DEGREE) }),
    ...(flipH && { flipH }),
    ...(flipV && { flipV }),
  };
  const own = frameMarkup(frame, turn);
  if (!group) return own;
  const { left, top, width, height } = frameOf(group.space);
  const space = [
    element("a:chOff", { x: left, y: top }),
    element("a:chExt", { cx: width, cy: height }),
  ];
  return { ...own, children: [...own.children, ...space] };
}

/** What stands in a `pic:pic` or `p:pic` below its names. */
export function pictureParts(
  prefix: "pic" | "p",
  shape: ArtShape,
  frame: ShapeFrame,
  surroundings: ArtSurroundings,
): readonly (XmlElement | undefined)[] {
  // Pictures have neither a line nor a ground unless they say so.
  const hasLine = shape.properties.isOn(artSwitch.hasLine) === true;
  const hasGround = shape.properties.isOn(artSwitch.isFilled) === true;
  const look = lookMarkup(shape, surroundings).filter(
    ({ name }) =>
      name === "a:effectLst" || (name === "a:ln" ? hasLine : hasGround && name.endsWith("Fill")),
  );
  return [
    pictureMarkup(`${prefix}:blipFill`, shape.properties, surroundings),
    element(`${prefix}:spPr`, {}, [
      transformMarkup(shape, frame),
      element("a:prstGeom", { prst: "rect" }),
      ...look,
    ]),
  ];
}

/** The first that runs down keeps East Asian letters upright. */
const flows = ["horz", "eaVert", "vert270", "vert", "horz", "vert"];
/** The last ones stand on the line of their letters, which is as good as the edge. */
const anchors = ["t", "ctr", "b", "t", "ctr", "b", "t", "b", "t", "b"];
/**
 * Texts with these anchors are only as wide as their lines, and stand in the middle between
 * both sides.
 */
const centeredAnchors: ReadonlySet<number> = new Set([3, 4, 5, 8, 9]);
const NO_WRAP = 2;

/**
 * An `a:bodyPr` or `wps:bodyPr`. What the properties leave open stays open here, too: it may
 * be that of the placeholder below.
 */
export function bodyMarkup(name: string, properties: ArtProperties): XmlElement {
  const anchor = properties.number(artProperty.textAnchor);
  const wrap = properties.number(artProperty.textWrap);
  const fits = properties.isOn(artSwitch.fitsShapeToText);
  return element(
    name,
    {
      lIns: properties.number(artProperty.textLeft),
      tIns: properties.number(artProperty.textTop),
      rIns: properties.number(artProperty.textRight),
      bIns: properties.number(artProperty.textBottom),
      vert: flows[properties.number(artProperty.textFlow) ?? -1],
      anchor: anchors[anchor ?? -1],
      anchorCtr: anchor === undefined ? undefined : centeredAnchors.has(anchor),
      wrap: wrap === undefined ? undefined : wrap === NO_WRAP ? "none" : "square",
    },
    fits === undefined ? [] : [element(fits ? "a:spAutoFit" : "a:noAutofit")],
  );
}
