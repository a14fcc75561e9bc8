// Colours, fills and pens of older vector markup. A shape takes what it does not say from
// its type, and text in the attributes comes in many spellings.

import type {
  Fill,
  GradientFill,
  ImageFill,
  LineEnd,
  VmlBrush,
  VmlLength,
} from "@orvane/core/drawingml/drawing-records";
import { entryOf } from "@orvane/core/entry-of";
import type { ShapeEdge, ShapeRun, Six, VmlOffset } from "@orvane/core/models/word-drawings";
import { rgb } from "d3-color";
import { hexByte, opaqueHex } from "../drawing/colours.ts";
import type { PictureFinder } from "../drawing/drawing-context.ts";
import { focusedRamp } from "../drawing/focused-ramp.ts";
import { oneOf, wholeTurnsOff } from "../drawing/measures.ts";
import { attribute, child, type XmlElement } from "../xml/xml-element.ts";
import { amountOf, lengthOf } from "./style-text.ts";

/** A shape, and the type that it goes by. */
export interface VmlSource {
  readonly shape: XmlElement;
  readonly type: XmlElement | undefined;
}

/**
 * The shape's own attribute wins, and the type is asked only where the shape has none. An
 * attribute that is there but empty still counts as said.
 */
export function vmlAttribute({ shape, type }: VmlSource, name: string): string | undefined {
  return attribute(shape, name) ?? attribute(type, name);
}

/**
 * The element is taken whole from one of the two and never merged: a shape with its own "v:fill"
 * inherits no attribute from the "v:fill" of its type.
 */
export function vmlChild({ shape, type }: VmlSource, name: string): XmlElement | undefined {
  return child(shape, name) ?? child(type, name);
}

/**
 * There are three answers. An absent text gives undefined, so that callers can go on with ?? to
 * the next place that may know; a text outside the list, be it "f" or "", is a plain false and
 * ends the search.
 */
export function isTrue(text: string | undefined): boolean | undefined {
  if (text === undefined) return undefined;
  return text === "t" || text === "true" || text === "1" || text === "on";
}

/** "#4f81bd [3204]", "red", "#abc"; nothing for what hangs on another colour. */
export function vmlColor(text: string | undefined): string | undefined {
  // The first word alone is read, so "#4f81bd [3204]" becomes "#4f81bd". An absent text leaves an
  // empty name, which ends as undefined below.
  const [name = ""] = (text ?? "").trim().split(/\s+/);
  // These two are names of system colours, which d3 does not know, so they have to be caught
  // before it is asked.
  if (name === "window") return "FFFFFF";
  if (name === "windowText") return "000000";
  const { r, g, b } = rgb(name);
  // d3 answers NaN in its channels for a text that it cannot read, so looking at red is enough.
  return Number.isNaN(r) ? undefined : opaqueHex({ r, g, b, alpha: 1 });
}

/** "50%", "0.5", or 65,536ths with an "f" behind them. */
export function vmlFraction(text: string | undefined): number | undefined {
  // "50%", "0.5" and "32768f" all give 0.5. Nothing is clamped here, so "150%" gives 1.5, and a
  // caller that needs a share between 0 and 1 has to see to that itself.
  if (text === undefined) return undefined;
  const value = Number.parseFloat(text);
  if (!Number.isFinite(value)) return undefined;
  if (text.endsWith("f")) return value / 65_536;
  return text.endsWith("%") ? value / 100 : value;
}

/** Where a length may stand as well. */
function isShare(text: string): boolean {
  // A bare number is no share here, although vmlFraction would read it as one: "0.5" without a
  // unit goes to lengthOf.
  return /[f%]$/.test(text);
}

/**
 * What is absent or unreadable counts as opaque, and the rest is held between 0 and 1.
 */
function opacityOf(element: XmlElement | undefined, name: string): number {
  return Math.min(1, Math.max(0, vmlFraction(attribute(element, name)) ?? 1));
}

