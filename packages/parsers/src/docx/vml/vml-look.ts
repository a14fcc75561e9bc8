// Colours, fills and pens of older vector markup. A shape takes what it does not say from
// its type, and text in the attributes comes in many spellings.

import type { Fill, LineEnd, VmlBrush, VmlLength } from "@orvane/core/drawingml/drawing-records";
import type { ShapeRun, VmlOffset } from "@orvane/core/models/word-drawings";
import { rgb } from "d3-color";
import { opaqueHex } from "../../drawing/colours.ts";
import type { PictureFinder } from "../../drawing/drawing-context.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";
import { oneOf } from "../word-values.ts";
import { lengthOf } from "./style-text.ts";

/** A shape, and the type that it goes by. */
export interface VmlSource {
  /**
   * What is stated here wins over the same name on the type.
   */
  readonly shape: XmlElement;
  /**
   * Undefined where the shape has no type; lookups then see the shape alone.
   */
  readonly type: XmlElement | undefined;
}

/**
 * The fallback works for each attribute apart, so a shape can take its fill colour from itself and
 * its stroke colour from the type.
 */
export function vmlAttribute({ shape, type }: VmlSource, name: string): string | undefined {
  return attribute(shape, name) ?? attribute(type, name);
}

/**
 * The fallback is for the whole element: a shape's own `v:stroke` hides the type's one completely,
 * even for attributes that only the type's one has.
 */
export function vmlChild({ shape, type }: VmlSource, name: string): XmlElement | undefined {
  return child(shape, name) ?? child(type, name);
}

/**
 * Has three results. Undefined means "not stated" and lets callers go on with `??` to the next
 * source or a default; any other text than these four spellings, "True" included, is false.
 */
export function isTrue(text: string | undefined): boolean | undefined {
  if (text === undefined) return undefined;
  return text === "t" || text === "true" || text === "1" || text === "on";
}

/** "#4f81bd [3204]", "red", "#abc"; nothing for what hangs on another colour. */
export function vmlColor(text: string | undefined): string | undefined {
  // Keeps the first word only, which cuts a trailing index such as "[3204]".
  const [name = ""] = (text ?? "").trim().split(/\s+/);
  if (name === "window") return "FFFFFF";
  if (name === "windowText") return "000000";
  // Text that d3 cannot parse, the empty name included, gives NaN channels, and callers then
  // choose their own default.
  const { r, g, b } = rgb(name);
  return Number.isNaN(r) ? undefined : opaqueHex({ r, g, b, alpha: 1 });
}

/** "50%", "0.5", or 65,536ths with an "f" behind them. */
export function vmlFraction(text: string | undefined): number | undefined {
  if (text === undefined) return undefined;
  // `parseFloat` stops at the suffix, so the unit is told from the end of the text: "32768f",
  // "50%" and "0.5" all give 0.5. The result is not held to 0 to 1; `opacityOf` does that for
  // itself.
  const value = Number.parseFloat(text);
  if (!Number.isFinite(value)) return undefined;
  if (text.endsWith("f")) return value / 65_536;
  return text.endsWith("%") ? value / 100 : value;
}

/** Where a length may stand as well. */
function isShare(text: string): boolean {
  return /[f%]$/.test(text);
}

/**
 * Missing or unreadable opacity means fully opaque.
 */
function opacityOf(element: XmlElement | undefined, name: string): number {
  return Math.min(1, Math.max(0, vmlFraction(attribute(element, name)) ?? 1));
}

/**
 * Appends the alpha as two hex digits: "FF0000" at 0.5 becomes "FF000080", since 127.5 rounds to
 * 128. Full opacity leaves the six digits as they are.
 */
function withOpacity(color: string, opacity: number): string {
  if (opacity === 1) return color;
  return (
    color +
    Math.round(255 * opacity)
      .toString(16)
      .padStart(2, "0")
      .toUpperCase()
  );
}

/**
 * Settles first whether there is a fill at all, then tries a picture, then a gradient, and ends
 * with a solid colour. An empty result stands for no fill.
 */
