// Runs of "*", "_" and "~" among words. "2*3*4" is a sum to whoever wrote it, though markdown
// makes a slanted 3 of it and drops both marks. So a run asks first whether it stands for itself,
// and only then what it ends or begins. There are no spaces between words in Chinese or Japanese.

import type { Literal, PhrasingContent } from "mdast";
import type { Meaning } from "./meaning.ts";

interface Run extends Literal {
  readonly type: "run";
}

declare module "mdast" {
  interface PhrasingContentMap {
    run: Run;
  }
  interface RootContentMap {
    run: Run;
  }
}

interface Begun {
  readonly mark: string;
  left: number;
  /** Where its marks stand among what is done. */
  readonly at: number;
  readonly mayEnd: boolean;
  /** Whoever wrote "*, so" hardly began anything. */
  readonly isSure: boolean;
}

/** Nobody stresses words within so many others. */
const MOST_BEGUN = 100;
const word = /[\p{L}\p{N}]/u;
const sign = /[\p{P}\p{S}]/u;
const eastAsian = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef\u{20000}-\u{3ffff}]/u;
const isBlank = (character: string) => character.trim() === "";
/** "**Total:**5" */
const endOfLabel = /[:：.!?…"”’)%]/;
/** "price*amount" in a language without spaces between words. */
const product = /^\*[^\s*]+\*[\p{L}\p{N}]/u;

/** At the end of a text that broke off, whatever is open ends. */
export function joinRuns(
  children: readonly PhrasingContent[],
  meaning: Meaning,
  isAtEnd: boolean,
): PhrasingContent[] {
  const runs = new Runs(meaning, isAtEnd);
  for (const child of children) runs.add(child);
  return runs.end();
}

class Runs {
  readonly #meaning: Meaning;
  readonly #isAtEnd: boolean;
  readonly #done: PhrasingContent[] = [];
  readonly #begun: Begun[] = [];

  constructor(meaning: Meaning, isAtEnd: boolean) {
    this.#meaning = meaning;
    this.#isAtEnd = isAtEnd;
  }

  add(child: PhrasingContent): void {
    if (child.type === "run") this.#read(child.value, child.position?.start.offset ?? 0);
    else this.#done.push(child);
  }

  end(): PhrasingContent[] {
    if (this.#isAtEnd) {
      const ended = new Set<string>();
      while (this.#begun.length > 0) {
        const last = this.#begun.length - 1;
        const { mark = "", left = 0, isSure = false } = this.#begun[last] ?? {};
        // Nobody begins the same twice: what "*a, *b" says are no marks.
        if (isSure && !ended.has(mark + left)) this.#endBegun(last, left);
        else this.#begun.pop();
        if (isSure) ended.add(mark + left);
      }
    }
    return joined(this.#done);
  }

  #read(run: string, at: number): void {
    const { text, writing } = this.#meaning;
    const end = at + run.length;
    const mark = run.charAt(0);
    const before = [...text.slice(Math.max(0, at - 2), at)].at(-1) ?? "";
    // "*...and so on*" is slanted, and "*.txt" isn't.
    const behind = text.startsWith("..", end)
      ? "…"
      : String.fromCodePoint(text.codePointAt(end) ?? 32);
    const isOpen = this.#begun.some(
      (begun) => begun.isSure && begun.mark === mark && begun.left <= run.length,
    );
    const isEnd = isOpen && !isBlank(before);
    // What it ends ends there in any case.
    if (this.#isAtEnd && end >= text.length) return;
    const isProduct = writing.isByPerson && !isEnd && run === "*" && word.test(before);
    const isText =
      isMeant(run, before, behind) ||
      (!isOpen && isOfOther(run, before, behind)) ||
      (isProduct && product.test(text.slice(at, at + 100)));
    const sides = isText ? { mayBegin: false, mayEnd: false } : sidesOf(mark, before, behind);
    if (isEnd && run === "**" && endOfLabel.test(before) && word.test(behind)) sides.mayEnd = true;
    const left = sides.mayEnd ? this.#endWith(mark, run.length, sides.mayBegin) : run.length;
    if (left === 0) return;
    this.#done.push({ type: "text", value: mark.repeat(left) });
    if (!sides.mayBegin || this.#begun.length >= MOST_BEGUN || (mark === "~" && left > 2)) return;
    const isSure =
      run !== "~" &&
      !(isEnd && left === run.length) &&
      !isBlank(behind) &&
      !/[.,;:=/?!)\]}]/.test(behind);
    this.#begun.push({ mark, left, at: this.#done.length - 1, mayEnd: sides.mayEnd, isSure });
  }

  #endWith(mark: string, length: number, mayBegin: boolean): number {
    let left = length;
    while (left > 0) {
      const index = this.#begun.findLastIndex((begun) => {
        if (begun.mark !== mark) return false;
        if (mark === "~") return begun.left === left;
        const isDoubtful = (begun.mayEnd || mayBegin) && left % 3 !== 0;
        return !isDoubtful || (begun.left + left) % 3 !== 0;
      });
      if (index < 0) break;
      left -= this.#endBegun(index, left);
    }
    return left;
  }

  /** Answers how many marks that took. */
  #endBegun(index: number, most: number): number {
    const begun = this.#begun[index];
    if (!begun) return most;
    const used = Math.min(2, begun.left, most);
    const children = joined(this.#done.splice(begun.at + 1));
    begun.left -= used;
    this.#done[begun.at] = { type: "text", value: begun.mark.repeat(begun.left) };
    this.#begun.length = begun.left === 0 ? index : index + 1;
    const type = begun.mark === "~" ? "delete" : used === 2 ? "strong" : "emphasis";
    if (children.length > 0) this.#done.push({ type, children });
    return used;
  }
}

