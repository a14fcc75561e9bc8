// The embedding levels of a text by the Unicode Bidirectional Algorithm (UAX #9), with
// the whole text taken as one paragraph on one line. Characters that rule X9 removes
// have no level of their own and carry `REMOVED_LEVEL`.

import { type BidiClass, bidiClassTable } from "../unicode/character-properties.ts";
import {
  type BidiParagraph,
  type ClassCode,
  classCode,
  maskOf,
  type RunSequence,
  resolveSequence,
} from "./isolating-runs.ts";

/**
 * Lies above every level the algorithm can reach, so it can't be taken for a real one.
 */
export const REMOVED_LEVEL = 255;

/** "rtl", "ltr", or anything else to take the direction from the text. */
export type BidiDirection = string | undefined;

/** Classes that take the place of the characters' own, by offset. */
export type BidiClassOverrides = readonly (BidiClass | undefined)[];

export interface BidiLevels {
  readonly levels: Uint8Array;
  readonly paragraphLevel: 0 | 1;
}

/**
 * Class codes serve as bit positions, so one `&` with a mask tells whether a class belongs to a
 * set.
 */
const { L, R, AL, AN, BN, B, S, WS, LRE, LRO, RLE, RLO, PDF, LRI, RLI, FSI, PDI } = classCode;
const isolateInitiators = maskOf(LRI, RLI, FSI);
const embeddings = maskOf(LRE, LRO, RLE, RLO, PDF);
/**
 * Isolate controls are not among these: they keep a level and take part in the resolution.
 */
const removed = maskOf(BN) | embeddings;
/** Without any of these every character of a left-to-right text has level 0. */
const raisesLevels = maskOf(R, AL, AN, PDI) | isolateInitiators | embeddings;
/**
 * Without any of these no level or override is set by a control, and setExplicitLevels can be
 * skipped.
 */
const explicitControls = maskOf(PDI) | isolateInitiators | embeddings;
/**
 * White space at the end of a line still counts as such when these controls stand in or behind it.
 */
const trailing = maskOf(WS, PDI) | isolateInitiators | removed;
/**
 * A control that would lead deeper opens nothing and is merely counted, so that its closing
 * control can be matched.
 */
const DEEPEST_LEVEL = 125;

interface Room {
  readonly classes: Uint8Array;
  readonly types: Uint8Array;
  readonly positions: Int32Array;
}

function createRoom(length: number): Room {
  return {
    classes: new Uint8Array(length),
    types: new Uint8Array(length),
    positions: new Int32Array(length),
  };
}

/** Lines are short and many, so they take turns on the same ground. */
export const USUAL_LENGTH = 4096;
/**
 * Keeps what the last call left in it, so just the first `length` entries mean anything, and no
 * result may refer to it.
 */
const sharedRoom = createRoom(USUAL_LENGTH);

/** `characters` has a code point for each offset. */
export function resolveBidiLevels(
  characters: ArrayLike<number>,
  direction: BidiDirection,
  overrides?: BidiClassOverrides,
  length = characters.length,
): BidiLevels {
  const { classes, types, positions } = length > USUAL_LENGTH ? createRoom(length) : sharedRoom;
  const classTable = bidiClassTable();
  // One bit for each class that occurs. Whole steps are skipped below when their classes are
  // absent.
  let present = 0;
  for (let at = 0; at < length; at++) {
    const own = classTable[characters[at]!]!;
    classes[at] = own;
    present |= 1 << own;
  }
  if (overrides) {
    // Counted anew, since an override may have replaced the last character of some class.
    present = 0;
    for (let at = 0; at < length; at++) {
      const override = overrides[at];
      if (override) classes[at] = classCode[override];
      present |= 1 << classes[at]!;
    }
  }

  const matches = present & isolateInitiators ? matchIsolates(classes, length) : undefined;
  const isRtl =
    direction === "rtl" || (direction !== "ltr" && firstStrongIsRtl(classes, matches, 0, length));
  const paragraphLevel = isRtl ? 1 : 0;
  // Made for each call because the caller keeps it. It starts at 0, which is already the answer
  // for plain left-to-right text.
  const levels = new Uint8Array(length);
  if (isRtl || present & raisesLevels) {
    // `types` is the working copy that overrides change. `classes` must stay as it was, since
    // matching isolates and resetting white space go by the original classes.
    for (let at = 0; at < length; at++) types[at] = classes[at]!;
    const paragraph = { characters, initialClasses: classes, types, levels };
    if (present & explicitControls) setExplicitLevels(paragraph, paragraphLevel, matches);
    else levels.fill(paragraphLevel);
    resolveSequences(paragraph, positions, paragraphLevel, matches);
    // Has to follow the resolution, whose levels it replaces.
    resetWhitespace(classes, levels, paragraphLevel);
  }
  // Comes last, because resetWhitespace also writes the paragraph's level over removed characters
  // at the end of a line. It stands outside the condition above, as a joiner in plain Latin text
  // has no level either.
  if (present & removed) {
    for (let at = 0; at < length; at++) {
      if ((1 << classes[at]!) & removed) levels[at] = REMOVED_LEVEL;
    }
  }
  return { levels, paragraphLevel };
}