export function readVmlFill(
  source: VmlSource,
  findPicture: PictureFinder,
): Pick<ShapeRun, "fill" | "fillOpacity"> {
  const element = vmlChild(source, "v:fill");
  // The `v:fill` element speaks before the `filled` attribute. With neither stated the value is
  // undefined, and the shape still counts as filled; only a clear "no" stops here.
  const isFilled = isTrue(attribute(element, "on")) ?? isTrue(vmlAttribute(source, "filled"));
  if (isFilled === false) return {};
  const stated = attribute(element, "color") ?? vmlAttribute(source, "fillcolor");
  const color = vmlColor(stated) ?? "FFFFFF";
  const opacity = opacityOf(element, "opacity");
  const type = attribute(element, "type") ?? "solid";
  // A picture type whose picture is not found falls through to the solid fill, so the shape keeps
  // its stated colour, or white.
  const picture = findPicture(attribute(element, "r:id") ?? attribute(element, "o:relid"));
  if (picture && (type === "tile" || type === "frame" || type === "pattern")) {
    // Only "frame" stretches one copy over the shape; "tile" and "pattern" repeat it.
    const placing = type === "frame" ? ({ stretch: true } as const) : { tile: {} };
    const vml = readBrush(element);
    const paper = vmlColor(attribute(element, "color2")) ?? "FFFFFF";
    const fill: Fill = {
      fillType: "image",
      ...{ ...picture, ...placing, alpha: opacity },
      // Patterns are drawn in black on white, whatever their colours are.
      ...(type === "pattern" && { duotone: { clr1: color, clr2: paper } }),
      ...(vml && { vml }),
      ...(isTrue(attribute(element, "alignshape")) === false && { rotWithShape: false }),
    };
    return { fill };
  }
  if (type === "gradient" || type === "gradientRadial") {
    // Opacity goes into the colours of the stops here, so `fillOpacity` is set for solid fills
    // only.
    return { fill: readGradient(element, color, opacity, type === "gradientRadial") };
  }
  return {
    fill: { fillType: "solid", color },
    ...(opacity < 1 && { fillOpacity: opacity }),
  };
}

function readBrush(element: XmlElement | undefined): VmlBrush | undefined {
  // Both halves must be readable, or the whole pair is dropped; a missing attribute splits into
  // one empty text and ends the same way.
  const pairOf = <Value>(name: string, read: (text: string) => Value | undefined) => {
    const [first, second] = (attribute(element, name) ?? "").split(",").map(read);
    return first === undefined || second === undefined ? undefined : ([first, second] as const);
  };
  // Each half is a share or a length by itself: "50%,36pt" gives 0.5 marked as a fraction and 36
  // points. Zero and negative sizes count as unreadable.
  const size = pairOf("size", (text): VmlLength | undefined => {
    const fraction = isShare(text);
    const value = fraction ? vmlFraction(text) : lengthOf(text);
    return value && value > 0 ? { value, ...(fraction && { fraction }) } : undefined;
  });
  const position = pairOf("position", vmlFraction);
  const origin = pairOf("origin", vmlFraction);
  const aspect = attribute(element, "aspect")?.toLowerCase();
  // Without any of the four details the caller leaves out the `vml` key.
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
  const first = withOpacity(color, opacity);
  // The second colour has an opacity of its own, so a gradient may fade out while its first colour
  // stays opaque.
  const second = withOpacity(
    vmlColor(attribute(element, "color2")) ?? "FFFFFF",
    opacityOf(element, "o:opacity2"),
  );
  const angle = Number(attribute(element, "angle") ?? 0) || 0;
  // A focus of 0 puts the second colour at position 0 and the first at 1. 50% or -50% puts the
  // second in the middle, and any other value, such as 100%, runs from the first to the second.
  const focus = vmlFraction(attribute(element, "focus")) ?? 0;
  // The focus is where the second colour lies; half-way, the first one is at both ends.
  const stops =
    Math.abs(focus) === 0.5
      ? [
          { position: 0, color: first },
          { position: 0.5, color: second },
          { position: 1, color: first },
        ]
      : [
          { position: 0, color: focus === 0 ? second : first },
          { position: 1, color: focus === 0 ? first : second },
        ];
  // An angle of 0 becomes 90, -45 becomes 135 and 180 becomes 270. The remainder is taken twice
  // because `%` keeps the sign: 90 - 180 is -90, and adding 360 brings it into range.
  return {
    fillType: "gradient",
    stops,
    gradType: isRadial ? "radial" : "linear",
    // Angles count against the clock from the upward direction.
    angle: (((90 - angle) % 360) + 360) % 360,
    ...(isRadial && { path: "rect", fillToRect: { l: 0.5, t: 0.5, r: 0.5, b: 0.5 } }),
  };
}

/**
 * Keys are in lower case because `readVmlStroke` lowers the attribute before the lookup. A style
 * without an entry gives an undefined dash.
 */
const dashes: Readonly<Record<string, string>> = {
  dash: "dash",
  shortdash: "sysDash",
  shortdot: "sysDot",
  dot: "dot",
  "1 1": "sysDot",
  dashdot: "dashDot",
  shortdashdot: "sysDashDot",
  shortdashdotdot: "sysDashDotDot",
  longdash: "lgDash",
  longdashdot: "lgDashDot",
  longdashdotdot: "lgDashDotDot",
};

