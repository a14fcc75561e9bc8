// Shapes of the drawing records as the members of a newer drawing: pictures, shapes with
// their text, and groups of both. Lengths are EMU, but for members of a group, which count
// in the group's own coordinates.

import { lookMarkup } from "../office-art/art-markup.ts";
import { type ArtProperties, artProperty, artSwitch } from "../office-art/art-properties.ts";
import type { ArtRect, ArtShape } from "../office-art/art-shapes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";

export const emuPerTwip = 635;

export interface ShapeFrame {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** What lies outside the drawing records. */
export interface ShapeSources {
  /** The relationship that leads to a picture, by its place in the list; counts from 1. */
  readonly linkPicture: (index: number) => string | undefined;
  /** The blocks of a shape's text. */
  readonly textOf: (shape: ArtShape) => readonly XmlElement[] | undefined;
}

const pictureFrame = 75;
const fullShare = 100_000;
const unitsPerDegree = 60_000;

export function shapeMarkup(shape: ArtShape, frame: ShapeFrame, sources: ShapeSources): XmlElement {
  const { properties, group } = shape;
  if (group) return groupMarkup(shape, frame, sources);
  const picture = properties.number(artProperty.picture);
  const link = picture === undefined ? undefined : sources.linkPicture(picture);
  if (link !== undefined || shape.kind === pictureFrame) return pictureMarkup(shape, frame, link);
  const text = sources.textOf(shape);
  const look = lookMarkup(shape, {
    schemeColor: () => undefined,
    linkPicture: sources.linkPicture,
  });
  return element("wps:wsp", {}, [
    element("wps:spPr", {}, [transformMarkup(shape, frame), ...look]),
    text && element("wps:txbx", {}, [element("w:txbxContent", {}, text)]),
    bodyMarkup(properties),
  ]);
}

function groupMarkup(shape: ArtShape, frame: ShapeFrame, sources: ShapeSources): XmlElement {
  const space = shape.group?.space ?? emptyRect;
  const transform = transformMarkup(shape, frame, [
    element("a:chOff", { x: space.left, y: space.top }),
    element("a:chExt", { cx: space.right - space.left, cy: space.bottom - space.top }),
  ]);
  const members = (shape.group?.shapes ?? []).map((member) => {
    const inside = shapeMarkup(member, frameOf(member.childAnchor ?? emptyRect), sources);
    return inside.name === "wpg:wgp" ? { ...inside, name: "wpg:grpSp" } : inside;
  });
  return element("wpg:wgp", {}, [element("wpg:grpSpPr", {}, [transform]), ...members]);
}

const emptyRect: ArtRect = { left: 0, top: 0, right: 0, bottom: 0 };

export function frameOf({ left, top, right, bottom }: ArtRect): ShapeFrame {
  return { left, top, width: right - left, height: bottom - top };
}

/** Degrees; files store a shape that lies on its side with the frame that it then fills. */
export function uprightFrame(shape: ArtShape, frame: ShapeFrame): ShapeFrame {
  const turned = Math.abs((shape.properties.fraction(artProperty.rotation) ?? 0) % 180);
  if (turned < 45 || turned >= 135) return frame;
  const { left, top, width, height } = frame;
  const shift = (width - height) / 2;
  return { left: left + shift, top: top - shift, width: height, height: width };
}

export function transformMarkup(
  shape: ArtShape,
  frame: ShapeFrame,
  more: readonly XmlElement[] = [],
): XmlElement {
  const { left, top, width, height } = frame;
  const degrees = shape.properties.fraction(artProperty.rotation) ?? 0;
  return element(
    "a:xfrm",
    {
      ...(degrees !== 0 && { rot: Math.round(degrees * unitsPerDegree) }),
      ...(shape.flipH && { flipH: true }),
      ...(shape.flipV && { flipV: true }),
    },
    [
      element("a:off", { x: Math.round(left), y: Math.round(top) }),
      element("a:ext", { cx: Math.round(width), cy: Math.round(height) }),
      ...more,
    ],
  );
}

export function pictureMarkup(
  shape: ArtShape,
  frame: ShapeFrame,
  link: string | undefined,
): XmlElement {
  const { properties } = shape;
  const crop = (property: number) =>
    Math.round((properties.fraction(property) ?? 0) * fullShare) || undefined;
  const source = element("a:srcRect", {
    l: crop(artProperty.cropLeft),
    t: crop(artProperty.cropTop),
    r: crop(artProperty.cropRight),
    b: crop(artProperty.cropBottom),
  });
  const effects = [
    ...(properties.isOn(artSwitch.isGray) ? [element("a:grayscl")] : []),
    ...(properties.isOn(artSwitch.isBlackAndWhite)
      ? [element("a:biLevel", { thresh: 50_000 })]
      : []),
    ...luminance(properties),
  ];
  // Pictures have no line unless they say so.
  const isPlain = properties.isOn(artSwitch.hasLine) !== true;
  const look = isPlain
    ? []
    : lookMarkup(shape, { schemeColor: () => undefined, linkPicture: () => undefined });
  return element("pic:pic", {}, [
    element("pic:blipFill", {}, [
      element("a:blip", { "r:embed": link }, effects),
      source,
      element("a:stretch"),
    ]),
    element("pic:spPr", {}, [
      transformMarkup(shape, frame),
      element("a:prstGeom", { prst: "rect" }),
      look.find(({ name }) => name === "a:ln"),
    ]),
  ]);
}

/** A contrast of 1 changes nothing; more comes near to infinity. */
function luminance(properties: ArtProperties): XmlElement[] {
  const gain = properties.fraction(artProperty.contrast) ?? 1;
  const brightness = properties.fraction(artProperty.brightness) ?? 0;
  if (gain === 1 && brightness === 0) return [];
  const contrast = Math.max(-1, Math.min(1, gain > 1 ? 1 - 1 / gain : gain - 1));
  const bright = Math.max(-1, Math.min(1, 2 * brightness));
  return [
    element("a:lum", {
      bright: Math.round(bright * fullShare),
      contrast: Math.round(contrast * fullShare),
    }),
  ];
}

const flows = [undefined, "vert", "vert270", "vert", undefined, "vert"];
const anchors = ["t", "ctr", "b", "t", "ctr", "b"];
const noWrap = 2;
const usualInsets = { side: 91_440, top: 45_720 };

export function bodyMarkup(properties: ArtProperties): XmlElement {
  const inset = (property: number, usual: number) => properties.number(property) ?? usual;
  return element(
    "wps:bodyPr",
    {
      lIns: inset(artProperty.textLeft, usualInsets.side),
      tIns: inset(artProperty.textTop, usualInsets.top),
      rIns: inset(artProperty.textRight, usualInsets.side),
      bIns: inset(artProperty.textBottom, usualInsets.top),
      vert: flows[properties.number(artProperty.textFlow) ?? 0],
      anchor: anchors[properties.number(artProperty.textAnchor) ?? 0],
      wrap: properties.number(artProperty.textWrap) === noWrap ? "none" : undefined,
    },
    properties.isOn(artSwitch.fitsShapeToText) ? [element("a:spAutoFit")] : [],
  );
}
