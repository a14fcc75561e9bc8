// Shapes of the drawing records as the members of a newer drawing: pictures, shapes with
// their text, and groups of both.

import { type ArtSurroundings, lookMarkup } from "../office-art/art-markup.ts";
import { artProperty } from "../office-art/art-properties.ts";
import type { ArtShape } from "../office-art/art-shapes.ts";
import {
  bodyMarkup,
  frameOf,
  pictureParts,
  type ShapeFrame,
  showsPicture,
  transformMarkup,
  uprightFrame,
} from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";

/** What lies outside the drawing records. */
export interface ShapeSources extends ArtSurroundings {
  /** The blocks of a shape's text. */
  readonly textOf: (shape: ArtShape) => readonly XmlElement[] | undefined;
}

export function wordShapeMarkup(
  shape: ArtShape,
  frame: ShapeFrame,
  sources: ShapeSources,
): XmlElement {
  const { properties, group } = shape;
  if (group) {
    const members = group.shapes.map((member) => {
      const own = uprightFrame(member, frameOf(member.childAnchor));
      return wordShapeMarkup(member, own, sources);
    });
    const transform = transformMarkup(shape, frame);
    return element("wpg:wgp", {}, [element("wpg:grpSpPr", {}, [transform]), ...members]);
  }
  if (showsPicture(shape, sources)) {
    return element("pic:pic", {}, pictureParts("pic", shape, frame, sources));
  }
  const body = bodyMarkup("wps:bodyPr", properties);
  // Shapes of these files turn without their text.
  const attributes = new Map([...body.attributes, ["upright", "1"]]);
  return element("wps:wsp", {}, [
    element("wps:spPr", {}, [transformMarkup(shape, frame), ...lookMarkup(shape, sources, frame)]),
    textMarkup(shape, sources),
    { ...body, attributes },
  ]);
}

/** The first box of a row holds all of its text. The row's number has the box's own below it. */
function textMarkup(shape: ArtShape, { textOf }: ShapeSources): XmlElement | undefined {
  const { properties } = shape;
  const place = properties.number(artProperty.textPlace) ?? 0;
  const [id, seq] = [place >>> 16, place & 0xffff];
  const text = textOf(shape);
  if (!text) return seq > 0 ? element("wps:linkedTxbx", { id, seq }) : undefined;
  const goesOn = (properties.number(artProperty.nextBox) ?? 0) > 0;
  return element("wps:txbx", goesOn ? { id } : {}, [element("w:txbxContent", {}, text)]);
}
