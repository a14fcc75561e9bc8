// The rules of the Unicode Bidirectional Algorithm that work on one isolating run
// sequence: weak types (W1–W7), bracket pairs (N0), neutrals (N1, N2) and the levels
// that follow (I1, I2). The names of the rules are those of UAX #9.

import { bracketPairs } from "../unicode/bracket-pairs-data.ts";
import { bidiClasses } from "../unicode/character-properties.ts";

/** A class by its code, the index into `bidiClasses`. */
export type ClassCode = number;

const code = Object.fromEntries(bidiClasses.map((name, index) => [name, index])) as Readonly<
  Record<(typeof bidiClasses)[number], ClassCode>
>;

export { code as classCode };

const { L, R, AL, EN, ES, ET, AN, CS, NSM, ON, B, S, WS, LRI, RLI, FSI, PDI } = code;

export function maskOf(...classes: readonly ClassCode[]): number {
  return classes.reduce((mask, one) => mask | (1 << one), 0);
}

const isolateControls = maskOf(LRI, RLI, FSI, PDI);
const neutrals = maskOf(B, S, WS, ON) | isolateControls;
const separators = maskOf(ES, CS);

/** Characters without those that rule X9 removes. Only their types and levels change. */
export interface RunSequence {
  /** Offsets of the sequence's characters, in `positions` from `from` up to `to`. */
  readonly positions: Int32Array;
  readonly from: number;
  readonly to: number;
  readonly level: number;
  /** L or R: what the text before and after the sequence counts as. */
  readonly sos: ClassCode;
  readonly eos: ClassCode;
}

export interface BidiParagraph {
  /** One code point for each offset. */
  readonly characters: ArrayLike<number>;
  readonly initialClasses: Uint8Array;
  readonly types: Uint8Array;
  readonly levels: Uint8Array;
}

export function resolveSequence(paragraph: BidiParagraph, sequence: RunSequence): void {
  const present = resolveMarksAndNumbers(paragraph, sequence);
  if (present & separators) joinNumbers(paragraph.types, sequence);
  if (present & maskOf(EN, ES, ET, CS)) resolveTerminators(paragraph.types, sequence);
  if (present & neutrals || present & maskOf(ES, ET, CS)) {
    resolveBrackets(paragraph, sequence);
    resolveNeutrals(paragraph.types, sequence);
  }
  setImplicitLevels(paragraph, sequence);
}

/** W1 to W3. Gives the mask of the types that remain. */
function resolveMarksAndNumbers(
  { types }: BidiParagraph,
  { positions, from, to, sos }: RunSequence,
): number {
  let present = 0;
  let previous = sos;
  let lastStrong = sos;
  for (let index = from; index < to; index++) {
    const at = positions[index]!;
    let type = types[at]!;
    if (type === NSM) type = (1 << previous) & isolateControls ? ON : previous;
    previous = type;
    if (type === L || type === R || type === AL) lastStrong = type;
    if (type === AL) type = R;
    else if (type === EN && lastStrong === AL) type = AN;
    types[at] = type;
    present |= 1 << type;
  }
  return present;
}

/** W4: a single separator between two numbers of a kind is part of the number. */
function joinNumbers(types: Uint8Array, { positions, from, to }: RunSequence): void {
  for (let index = from + 1; index < to - 1; index++) {
    const type = types[positions[index]!]!;
    if (type !== ES && type !== CS) continue;
    const before = types[positions[index - 1]!]!;
    if (before !== types[positions[index + 1]!]) continue;
    if (before === EN || (before === AN && type === CS)) types[positions[index]!] = before;
  }
}

/** W5 to W7: terminators join European numbers, and those join Latin text. */
function resolveTerminators(types: Uint8Array, { positions, from, to, sos }: RunSequence): void {
  let lastStrong = sos;
  let followsNumber = false;
  for (let index = from; index < to; index++) {
    const at = positions[index]!;
    const type = types[at]!;
    let isNumber = type === EN;
    if (type === ET) {
      let next = index + 1;
      while (next < to && types[positions[next]!] === ET) next += 1;
      isNumber = followsNumber || (next < to && types[positions[next]!] === EN);
      const resolved = isNumber ? (lastStrong === L ? L : EN) : ON;
      for (; index < next; index++) types[positions[index]!] = resolved;
      index -= 1;
    } else if (type === EN) {
      if (lastStrong === L) types[at] = L;
    } else if (type === ES || type === CS) {
      types[at] = ON;
    } else if (type === L || type === R) {
      lastStrong = type;
    }
    followsNumber = isNumber;
  }
}

