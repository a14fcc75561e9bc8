// What a shape looks like, told in the markup of newer drawings: outline, fill, line and
// shadow, as they stand in a `spPr`. Its frame is left to whoever knows the anchor.

import { focusedRamp, type RampStop } from "../drawing/focused-ramp.ts";
import { wholeTurnsOff } from "../drawing/measures.ts";
import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { colorMarkup, rgbMarkup, type SchemeColor } from "./art-colors.ts";
import type { LinkedPicture } from "./art-pictures.ts";
import { type ArtProperties, artProperty, artSwitch } from "./art-properties.ts";
import { type ArtShape, turnOfShape } from "./art-shapes.ts";
import type { ShapeSize } from "./older-handles.ts";
import { FULL_SHARE, outlineMarkup } from "./outline-markup.ts";
import { patternNameOf } from "./pattern-names.ts";

/** What only the format around the drawing knows. */
export interface ArtSurroundings {
  readonly schemeColor: SchemeColor;
  /** Finds a picture by its place in the list, which counts from 1. */
  readonly pictureAt: (index: number) => LinkedPicture | undefined;
  /** Some programs store a picture with the shape that shows it. */
  readonly linkOwnPicture?: (stored: Uint8Array) => LinkedPicture | undefined;
}

export function pictureOf(
  properties: ArtProperties,
  property: number,
  { pictureAt, linkOwnPicture }: ArtSurroundings,
): LinkedPicture | undefined {
  // A stored picture goes before the list, and the list isn't tried again if it can't be linked.
  // Without a number the place is 0, which is before the first picture.
  const stored = linkOwnPicture && properties.content(property);
  return stored ? linkOwnPicture(stored) : pictureAt(properties.number(property) ?? 0);
}

/** A shape without a size counts as a square. */
export function lookMarkup(
  shape: ArtShape,
  surroundings: ArtSurroundings,
  size: ShapeSize = { width: 1, height: 1 },
): XmlElement[] {
  const { properties } = shape;
  // DrawingML wants the parts of a `spPr` in this order: outline, fill, line, effects.
  return [
    outlineMarkup(shape, size),
    ...fillMarkup(shape, surroundings),
    ...lineMarkup(properties, surroundings),
    ...shadowMarkup(properties, surroundings),
  ];
}

/** A colour with its opacity. */
function inkMarkup(
  properties: ArtProperties,
  [color, opacity]: readonly [number, number],
  usual: string,
  { schemeColor }: ArtSurroundings,
): XmlElement {
  const value = properties.number(color);
  const stated = value === undefined ? undefined : colorMarkup(value, properties, schemeColor);
  // A number that colorMarkup can't resolve falls back to the usual colour, as a missing one does.
  const ink = stated ?? rgbMarkup(usual);
  const share = opacityOf(properties, opacity);
  if (share === undefined) return ink;
  // Opacity is added behind any shades that the colour already has, on a copy.
  return { ...ink, children: [...ink.children, valueElement("a:alpha", share)] };
}

/** Undefined for what is solid. */
function opacityOf(properties: ArtProperties, property: number): number | undefined {
  // A missing opacity counts as 1, so it gives undefined too; 0.25 gives a quarter of FULL_SHARE.
  const share = properties.fraction(property) ?? 1;
  return share < 1 ? Math.round(share * FULL_SHARE) : undefined;
}

const fillKind = { pattern: 1, texture: 2, picture: 3, background: 9 } as const;
/** All kinds from this one up to the background are gradients. */
const FIRST_GRADIENT = 4;

/** What lies between such a shape and the background can't be seen. */
export function showsBackground({ properties }: Pick<ArtShape, "properties">): boolean {
  const isFilled = properties.isOn(artSwitch.isFilled) ?? true;
  return isFilled && properties.number(artProperty.fillKind) === fillKind.background;
}

type FilledShape = Pick<ArtShape, "kind" | "properties" | "isConnector"> &
  Partial<Pick<ArtShape, "flipH" | "flipV">>;