/**
 * Full opacity leaves the colour at its six digits; otherwise two hexadecimal digits of alpha go
 * behind it. The colour that comes in must therefore have no alpha yet.
 */
function withOpacity(color: string, opacity: number): string {
  return opacity === 1 ? color : color + hexByte(255 * opacity);
}

export function readVmlFill(
  source: VmlSource,
  findPicture: PictureFinder,
): Pick<ShapeRun, "fill" | "fillOpacity"> {
  // The fill element is asked before the attributes of the shape and its type, for the switch as
  // well as for the colour.
  const element = vmlChild(source, "v:fill");
  const isFilled = isTrue(attribute(element, "on")) ?? isTrue(vmlAttribute(source, "filled"));
  const stated = attribute(element, "color") ?? vmlAttribute(source, "fillcolor");
  // Only a stated "no" leaves the shape empty. Where nobody says anything isFilled is undefined,
  // and the shape is filled, in white if no colour is known.
  if (isFilled === false || stated === "none") return {};
  const color = vmlColor(stated) ?? "FFFFFF";
  const opacity = opacityOf(element, "opacity");
  const type = attribute(element, "type") ?? "solid";
  // This comes before gradients and plain colours, but gives nothing for other types or a picture
  // that is not found; then the lines below decide.
  const picture = element && readPicture(element, type, color, opacity, findPicture);
  if (picture) return { fill: picture };
  // A fill that was to be a picture, and has none, is no white box.
  if (type === "frame" && stated === undefined) return {};
  if (type === "gradient" || type === "gradientRadial") {
    // A gradient carries its opacity in the colours of its stops and a picture in its alpha. That
    // is why fillOpacity goes with the plain colour alone.
    return { fill: readGradient(element, color, opacity, type === "gradientRadial") };
  }
  return {
    fill: { fillType: "solid", color },
    ...(opacity < 1 && { fillOpacity: opacity }),
  };
}

/** Reads the picture of a fill or a pen. */
function readPicture(
  element: XmlElement,
  type: string,
  color: string,
  alpha: number,
  findPicture: PictureFinder,
): ImageFill | undefined {
  // The types that use a picture are listed here. For others the caller falls back on its colour.
  if (type !== "tile" && type !== "frame" && type !== "pattern") return undefined;
  const picture = findPicture(attribute(element, "r:id") ?? attribute(element, "o:relid"));
  if (!picture) return undefined;
  // A frame is stretched once over the shape; tiles and patterns are repeated.
  const placing = type === "frame" ? ({ stretch: true } as const) : { tile: {} };
  const paper = vmlColor(attribute(element, "color2")) ?? "FFFFFF";
  return {
    fillType: "image",
    ...picture,
    ...placing,
    alpha,
    // Patterns are drawn in black on white, whatever their colours are.
    ...(type === "pattern" && { duotone: { clr1: color, clr2: paper } }),
    vml: readBrush(element),
    ...(isTrue(attribute(element, "alignshape")) === false && { rotWithShape: false }),
  };
}

/**
 * Gives undefined, not an empty record, when the element states none of the four.
 */
function readBrush(element: XmlElement | undefined): VmlBrush | undefined {
  // A pair counts only if both halves can be read: "50%," gives nothing. As map also hands over an
  // index, `read` must use its first argument alone; lengthOf passed directly would take the index
  // for its barePt.
  const pairOf = <Value>(name: string, read: (text: string) => Value | undefined) => {
    const [first, second] = (attribute(element, name) ?? "").split(",").map(read);
    return first === undefined || second === undefined ? undefined : ([first, second] as const);
  };
  const size = pairOf("size", (text): VmlLength | undefined => {
    const fraction = isShare(text);
    const value = fraction ? vmlFraction(text) : lengthOf(text);
    // "50%" becomes 0.5 marked as a fraction, "36pt" becomes 36 points. A side of zero or less is
    // dropped, and the whole size with it.
    return value && value > 0 ? { value, ...(fraction && { fraction }) } : undefined;
  });
  const position = pairOf("position", vmlFraction);
  const origin = pairOf("origin", vmlFraction);
  const aspect = attribute(element, "aspect")?.toLowerCase();
  if (!size && !position && !origin && !aspect) return undefined;
  return {
    ...(size && { size }),
    ...(position && { position }),
    ...(origin && { origin }),
    ...(aspect && { aspect }),
  };
}