/** Texts beside each other are one. */
function joined(children: readonly PhrasingContent[]): PhrasingContent[] {
  const all: PhrasingContent[] = [];
  for (const child of children) {
    const last = all.at(-1);
    if (child.type === "text" && last?.type === "text")
      all[all.length - 1] = { ...last, value: last.value + child.value };
    else if (child.type !== "text" || child.value !== "") all.push(child);
  }
  return all;
}

/** What markdown allows, and Chinese needs. */
function sidesOf(mark: string, before: string, behind: string) {
  const isSign = (side: string) => sign.test(side) && !eastAsian.test(side);
  const isApart = (side: string, other: string) =>
    !isBlank(side) &&
    (!isSign(side) || isBlank(other) || sign.test(other) || eastAsian.test(other));
  const begins = isApart(behind, before) || behind === "~";
  const ends = isApart(before, behind) || before === "~";
  if (mark !== "_") return { mayBegin: begins, mayEnd: ends };
  const isFree = (side: string) => isBlank(side) || sign.test(side);
  return {
    mayBegin: begins && (isFree(before) || !ends),
    mayEnd: ends && (isFree(behind) || !begins),
  };
}

function isMeant(run: string, before: string, behind: string): boolean {
  if (run === "~") return word.test(before) && word.test(behind);
  // "/* so */" and "src/*_test.go"
  if (run === "*" && before === "/") return true;
  return run.startsWith("*") && /[([]/.test(before) && /[)\]]/.test(behind);
}

function isOfOther(run: string, before: string, behind: string): boolean {
  const isStar = run.startsWith("*");
  // A slanted word has no spaces around it in Chinese or Japanese.
  if (isStar && /[a-z\d)\]]/i.test(before) && /[a-z\d_([\\]/i.test(behind)) return true;
  if (run.length > 1) return false;
  // "a.*b" looks for something. A command quotes "*.txt" and others.
  if (isStar && before === "." && !isBlank(behind)) return true;
  if (isStar && !word.test(before) && /[./]/.test(behind)) return true;
  // "^_^", "-_-" and the right arm of a shrug
  if (run === "_" && /[-^<>=~;.)]/.test(before) && /[-^<>=~;./]/.test(behind)) return true;
  // "$_", "@_", "=~", "linux-*-gnu", and a sign alone in quotes
  if (/[$=]/.test(before) || (run === "_" && before === "@")) return true;
  return before === behind && (/['"]/.test(before) || (isStar && before === "-"));
}
