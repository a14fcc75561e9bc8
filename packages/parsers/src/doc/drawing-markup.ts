// Shapes of the drawing records as the members of a newer drawing: pictures, shapes with
// their text, and groups of both.

import { type ArtSurroundings, lookMarkup } from "../office-art/art-markup.ts";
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

export const EMU_PER_TWIP = 635;

/** What lies outside the drawing records. */
export interface ShapeSources extends ArtSurroundings {
  /** The blocks of a shape's text. */
  readonly textOf: (shape: ArtShape) => readonly XmlElement[] | undefined;
}

export function shapeMarkup(shape: ArtShape, frame: ShapeFrame, sources: ShapeSources): XmlElement {
  const { properties, group } = shape;
  if (group) {
    const members = group.shapes.map((member) => {
      const own = uprightFrame(member, frameOf(member.childAnchor));
      const inside = shapeMarkup(member, own, sources);
      return inside.name === "wpg:wgp" ? { ...inside, name: "wpg:grpSp" } : inside;
    });
    const transform = transformMarkup(shape, frame);
    return element("wpg:wgp", {}, [element("wpg:grpSpPr", {}, [transform]), ...members]);
  }
  if (showsPicture(shape, sources)) {
    return element("pic:pic", {}, pictureParts("pic", shape, frame, sources));
  }
  const text = sources.textOf(shape);
  return element("wps:wsp", {}, [
    element("wps:spPr", {}, [transformMarkup(shape, frame), ...lookMarkup(shape, sources)]),
    text && element("wps:txbx", {}, [element("w:txbxContent", {}, text)]),
    bodyMarkup("wps:bodyPr", properties),
  ]);
}
