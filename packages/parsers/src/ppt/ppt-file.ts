// A .ppt grows with each time that it is saved: what has changed is written behind the rest,
// with a new list of places. The newest list counts, and then those before it.

import { CompoundFile } from "../compound/compound-file.ts";
import { StreamBytes } from "../doc/stream-bytes.ts";
import { artRecords } from "../office-art/art-records.ts";
import { NotOoxmlError } from "../package/parser-limits.ts";
import { PptRecord, pptType } from "./ppt-records.ts";

/** Far more than a person saves a file. */
const mostEdits = 10_000;

export class PptFile {
  readonly document: PptRecord;
  readonly pictures: Uint8Array | undefined;
  private readonly stream: Uint8Array;
  private readonly places = new Map<number, number>();

  constructor(bytes: Uint8Array) {
    const file = CompoundFile.open(bytes);
    const stream = file?.read("PowerPoint Document");
    const user = file?.read("Current User");
    if (!stream || !user) throw new NotOoxmlError("The file holds no presentation");
    this.stream = stream;
    this.pictures = file?.read("Pictures");
    let documentId: number | undefined;
    let editAt = new StreamBytes(user).long(16);
    for (let edits = 0; edits < mostEdits; edits += 1) {
      const edit = this.recordAt(editAt);
      if (edit?.type !== pptType.edit) break;
      const bytes = new StreamBytes(edit.data);
      documentId ??= bytes.long(16);
      this.addPlaces(bytes.long(12));
      const before = bytes.long(8);
      // Each one lies behind those before it.
      if (before === 0 || before >= editAt) break;
      editAt = before;
    }
    const document = documentId === undefined ? undefined : this.read(documentId);
    if (document?.record.type !== pptType.document) {
      throw new NotOoxmlError("The presentation has lost its table of contents");
    }
    this.document = document;
  }

  /** By the number that others know it by. */
  read(id: number): PptRecord | undefined {
    const at = this.places.get(id);
    const record = at === undefined ? undefined : this.recordAt(at);
    return record && new PptRecord(record);
  }

  private recordAt(at: number) {
    return artRecords(this.stream.subarray(at)).next().value ?? undefined;
  }

  /** Runs of numbers in order: the first, how many there are, and the place of each. */
  private addPlaces(listAt: number): void {
    const list = this.recordAt(listAt);
    if (list?.type !== pptType.places) return;
    const bytes = new StreamBytes(list.data);
    for (let at = 0; at + 4 <= bytes.length; ) {
      const run = bytes.long(at);
      const [first, count] = [run & 0xfffff, run >>> 20];
      at += 4;
      for (let index = 0; index < count && at + 4 <= bytes.length; index += 1, at += 4) {
        if (!this.places.has(first + index)) this.places.set(first + index, bytes.long(at));
      }
    }
  }
}
