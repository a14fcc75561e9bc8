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
/** Letters of languages with spaces between words: a star among them stands for itself. */
const spaced = "\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{Nd}";
const factor = new RegExp(`[${spaced})\\]]`, "u");
const nextFactor = new RegExp(`[${spaced}_([\\\\]`, "u");
const digit = /\p{Nd}/u;
/** "**Total:**5" */
const endOfLabel = /[:：.!?…"”’)%]|\p{Emoji_Presentation}/u;
/** Gaps of a form and hidden numbers, as in "__/__/____", "Name:____, age:____" and "***-**-1234". */
const gap = /^(?:__+|\*{3,})(?:[-–—/.,:;)\]"'”’»](?![\p{L}\p{N}])|[@，。、；：／）])/u;
/** "price*amount" in a language without spaces between words. */
const product = /^\*[^\s*]+\*[\p{L}\p{N}]/u;

/** At the end of a text that broke off, whatever is open ends. */
export function joinRuns(
  children: readonly PhrasingContent[],
  { text, writing }: Meaning,
  isAtEnd: boolean,
): PhrasingContent[] {
  const done: PhrasingContent[] = [];
  const begun: Begun[] = [];

  /** Answers how many marks that took. */
  const end = (one: Begun, most: number): number => {
    const used = Math.min(2, one.left, most);
    const within = joined(done.splice(one.at + 1));
    one.left -= used;
    done[one.at] = { type: "text", value: one.mark.repeat(one.left) };
    begun.length = begun.indexOf(one) + (one.left === 0 ? 0 : 1);
    const type = one.mark === "~" ? "delete" : used === 2 ? "strong" : "emphasis";
    if (within.length > 0) done.push({ type, children: within });
    return used;
  };

  const read = (run: string, at: number) => {
    const behindRun = at + run.length;
    // What the last run ends does so in any case.
    if (isAtEnd && behindRun >= text.length) return;
    const mark = run.charAt(0);
    const before = [...text.slice(Math.max(0, at - 2), at)].at(-1) ?? "";
    // "*...and so on*" is slanted, and "*.txt" isn't.
    const [behind = " "] = text.startsWith("..", behindRun)
      ? "…"
      : text.slice(behindRun, behindRun + 2);
    const isOpen = begun.some((one) => one.isSure && one.mark === mark && one.left <= run.length);
    const isEnd = isOpen && !isBlank(before);
    const isText =
      isMeant(run, before, behind) ||
      (!isOpen && isOfOther(run, before, behind)) ||
      (writing.isByPerson && !isEnd && word.test(before) && product.test(text.slice(at, at + 100)));
    let { mayBegin, mayEnd } = sidesOf(mark, before, behind);
    if (isText) mayBegin = mayEnd = false;
    const isGap = gap.test(run + text.slice(behindRun, behindRun + 3));
    if (isGap) mayBegin = false;
    if (isEnd && run === "**" && endOfLabel.test(before) && word.test(behind)) mayEnd = true;
    let left = run.length;
    const mayPair = (one: Begun) =>
      one.mark === mark &&
      // Unless as many began something.
      !(isGap && run.length > 3 && one.left !== left) &&
      (mark === "~"
        ? one.left === left
        : !(one.mayEnd || mayBegin) || left % 3 === 0 || (one.left + left) % 3 !== 0);
    for (
      let one = mayEnd && begun.findLast(mayPair);
      one;
      one = left > 0 && begun.findLast(mayPair)
    )
      left -= end(one, left);
    if (left === 0) return;
    done.push({ type: "text", value: mark.repeat(left) });
    if (!mayBegin || begun.length >= MOST_BEGUN || (mark === "~" && left > 2)) return;
    const isFree = !isEnd || left < run.length;
    const isSure = isFree && run !== "~" && !isBlank(behind) && !/[.,;:=/?!)\]}]/.test(behind);
    begun.push({ mark, left, at: done.length - 1, mayEnd, isSure });
  };

  for (const child of children)
    if (child.type === "run") read(child.value, child.position?.start.offset ?? 0);
    else done.push(child);
  const ended = new Set<string>();
  for (let one = isAtEnd && begun.at(-1); one; one = begun.at(-1)) {
    const key = one.mark + one.left;
    // Nobody begins the same twice: what "*a, *b" says are no marks.
    if (one.isSure && !ended.has(key)) end(one, one.left);
    else begun.pop();
    if (one.isSure) ended.add(key);
  }
  return joined(done);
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
  // A prompt names a folder, as in "ann@pc:~$".
  if (run === "~") return (word.test(before) && word.test(behind)) || /[$#/\\]/.test(behind);
  if (run === "*" && digit.test(before) && digit.test(behind)) return true;
  // "/* so */" and "src/*_test.go"
  if (run === "*" && before === "/") return true;
  // The month in "**.**.1986", and what nobody may see of "****-****-1234"
  if (run.length > 1 && before === behind && /[-/.]/.test(before)) return true;
  return run.startsWith("*") && /[([]/.test(before) && /[)\]]/.test(behind);
}

function isOfOther(run: string, before: string, behind: string): boolean {
  const isStar = run.startsWith("*");
  // A slanted word has no spaces around it in Chinese or Japanese.
  if (isStar && factor.test(before) && nextFactor.test(behind)) return true;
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
