// The parts of a .ppt by their numbers, the newest edition of each.

import { CompoundFile } from "../compound/compound-file.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { PptRecord, pptType } from "./ppt-records.ts";
import { deckStream, readPlaces, recordAt, userStream } from "./stored-places.ts";

export class PptFile {
  readonly document: PptRecord;
  readonly pictures: Uint8Array | undefined;
  readonly #stream: Uint8Array;
  readonly #places: ReadonlyMap<number, number>;

  constructor(bytes: Uint8Array) {
    const file = CompoundFile.open(bytes);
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
