// The outlines of OpenType fonts in PostScript's compact form are small programs that call
// shared ones. A few hundred bytes can call each other for years, and the page runs them all
// before it draws a letter. So they are run here first, without drawing, and counted.

/** The page runs as many steps in a tenth of a second. */
const MOST_STEPS = 20_000_000;
/** Sound fonts take less than 2. */
const MOST_STEPS_PER_BYTE = 10;
const DEEPEST_CALLS = 10;
/** A dictionary holds settings, which take a few hundred bytes. */
const LONGEST_DICTIONARY = 4096;
const MOST_PARTS = 256;

/** Where the programs lie in the table. */
interface ProgramList {
  readonly count: number;
  readonly end: number;
  readonly startOf: (item: number) => number;
}

type Dictionary = ReadonlyMap<number, readonly number[]>;

const operators = { programs: 17, privatePart: 18, ownCalls: 19, parts: 1236, partOf: 1237 };

/**
 * The answer is false, too, for programs that do what no font needs. Reading beyond the
 * table is a range error.
 */
export function areProgramsShort(table: Uint8Array): boolean {
  const view = new DataView(table.buffer, table.byteOffset, table.byteLength);
  const names = readList(view, view.getUint8(2));
  const dictionaries = readList(view, names.end);
  const strings = readList(view, dictionaries.end);
  const sharedCalls = readList(view, strings.end);
  const top = readDictionary(view, dictionaries.startOf(0), dictionaries.startOf(1));
  const programs = readList(view, top.get(operators.programs)?.[0] ?? table.length);
  const partsAt = top.get(operators.parts)?.[0];
  const parts = partsAt === undefined ? [top] : readParts(view, partsAt);
  const ownCalls = parts.map((part) => readOwnCalls(view, part));
  const partOf = readPartNumbers(view, top.get(operators.partOf)?.[0], programs.count);
  const run = new ProgramRun(view, sharedCalls);
  for (let glyph = 0; glyph < programs.count; glyph++) {
    if (!run.runGlyph(programs, glyph, ownCalls[partOf[glyph]!])) return false;
  }
  return true;
}

const ended = "ended";
const refused = "refused";

class ProgramRun {
  #steps = 0;
  #numbers = 0;
  #lastNumber = 0;
  #hints = 0;

  readonly #mostSteps: number;

  readonly #view: DataView;
  readonly #sharedCalls: ProgramList;

  constructor(view: DataView, sharedCalls: ProgramList) {
    this.#view = view;
    this.#sharedCalls = sharedCalls;
    this.#mostSteps = Math.min(MOST_STEPS, view.byteLength * MOST_STEPS_PER_BYTE);
  }

  runGlyph(programs: ProgramList, glyph: number, ownCalls: ProgramList | undefined): boolean {
    this.#numbers = 0;
    this.#hints = 0;
    return this.#run(programs, glyph, ownCalls, 0) !== refused;
  }

