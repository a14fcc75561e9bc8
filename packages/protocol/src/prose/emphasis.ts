// The runs of "*", "_" and "~" of one paragraph: which begin emphasis and which end it, as
// the parser has it, and which stand for themselves. "2*3*4" is a sum to whoever wrote it,
// though the parser would make a slanted 3 of it and drop both marks.

interface Begun {
  readonly mark: string;
  length: number;
}

const word = /[\p{L}\p{N}]/u;
const punctuation = /[\p{P}\p{S}]/u;
/** Nobody leaves a space between these and a mark. */
const eastAsian = /[\u2e80-\u9fff\uac00-\ud7af\uff00-\uffef]/;
const isBlank = (character: string) => character.trim() === "";

export class OpenEmphasis {
  #begun: Begun[] = [];

  clear(): void {
    if (this.#begun.length > 0) this.#begun = [];
  }

  /** What ends all that is open, the last first. */
  get ending(): string {
    return this.#begun
      .map(({ mark, length }) => mark.repeat(length))
      .reverse()
      .join("");
  }

  /** The run that would end what was begun last. */
  get innermost(): string {
    const last = this.#begun.at(-1);
    return last ? last.mark.repeat(last.length) : "";
  }

  /** Whether a run behind this character would end what is open. */
  isEndedBy(run: string, before: string): boolean {
    if (isBlank(before)) return false;
    const last = this.#begun.findLast(({ mark }) => mark === run.charAt(0));
    return last !== undefined && last.length <= run.length;
  }

  /** Answers whether the run stands for itself. */
  read(run: string, before: string, behind: string): boolean {
    const mark = run.charAt(0);
    const isOpen = this.#begun.some((begun) => begun.mark === mark && begun.length <= run.length);
    if (isMeant(run, before, behind)) return true;
    const isOfOther = [isOfTerm, isOfFace, isOfFiles, isOfCode].some((isOf) =>
      isOf(run, before, behind),
    );
    if (!isOpen && isOfOther) return true;
    const isWithin = mark === "_" && word.test(before) && word.test(behind);
    if (isWithin) return false;
    let left = run.length;
    if (!isBlank(before)) left = this.#end(mark, left);
    if (left > 0 && run !== "~" && mayBegin(before, behind)) this.#begin(mark, left);
    return false;
  }

  /** Nobody begins the same twice: what "*a, *b" says are no marks. */
  #begin(mark: string, length: number): void {
    this.#begun = this.#begun.filter((begun) => begun.mark !== mark || begun.length !== length);
    this.#begun.push({ mark, length });
  }

  #end(mark: string, length: number): number {
    let left = length;
    while (left > 0) {
      const at = this.#begun.findLastIndex((begun) => begun.mark === mark);
      const begun = this.#begun[at];
      if (!begun) break;
      if (begun.length > left) {
        begun.length -= left;
        return 0;
      }
      left -= begun.length;
      this.#begun = this.#begun.slice(0, at);
    }
    return left;
  }
}

function isMeant(run: string, before: string, behind: string): boolean {
  if (run === "~") return word.test(before) && word.test(behind);
  // "/* so */" and "src/*_test.go"
  if (run === "*" && before === "/") return true;
  return run.startsWith("*") && /[([]/.test(before) && /[)\]]/.test(behind);
}

/** A slanted word has no spaces around it in Chinese or Japanese. */
function isOfTerm(run: string, before: string, behind: string): boolean {
  // "a.*b" looks for something.
  if (run === "*" && before === "." && !isBlank(behind)) return true;
  return run.startsWith("*") && /[a-z\d)\]]/i.test(before) && /[a-z\d_([\\]/i.test(behind);
}

/** "^_^", "-_-" and the right arm of a shrug. */
function isOfFace(run: string, before: string, behind: string): boolean {
  return run === "_" && /[-^<>=~;.)]/.test(before) && /[-^<>=~;./]/.test(behind);
}

/** A command quotes "*.txt" and others, and what stands between them isn't slanted. */
function isOfFiles(run: string, before: string, behind: string): boolean {
  return run === "*" && !word.test(before) && /[./]/.test(behind);
}

/** "$_", "@_", "=~", "linux-*-gnu", and a sign alone in quotes. */
function isOfCode(run: string, before: string, behind: string): boolean {
  if (run.length > 1) return false;
  if (/[$=]/.test(before) || (run === "_" && before === "@")) return true;
  return before === behind && (/['"]/.test(before) || (run === "*" && before === "-"));
}

function mayBegin(before: string, behind: string): boolean {
  // "*.txt" and "x *= 2"
  if (isBlank(behind) || /[.,;:=/?!)\]}]/.test(behind)) return false;
  const isApart = isBlank(before) || punctuation.test(before) || eastAsian.test(before);
  return !punctuation.test(behind) || isApart;
}
