// The character map of a font: which characters it has, and by which glyphs it draws them.
// Fonts come from documents and from the network, so no part of a map is walked twice.

import type { SfntTable } from "./sfnt-tables.ts";

export interface CharacterGroup {
  readonly first: number;
  readonly last: number;
  /** The glyph of the first character. Each of the others has the next one. */
  readonly glyph: number;
}

export interface CharacterMap {
  /** Groups stand in the order of their characters, and apart from each other. */
  readonly groups: readonly CharacterGroup[];
  /** All characters of a group have its one glyph. */
  readonly isShared: boolean;
  /** The map belongs to a symbol font, whose signs begin at U+F000. */
  readonly isSymbolic: boolean;
}

/** No more than a face has glyphs. */
const MOST_GROUPS = 0x10000;
const LAST_CHARACTER = 0x10ffff;

/** The fullest Unicode map. Reading beyond its end is a range error. */
export function readCharacterMap(view: DataView, { offset }: SfntTable): CharacterMap {
  const maps = new Map<number, { readonly at: number; readonly isSymbolic: boolean }>();
  const count = view.getUint16(offset + 2);
  for (let index = 0; index < count; index++) {
    const record = offset + 4 + index * 8;
    const platform = view.getUint16(record);
    const encoding = view.getUint16(record + 2);
    if (platform !== 0 && !(platform === 3 && [0, 1, 10].includes(encoding))) continue;
    const at = offset + view.getUint32(record + 4);
    maps.set(view.getUint16(at), { at, isSymbolic: platform === 3 && encoding === 0 });
  }
  for (const format of [12, 13]) {
    const grouped = maps.get(format);
    if (!grouped) continue;
    const isShared = format === 13;
    return { ...grouped, groups: readGroups(view, grouped.at, isShared), isShared };
  }
  const segmented = maps.get(4);
  const groups = segmented ? readSegments(view, segmented.at) : [];
  return { groups, isShared: false, isSymbolic: segmented?.isSymbolic ?? false };
}

function readGroups(view: DataView, map: number, isShared: boolean): CharacterGroup[] {
  const groups: CharacterGroup[] = [];
  const count = Math.min(view.getUint32(map + 12), MOST_GROUPS);
  for (let index = 0; index < count; index++) {
    const group = map + 16 + index * 12;
    const first = view.getUint32(group);
    const last = Math.min(view.getUint32(group + 4), LAST_CHARACTER);
    const glyph = view.getUint32(group + 8);
    if (first <= (groups.at(-1)?.last ?? -1)) continue;
    // Glyph 0 stands for a missing character.
    if (glyph !== 0) addGroup(groups, first, last, glyph, isShared);
    else if (!isShared) addGroup(groups, first + 1, last, 1, isShared);
  }
  return groups;
}

function readSegments(view: DataView, map: number): CharacterGroup[] {
  const groups: CharacterGroup[] = [];
  const size = view.getUint16(map + 6);
  let walked = -1;
  for (let at = 0; at < size; at += 2) {
    const last = view.getUint16(map + 14 + at);
    const first = view.getUint16(map + 16 + size + at);
    const delta = view.getUint16(map + 16 + 2 * size + at);
    // Segments that overlap, or end before they begin, would let others be walked again.
    if (first <= walked || last < first) continue;
    walked = last;
    const offsetAt = map + 16 + 3 * size + at;
    const offset = view.getUint16(offsetAt);
    for (let code = first; code <= last && code < 0xffff; code++) {
      const stored = offset === 0 ? code : view.getUint16(offsetAt + offset + 2 * (code - first));
      const glyph = offset !== 0 && stored === 0 ? 0 : (stored + delta) & 0xffff;
      if (glyph !== 0) addGroup(groups, code, code, glyph, false);
    }
  }
  return groups;
}

/** The group comes behind the others, or becomes a part of the last one. */
export function addGroup(
  groups: CharacterGroup[],
  first: number,
  last: number,
  glyph: number,
  isShared: boolean,
): void {
  if (last < first) return;
  const previous = groups.at(-1);
  const next = previous && previous.glyph + (isShared ? 0 : first - previous.first);
  if (previous && first === previous.last + 1 && glyph === next) {
    groups[groups.length - 1] = { ...previous, last };
  } else {
    groups.push({ first, last, glyph });
  }
}
