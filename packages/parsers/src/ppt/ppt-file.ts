// The parts of a .ppt by their numbers, the newest edition of each.

import { CompoundFile } from "../compound/compound-file.ts";
import { tooOld } from "../compound/oldest-formats.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { PptRecord, pptType } from "./ppt-records.ts";
import { deckStream, readPlaces, recordAt, userStream } from "./stored-places.ts";

/** Decks saved for readers of 1995 as well hold the usual edition in here. */
const USUAL_EDITION = "PP97_DUALSTORAGE";
/**
 * Editions before 1997 have one of these: a list of parts by itself, or a deck under
 * another name.
 */
const olderStreams = ["PersistentStorage Directory", "PP40"];

export class PptFile {
  readonly document: PptRecord;
  readonly pictures: Uint8Array | undefined;
  readonly #stream: Uint8Array;
  readonly #places: ReadonlyMap<number, number>;

  constructor(bytes: Uint8Array) {
    const whole = CompoundFile.open(bytes);
    const file = whole?.inside(USUAL_EDITION) ?? whole;
    if (olderStreams.some((name) => file?.has(name))) {
      throw tooOld("presentation");
    }
    const stream = file?.read(deckStream);
    const user = file?.read(userStream);
    if (!stream || !user) throw new NotOoxmlError("The file holds no presentation");
    this.#stream = stream;
    this.pictures = file?.read("Pictures");
    const { places, documentId } = readPlaces(stream, user);
    this.#places = places;
    const document = documentId === undefined ? undefined : this.read(documentId);
    if (document?.record.type !== pptType.document) {
      throw new NotOoxmlError("The presentation has lost its table of contents");
    }
    this.document = document;
  }

  read(id: number): PptRecord | undefined {
    const at = this.#places.get(id);
    const record = at === undefined ? undefined : recordAt(this.#stream, at);
    return record && new PptRecord(record);
  }
}