export function fillMarkup(shape: FilledShape, surroundings: ArtSurroundings): XmlElement[] {
  const { kind, properties, isConnector } = shape;
  const hasNoGround = isConnector || kind === 20 || kind === 32;
  // A switch that is stated decides. Without one, connectors and the kinds 20 and 32 stay empty
  // and all others are filled.
  if (!(properties.isOn(artSwitch.isFilled) ?? !hasNoGround)) return [element("a:noFill")];
  const front = inkMarkup(
    properties,
    [artProperty.fillColor, artProperty.fillOpacity],
    "FFFFFF",
    surroundings,
  );
  const stated = properties.number(artProperty.fillKind) ?? 0;
  const picture = pictureOf(properties, artProperty.fillPicture, surroundings);
  // Writes nothing, not even `a:noFill`. Callers can learn of this case from showsBackground.
  if (stated === fillKind.background) return [];
  const back = inkMarkup(
    properties,
    [artProperty.fillBackColor, artProperty.fillBackOpacity],
    "FFFFFF",
    surroundings,
  );
  if (stated === fillKind.pattern && picture) return [patternMarkup(picture, front, back)];
  // A pattern with its picture has returned above, so this takes textures, which are tiled, and
  // pictures, which are stretched.
  if (stated >= fillKind.pattern && stated <= fillKind.picture && picture) {
    const placing = element(stated === fillKind.picture ? "a:stretch" : "a:tile");
    // The opacity in `front` goes unused here, so it is put on the picture itself.
    const amt = opacityOf(properties, artProperty.fillOpacity);
    const blip = element("a:blip", { "r:embed": picture.link }, [
      amt === undefined ? undefined : element("a:alphaModFix", { amt }),
    ]);
    const rotWithShape = properties.isOn(artSwitch.turnsFill) ?? false;
    return [element("a:blipFill", { rotWithShape }, [blip, placing])];
  }
  // Patterns, textures and pictures whose picture isn't found end here as well, in the front
  // colour.
  if (stated < FIRST_GRADIENT) return [element("a:solidFill", {}, [front])];
  return [gradientMarkup(shape, [front, back], surroundings)];
}

/** One that has no name keeps its picture, in the colours of the shape. */
function patternMarkup(picture: LinkedPicture, front: XmlElement, back: XmlElement): XmlElement {
  const prst = patternNameOf(picture);
  if (prst !== undefined) {
    const colors = [element("a:fgClr", {}, [front]), element("a:bgClr", {}, [back])];
    return element("a:pattFill", { prst }, colors);
  }
  // The first colour is that of black, which lies behind the dots.
  const inColors = element("a:duotone", {}, [back, front]);
  const blip = element("a:blip", { "r:embed": picture.link }, [inColors]);
  return element("a:blipFill", {}, [blip, element("a:tile")]);
}

/** Most fills lie on the page as they are, however their shape is turned and mirrored. */
function withinShape(direction: number, shape: FilledShape): number {
  const { flipH, flipV } = shape;
  // The shape will turn its fill along, so its own turn is taken off first and then its mirroring.
  // A direction of 90 in a shape turned by 30 becomes 60, and 120 if it is mirrored from left to
  // right as well; `flipV` then changes the sign.
  const turned = direction - turnOfShape(shape);
  const mirrored = flipH ? 180 - turned : turned;
  return flipV ? -mirrored : mirrored;
}

