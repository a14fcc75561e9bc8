// Older files keep the pictures of embedded objects in a drawing of older vector markup
// beside the slide, under the identifier of the object's shape.

import { pictureFinder, type StoredPicture } from "../drawing/drawing-context.ts";
import type { OfficeParts, Relationships } from "../package/office-package.ts";
import { attribute, child } from "../xml/xml-element.ts";

export function findOlderPreview(
  file: OfficeParts,
  relationships: Relationships,
  shapeId: string | undefined,
): StoredPicture | undefined {
  const part = relationships.firstPart("vmlDrawing");
  if (part === undefined || shapeId === undefined) return undefined;
  const shape = file
    .readXml(part)
    .children.find((element) => element.name === "v:shape" && attribute(element, "id") === shapeId);
  return pictureFinder(file, part)(attribute(child(shape, "v:imagedata"), "o:relid"));
}