const compounds = {
  thinThin: "dbl",
  thinThick: "thinThick",
  thickThin: "thickThin",
  thickBetweenThin: "tri",
} as const;

/**
 * Returns an empty object for a shape without a line; otherwise each attribute of the `v:stroke`
 * element wins over the matching one on the shape or its type.
 */
export function readVmlStroke(source: VmlSource): Partial<ShapeRun> {
  const element = vmlChild(source, "v:stroke");
  // As with fills, a stroke that is not mentioned is drawn; only a stated "no" removes it.
  const isStroked = isTrue(attribute(element, "on")) ?? isTrue(vmlAttribute(source, "stroked"));
  if (isStroked === false) return {};
  const color = attribute(element, "color") ?? vmlAttribute(source, "strokecolor");
  const weight = attribute(element, "weight") ?? vmlAttribute(source, "strokeweight");
  const cap = attribute(element, "endcap");
  const join = attribute(element, "joinstyle");
  // Narrows the text to the keys of `compounds`, so this list and that table must change together.
  const style = oneOf(attribute(element, "linestyle"), [
    "thinThin",
    "thinThick",
    "thickThin",
    "thickBetweenThin",
  ]);
  // Opacity becomes part of the hex colour. An unreadable weight gives 0.75 points, a bare "1"
  // counts as a pixel and gives the same, and a negative weight is raised to 0.
  return {
    stroke: withOpacity(vmlColor(color) ?? "000000", opacityOf(element, "opacity")),
    strokeWidth: Math.max(0, lengthOf(weight) ?? 0.75),
    strokeDash: dashes[attribute(element, "dashstyle")?.toLowerCase() ?? ""],
    strokeCap: cap === "round" || cap === "square" ? cap : undefined,
    strokeJoin: oneOf(join, ["round", "bevel", "miter"]) ?? "round",
    strokeCompound: style && compounds[style],
    headEnd: readArrow(element, "startarrow"),
    tailEnd: readArrow(element, "endarrow"),
  };
}

/**
 * Any other word, "none" for one, has no entry and leaves that end of the line without an arrow.
 */
const arrows: Readonly<Record<string, LineEnd["type"]>> = {
  block: "triangle",
  classic: "stealth",
  open: "arrow",
  diamond: "diamond",
  oval: "oval",
};
/**
 * Sizes between the two extremes have no entry and stay undefined.
 */
const arrowWidths: Readonly<Record<string, LineEnd["w"]>> = { narrow: "sm", wide: "lg" };
const arrowLengths: Readonly<Record<string, LineEnd["len"]>> = { short: "sm", long: "lg" };

/**
 * The names of the size attributes are built from `name`: "startarrow" leads to "startarrowwidth"
 * and "startarrowlength".
 */
function readArrow(element: XmlElement | undefined, name: string): LineEnd | undefined {
  const type = arrows[attribute(element, name) ?? ""];
  return (
    type && {
      type,
      w: arrowWidths[attribute(element, `${name}width`) ?? ""],
      len: arrowLengths[attribute(element, `${name}length`) ?? ""],
    }
  );
}

/** Shadows in perspective are rare, and need more than copies behind the shape. */
export function readVmlShadow(source: VmlSource): Pick<ShapeRun, "vmlShadow"> {
  const element = vmlChild(source, "v:shadow");
  const kind = oneOf(attribute(element, "type") ?? "single", ["single", "double", "emboss"]);
  // Unlike fill and stroke, a shadow must be switched on in so many words. A missing type counts
  // as "single", while a type outside the list gives no shadow.
  if (!element || !kind || isTrue(attribute(element, "on")) !== true) return {};
  // Used for "double" and "emboss" only; without it those kinds carry no second colour either.
  const second = attribute(element, "offset2");
  return {
    vmlShadow: {
      kind,
      color: vmlColor(attribute(element, "color")) ?? "808080",
      opacity: opacityOf(element, "opacity"),
      offset: readOffset(attribute(element, "offset") ?? "2pt,2pt"),
      ...(kind !== "single" &&
        second && {
          color2: vmlColor(attribute(element, "color2")) ?? "CBCBCB",
          offset2: readOffset(second),
        }),
    },
  };
}

/** Lengths, or shares of the shape. */
function readOffset(text: string): VmlOffset {
  // Each axis ends up with a length or a share, and the other field is 0: "-6pt,50%" gives `xPt`
  // -6 and `yFraction` 0.5. A missing second half counts as 0.
  const [x = "", y = ""] = text.split(",");
  const shareOf = (side: string) => (isShare(side) ? (vmlFraction(side) ?? 0) : 0);
  return {
    ...{ xPt: lengthOf(x) ?? 0, xFraction: shareOf(x) },
    ...{ yPt: lengthOf(y) ?? 0, yFraction: shareOf(y) },
  };
}
