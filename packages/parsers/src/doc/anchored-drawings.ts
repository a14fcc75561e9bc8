// Drawings beside the text. A sign among the letters says where one is anchored; a list
// leads from there to the shape and the place that it stands in.

import { EMU_PER_TWIP } from "@orvane/core/drawingml/emu";
import type { StreamBytes } from "../compound/stream-bytes.ts";
import { fillMarkup } from "../office-art/art-markup.ts";
import { readPictureList } from "../office-art/art-pictures.ts";
import { artProperty, artSwitch } from "../office-art/art-properties.ts";
import { artRecords, artType } from "../office-art/art-records.ts";
import { type ArtShape, readArtShapes } from "../office-art/art-shapes.ts";
import type { PictureParts } from "../office-art/picture-parts.ts";
import { uprightFrame } from "../office-art/shape-parts.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type AnchoredShape, anchorAttributes, positions, wrapMarkup } from "./anchor-markup.ts";
import type { BlockReader } from "./attached-stories.ts";
import { type ShapeSources, wordShapeMarkup } from "./drawing-markup.ts";
import { type FileHeader, PlaceList, storedList, type TextRange } from "./file-header.ts";
import { wordArtMarkup } from "./word-art.ts";

/**
 * Of an anchor, `at` reads the shape's number at 0, the four edges from 4 to 19, and the flags at
 * 20.
 */
const ANCHOR_BYTES = 26;
const BOX_BYTES = 22;

/**
 * What belongs to one run of letters, either the main text or the headers. An anchor is found by
 * its letter and gives the number under which the shape and its text are found.
 */
interface DrawingLayer {
  readonly anchors: ReadonlyMap<number, StreamBytes>;
  /** The shapes by their numbers, with their places from back to front. */
  readonly shapes: ReadonlyMap<number, readonly [shape: ArtShape, order: number]>;
  /** Where the text of a shape stands. */
  readonly boxes: ReadonlyMap<number, TextRange>;
}

/**
 * Reads the lists of anchors, shapes and text boxes once, when it is made, and builds the markup
 * of a drawing only when `at` is asked for its letter. It remembers what it has shown, so the
 * answers depend on earlier calls: a second call for the same letter gives nothing.
 */
export class AnchoredDrawings {
  readonly #layers: readonly DrawingLayer[];
  readonly #storedPictures: ReturnType<typeof readPictureList>;
  /** No shape is shown twice, nor within itself. */
  readonly #shown = new Set<number>();

  readonly #pictures: PictureParts;
  readonly #readText: BlockReader;