/**
 * Leads from each isolate initiator to the offset of its PDI, and from a matched PDI to
 * that of its initiator.
 */
type IsolateMatches = ReadonlyMap<number, number>;

function matchIsolates(classes: Uint8Array, length: number): IsolateMatches {
  const matches = new Map<number, number>();
  // A PDI closes the initiator opened last. With nothing open it stays unmatched, and initiators
  // left here at the end have no entry.
  const open: number[] = [];
  for (let at = 0; at < length; at++) {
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
    // Goes on behind the matching PDI. An isolate that is never closed hides all the rest, which
    // ends the search.
    if ((1 << type) & isolateInitiators) at = matches?.get(at) ?? to;
  }
  // Without a strong character the direction is left to right.
  return false;
}

/** X1 to X8: levels and overrides from the formatting characters. */
function setExplicitLevels(
  { initialClasses, types, levels }: BidiParagraph,
  paragraphLevel: number,
  matches: IsolateMatches | undefined,
): void {
  // The lowest entry stands for the paragraph and is never popped: PDF asks for more than one
  // entry, and PDI pops only while a valid isolate is open.
  const stack: { level: number; override?: ClassCode; isIsolate: boolean }[] = [
    { level: paragraphLevel, isIsolate: false },
  ];
  let top = stack[0]!;
  // Overflow counts stand for controls that got no entry on the stack; `validIsolates` counts the
  // isolates that have one.
  let overflowIsolates = 0;
  let overflowEmbeddings = 0;
  let validIsolates = 0;
  const pop = () => {
    stack.pop();
    top = stack.at(-1)!;
  };
  const push = (isRtl: boolean, isIsolate: boolean, override?: ClassCode): boolean => {
    // The next odd or even level above the current one: from 0 these are 1 and 2, from 1 they are
    // 3 and 2.
    const level = isRtl ? (top.level + 1) | 1 : (top.level + 2) & ~1;
    // After one overflow, shallower controls are refused too, or closing controls would pop
    // entries that belong to others.
    if (level > DEEPEST_LEVEL || overflowIsolates > 0 || overflowEmbeddings > 0) return false;
    top = override === undefined ? { level, isIsolate } : { level, isIsolate, override };
    stack.push(top);
    return true;
  };
  const place = (at: number) => {
    levels[at] = top.level;
    if (top.override !== undefined) types[at] = top.override;
  };

  for (let at = 0; at < levels.length; at++) {
    const type = initialClasses[at]!;
    switch (type) {
      case LRE:
      case LRO:
      case RLE:
      case RLO: {
        const override = type === LRO ? L : type === RLO ? R : undefined;
        const isPushed = push(type === RLE || type === RLO, false, override);
        // Inside an overflowing isolate embeddings aren't counted, just as PDF is ignored there;
        // the isolate's PDI ends them all.
        if (!isPushed && overflowIsolates === 0) overflowEmbeddings += 1;
        break;
      }
      case PDF:
        if (overflowIsolates > 0) break;
        // A PDF first answers for an embedding that overflowed. It can't close an isolate, nor an
        // embedding opened outside of it.
        if (overflowEmbeddings > 0) overflowEmbeddings -= 1;
        else if (!top.isIsolate && stack.length > 1) pop();
        break;
      case LRI:
      case RLI:
      case FSI: {
        // Before the push, so that the initiator itself has the level of the text around the
        // isolate.
        place(at);
        const end = matches?.get(at) ?? levels.length;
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
          // Embeddings left open inside the isolate end with it. The loop is sure to find an
          // isolate's entry, because `validIsolates` is above 0.
          overflowEmbeddings = 0;
          while (!top.isIsolate) pop();
          pop();
          validIsolates -= 1;
        }
        // After the pops, so that a PDI gets the same level as its initiator.
        place(at);
        break;
      case B:
        // The stack stays as it is, since the text counts as one paragraph: what follows the
        // separator keeps its embeddings.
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
  positions: Int32Array,
  paragraphLevel: number,
  matches: IsolateMatches | undefined,
): void {
  const { initialClasses: classes, levels } = paragraph;
  let count = 0;
  for (let at = 0; at < levels.length; at++) {
    // Leaving removed characters out lets the text on both sides of them form one run.
    if (!((1 << classes[at]!) & removed)) positions[count++] = at;
  }
  if (matches) {
    const sequences = joinIsolatingRuns(paragraph, positions, count, paragraphLevel, matches);
    for (const sequence of sequences) resolveSequence(paragraph, sequence);
    return;
  }
  // Keeps the explicit level of the run before, since resolving that run may have changed what
  // `levels` holds.
  let levelBefore = paragraphLevel;
  for (let from = 0, to = 0; from < count; from = to) {
    const level = levels[positions[from]!]!;
    while (to < count && levels[positions[to]!] === level) to += 1;
    const levelAfter = to < count ? levels[positions[to]!]! : paragraphLevel;
    const sos = directionBetween(level, levelBefore);
    const eos = directionBetween(level, levelAfter);
    resolveSequence(paragraph, { positions, from, to, level, sos, eos });
    levelBefore = level;
  }
}

function directionBetween(level: number, neighbour: number): ClassCode {
  // The higher of two levels decides: between 0 and 1 the border is R, between 1 and 2 it is L.
  return Math.max(level, neighbour) & 1 ? R : L;
}

/** Runs that isolates part go on behind them. All are found before any level changes. */
function joinIsolatingRuns(
  { initialClasses: classes, levels }: BidiParagraph,
  positions: Int32Array,
  count: number,
  paragraphLevel: number,
  matches: IsolateMatches,
): RunSequence[] {
  const levelAt = (index: number) =>
    index >= 0 && index < count ? levels[positions[index]!]! : paragraphLevel;
  // Keyed by the text offset of a run's first character, so that the offset of a PDI leads
  // straight to the run it begins.
  const runs = new Map<number, { readonly from: number; readonly to: number }>();
  for (let from = 0, to = 0; from < count; from = to) {
    const level = levelAt(from);
    while (to < count && levels[positions[to]!] === level) to += 1;
    runs.set(positions[from]!, { from, to });
  }
  const sequences: RunSequence[] = [];
  for (const [start, run] of runs) {
    // A run behind an isolate is part of the sequence before it.
    if (classes[start] === PDI && matches.has(start)) continue;
    const joined: number[] = [];
    let next: typeof run | undefined = run;
    let last = run;
    while (next) {
      last = next;
      // Offsets of all the joined runs come to stand side by side, as if the isolated text between
      // them were not there.
      for (let index = last.from; index < last.to; index++) joined.push(positions[index]!);
      const end = positions[last.to - 1]!;
      // Only an initiator at the very end of a run leads on, to the run that its PDI begins.
      const pdi = (1 << classes[end]!) & isolateInitiators ? matches.get(end) : undefined;
      next = pdi === undefined ? undefined : runs.get(pdi);
    }
    const level = levelAt(run.from);
    // A sequence that ends with an unclosed isolate has nothing behind it, so its end is compared
    // with the paragraph's level and not with the isolated text.
    const isOpenIsolate = (1 << classes[positions[last.to - 1]!]!) & isolateInitiators;
    sequences.push({
      positions: Int32Array.from(joined),
      from: 0,
      to: joined.length,
      level,
      sos: directionBetween(level, levelAt(run.from - 1)),
      eos: directionBetween(level, isOpenIsolate ? paragraphLevel : levelAt(last.to)),
    });
  }
  return sequences;
}

/** L1: separators, and the white space before them and at the end of the line. */
function resetWhitespace(classes: Uint8Array, levels: Uint8Array, paragraphLevel: number): void {
  // Read backwards, the end of the text counts like a separator. In "ab \tcd" the tab switches
  // this on, the space before it is reset too, and "b" switches it off.
  let isTrailing = true;
  for (let at = levels.length - 1; at >= 0; at--) {
    const type = classes[at]!;
    if (type === B || type === S) isTrailing = true;
    else if (!((1 << type) & trailing)) isTrailing = false;
    if (isTrailing) levels[at] = paragraphLevel;
  }
}