function gradientMarkup(
  shape: FilledShape,
  ends: readonly [front: XmlElement, back: XmlElement],
  surroundings: ArtSurroundings,
): XmlElement {
  const { properties } = shape;
  const angle = properties.fraction(artProperty.fillAngle) ?? 0;
  const focus = (properties.signed(artProperty.fillFocus) ?? 0) / 100;
  const stated = rampOf(properties, surroundings);
  // A single stop is no gradient, so the two ends take its place, with their index as position:
  // front at 0, back at 1.
  const ramp = stated.length > 1 ? stated : ends.map((color, position) => ({ position, color }));
  const stops = focusedRamp(ramp, focus, angle).map(({ position, color }) =>
    element("a:gs", { pos: Math.round(position * FULL_SHARE) }, [color]),
  );
  // Angles count against the clock from the upward direction, but none at all means downwards.
  const direction = angle < 0 ? 270 - angle : 90 - angle;
  // A fill that turns with its shape keeps its direction; any other has the shape's turn undone.
  const turned = properties.isOn(artSwitch.turnsFill) ? direction : withinShape(direction, shape);
  // For these two kinds the angle only goes into the ramp, and no `a:lin` is written.
  const isRadial = [5, 6].includes(properties.number(artProperty.fillKind) ?? 0);
  const side = (property: number) => Math.round((properties.fraction(property) ?? 0) * FULL_SHARE);
  // Right and bottom are stored as distances from left and top, but the markup counts them from
  // the opposite edges. With nothing stated the rectangle shrinks to the upper left corner.
  const center = element("a:fillToRect", {
    l: side(artProperty.fillToLeft),
    t: side(artProperty.fillToTop),
    r: FULL_SHARE - side(artProperty.fillToRight),
    b: FULL_SHARE - side(artProperty.fillToBottom),
  });
  // `a:lin` takes 60,000ths of a degree, so 90 becomes 5,400,000. The angle can lie below 0 or
  // above 360 by now, hence the call of wholeTurnsOff.
  return element("a:gradFill", {}, [
    element("a:gsLst", {}, stops),
    isRadial
      ? element("a:path", { path: "rect" }, [center])
      : element("a:lin", { ang: Math.round(wholeTurnsOff(turned) * 60_000) }),
  ]);
}

/** Where there are more than two colours, all of them are listed. */
function rampOf(properties: ArtProperties, surroundings: ArtSurroundings): RampStop<XmlElement>[] {
  // Each entry has eight bytes, lowest first: the colour, then a position in 65,536ths, so 32,768
  // lies halfway. Entries that are too short or whose colour can't be resolved are left out, and
  // with fewer than two left gradientMarkup uses its own ends.
  return properties.list(artProperty.fillStops, 8).flatMap((stop) => {
    if (stop.byteLength < 8) return [];
    const color = colorMarkup(stop.getUint32(0, true), properties, surroundings.schemeColor);
    return color ? { position: stop.getInt32(4, true) / 65_536, color } : [];
  });
}

const USUAL_CONTRAST = 1;
/** Brightness is stored in these shares. */
const FULL_BRIGHTNESS = 32_768;

/** A picture with its crop and effects, as an `a:blipFill` or under another name. */
export function pictureMarkup(
  name: string,
  properties: ArtProperties,
  surroundings: ArtSurroundings,
): XmlElement | undefined {
  const picture = pictureOf(properties, artProperty.picture, surroundings);
  if (!picture) return undefined;
  const side = (property: number) => Math.round((properties.fraction(property) ?? 0) * FULL_SHARE);
  const glass = properties.number(artProperty.transparentColor);
  // The picture shows nothing where it has this colour: `a:clrChange` swaps it for the same one
  // with an alpha of 0.
  const clear =
    glass === undefined ? undefined : colorMarkup(glass, properties, surroundings.schemeColor);
  const gain = properties.fraction(artProperty.contrast) ?? USUAL_CONTRAST;
  // The stored gain can go far above 1, while the result stays below it: a gain of 2 gives 0.5, 4
  // gives 0.75, and 0.5 gives -0.5.
  const contrast = gain > 1 ? 1 - 1 / gain : gain - 1;
  const bright = (properties.signed(artProperty.brightness) ?? 0) / FULL_BRIGHTNESS;
  return element(name, {}, [
    element("a:blip", { "r:embed": picture.link }, [
      clear &&
        element("a:clrChange", {}, [
          element("a:clrFrom", {}, [clear]),
          element("a:clrTo", {}, [{ ...clear, children: [valueElement("a:alpha", 0)] }]),
        ]),
      contrast !== 0 || bright !== 0
        ? element("a:lum", {
            bright: Math.round(bright * FULL_SHARE),
            contrast: Math.round(contrast * FULL_SHARE),
          })
        : undefined,
      properties.isOn(artSwitch.isGray) ? element("a:grayscl") : undefined,
      properties.isOn(artSwitch.isBlackAndWhite)
        ? element("a:biLevel", { thresh: FULL_SHARE / 2 })
        : undefined,
    ]),
    element("a:srcRect", {
      l: side(artProperty.cropLeft),
      t: side(artProperty.cropTop),
      r: side(artProperty.cropRight),
      b: side(artProperty.cropBottom),
    }),
    element("a:stretch", {}, [element("a:fillRect")]),
  ]);
}

