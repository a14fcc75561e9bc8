// Text that is stretched to fill a shape, as watermarks are. The older vector markup says it
// in the same words as these files.

import { textWarpOf } from "@orvane/core/drawingml/text-warp-presets";
import { artColor } from "../office-art/art-markup.ts";
import { artProperty, artSwitch } from "../office-art/art-properties.ts";
import { readWordArt, type WordArt } from "../office-art/word-art.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type AnchoredShape, axesOf, isBehindText } from "./anchor-markup.ts";

const emuPerPoint = 12_700;
const FRONT_LAYER = 1_000_000;

const frames: Readonly<Record<string, string>> = {
  column: "text",
  paragraph: "text",
  character: "char",
};

/** A `w:pict`; nothing for other shapes. */
export function wordArtMarkup(place: AnchoredShape): XmlElement | undefined {
  const { shape, frame, order } = place;
  const art = readWordArt(shape);
  if (!art) return undefined;
  const { properties } = shape;
  const [horizontal, vertical] = axesOf(place);
  const points = (length: number) => `${length / emuPerPoint}pt`;
  const style = {
    position: "absolute",
    "margin-left": points(horizontal.offset),
    "margin-top": points(vertical.offset),
    width: points(frame.width),
    height: points(frame.height),
    rotation: properties.fraction(artProperty.rotation),
    "z-index": isBehindText(place) ? order - FRONT_LAYER : order + 1,
    "mso-position-horizontal": horizontal.align,
    "mso-position-horizontal-relative": frames[horizontal.relativeFrom] ?? horizontal.relativeFrom,
    "mso-position-vertical": vertical.align,
    "mso-position-vertical-relative": frames[vertical.relativeFrom] ?? vertical.relativeFrom,
  };
  const letters = {
    "font-family": art.typeface,
    "font-size": `${art.size}pt`,
    "font-weight": art.isBold ? "bold" : undefined,
    "font-style": art.isItalic ? "italic" : undefined,
  };
  const color = (property: number) => {
    const stated = properties.number(property);
    const hex = stated === undefined ? undefined : artColor(stated, noScheme);
    return hex === undefined ? undefined : `#${hex}`;
  };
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
      element("v:fill", { opacity: properties.fraction(artProperty.fillOpacity) }),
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

const noScheme = { schemeColor: () => undefined, pictureAt: () => undefined };

function styleText(style: Readonly<Record<string, string | number | undefined>>): string {
  return Object.entries(style)
    .flatMap(([name, value]) => (value === undefined ? [] : `${name}:${value}`))
    .join(";");
}