function readGradient(
  element: XmlElement | undefined,
  color: string,
  opacity: number,
  isRadial: boolean,
): Fill {
  const angle = amountOf(attribute(element, "angle"));
  const focus = vmlFraction(attribute(element, "focus")) ?? 0;
  // Opacity is worked into the ramp first, so that focusedRamp gets stops whose colours are
  // complete. Without a focus, 0 is handed over.
  const stops = focusedRamp(readRamp(element, color, opacity), focus, angle);
  return {
    fillType: "gradient",
    stops,
    gradType: isRadial ? "radial" : "linear",
    // Angles count against the clock from the upward direction.
    angle: wholeTurnsOff(90 - angle),
    ...(isRadial && readFocus(element)),
  };
}

type Stops = GradientFill["stops"];

/** The ramp runs from the first colour to the second, and perhaps through others. */
function readRamp(element: XmlElement | undefined, color: string, opacity: number): Stops {
  const second = vmlColor(attribute(element, "color2")) ?? "FFFFFF";
  const lastOpacity = opacityOf(element, "o:opacity2");
  // Entries look like "32768f #4f81bd": a place, here 0.5, and then a colour. One that lacks
  // either is left out, as is the empty text of an absent attribute.
  const stated = (attribute(element, "colors") ?? "").split(";").flatMap((text) => {
    const [place, ...name] = text.trim().split(/\s+/);
    const [position, own] = [vmlFraction(place), vmlColor(name.join(" "))];
    return position === undefined || !own ? [] : [{ position, color: own }];
  });
  const ends = [
    { position: 0, color },
    { position: 1, color: second },
  ];
  // Fewer than two usable stops make no ramp, so the two ends step in. Opacity runs evenly along
  // the positions: from 1 to 0.5, a stop at 0.5 gets 0.75.
  return (stated.length > 1 ? stated : ends).map((stop) => ({
    ...stop,
    color: withOpacity(stop.color, opacity + stop.position * (lastOpacity - opacity)),
  }));
}

/** Colours run from the focus to the outline of the shape, or to the frame around it. */
function readFocus(element: XmlElement | undefined): Pick<GradientFill, "path" | "fillToRect"> {
  const pairOf = (name: string) =>
    (attribute(element, name) ?? "").split(",").map((text) => vmlFraction(text) ?? 0);
  const [l = 0, t = 0] = pairOf("focusposition");
  const [width = 0, height = 0] = pairOf("focussize");
  const isFramed = attribute(child(element, "o:fill"), "type") === "gradientCenter";
  // The rectangle is given as distances from the four sides. A focus at 0.25 with a size of 0.5
  // leaves 1 - 0.25 - 0.5 = 0.25 on the far side; with nothing stated it is a point in the upper
  // left corner.
  return {
    path: isFramed ? "rect" : "shape",
    fillToRect: { l, t, r: 1 - l - width, b: 1 - t - height },
  };
}

/**
 * Keys must be in lower case, because readPen lowers the style before it is looked up.
 */
const dashes: Readonly<Record<string, string>> = {
  dash: "dash",
  shortdash: "sysDash",
  shortdot: "sysDot",
  dot: "dot",
  dashdot: "dashDot",
  shortdashdot: "sysDashDot",
  shortdashdotdot: "sysDashDotDot",
  longdash: "lgDash",
  longdashdot: "lgDashDot",
  longdashdotdot: "lgDashDotDot",
};