/** What a bracket opens or closes: both of a pair, and their equivalents, have one value. */
const openingBrackets = new Map<number, number>();
const closingBrackets = new Map<number, number>();
for (const pair of bracketPairs.match(/../gu) ?? []) {
  const [open, close] = Array.from(pair, (character) => character.codePointAt(0)!);
  const identity = pair.normalize("NFC").codePointAt(0)!;
  openingBrackets.set(open!, identity);
  closingBrackets.set(close!, identity);
}
const DEEPEST_BRACKETS = 63;

/** N0: a pair of brackets goes with the text inside it, or with what stands before. */
function resolveBrackets(paragraph: BidiParagraph, sequence: RunSequence): void {
  const pairs = findBracketPairs(paragraph, sequence);
  if (!pairs) return;
  const { types } = paragraph;
  const { positions, from, level, sos } = sequence;
  const embedding = level & 1 ? R : L;
  for (const [open, close] of pairs) {
    let hasOpposite = false;
    let direction: ClassCode | undefined;
    for (let index = open + 1; index < close; index++) {
      const strong = strongTypeOf(types[positions[index]!]!);
      if (strong === embedding) {
        direction = embedding;
        break;
      }
      if (strong !== undefined) hasOpposite = true;
    }
    if (direction === undefined) {
      if (!hasOpposite) continue;
      let before = sos;
      for (let index = open - 1; index >= from; index--) {
        const strong = strongTypeOf(types[positions[index]!]!);
        if (strong === undefined) continue;
        before = strong;
        break;
      }
      direction = before;
    }
    setBracketType(paragraph, sequence, open, direction);
    setBracketType(paragraph, sequence, close, direction);
  }
}

/** Marks on a bracket follow it. */
function setBracketType(
  { types, initialClasses }: BidiParagraph,
  { positions, to }: RunSequence,
  bracket: number,
  direction: ClassCode,
): void {
  types[positions[bracket]!] = direction;
  for (let index = bracket + 1; index < to; index++) {
    if (initialClasses[positions[index]!] !== NSM) return;
    types[positions[index]!] = direction;
  }
}

/** Indices into the sequence, in the order of the opening brackets. */
function findBracketPairs(
  { characters, types }: BidiParagraph,
  { positions, from, to }: RunSequence,
): (readonly [open: number, close: number])[] | undefined {
  const open: { readonly identity: number; readonly index: number }[] = [];
  let pairs: (readonly [number, number])[] | undefined;
  for (let index = from; index < to; index++) {
    const at = positions[index]!;
    if (types[at] !== ON) continue;
    const character = characters[at]!;
    const opening = openingBrackets.get(character);
    if (opening !== undefined) {
      if (open.length === DEEPEST_BRACKETS) break;
      open.push({ identity: opening, index });
      continue;
    }
    const closing = closingBrackets.get(character);
    if (closing === undefined) continue;
    for (let depth = open.length - 1; depth >= 0; depth--) {
      const candidate = open[depth]!;
      if (candidate.identity !== closing) continue;
      pairs ??= [];
      pairs.push([candidate.index, index]);
      open.length = depth;
      break;
    }
  }
  return pairs?.sort(([left], [right]) => left - right);
}

/** Numbers count as right-to-left among neutrals. */
function strongTypeOf(type: ClassCode): ClassCode | undefined {
  if (type === L) return L;
  return type === R || type === EN || type === AN ? R : undefined;
}

/** N1 and N2. */
function resolveNeutrals(
  types: Uint8Array,
  { positions, from, to, level, sos, eos }: RunSequence,
): void {
  const embedding = level & 1 ? R : L;
  let before = sos;
  for (let index = from; index < to; index++) {
    const type = types[positions[index]!]!;
    if (!((1 << type) & neutrals)) {
      before = type === L ? L : R;
      continue;
    }
    let end = index + 1;
    while (end < to && (1 << types[positions[end]!]!) & neutrals) end += 1;
    const after = end < to ? (types[positions[end]!] === L ? L : R) : eos;
    const resolved = before === after ? before : embedding;
    for (; index < end; index++) types[positions[index]!] = resolved;
    index -= 1;
  }
}

/** I1 and I2. */
function setImplicitLevels(
  { types, levels }: BidiParagraph,
  { positions, from, to, level }: RunSequence,
): void {
  const isOdd = (level & 1) === 1;
  for (let index = from; index < to; index++) {
    const at = positions[index]!;
    const type = types[at]!;
    if (isOdd) levels[at] = type === R ? level : level + 1;
    else levels[at] = type === L ? level : type === R ? level + 1 : level + 2;
  }
}
