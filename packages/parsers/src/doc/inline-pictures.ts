// Pictures that stand in the text like a letter, and shapes: word art, or the lines between
// two parts of a text. Each lies in the stream of data, with its size before it. Embedded
// objects, such as formulas, have a place of their own, and keep a picture of themselves there.

import { EMU_PER_TWIP } from "@orvane/core/drawingml/emu";
import { StreamBytes } from "../compound/stream-bytes.ts";
import { type ArtPicture, type LinkedPicture, readPicture } from "../office-art/art-pictures.ts";
import { ArtProperties, artProperty } from "../office-art/art-properties.ts";
import { artRecords, artType } from "../office-art/art-records.ts";
import { type ArtShape, readShape } from "../office-art/art-shapes.ts";
import { PICTURE_KIND, pictureParts, type ShapeFrame } from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { wordShapeMarkup } from "./drawing-markup.ts";
import type { StoredFile } from "./stored-document.ts";
import { wordArtMarkup } from "./word-art.ts";

/** A file of its own, whose name stands before the drawing. */
const LINKED_FILE = 0x66;
/** Up to here, a metafile follows as it is; the oldest programs had nothing else. */
const LAST_METAFILE = 8;

/** A shape, and the picture that it shows. */
export interface InlinePicture {
  readonly picture?: ArtPicture;
  readonly shape: ArtShape;
  readonly frame: ShapeFrame;
}

export function readInlinePicture(data: StreamBytes, place: number): InlinePicture | undefined {
  const stored = data.part(place, data.long(place));
  const headerBytes = stored.word(4);
  const kind = stored.word(6);
  const isMetafile = kind > 0 && kind <= LAST_METAFILE;
  const { shape, picture } = isMetafile
    ? readMetafile(stored, headerBytes)
    : readRecords(stored, headerBytes + (kind === LINKED_FILE ? 1 + stored.byte(headerBytes) : 0));
  if (!shape) return undefined;
  /** Cuts that are stated here come off before stretching; all others are part of it already. */
  const sizeOf = (at: number) => {
    const cut = ((stored.word(at + 8) + stored.word(at + 12)) << 16) >> 16;
    return Math.round((((stored.word(at) - cut) * stored.word(at + 4)) / 1000) * EMU_PER_TWIP);
  };
  const [width, height] = [sizeOf(28), sizeOf(30)];
  return { shape, frame: { left: 0, top: 0, width, height }, ...(picture && { picture }) };
}

function readRecords(stored: StreamBytes, start: number): Partial<InlinePicture> {
  const records = [...artRecords(stored.bytes.subarray(start))];
  const source = records.find(({ type }) => type !== artType.shape);
  const picture = source && readPicture(source);
  return {
    shape: records.flatMap((record) => readShape(record) ?? [])[0],
    ...(picture && { picture }),
  };
}

const plainPicture: ArtShape = {
  id: 0,
  kind: PICTURE_KIND,
  flipH: false,
  flipV: false,
  isDeleted: false,
  isBackground: false,
  isConnector: false,
  properties: new ArtProperties([]),
};

function readMetafile(stored: StreamBytes, start: number): Required<Omit<InlinePicture, "frame">> {
  const bytes = stored.bytes.subarray(start);
  const read = () => bytes;
  return {
    shape: plainPicture,
    picture: { mimeType: "image/x-wmf", storedBytes: bytes.length, read },
  };
}

const OBJECT_PICTURE_HEADER = 8;
/** Of an object that says nothing about itself. */
const usualObject = { width: 1440 * EMU_PER_TWIP, height: 720 * EMU_PER_TWIP };

/** One without a picture shows that something is missing. */
export function readObject(object: Pick<StoredFile, "read"> | undefined): InlinePicture {
  const streamOf = (name: string) => new StreamBytes(object?.read(name) ?? new Uint8Array());
  const facts = streamOf("\x03PIC");
  const sizeOf = (at: number) =>
    Math.round(((facts.long(at) * facts.long(at + 24)) / 1000) * EMU_PER_TWIP);
  const [width, height] = [sizeOf(20), sizeOf(24)];
  const size = width > 0 && height > 0 ? { width, height } : usualObject;
  return {
    ...readMetafile(streamOf("\x03META"), OBJECT_PICTURE_HEADER),
    frame: { left: 0, top: 0, ...size },
  };
}

export function inlineMarkup(inline: InlinePicture, picture?: LinkedPicture): XmlElement {
  const { shape, frame } = inline;
  const art = picture ? undefined : wordArtMarkup({ shape, frame });
  if (art) return art;
  return element("w:drawing", {}, [
    element("wp:inline", {}, [
      element("wp:extent", { cx: frame.width, cy: frame.height }),
      element("wp:docPr", { descr: shape.properties.text(artProperty.description) }),
      element("a:graphic", {}, [element("a:graphicData", {}, [contentMarkup(inline, picture)])]),
    ]),
  ]);
}

function contentMarkup({ shape, frame }: InlinePicture, picture?: LinkedPicture): XmlElement {
  const surroundings = { schemeColor: () => undefined, pictureAt: () => picture };
  if (picture) return element("pic:pic", {}, pictureParts("pic", shape, frame, surroundings));
  // A shape without a picture keeps room for a drawing that is anchored there.
  if (shape.kind === PICTURE_KIND) return emptyRoom;
  return wordShapeMarkup(shape, frame, { ...surroundings, textOf: () => undefined });
}

const emptyRoom = element("wps:wsp", {}, [
  element("wps:spPr", {}, [element("a:noFill"), element("a:ln", {}, [element("a:noFill")])]),
]);
