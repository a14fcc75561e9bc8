// Bullets that later programs have added to the formats of texts: numbers and pictures. They
// lie beside the formats that all programs read, in records of their own.

import { StreamBytes } from "../compound/stream-bytes.ts";
import type { ArtRecord } from "../office-art/art-records.ts";
import { FormatReader } from "./text-formats.ts";

/** A numbering of a paragraph: its kind, and where it starts. */
interface Numbering {
  readonly scheme: number;
  readonly start: number;
}

/**
 * A bullet that later programs show. One without any member ends what the level below has
 * added.
 */
export interface AddedBullet {
  readonly numbering?: Numbering;
  /** The picture's place in the deck's list. */
  readonly picture?: number;
}

const usualNumbering: Numbering = { scheme: 3, start: 1 };
const NO_PICTURE = 0xffff;

/** Undefined where the text leaves it to the level below. */
function readBullet(reader: FormatReader): AddedBullet | undefined {
  const mask = reader.long();
  const has = (bit: number) => (mask & (1 << bit)) !== 0;
  const picture = has(23) ? reader.word() : NO_PICTURE;
  const isNumbered = has(25) && reader.word() !== 0;
  const scheme = has(24) ? { scheme: reader.word(), start: reader.word() } : undefined;
  if (!has(23) && !has(25)) return undefined;
  if (isNumbered) return { numbering: scheme ?? usualNumbering };
  return picture === NO_PICTURE ? {} : { picture };
}

function skipLetters(reader: FormatReader): void {
  if (reader.long() & (1 << 20)) reader.long();
}

/** Reads the record that stands beside a text. Letters refer to its bullets by their place. */
export function readAddedBullets(
  record: ArtRecord | undefined,
): readonly (AddedBullet | undefined)[] | undefined {
  if (!record) return undefined;
  const reader = new FormatReader(new StreamBytes(record.data));
  const bullets: (AddedBullet | undefined)[] = [];
  while (!reader.isAtEnd) {
    bullets.push(readBullet(reader));
    skipLetters(reader);
    reader.language();
  }
  return bullets;
}

/** Reads the bullets of each level, from the record that a master has for a kind of text. */
export function readLevelBullets(
  record: ArtRecord | undefined,
  namesLevels: boolean,
): readonly (AddedBullet | undefined)[] {
  if (!record) return [];
  const reader = new FormatReader(new StreamBytes(record.data));
  const bullets: (AddedBullet | undefined)[] = [];
  for (let left = reader.word(); left > 0 && !reader.isAtEnd; left -= 1) {
    if (namesLevels) reader.word();
    bullets.push(readBullet(reader));
    skipLetters(reader);
  }
  return bullets;
}
