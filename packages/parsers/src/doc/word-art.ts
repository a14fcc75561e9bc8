// Text that is stretched to fill a shape, as watermarks are. The older vector markup says it
// in the same words as these files.

import { artColor } from "../office-art/art-markup.ts";
import { artProperty, artSwitch } from "../office-art/art-properties.ts";
import { firstTextKind, lastTextKind } from "../office-art/preset-names.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type AnchoredShape, axesOf, isBehindText } from "./anchor-markup.ts";

const emuPerPoint = 12_700;
const frontLayer = 1_000_000;

const frames: Readonly<Record<string, string>> = {
  column: "text",
  paragraph: "text",
  character: "char",
};

/** A `w:pict`; nothing for other shapes. */
export function wordArtMarkup(place: AnchoredShape): XmlElement | undefined {
  const { shape, frame, order } = place;
  const { kind, properties } = shape;
  const text = properties.text(artProperty.wordArtText);
  if (!text || kind < firstTextKind || kind > lastTextKind) return undefined;
  const [horizontal, vertical] = axesOf(place);
  const points = (length: number) => `${length / emuPerPoint}pt`;
  const style = {
    position: "absolute",
    "margin-left": points(horizontal.offset),
    "margin-top": points(vertical.offset),
    width: points(frame.width),
    height: points(frame.height),
    rotation: properties.fraction(artProperty.rotation),
    "z-index": isBehindText(place) ? order - frontLayer : order + 1,
    "mso-position-horizontal": horizontal.align,
    "mso-position-horizontal-relative": frames[horizontal.relativeFrom] ?? horizontal.relativeFrom,
    "mso-position-vertical": vertical.align,
    "mso-position-vertical-relative": frames[vertical.relativeFrom] ?? vertical.relativeFrom,
  };
  const letters = {
    "font-family": properties.text(artProperty.wordArtFont),
    "font-weight": properties.isOn(artSwitch.isBold) ? "bold" : undefined,
    "font-style": properties.isOn(artSwitch.isItalic) ? "italic" : undefined,
  };
  const color = (property: number) => {
    const stated = properties.number(property);
    const hex = stated === undefined ? undefined : artColor(stated, noScheme);
    return hex === undefined ? undefined : `#${hex}`;
  };
  const attributes = {
    style: styleText(style),
    fillcolor: color(artProperty.fillColor),
    strokecolor: color(artProperty.lineColor),
    stroked: properties.isOn(artSwitch.hasLine) ?? true,
    filled: properties.isOn(artSwitch.isFilled) ?? true,
  };
  return element("w:pict", {}, [
    element("v:shape", attributes, [
      element("v:fill", { opacity: properties.fraction(artProperty.fillOpacity) }),
      element("v:textpath", { on: true, fitshape: true, string: text, style: styleText(letters) }),
    ]),
  ]);
}

const noScheme = { schemeColor: () => undefined, linkPicture: () => undefined };

function styleText(style: Readonly<Record<string, string | number | undefined>>): string {
  return Object.entries(style)
    .flatMap(([name, value]) => (value === undefined ? [] : `${name}:${value}`))
    .join(";");
}
