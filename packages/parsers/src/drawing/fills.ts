// Fills of shapes, lines, letters and backgrounds. A fill comes from the element that
// states one, or from a numbered style of the theme in a colour of the user's choice.

import type {
  Crop,
  Edges,
  Fill,
  GradientFill,
  GradientStop,
  ImageFill,
  Tile,
} from "@orvane/core/drawingml/drawing-records";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { colorHex, readColor, readHex } from "./colours.ts";
import { type DrawingContext, styleContext } from "./drawing-context.ts";
import {
  angleAttribute,
  clamp,
  emuAttribute,
  fractionAttribute,
  oneOf,
  readCorner,
} from "./measures.ts";
// biome-ignore lint/suspicious/noImportCycles: a fill can be a picture, whose effects have fills
import { readBlip } from "./picture-effects.ts";

const fillNames: ReadonlySet<string> = new Set([
  "a:noFill",
  "a:solidFill",
  "a:gradFill",
  "a:pattFill",
  "a:blipFill",
  "a:grpFill",
]);

/** The child that states a fill, if there is one. */
export function fillElement(parent: XmlElement | undefined): XmlElement | undefined {
  return parent?.children.find(({ name }) => fillNames.has(name));
}

/** The fill that the element states; `groupFill` is what "as the group" means. */
export function readFill(
  parent: XmlElement | undefined,
  context: DrawingContext,
  groupFill?: Fill,
): Fill | undefined {
  const element = fillElement(parent);
  return element && readFillElement(element, context, groupFill);
}

function readFillElement(
  element: XmlElement,
  context: DrawingContext,
  groupFill?: Fill,
): Fill | undefined {
  switch (element.name) {
    case "a:noFill":
      return { fillType: "none" };
    case "a:solidFill": {
      const color = readHex(element, context);
      return color === undefined ? undefined : { fillType: "solid", color };
    }
    case "a:gradFill":
      return readGradient(element, context);
    case "a:pattFill":
      return {
        fillType: "pattern",
        preset: attribute(element, "prst") ?? "pct5",
        fg: readHex(child(element, "a:fgClr"), context) ?? "000000",
        bg: readHex(child(element, "a:bgClr"), context) ?? "FFFFFF",
      };
    case "a:blipFill":
      return readImageFill(element, context) ?? { fillType: "none" };
    case "a:grpFill":
      return groupFill;
    default:
      return undefined;
  }
}

/**
 * Reads what an `a:fillRef`, a `p:bgRef` or their like names: 1 to 999 are fills, and from
 * 1001 on come backgrounds.
 */
export function readThemeFill(
  reference: XmlElement | undefined,
  context: DrawingContext,
): Fill | undefined {
  if (!reference) return undefined;
  const index = numberAttribute(reference, "idx") ?? 0;
  const { fills, backgroundFills } = context.theme;
  const element = index > 1000 ? backgroundFills[index - 1001] : fills[index - 1];
  return element && readFillElement(element, styleContext(reference, context));
}

const flips = ["x", "y", "xy"] as const;

function readGradient(element: XmlElement, context: DrawingContext): GradientFill | undefined {
  const stops = childrenOf(child(element, "a:gsLst"), "a:gs").flatMap((stop): GradientStop[] => {
    const color = readColor(stop, context);
    const position = clamp(fractionAttribute(stop, "pos") ?? 0, 0, 1);
    return color ? [{ position, color: colorHex(color) }] : [];
  });
  if (stops.length === 0) return undefined;
  const line = child(element, "a:lin");
  const path = child(element, "a:path");
  const flip = oneOf(attribute(element, "flip"), flips);
  const tileRect = readEdges(child(element, "a:tileRect"));
  return {
    fillType: "gradient",
    stops,
    gradType: path ? "radial" : "linear",
    angle: angleAttribute(line, "ang") ?? 0,
    ...(booleanAttribute(line, "scaled") && { scaled: true }),
    ...(path && {
      path: oneOf(attribute(path, "path"), ["circle", "rect"]) ?? "shape",
      fillToRect: readEdges(child(path, "a:fillToRect")),
    }),
    ...(!(path && tileRect && coversShape(tileRect)) && { tileRect }),
    ...(flip && { flip }),
    ...readRotation(element),
  };
}

/**
 * A gradient from a corner of its shape has a tile that reaches as far beyond that corner. No
 * second tile is ever seen, and the corner is the shape's own, as if there were no tiles.
 */
function coversShape({ l = 0, t = 0, r = 0, b = 0 }: Edges): boolean {
  return Math.max(l, t, r, b) <= 0;
}

function readRotation(element: XmlElement): { readonly rotWithShape?: false } {
  return booleanAttribute(element, "rotWithShape") === false ? { rotWithShape: false } : {};
}

/** Nothing when no side is inset. */
function readEdges(element: XmlElement | undefined): Crop | undefined {
  const side = (name: string) => fractionAttribute(element, name) ?? 0;
  const [l, t, r, b] = [side("l"), side("t"), side("r"), side("b")];
  return l || t || r || b ? { l, t, r, b } : undefined;
}

/** The part of the picture that is cut off; nothing when it is whole. */
export function readCrop(blipFill: XmlElement | undefined): Crop | undefined {
  return readEdges(child(blipFill, "a:srcRect"));
}

/** Where in its frame a picture is stretched; nothing when it fills it. */
export function readFillRect(blipFill: XmlElement | undefined): Edges | undefined {
  return readEdges(child(child(blipFill, "a:stretch"), "a:fillRect"));
}

/**
 * Reads any element with an `a:blip`. There is no fill when the package does not have the
 * picture.
 */
export function readImageFill(element: XmlElement, context: DrawingContext): ImageFill | undefined {
  const picture = readBlip(child(element, "a:blip"), context);
  if (!picture) return undefined;
  const tile = child(element, "a:tile");
  const dpi = numberAttribute(element, "dpi");
  return {
    fillType: "image",
    ...picture,
    srcRect: readCrop(element),
    ...(tile
      ? { tile: readTile(tile), ...(dpi && { dpi }) }
      : { stretch: true, fillRect: readFillRect(element) }),
    ...readRotation(element),
  };
}

function readTile(tile: XmlElement): Tile {
  return {
    sx: fractionAttribute(tile, "sx"),
    sy: fractionAttribute(tile, "sy"),
    tx: emuAttribute(tile, "tx"),
    ty: emuAttribute(tile, "ty"),
    algn: readCorner(tile),
    flip: oneOf(attribute(tile, "flip"), flips),
  };
}
