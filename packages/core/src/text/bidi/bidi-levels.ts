// The embedding levels of a text by the Unicode Bidirectional Algorithm (UAX #9), with
// the whole text taken as one paragraph on one line. Characters that rule X9 removes
// have no level of their own and carry `removedLevel`.

import { type BidiClass, bidiClassCodeOf, bidiClasses } from "../unicode/character-properties.ts";
import {
  type BidiParagraph,
  type ClassCode,
  classCode,
  maskOf,
  resolveSequence,
} from "./isolating-runs.ts";

export const removedLevel = 255;

/** "rtl", "ltr", or anything else to take the direction from the text. */
export type BidiDirection = string | undefined;

/** Classes that take the place of the characters' own, by offset. */
export type BidiClassOverrides = readonly (BidiClass | undefined)[];

export interface BidiLevels {
  readonly levels: Uint8Array;
  readonly paragraphLevel: 0 | 1;
}

const { L, R, AL, AN, BN, B, S, WS, LRE, LRO, RLE, RLO, PDF, LRI, RLI, FSI, PDI } = classCode;
const isolateInitiators = maskOf(LRI, RLI, FSI);
const embeddings = maskOf(LRE, LRO, RLE, RLO, PDF);
const removed = maskOf(BN) | embeddings;
/** Without any of these every character of a left-to-right text has level 0. */
const raisesLevels = maskOf(R, AL, AN, PDI) | isolateInitiators | embeddings;
const trailing = maskOf(WS, PDI) | isolateInitiators | removed;
const deepestLevel = 125;

/** `characters` has a code point for each offset. */
export function resolveBidiLevels(
  characters: ArrayLike<number>,
  direction: BidiDirection,
  overrides?: BidiClassOverrides,
): BidiLevels {
  const { length } = characters;
  const initialClasses = new Uint8Array(length);
  let present = 0;
  for (let at = 0; at < length; at++) {
    const override = overrides?.[at];
    const own = override ? bidiClasses.indexOf(override) : bidiClassCodeOf(characters[at]!);
    initialClasses[at] = own;
    present |= 1 << own;
  }

  const pdis = present & isolateInitiators ? matchIsolates(initialClasses) : undefined;
  const paragraphLevel =
    direction === "rtl" || direction === "ltr"
      ? Number(direction === "rtl")
      : Number(firstStrongIsRtl(initialClasses, pdis, 0, length));
  const levels = new Uint8Array(length);
  if (paragraphLevel === 1 || present & raisesLevels) {
    const types = initialClasses.slice();
    const paragraph = { characters, initialClasses, types, levels };
    if (present & (isolateInitiators | embeddings | maskOf(PDI))) {
      setExplicitLevels(paragraph, paragraphLevel, pdis);
    } else {
      levels.fill(paragraphLevel);
    }
    resolveSequences(paragraph, paragraphLevel, pdis);
    resetWhitespace(initialClasses, levels, paragraphLevel);
  }
  if (present & removed) {
    for (let at = 0; at < length; at++) {
      if ((1 << initialClasses[at]!) & removed) levels[at] = removedLevel;
    }
  }
  return { levels, paragraphLevel: paragraphLevel as 0 | 1 };
}

/** For each isolate initiator the offset of its PDI, for a matched PDI that of its initiator. */
type IsolateMatches = ReadonlyMap<number, number>;

function matchIsolates(classes: Uint8Array): IsolateMatches {
  const matches = new Map<number, number>();
  const open: number[] = [];
  for (let at = 0; at < classes.length; at++) {
    if ((1 << classes[at]!) & isolateInitiators) open.push(at);
    const initiator = classes[at] === PDI ? open.pop() : undefined;
    if (initiator === undefined) continue;
    matches.set(initiator, at);
    matches.set(at, initiator);
  }
  return matches;
}

/** P2 and P3: the first strong character outside isolates. */
function firstStrongIsRtl(
  classes: Uint8Array,
  matches: IsolateMatches | undefined,
  from: number,
  to: number,
): boolean {
  for (let at = from; at < to; at++) {
    const type = classes[at]!;
    if (type === L) return false;
    if (type === R || type === AL) return true;
    if ((1 << type) & isolateInitiators) at = matches?.get(at) ?? to;
  }
  return false;
}