  #run(
    list: ProgramList,
    item: number,
    ownCalls: ProgramList | undefined,
    depth: number,
  ): typeof ended | typeof refused | undefined {
    if (item < 0 || item >= list.count || depth > DEEPEST_CALLS) return refused;
    const view = this.#view;
    const end = list.startOf(item + 1);
    for (let at = list.startOf(item); at < end; ) {
      if (++this.#steps > this.#mostSteps) return refused;
      const code = view.getUint8(at);
      at += 1;
      if (code >= 32 || code === 28) {
        this.#lastNumber = code === 28 ? view.getInt16(at) : smallNumber(view, code, at);
        this.#numbers += 1;
        at += code === 28 ? 2 : code === 255 ? 4 : code >= 247 ? 1 : 0;
        continue;
      }
      switch (code) {
        case 10:
        case 29: {
          const calls = code === 10 ? ownCalls : this.#sharedCalls;
          if (!calls) return refused;
          this.#numbers -= 1;
          const called = this.#lastNumber + biasOf(calls);
          const outcome = this.#run(calls, called, ownCalls, depth + 1);
          if (outcome) return outcome;
          continue;
        }
        case 11:
          return undefined;
        case 14:
          return ended;
        // Hints, and masks with a bit for each of them.
        case 1:
        case 3:
        case 18:
        case 19:
        case 20:
        case 23:
          this.#hints += this.#numbers >> 1;
          if (code === 19 || code === 20) at += (this.#hints + 7) >> 3;
          break;
        case 12: {
          const second = view.getUint8(at);
          at += 1;
          // Calculations could hide which program is called.
          if (second < 34) return refused;
        }
      }
      this.#numbers = 0;
    }
    return undefined;
  }
}

/** Numbers of programs are written so that the first ones are short. */
function biasOf({ count }: ProgramList): number {
  return count < 1240 ? 107 : count < 33_900 ? 1131 : 32_768;
}

function smallNumber(view: DataView, code: number, at: number): number {
  if (code === 255) return view.getInt16(at);
  if (code >= 251) return (251 - code) * 256 - view.getUint8(at) - 108;
  return code >= 247 ? (code - 247) * 256 + view.getUint8(at) + 108 : code - 139;
}

function readList(view: DataView, at: number): ProgramList {
  const count = view.getUint16(at);
  if (count === 0) return { count, end: at + 2, startOf: () => at + 2 };
  const size = view.getUint8(at + 2);
  const data = at + 2 + (count + 1) * size;
  const startOf = (item: number) => {
    let offset = 0;
    for (let byte = at + 3 + item * size, last = byte + size; byte < last; byte++) {
      offset = offset * 256 + view.getUint8(byte);
    }
    return data + offset;
  };
  return { count, end: startOf(count), startOf };
}

function readDictionary(view: DataView, start: number, end: number): Dictionary {
  if (end - start > LONGEST_DICTIONARY) throw new RangeError("Too many settings");
  const entries = new Map<number, readonly number[]>();
  let numbers: number[] = [];
  for (let at = start; at < end; ) {
    const code = view.getUint8(at);
    at += 1;
    if (code < 28) {
      entries.set(code === 12 ? 1200 + view.getUint8(at) : code, numbers);
      if (code === 12) at += 1;
      numbers = [];
    } else if (code === 29) {
      numbers.push(view.getInt32(at));
      at += 4;
    } else if (code === 30) {
      // A decimal number, which says nothing of places.
      while ((view.getUint8(at) & 0xf) !== 0xf) at += 1;
      numbers.push(0);
      at += 1;
    } else {
      numbers.push(code === 28 ? view.getInt16(at) : smallNumber(view, code, at));
      at += code === 28 ? 2 : code >= 247 ? 1 : 0;
    }
  }
  return entries;
}

function readParts(view: DataView, at: number): Dictionary[] {
  const list = readList(view, at);
  if (list.count > MOST_PARTS) throw new RangeError("Too many parts");
  return Array.from({ length: list.count }, (_, part) =>
    readDictionary(view, list.startOf(part), list.startOf(part + 1)),
  );
}

function readOwnCalls(view: DataView, part: Dictionary): ProgramList | undefined {
  const [size = 0, start = 0] = part.get(operators.privatePart) ?? [];
  const place = readDictionary(view, start, start + size).get(operators.ownCalls)?.[0];
  return place === undefined ? undefined : readList(view, start + place);
}

/** Each glyph belongs to one part. Fonts with one part have no list. */
function readPartNumbers(view: DataView, at: number | undefined, count: number): Uint8Array {
  const numbers = new Uint8Array(count);
  if (at === undefined) return numbers;
  if (view.getUint8(at) === 0) {
    for (let glyph = 0; glyph < count; glyph++) numbers[glyph] = view.getUint8(at + 1 + glyph);
    return numbers;
  }
  const ranges = view.getUint16(at + 1);
  for (let range = at + 3, last = range + ranges * 3; range < last; range += 3) {
    numbers.fill(view.getUint8(range + 2), view.getUint16(range));
  }
  return numbers;
}
