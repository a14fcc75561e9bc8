// Pictures that stand in the text like a letter. Each lies in the stream of data, with its
// size before it.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { type ArtPicture, type LinkedPicture, readPicture } from "../office-art/art-pictures.ts";
import { artProperty } from "../office-art/art-properties.ts";
import { artRecords, artType } from "../office-art/art-records.ts";
import { type ArtShape, readShape } from "../office-art/art-shapes.ts";
import { pictureParts, type ShapeFrame } from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { EMU_PER_TWIP } from "./drawing-markup.ts";

/** A file of its own, whose name stands before the drawing. */
const LINKED_FILE = 0x66;

/** A picture, and the shape that shows it. One without a picture keeps room for a drawing. */
export interface InlinePicture {
  readonly picture?: ArtPicture;
  readonly shape: ArtShape;
  readonly frame: ShapeFrame;
}

export function readInlinePicture(data: StreamBytes, place: number): InlinePicture | undefined {
  const stored = data.part(place, data.long(place));
  const headerBytes = stored.word(4);
  const nameBytes = stored.word(6) === LINKED_FILE ? 1 + stored.byte(headerBytes) : 0;
  const records = [...artRecords(stored.bytes.subarray(headerBytes + nameBytes))];
  const shape = records.flatMap((record) => readShape(record) ?? [])[0];
  const source = records.find(({ type }) => type !== artType.shape);
  const picture = source && readPicture(source);
  if (!shape) return undefined;
  const { cropLeft, cropRight, cropTop, cropBottom } = artProperty;
  /** Sizes are those of the whole picture, before it was cut and stretched. */
  const sizeOf = (at: number, ...cuts: readonly number[]) => {
    const shown = cuts.reduce((left, cut) => left - (shape.properties.fraction(cut) ?? 0), 1);
    return Math.round(((stored.word(at) * stored.word(at + 4)) / 1000) * shown * EMU_PER_TWIP);
  };
  const [width, height] = [sizeOf(28, cropLeft, cropRight), sizeOf(30, cropTop, cropBottom)];
  return { shape, frame: { left: 0, top: 0, width, height }, ...(picture && { picture }) };
}

/** A `w:drawing`. */
export function inlineMarkup({ shape, frame }: InlinePicture, picture?: LinkedPicture): XmlElement {
  const surroundings = { schemeColor: () => undefined, pictureAt: () => picture };
  const content =
    picture === undefined
      ? emptyRoom
      : element("pic:pic", {}, pictureParts("pic", shape, frame, surroundings));
  return element("w:drawing", {}, [
    element("wp:inline", {}, [
      element("wp:extent", { cx: frame.width, cy: frame.height }),
      element("a:graphic", {}, [element("a:graphicData", {}, [content])]),
    ]),
  ]);
}

const emptyRoom = element("wps:wsp", {}, [
  element("wps:spPr", {}, [element("a:noFill"), element("a:ln", {}, [element("a:noFill")])]),
]);