  constructor(header: FileHeader, pictures: PictureParts, readText: BlockReader) {
    this.#pictures = pictures;
    this.#readText = readText;
    const stored = header.list(storedList.drawings).bytes;
    const [group] = artRecords(stored);
    this.#storedPictures = readPictureList(group, header.main.bytes);
    // The drawings follow the group record, whose 8 bytes of head are not part of its data.
    // Without a group they are looked for from the very beginning.
    const drawings = readDrawings(stored.subarray(group ? 8 + group.data.length : 0));
    // `index` is the number that stands before a drawing in the file, 0 for the main text and 1
    // for the headers. Where that drawing is missing, the layer has no shapes and its anchors lead
    // nowhere.
    const layer = (index: number, anchors: number, boxes: number, start: number): DrawingLayer => ({
      anchors: readAnchors(new PlaceList(header.list(anchors), ANCHOR_BYTES)),
      shapes: new Map(
        (drawings.get(index) ?? []).map((shape, order) => [shape.id, [shape, order] as const]),
      ),
      boxes: readBoxes(new PlaceList(header.list(boxes), BOX_BYTES), start),
    });
    // The order matters, as `at` and `pageGround` pick the layers by their place.
    this.#layers = [
      layer(0, storedList.drawnObjects, storedList.boxes, header.range("boxes").start),
      layer(
        ...([1, storedList.headerDrawnObjects, storedList.headerBoxes] as const),
        header.range("headerBoxes").start,
      ),
    ];
  }

  /** `letter` counts from the beginning of the main text, or of the headers. */
  at(letter: number, isHeader: boolean): XmlElement | undefined {
    const layer = this.#layers[isHeader ? 1 : 0];
    const anchor = layer?.anchors.get(letter);
    const [shape, order = 0] = layer?.shapes.get(anchor?.long(0) ?? 0) ?? [];
    if (!layer || !anchor || !shape || shape.properties.isOn(artSwitch.isHidden)) return undefined;
    if (this.#shown.has(shape.id)) return undefined;
    // Noted before any markup is made. The text inside the shape is read on the way and could hold
    // an anchor of the same shape, which would otherwise go round without end.
    this.#shown.add(shape.id);
    // The anchor states edges in twips, which may be negative. A left edge of 720 and a right one
    // of 2160 become 457200 and 1371600 EMU, a width of 914400.
    const [left = 0, top = 0, right = 0, bottom = 0] = [4, 8, 12, 16].map(
      (at) => anchor.signedLong(at) * EMU_PER_TWIP,
    );
    const stated = { left, top, width: right - left, height: bottom - top };
    const place = { shape, order, flags: anchor.word(20), frame: uprightFrame(shape, stated) };
    // Word art has markup of its own; other shapes, for which `wordArtMarkup` gives nothing,
    // become a drawing with an anchor.
    return wordArtMarkup(place, place) ?? this.#anchorMarkup(place, layer);
  }

  /** The fill of the page below all text; empty where it has none. */
  pageGround(): readonly XmlElement[] {
    // Only the layer of the main text is searched, and the first shape marked as background
    // counts. It gives nothing if its fill is not switched on.
    const [layer] = this.#layers;
    if (!layer) return [];
    const [ground] = [...layer.shapes.values()].find(([shape]) => shape.isBackground) ?? [];
    return ground?.properties.isOn(artSwitch.isFilled)
      ? fillMarkup(ground, this.#sources(layer))
      : [];
  }

  #anchorMarkup(place: AnchoredShape, layer: DrawingLayer): XmlElement {
    const { shape, frame } = place;
    // The anchor already says where the shape stands, so the shape itself begins at zero.
    // Otherwise its place would count twice.
    const own = { ...frame, left: 0, top: 0 };
    const content = wordShapeMarkup(shape, own, this.#sources(layer));
    return element("w:drawing", {}, [
      element("wp:anchor", anchorAttributes(place), [
        ...positions(place),
        element("wp:extent", { cx: Math.round(frame.width), cy: Math.round(frame.height) }),
        element("wp:docPr", { descr: shape.properties.text(artProperty.description) }),
        wrapMarkup(place),
        element("a:graphic", {}, [element("a:graphicData", {}, [content])]),
      ]),
    ]);
  }

  #sources({ boxes }: DrawingLayer): ShapeSources {
    return {
      schemeColor: () => undefined,
      pictureAt: (index) => {
        // Shapes count the stored pictures from 1, so picture 3 is at place 2 and is linked as
        // `stored-3`. A number without a picture gives undefined.
        const picture = this.#storedPictures[index - 1];
        return picture && this.#pictures.link(`stored-${index}`, picture);
      },
      textOf: ({ id }) => {
        // Here the shape's number leads to its range of text, which is read only when the markup
        // asks for it. A shape without a box has no text.
        const range = boxes.get(id);
        return range && this.#readText(range);
      },
    };
  }
}

/** Each drawing after a byte that tells whether it belongs to the headers. */
function readDrawings(stored: Uint8Array): ReadonlyMap<number, readonly ArtShape[]> {
  const drawings = new Map<number, readonly ArtShape[]>();
  // Ends after two different drawings, at the end of the bytes, or at the first record that is no
  // drawing. Each round moves on by at least 9 bytes, so it also ends where the same number is
  // repeated.
  for (let at = 0; at < stored.length && drawings.size < 2; ) {
    const [record] = artRecords(stored.subarray(at + 1));
    if (record?.type !== artType.drawing) break;
    drawings.set(stored[at] ?? 0, readArtShapes(record));
    // Steps over the byte in front, the record's head of 8 and its data: with 100 bytes of data,
    // the next drawing begins 109 further on.
    at += 1 + 8 + record.data.length;
  }
  return drawings;
}

/**
 * Keyed by the letter at which the anchor stands; if two entries name the same one, the later
 * counts.
 */
function readAnchors(stored: PlaceList): ReadonlyMap<number, StreamBytes> {
  return new Map(
    Array.from({ length: stored.length }, (_, index) => [stored.place(index), stored.entry(index)]),
  );
}

/**
 * Every text names its shape, and ends with a sign more than it has. The last entry only
 * closes the list.
 */
function readBoxes(stored: PlaceList, start: number): ReadonlyMap<number, TextRange> {
  // The places count from the beginning of the boxes' text, and `start` moves them to their place
  // in the whole. With a start of 1000, places 20 and 35 give the range from 1020 to 1034. If
  // several entries name one shape, the last of them counts.
  return new Map(
    Array.from({ length: Math.max(0, stored.length - 1) }, (_, index) => [
      stored.entry(index).long(14),
      { start: start + stored.place(index), end: start + stored.place(index + 1) - 1 },
    ]),
  );
}