/**
 * Unlike the dashes, these names are looked up just as they are written, so their capitals count.
 */
const compounds: Readonly<Record<string, ShapeEdge["strokeCompound"]>> = {
  thinThin: "dbl",
  thinThick: "thinThick",
  thickThin: "thickThin",
  thickBetweenThin: "tri",
};

/**
 * An empty result means no outline. That takes a stated "no"; without any stroke element the shape
 * still gets the pen that readPen makes from its attributes and defaults.
 */
export function readVmlStroke(source: VmlSource, findPicture: PictureFinder): Partial<ShapeRun> {
  const element = vmlChild(source, "v:stroke");
  const isStroked = isTrue(attribute(element, "on")) ?? isTrue(vmlAttribute(source, "stroked"));
  if (isStroked === false) return {};
  return {
    ...readPen(element, findPicture, {
      color: vmlAttribute(source, "strokecolor"),
      weight: vmlAttribute(source, "strokeweight"),
    }),
    strokeAlignment: isTrue(vmlAttribute(source, "insetpen")) ? "in" : undefined,
    headEnd: readArrow(element, "startarrow"),
    tailEnd: readArrow(element, "endarrow"),
  };
}

interface UsualPen {
  readonly color?: string | undefined;
  readonly weight?: string | undefined;
}

/** Reads the pen of a whole outline, or of one side. */
export function readPen(
  element: XmlElement | undefined,
  findPicture: PictureFinder,
  usual: UsualPen = {},
): Omit<ShapeEdge, "side"> {
  // The usual colour helps only where the element has no such attribute. One that is stated but
  // unreadable gives black.
  const color = vmlColor(attribute(element, "color") ?? usual.color) ?? "000000";
  const opacity = opacityOf(element, "opacity");
  const type = attribute(element, "filltype") ?? "solid";
  // The plain colour is given even beside a picture. A bare weight counts pixels, so "2" is 1.5
  // points; a missing one is 0.75, and a negative one is raised to 0. A miter limit of 0 counts as
  // not stated.
  return {
    stroke: withOpacity(color, opacity),
    strokeFill: element && readPicture(element, type, color, opacity, findPicture),
    strokeWidth: Math.max(0, lengthOf(attribute(element, "weight") ?? usual.weight) ?? 0.75),
    ...readDash(attribute(element, "dashstyle")?.toLowerCase() ?? ""),
    strokeCap: oneOf(attribute(element, "endcap"), ["round", "square"]),
    strokeJoin: oneOf(attribute(element, "joinstyle"), ["round", "bevel", "miter"]) ?? "round",
    strokeMiterLimit: amountOf(attribute(element, "miterlimit")) || undefined,
    strokeCompound: entryOf(compounds, attribute(element, "linestyle")),
  };
}

/** A name, or the lengths of dashes and gaps in turn. */
function readDash(style: string): Pick<ShapeEdge, "strokeDash" | "strokeCustomDash"> {
  const lengths = style.split(/\s+/).map(Number);
  // "4 2" is measured. A single word is not, nor is the empty style, which splits into one text
  // that Number reads as 0. An unreadable word becomes NaN, fails the comparison and sends the
  // style to the names.
  const isMeasured = lengths.length > 1 && lengths.every((length) => length >= 0);
  return isMeasured ? { strokeCustomDash: lengths } : { strokeDash: entryOf(dashes, style) };
}

const arrows: Readonly<Record<string, LineEnd["type"]>> = {
  block: "triangle",
  classic: "stealth",
  open: "arrow",
  diamond: "diamond",
  oval: "oval",
};
/**
 * Sizes other than the ones listed here and below stay undefined.
 */
const arrowWidths: Readonly<Record<string, LineEnd["w"]>> = { narrow: "sm", wide: "lg" };
const arrowLengths: Readonly<Record<string, LineEnd["len"]>> = { short: "sm", long: "lg" };