/**
 * A stored number is the position in these lists, so their order must stay. "solid" at 0 is the
 * usual dash.
 */
const dashes = `solid sysDash sysDot sysDashDot sysDashDotDot dot dash lgDash dashDot
lgDashDot lgDashDotDot`.split(/\s+/);
const compounds = ["sng", "dbl", "thickThin", "thinThick", "tri"];
const heads = ["none", "triangle", "stealth", "diamond", "oval", "arrow"];
const sizes = ["sm", "med", "lg"];
/**
 * In EMU, of which a point has 12,700: three quarters of a point.
 */
const USUAL_LINE_WIDTH = 9525;

function lineMarkup(properties: ArtProperties, surroundings: ArtSurroundings): XmlElement[] {
  // A missing switch means that there is a line. One that is off is written as `a:noFill`, since
  // no `a:ln` at all would state nothing.
  if (!(properties.isOn(artSwitch.hasLine) ?? true)) {
    return [element("a:ln", {}, [element("a:noFill")])];
  }
  const color = inkMarkup(
    properties,
    [artProperty.lineColor, artProperty.lineOpacity],
    "000000",
    surroundings,
  );
  // Missing numbers and those past the end both give a round join.
  const joins = ["a:bevel", "a:miter", "a:round"];
  const dash = dashes[properties.number(artProperty.lineDash) ?? 0];
  // An end of kind "none" or of an unknown number gives no element; a missing size is "med".
  const end = (name: string, [kind, w, len]: readonly [number, number, number]) => {
    const type = heads[properties.number(kind) ?? 0];
    const size = (property: number) => sizes[properties.number(property) ?? 1];
    return type && type !== "none"
      ? element(name, { type, w: size(w), len: size(len) })
      : undefined;
  };
  const { lineStart, lineStartWidth, lineStartLength } = artProperty;
  const { lineEnd, lineEndWidth, lineEndLength } = artProperty;
  const line = {
    w: properties.number(artProperty.lineWidth) ?? USUAL_LINE_WIDTH,
    cmpd: compounds[properties.number(artProperty.lineCompound) ?? 0],
    cap: ["rnd", "sq", "flat"][properties.number(artProperty.lineCap) ?? 2],
  };
  return [
    element("a:ln", line, [
      element("a:solidFill", {}, [color]),
      dash && dash !== "solid" ? valueElement("a:prstDash", dash) : undefined,
      element(joins[properties.number(artProperty.lineJoin) ?? 2] ?? "a:round"),
      end("a:headEnd", [lineStart, lineStartWidth, lineStartLength]),
      end("a:tailEnd", [lineEnd, lineEndWidth, lineEndLength]),
    ]),
  ];
}

/**
 * Two points in EMU, to the right and downwards.
 */
const USUAL_OFFSET = 25_400;

function shadowMarkup(properties: ArtProperties, surroundings: ArtSurroundings): XmlElement[] {
  // Unlike a line, a shadow has to be switched on.
  if (!properties.isOn(artSwitch.hasShadow)) return [];
  const x = properties.signed(artProperty.shadowOffsetX) ?? USUAL_OFFSET;
  const y = properties.signed(artProperty.shadowOffsetY) ?? USUAL_OFFSET;
  // `y` grows downwards, so the angle runs clockwise from the right, as the markup wants it. The
  // usual offsets give 45, hence a `dir` of 2,700,000 and a `dist` of 35,921. Adding 360 brings
  // the angle of a shadow straight above, -90, to 270.
  const degrees = ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360;
  const color = inkMarkup(
    properties,
    [artProperty.shadowColor, artProperty.shadowOpacity],
    "808080",
    surroundings,
  );
  const place = {
    blurRad: properties.number(artProperty.shadowBlur),
    dist: Math.round(Math.hypot(x, y)),
    dir: Math.round(degrees * 60_000),
  };
  return [element("a:effectLst", {}, [element("a:outerShdw", place, [color])])];
}
