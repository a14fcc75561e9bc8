// The list levels that a master gives to each kind of text. What a level leaves open is that
// of the level before it, and what a kind leaves open is that of the kind that it varies.

import { StreamBytes } from "../compound/stream-bytes.ts";
import { type AddedBullet, readLevelBullets } from "./added-bullets.ts";
import { type PptRecord, pptType, taggedData } from "./ppt-records.ts";
import { FormatReader, type LetterFormat, type ParagraphFormat } from "./text-formats.ts";

export interface TextLevel {
  readonly paragraph: ParagraphFormat;
  readonly letters: LetterFormat;
  readonly added?: AddedBullet;
}

export const textKind = {
  title: 0,
  body: 1,
  notes: 2,
  other: 4,
  centeredBody: 5,
  centeredTitle: 6,
  halfBody: 7,
  quarterBody: 8,
} as const;

const variedKinds: Readonly<Record<number, number>> = {
  [textKind.centeredBody]: textKind.body,
  [textKind.centeredTitle]: textKind.title,
  [textKind.halfBody]: textKind.body,
  [textKind.quarterBody]: textKind.body,
};

export const MOST_LEVELS = 5;

export type TextLevels = (kind: number) => readonly TextLevel[];

/**
 * Reads the levels of a master. The levels `below`, of the deck around it, serve where it
 * has none.
 */
export function readTextLevels(owner: PptRecord | undefined, below?: TextLevels): TextLevels {
  const stored = new Map(
    owner?.all(pptType.masterStyle).map(({ instance, data }) => [instance, data]) ?? [],
  );
  const newer = taggedData(owner, "___PPT9");
  const addedTo = new Map(newer?.all(pptType.masterBullets).map((one) => [one.instance, one]));
  const known = new Map<number, readonly TextLevel[]>();
  const levelsOf = (kind: number): readonly TextLevel[] => {
    const remembered = known.get(kind);
    if (remembered) return remembered;
    const varied = variedKinds[kind];
    const base = varied === undefined ? (below?.(kind) ?? []) : levelsOf(varied);
    const data = stored.get(kind);
    const stated = data ? readLevels(new StreamBytes(data), kind, base) : base;
    const bullets = readLevelBullets(addedTo.get(kind), kind >= textKind.centeredBody);
    const levels = stated.map((level, index) => {
      const added = bullets[index];
      return added ? { ...level, added } : level;
    });
    known.set(kind, levels);
    return levels;
  };
  return levelsOf;
}

function readLevels(
  bytes: StreamBytes,
  kind: number,
  base: readonly TextLevel[],
): readonly TextLevel[] {
  const reader = new FormatReader(bytes);
  const count = Math.min(reader.word(), MOST_LEVELS);
  const levels: TextLevel[] = [];
  for (let index = 0; index < MOST_LEVELS; index += 1) {
    const before = base[index] ?? levels.at(-1);
    let level: TextLevel = before ?? { paragraph: {}, letters: {} };
    if (index < count && !reader.isAtEnd) {
      // Variants name the level that they tell of.
      if (kind >= textKind.centeredBody) reader.word();
      const paragraph = { ...level.paragraph, ...reader.paragraph() };
      level = { ...level, paragraph, letters: { ...level.letters, ...reader.letters() } };
    }
    levels.push(level);
  }
  return levels;
}
