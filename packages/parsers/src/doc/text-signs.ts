// Signs among the letters that stand for something which lies elsewhere in the file.

import type { PictureParts } from "../office-art/picture-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { AnchoredDrawings } from "./anchored-drawings.ts";
import type { BlockReader } from "./attached-stories.ts";
import { PlaceList, type TextRange } from "./file-header.ts";
import {
  type InlinePicture,
  inlineMarkup,
  readInlinePicture,
  readObject,
} from "./inline-pictures.ts";
import type { RunFacts } from "./run-markup.ts";
import type { StoredDocument } from "./stored-document.ts";
import { commentReferences, noteReferences } from "./text-marks.ts";

/**
 * Codes as they stand among the letters. The first of them is 0, so a code must be compared with
 * these values and never tested for being truthy.
 */
const sign = {
  pageNumber: 0x00,
  picture: 0x01,
  note: 0x02,
  separator: 0x03,
  continuationSeparator: 0x04,
  comment: 0x05,
  drawing: 0x08,
} as const;

export class TextSigns {
  readonly drawings: AnchoredDrawings;
  /** The references to notes and comments, by their letters in the main text. */
  readonly #references: ReadonlyMap<number, XmlElement>;
  /**
   * Pictures read so far, by name. One that could not be read is kept as undefined, so it is not
   * read again. Objects are named "_" and their number, inline pictures "inline-" and their place,
   * so the two never share a key.
   */
  readonly #inline = new Map<string, InlinePicture | undefined>();

  readonly #document: StoredDocument;
  readonly #pictures: PictureParts;

  constructor(document: StoredDocument, pictures: PictureParts, read: BlockReader) {
    this.#document = document;
    this.#pictures = pictures;
    const { header } = document;
    this.drawings = new AnchoredDrawings(header, pictures, read);
    // Notes and comments share one map because each is looked up by its letter alone. Should two
    // lists name the same letter, the later entry wins: endnotes over footnotes, comments over
    // both.
    this.#references = new Map([
      ...noteReferences.flatMap(([kind, list]) =>
        placesOf(new PlaceList(header.list(list), 2), `w:${kind}Reference`),
      ),
      ...placesOf(commentReferences(header), "w:commentReference"),
    ]);
  }

  /**
   * Gives undefined for an ordinary letter as well as for a sign with nothing behind it. `letter`
   * counts through all stories of the file, not only the main text.
   */
  read(letter: number, code: number, { data, isObject }: RunFacts): XmlElement | undefined {
    const { header } = this.#document;
    switch (code) {
      case sign.pageNumber:
        return element("w:pgNum");
      case sign.picture:
        // Compared with undefined because 0 is a number that `data` may hold.
        if (data === undefined) return undefined;
        return isObject ? this.#objectAt(letter, data) : this.#pictureAt(data);
      case sign.note:
        // Inside the notes themselves the sign stands for the note's own number. Only outside both
        // ranges is it a reference, so the ranges are asked before the map.
        if (isWithin(letter, header.range("footnotes"))) return element("w:footnoteRef");
        if (isWithin(letter, header.range("endnotes"))) return element("w:endnoteRef");
        return this.#references.get(letter);
      case sign.separator:
        return element("w:separator");
      case sign.continuationSeparator:
        return element("w:continuationSeparator");
      case sign.comment:
        return this.#references.get(letter);
      case sign.drawing: {
        const headers = header.range("headers");
        const isHeader = isWithin(letter, headers);
        // Drawings in headers are looked up by letters counted from where the headers begin: with
        // headers from 500 on, letter 512 is asked for as 12.
        return this.drawings.at(isHeader ? letter - headers.start : letter, isHeader);
      }
      default:
        return undefined;
    }
  }

  /** Some programs let a picture of the object follow; others leave it where the object lies. */
  #objectAt(letter: number, id: number): XmlElement | undefined {
    const { text, objects } = this.#document;
    // When another picture sign follows, that one brings the picture, and the object yields
    // nothing so that it is not shown twice. Behind the last letter `charCodeAt` gives NaN, which
    // equals no sign.
    if (text.letters.charCodeAt(letter + 1) === sign.picture) return undefined;
    const name = `_${id}`;
    return this.#inlineMarkup(name, () => readObject(objects?.inside(name)));
  }

  #pictureAt(place: number): XmlElement | undefined {
    return this.#inlineMarkup(`inline-${place}`, () =>
      readInlinePicture(this.#document.data, place),
    );
  }

  /** One picture may stand in many places. */
  #inlineMarkup(name: string, read: () => InlinePicture | undefined): XmlElement | undefined {
    // Asks `has` first, since a stored undefined means "tried and found nothing" and not "not read
    // yet".
    const known = this.#inline.has(name) ? this.#inline.get(name) : read();
    this.#inline.set(name, known);
    const linked = known?.picture && this.#pictures.link(name, known.picture);
    return known && inlineMarkup(known, linked);
  }
}

/**
 * The id is the index in the stored list. Comment ranges and notes with marks of their own count
 * the same way, which is what ties them to these references.
 */
function placesOf(places: PlaceList, name: string): [letter: number, reference: XmlElement][] {
  return Array.from({ length: places.length }, (_, index) => [
    places.place(index),
    element(name, { "w:id": index }),
  ]);
}

function isWithin(letter: number, { start, end }: TextRange): boolean {
  return letter >= start && letter < end;
}
