// Older files keep the pictures of embedded objects and controls in a drawing of older
// vector markup beside the slide, under the identifier of the object's shape.

import { pictureFinder, type StoredPicture } from "../drawing/drawing-context.ts";
import type { Frame } from "../drawing/frames.ts";
import type { OfficeParts } from "../package/office-package.ts";
import { emuLengthOf, readStyleText } from "../vml/style-text.ts";
import { attribute, child } from "../xml/xml-element.ts";
import type { DrawingPlace } from "./shape.ts";
import { readOrNote } from "./slide-scope.ts";

interface OlderPreview {
  readonly picture: StoredPicture;
  /** The place on the slide. */
  readonly frame: Frame;
}

/** A slide is shown without them when their drawing cannot be read. */
export function findOlderPreview(
  { view, scope }: DrawingPlace,
  shapeId: string | undefined,
): OlderPreview | undefined {
  const part = view.relationships.firstPart("vmlDrawing");
  if (part === undefined || shapeId === undefined) return undefined;
  return readOrNote(scope.failures, part, () => readPreview(scope.deck.file, part, shapeId));
}

function readPreview(file: OfficeParts, part: string, shapeId: string): OlderPreview | undefined {
  const shape = file.readXml(part).children.find(
    (element) =>
      element.name === "v:shape" &&
      // Shapes with a name of their own have the identifier beside it.
      (attribute(element, "o:spid") ?? attribute(element, "id")) === shapeId,
  );
  const picture = pictureFinder(file, part)(attribute(child(shape, "v:imagedata"), "o:relid"));
  const style = readStyleText(attribute(shape, "style"));
  return (
    picture && {
      picture,
      frame: {
        x: emuLengthOf(style, "left"),
        y: emuLengthOf(style, "top"),
        width: emuLengthOf(style, "width"),
        height: emuLengthOf(style, "height"),
        rotation: 0,
        flipH: false,
        flipV: false,
      },
    }
  );
}