/**
 * The name is also the beginning of two others: "startarrow" leads to "startarrowwidth" and
 * "startarrowlength".
 */
function readArrow(element: XmlElement | undefined, name: string): LineEnd | undefined {
  const type = entryOf(arrows, attribute(element, name));
  return (
    type && {
      type,
      w: entryOf(arrowWidths, attribute(element, `${name}width`)),
      len: entryOf(arrowLengths, attribute(element, `${name}length`)),
    }
  );
}

export function readVmlShadow(source: VmlSource): Pick<ShapeRun, "vmlShadow"> {
  const element = vmlChild(source, "v:shadow");
  const kind = oneOf(attribute(element, "type") ?? "single", [
    "single",
    "double",
    "emboss",
    "perspective",
  ]);
  // A shadow has to be switched on expressly, whereas fills and strokes are there until switched
  // off. An unknown kind gives none either.
  if (!element || !kind || isTrue(attribute(element, "on")) !== true) return {};
  const second = attribute(element, "offset2");
  // Kept as text, since the perspective below also asks whether a side was written as a share:
  // "2pt,2pt" is absolute, "50%,2pt" is not.
  const offset = attribute(element, "offset") ?? "2pt,2pt";
  return {
    vmlShadow: {
      kind,
      color: vmlColor(attribute(element, "color")) ?? "808080",
      opacity: opacityOf(element, "opacity"),
      offset: readOffset(offset),
      ...(isTrue(attribute(element, "obscured")) && { obscured: true }),
      ...(kind === "perspective" && {
        ...readProjection(element),
        absolutePerspective: !offset.split(",").some(isShare),
      }),
      ...((kind === "double" || kind === "emboss") &&
        second && {
          color2: vmlColor(attribute(element, "color2")) ?? "CBCBCB",
          offset2: readOffset(second),
        }),
    },
  };
}

export function readVmlSkew(source: VmlSource): Pick<ShapeRun, "vmlSkew"> {
  const element = vmlChild(source, "o:skew");
  if (!element || isTrue(attribute(element, "on")) !== true) return {};
  const offset = readOffset(attribute(element, "offset") ?? "0,0");
  return { vmlSkew: { ...readProjection(element), offset } };
}

/** The matrix is written row by row; what is left out changes nothing. */
function readProjection(element: XmlElement) {
  // The usual values set how many numbers are read, and each one stands in for its own place:
  // ",0.5" changes the second number and leaves the others.
  const numbersOf = (name: string, usual: readonly number[]) => {
    const texts = (attribute(element, name) ?? "").split(",");
    return usual.map((value, index) => vmlFraction(texts[index]) ?? value);
  };
  const [xx = 1, xy = 0, yx = 0, yy = 1, px = 0, py = 0] = numbersOf("matrix", [1, 0, 0, 1, 0, 0]);
  const [x = 0, y = 0] = numbersOf("origin", [0, 0]);
  // The order changes from rows to columns: "1,0.5,0,1,0,0" becomes [1, 0, 0.5, 1, 0, 0].
  return {
    matrix: [xx, yx, xy, yy, px, py] satisfies Six as Six,
    origin: [x, y] as [number, number],
  };
}

/** Lengths, or shares of the shape. */
function readOffset(text: string): VmlOffset {
  // A side fills either its points or its fraction, and the other is 0: "50%,6pt" gives xFraction
  // 0.5 and yPt 6. That works because lengthOf refuses "%" and "f".
  const [x = "", y = ""] = text.split(",");
  const shareOf = (side: string) => (isShare(side) ? (vmlFraction(side) ?? 0) : 0);
  return {
    xPt: lengthOf(x) ?? 0,
    xFraction: shareOf(x),
    yPt: lengthOf(y) ?? 0,
    yFraction: shareOf(y),
  };
}
