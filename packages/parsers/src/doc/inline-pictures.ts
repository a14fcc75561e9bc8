// Pictures that stand in the text like a letter. Each lies in the stream of data, with its
// size before it.

import { readPicture } from "../office-art/art-pictures.ts";
import { artProperty } from "../office-art/art-properties.ts";
import { artRecords, artType } from "../office-art/art-records.ts";
import { readShape } from "../office-art/art-shapes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { emuPerTwip, pictureMarkup, type ShapeFrame } from "./drawing-markup.ts";
import type { PictureParts } from "./picture-parts.ts";
import type { StreamBytes } from "./stream-bytes.ts";

/** A file of its own, whose name stands before the drawing. */
const linkedFile = 0x66;

/** A `w:drawing`. */
export function readInlinePicture(
  data: StreamBytes,
  place: number,
  pictures: PictureParts,
): XmlElement | undefined {
  const stored = data.part(place, data.long(place));
  const headerBytes = stored.word(4);
  const nameBytes = stored.word(6) === linkedFile ? 1 + stored.byte(headerBytes) : 0;
  const records = [...artRecords(stored.bytes.subarray(headerBytes + nameBytes))];
  const shape = records.flatMap((record) => readShape(record) ?? [])[0];
  const stored_ = records.find(({ type }) => type !== artType.shape);
  const picture = stored_ && readPicture(stored_);
  const link = pictures.link(`inline-${place}`, picture);
  const width = (stored.word(28) * stored.word(32)) / 1000;
  const height = (stored.word(30) * stored.word(34)) / 1000;
  const frame: ShapeFrame = {
    ...{ left: 0, top: 0 },
    width: Math.round(width * emuPerTwip),
    height: Math.round(height * emuPerTwip),
  };
  if (!shape || (link === undefined && shape.properties.number(artProperty.picture))) {
    return undefined;
  }
  return element("w:drawing", {}, [
    element("wp:inline", {}, [
      element("wp:extent", { cx: frame.width, cy: frame.height }),
      element("a:graphic", {}, [element("a:graphicData", {}, [pictureMarkup(shape, frame, link)])]),
    ]),
  ]);
}
