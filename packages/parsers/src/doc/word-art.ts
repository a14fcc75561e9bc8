// Text that is stretched to fill a shape, as watermarks are. The older vector markup says it
// in the same words as these files.

import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { textWarpOf } from "@orvane/core/drawingml/text-warp-presets";
import { plainColor } from "../office-art/art-colors.ts";
import { type ArtProperties, artProperty, artSwitch } from "../office-art/art-properties.ts";
import type { ShapeFrame } from "../office-art/shape-parts.ts";
import { readWordArt, type WordArt } from "../office-art/word-art.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type AnchoredShape, axesOf, isBehindText } from "./anchor-markup.ts";

const FRONT_LAYER = 1_000_000;

const frames: Readonly<Record<string, string>> = {
  column: "text",
  paragraph: "text",
  character: "char",
};

/** Where it stands beside the text. */
function anchorStyle(place: AnchoredShape) {
  const [horizontal, vertical] = axesOf(place);
  return {
    position: "absolute",
    "margin-left": points(horizontal.offset),
    "margin-top": points(vertical.offset),
    "z-index": isBehindText(place) ? place.order - FRONT_LAYER : place.order + 1,
    "mso-position-horizontal": horizontal.align,
    "mso-position-horizontal-relative": frames[horizontal.relativeFrom] ?? horizontal.relativeFrom,
    "mso-position-vertical": vertical.align,
    "mso-position-vertical-relative": frames[vertical.relativeFrom] ?? vertical.relativeFrom,
  };
}

const points = (length: number) => `${length / EMU_PER_POINT}pt`;

/** Watermarks give each letter a third of their height. */
const LETTERS_IN_SQUARE = 3;

/**
 * A watermark that runs from corner to corner is stored with the square that it fills then:
 * its width and height together are as long as the square's diagonal.
 */
function unturnedFrame({ shape, frame }: StandingShape, { text }: WordArt): ShapeFrame {
  const { left, top, width: side, height: otherSide } = frame;
  const degrees = Math.abs(shape.properties.fraction(artProperty.rotation) ?? 0);
  const isSquare = Math.abs(side - otherSide) < EMU_PER_POINT;
  if (degrees % 90 !== 45 || !isSquare) return frame;
  const height = (side * Math.SQRT2) / (1 + text.length / LETTERS_IN_SQUARE);
  const width = side * Math.SQRT2 - height;
  return { left: left + (side - width) / 2, top: top + (side - height) / 2, width, height };
}

type StandingShape = Pick<AnchoredShape, "shape" | "frame">;

/** A `w:pict`; nothing for other shapes. Without an anchor it stands in the text. */
export function wordArtMarkup(
  stored: StandingShape,
  anchor?: AnchoredShape,
): XmlElement | undefined {
  const { shape } = stored;
  const art = readWordArt(shape);
  if (!art) return undefined;
  const { properties } = shape;
  const frame = unturnedFrame(stored, art);
  const style = {
    ...(anchor && anchorStyle({ ...anchor, frame })),
    width: points(frame.width),
    height: points(frame.height),
    rotation: properties.fraction(artProperty.rotation),
  };
  const letters = {
    "font-family": art.typeface,
    "font-size": `${art.size}pt`,
    "font-weight": art.isBold ? "bold" : undefined,
    "font-style": art.isItalic ? "italic" : undefined,
  };
  const color = (property: number) => colorText(properties.number(property));
  const { path, isBand } = outlineOf(art);
  const attributes = {
    style: styleText(style),
    coordsize: `${SIDE},${SIDE}`,
    path,
    fillcolor: color(artProperty.fillColor),
    strokecolor: color(artProperty.lineColor),
    stroked: properties.isOn(artSwitch.hasLine) ?? true,
    filled: properties.isOn(artSwitch.isFilled) ?? true,
  };
  return element("w:pict", {}, [
    element("v:shape", attributes, [
      element("v:fill", fillAttributes(properties)),
      element("v:textpath", {
        on: true,
        fitshape: isBand,
        fitpath: !isBand,
        string: art.text,
        style: styleText(letters),
      }),
    ]),
  ]);
}

function colorText(stated: number | undefined): string | undefined {
  const hex = stated === undefined ? undefined : plainColor(stated);
  return hex === undefined ? undefined : `#${hex}`;
}

const FIRST_GRADIENT = 4;
const LAST_GRADIENT = 8;
/** Both run from a place within the shape to its sides. */
const radialGradients: ReadonlySet<number> = new Set([5, 6]);

function fillAttributes(properties: ArtProperties) {
  const opacity = properties.fraction(artProperty.fillOpacity);
  const kind = properties.number(artProperty.fillKind) ?? 0;
  if (kind < FIRST_GRADIENT || kind > LAST_GRADIENT) return { opacity };
  const stops = properties.list(artProperty.fillStops, 8).flatMap((stop) => {
    const color = stop.byteLength < 8 ? undefined : colorText(stop.getUint32(0, true));
    return color === undefined ? [] : `${stop.getInt32(4, true)}f ${color}`;
  });
  const angle = properties.fraction(artProperty.fillAngle) ?? 0;
  return {
    opacity,
    type: radialGradients.has(kind) ? "gradientRadial" : "gradient",
    color2: colorText(properties.number(artProperty.fillBackColor)),
    // Here, colours that run askew begin at the other end.
    angle: angle === 0 ? 0 : angle - 180,
    focus: `${properties.signed(artProperty.fillFocus) ?? 0}%`,
    colors: stops.length > 0 ? stops.join(";") : undefined,
  };
}

const SIDE = 21_600;
const STEPS = 48;

/** Text runs along a single line, or fills the room between two of them. */
function outlineOf({ preset, adjust }: WordArt) {
  const warp = textWarpOf(preset, adjust);
  const [band] = warp?.kind === "bands" ? warp.bands : [];
  const [line] = warp?.kind === "paths" ? warp.paths : [];
  const edges = band ? [band.top, band.bottom] : line ? [line.edge] : [];
  const lines = edges.map((edge) => {
    const points = Array.from({ length: STEPS + 1 }, (_, index) => {
      const { x, y } = edge(index / STEPS);
      return `${Math.round(x * SIDE)},${Math.round(y * SIDE)}`;
    });
    return `m${points[0]}l${points.slice(1).join(",")}`;
  });
  return { path: `${lines.join("")}e`, isBand: !line };
}

function styleText(style: Readonly<Record<string, string | number | undefined>>): string {
  return Object.entries(style)
    .flatMap(([name, value]) => (value === undefined ? [] : `${name}:${value}`))
    .join(";");
}
