// The instruction of an `EQ` field, which draws signs above and beside each other. An
// element is a letter behind a backslash, with its options and then its parts in brackets:
// `\f(1,2)` is a fraction, `\s\up 8(2)` a raised 2.

/** A stretch of the instruction that is shown as it stands. */
interface EquationLetters {
  readonly kind: "letters";
  readonly start: number;
  readonly end: number;
}

export interface EquationElement {
  readonly kind: "element";
  readonly name: string;
  readonly options: readonly EquationOption[];
  readonly parts: readonly (readonly EquationPart[])[];
}

export type EquationPart = EquationLetters | EquationElement;

interface EquationOption {
  readonly name: string;
  readonly number?: number;
  /** A bracket, or the sign of a sum. */
  readonly sign?: string;
}

export interface EquationInstruction {
  readonly parts: readonly EquationPart[];
  /** The words behind `\*`: how large guide text is, and how it is aligned. */
  readonly settings: readonly string[];
}

/** What stands in more brackets is shown with them. */
const DEEPEST_PART = 16;

const fieldName = /\s*\w+\s*/y;
const setting = /\\\*\s*("[^"]*"|[^\s\\]+)\s*/y;
const element = /\\([abdfilorsx])(?![a-z])\s*/iy;
/** Some choose a bracket or another sign, which has a backslash of its own. */
const option = /\\(?:([lrbfv]c)\s*\\(.)|([a-z]{2})\s*(-?\d+)?)\s*/iy;

export function readEquationField(instruction: string): EquationInstruction {
  const reader = new InstructionReader(instruction);
  return { parts: reader.read(), settings: reader.settings };
}

class InstructionReader {
  readonly settings: string[] = [];
  readonly #text: string;
  /** Where a comma begins the decimals, parts are set apart by semicolons. */
  readonly #separator: string;
  #at = 0;

  constructor(text: string) {
    this.#text = text;
    this.#separator = text.includes(";") ? ";" : ",";
  }

  read(): EquationPart[] {
    this.#take(fieldName);
    return this.#readPart(0);
  }

  #take(pattern: RegExp): RegExpExecArray | undefined {
    pattern.lastIndex = this.#at;
    const found = pattern.exec(this.#text) ?? undefined;
    if (found) this.#at += found[0].length;
    return found;
  }

  /** `depth` is the number of brackets around it; it ends with a separator or the last one. */
  #readPart(depth: number): EquationPart[] {
    const parts: EquationPart[] = [];
    let name: string | undefined;
    /** Whether the element's brackets are still to come. */
    let isAwaited = false;
    let options: EquationOption[] = [];
    /** Brackets that are shown; what ends a part elsewhere is shown within them. */
    let plainBrackets = 0;
    while (this.#at < this.#text.length) {
      const sign = this.#text[this.#at] ?? "";
      const isEnd = sign === ")" || sign === this.#separator;
      if (depth > 0 && plainBrackets === 0 && isEnd) break;
      if (sign === "(" && isAwaited && name !== undefined && depth < DEEPEST_PART) {
        parts.push({ kind: "element", name, options, parts: this.#readBrackets(depth + 1) });
        // Another option of the same element may follow, with brackets of its own.
        options = [];
        isAwaited = false;
        continue;
      }
      if (sign === "\\") {
        const stated = this.#take(setting);
        if (stated) this.settings.push(stated[1] ?? "");
        const begun = stated ? undefined : this.#take(element);
        if (begun) {
          name = begun[1]?.toLowerCase();
          options = [];
        }
        const chosen = stated || begun ? undefined : this.#take(option);
        if (chosen) options.push(optionOf(chosen));
        if (begun || chosen) isAwaited = true;
        if (stated || begun || chosen) continue;
        // A sign that would mean something else without the backslash.
        this.#at++;
      } else if (sign === "(") plainBrackets++;
      else if (sign === ")") plainBrackets--;
      name = undefined;
      this.#readLetter(parts);
    }
    return parts;
  }

  #readBrackets(depth: number): EquationPart[][] {
    const parts: EquationPart[][] = [];
    do {
      this.#at++;
      parts.push(this.#readPart(depth));
    } while (this.#text[this.#at] === this.#separator);
    this.#at++;
    return parts;
  }

  #readLetter(parts: EquationPart[]): void {
    const start = this.#at++;
    if (start >= this.#text.length) return;
    const end = this.#at;
    const last = parts.at(-1);
    if (last?.kind === "letters" && last.end === start) parts[parts.length - 1] = { ...last, end };
    else parts.push({ kind: "letters", start, end });
  }
}

function optionOf([, choosing, sign, name, number]: RegExpExecArray): EquationOption {
  return {
    name: (choosing ?? name ?? "").toLowerCase(),
    ...(sign !== undefined && { sign }),
    ...(number !== undefined && { number: Number(number) }),
  };
}