/** X1 to X8: levels and overrides from the formatting characters. */
function setExplicitLevels(
  { initialClasses, types, levels }: BidiParagraph,
  paragraphLevel: number,
  matches: IsolateMatches | undefined,
): void {
  const stack: { level: number; override?: ClassCode; isIsolate: boolean }[] = [
    { level: paragraphLevel, isIsolate: false },
  ];
  let top = stack[0]!;
  let overflowIsolates = 0;
  let overflowEmbeddings = 0;
  let validIsolates = 0;
  const pop = () => {
    stack.pop();
    top = stack.at(-1)!;
  };
  const push = (isRtl: boolean, isIsolate: boolean, override?: ClassCode): boolean => {
    const level = isRtl ? (top.level + 1) | 1 : (top.level + 2) & ~1;
    if (level > deepestLevel || overflowIsolates > 0 || overflowEmbeddings > 0) return false;
    top = override === undefined ? { level, isIsolate } : { level, isIsolate, override };
    stack.push(top);
    return true;
  };
  const place = (at: number) => {
    levels[at] = top.level;
    if (top.override !== undefined) types[at] = top.override;
  };

  for (let at = 0; at < types.length; at++) {
    const type = initialClasses[at]!;
    switch (type) {
      case LRE:
      case LRO:
      case RLE:
      case RLO: {
        const override = type === LRO ? L : type === RLO ? R : undefined;
        const isPushed = push(type === RLE || type === RLO, false, override);
        if (!isPushed && overflowIsolates === 0) overflowEmbeddings += 1;
        break;
      }
      case PDF:
        if (overflowIsolates > 0) break;
        if (overflowEmbeddings > 0) overflowEmbeddings -= 1;
        else if (!top.isIsolate && stack.length > 1) pop();
        break;
      case LRI:
      case RLI:
      case FSI: {
        place(at);
        const end = matches?.get(at) ?? types.length;
        const isRtl =
          type === RLI || (type === FSI && firstStrongIsRtl(initialClasses, matches, at + 1, end));
        if (push(isRtl, true)) validIsolates += 1;
        else overflowIsolates += 1;
        break;
      }
      case PDI:
        if (overflowIsolates > 0) {
          overflowIsolates -= 1;
        } else if (validIsolates > 0) {
          overflowEmbeddings = 0;
          while (!top.isIsolate) pop();
          pop();
          validIsolates -= 1;
        }
        place(at);
        break;
      case B:
        levels[at] = paragraphLevel;
        break;
      case BN:
        break;
      default:
        place(at);
    }
  }
}

/** X10: cuts the text into isolating run sequences and resolves each. */
function resolveSequences(
  paragraph: BidiParagraph,
  paragraphLevel: number,
  matches: IsolateMatches | undefined,
): void {
  const { initialClasses, levels } = paragraph;
  const positions = new Int32Array(levels.length);
  let count = 0;
  for (let at = 0; at < levels.length; at++) {
    if (!((1 << initialClasses[at]!) & removed)) positions[count++] = at;
  }
  const explicitLevel = (index: number) =>
    index >= 0 && index < count ? levels[positions[index]!]! : paragraphLevel;

  // Levels change as sequences are resolved, so all ends are found first.
  const sequences: Parameters<typeof resolveSequence>[1][] = [];
  const runs: { readonly from: number; readonly to: number }[] = [];
  for (let from = 0, to = 0; from < count; from = to) {
    const level = explicitLevel(from);
    while (to < count && levels[positions[to]!] === level) to += 1;
    runs.push({ from, to });
  }
  const runAt = matches && new Map(runs.map((run) => [positions[run.from]!, run]));
  for (const run of runs) {
    const level = explicitLevel(run.from);
    const start = positions[run.from]!;
    if (initialClasses[start] === PDI && matches?.has(start)) continue;
    const parts = [run];
    let last = run;
    for (;;) {
      const initiator = positions[last.to - 1]!;
      const isInitiator = ((1 << initialClasses[initiator]!) & isolateInitiators) !== 0;
      const pdi = isInitiator ? matches?.get(initiator) : undefined;
      const next = pdi === undefined ? undefined : runAt?.get(pdi);
      if (!next) break;
      parts.push(next);
      last = next;
    }
    const end = positions[last.to - 1]!;
    const isOpenIsolate = (1 << initialClasses[end]!) & isolateInitiators;
    const levelAfter = isOpenIsolate ? paragraphLevel : explicitLevel(last.to);
    const common = {
      level,
      sos: Math.max(level, explicitLevel(run.from - 1)) & 1 ? R : L,
      eos: Math.max(level, levelAfter) & 1 ? R : L,
    };
    if (parts.length === 1) {
      sequences.push({ positions, from: run.from, to: run.to, ...common });
    } else {
      const joined = parts.flatMap(({ from, to }) => Array.from(positions.subarray(from, to)));
      sequences.push({ positions: Int32Array.from(joined), from: 0, to: joined.length, ...common });
    }
  }
  for (const sequence of sequences) resolveSequence(paragraph, sequence);
}

/** L1: separators, and the white space before them and at the end of the line. */
function resetWhitespace(classes: Uint8Array, levels: Uint8Array, paragraphLevel: number): void {
  let isTrailing = true;
  for (let at = levels.length - 1; at >= 0; at--) {
    const type = classes[at]!;
    if (type === B || type === S) isTrailing = true;
    else if (!((1 << type) & trailing)) isTrailing = false;
    if (isTrailing) levels[at] = paragraphLevel;
  }
}
