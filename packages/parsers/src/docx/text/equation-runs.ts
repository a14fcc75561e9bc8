// What an `EQ` field shows. Most are made by East Asian editions: guide text over a word, a
// circle around a number. These become text; fractions, roots and the like are typeset.

import type { MathNode } from "@orvane/core/models/equation";
import type { Run, TextRun } from "@orvane/core/models/word-text";
import { type EquationElement, type EquationPart, readEquationField } from "./equation-field.ts";
import type { OpenField } from "./fields.ts";
import { putGuideOver } from "./guide-text.ts";

type Parts = readonly EquationPart[];

/** Word processors write a few hundred letters. Typesetting costs the square of the length. */
const LONGEST_TYPESET = 4000;

/**
 * Chooses between two outputs: one math run if some part needs typesetting, otherwise text runs
 * that keep each letter's look. A field over the limit becomes text even if it holds a fraction,
 * so `\f(1,2)` would then read "12".
 */
export function equationRuns(field: OpenField): readonly Run[] {
  const { parts, settings } = readEquationField(field.instruction);
  const isTooLong = field.instruction.length > LONGEST_TYPESET;
  if (isTooLong || !parts.some(isTypeset)) return new TextWriter(field, settings).write(parts);
  // A math run has a single look, taken from the first letter of the whole instruction, field name
  // included.
  const [first] = field.lettersFrom(0);
  const { fontSize, color, revision } = first ?? {};
  const nodes = nodesOf(parts, field);
  return [{ type: "math", nodes, display: false, fontSize, color: color ?? undefined, revision }];
}

/**
 * Of the letters that the reader accepts, `d`, `l`, `o` and `s` are left out, as text can stand in
 * for them.
 */
const typesetElements: ReadonlySet<string> = new Set("abfirx");

/**
 * Searches nested parts too: a fraction within a raised part makes the whole field typeset.
 */
function isTypeset(part: EquationPart): boolean {
  if (part.kind === "letters") return false;
  return typesetElements.has(part.name) || part.parts.some((inner) => inner.some(isTypeset));
}

/**
 * Finds the first match in the order of the element's options, not in the order of `names`.
 */
const optionOf = ({ options }: EquationElement, ...names: readonly string[]) =>
  options.find(({ name }) => names.includes(name));

/**
 * The order matters, as the number behind `jc` is an index here: `\* jc2` means "distributeSpace".
 */
const guideAligns = ["center", "distributeLetter", "distributeSpace", "left", "right"];
const alignOfOption = new Map([
  ["al", "left"],
  ["ac", "center"],
  ["ar", "right"],
  ["ad", "distributeSpace"],
]);
/** How many points letters are moved up or down, where the field names no number. */
const USUAL_SHIFT = 2;

/**
 * Writes parts as text by calling itself for nested ones. The settings belong to the whole field,
 * so they hold for overstruck signs at any depth.
 */
class TextWriter {
  readonly #field: OpenField;
  readonly #settings: readonly string[];

  constructor(field: OpenField, settings: readonly string[]) {
    this.#field = field;
    this.#settings = settings;
  }

  write(parts: Parts): Run[] {
    return parts.flatMap((part) => {
      if (part.kind === "letters") return this.#field.lettersFrom(part.start, part.end);
      if (part.name === "o") return this.#writeOverstruck(part);
      // The parts follow each other without their separators. Shifts add up: 3 points around a
      // part raised by 8 give a position of 11.
      const runs = part.parts.flatMap((inner) => this.write(inner));
      return part.name === "s" ? runs.map((run) => shifted(run, shiftOf(part))) : runs;
    });
  }

  /** Signs that stand over each other. */
  #writeOverstruck(element: EquationElement): readonly Run[] {
    const { parts } = element;
    // Only the first raised part becomes the guide. Any other stays in `rest` and is written as
    // shifted letters.
    const guide = parts.find(isRaised);
    const rest = parts.filter((part) => part !== guide).flatMap((part) => this.write(part));
    if (!guide) {
      // Frames are tried before marks. If neither fits, the signs stand one after another.
      const enclosed = enclosedSign(rest) ?? markedLetters(rest);
      return enclosed ? [enclosed] : rest;
    }
    const [raised] = guide;
    // Reads the number at the end of a setting: "hps10" gives 10 half points, thus a guide text of
    // 5 points.
    const numberOf = (name: string) => {
      const stated = this.#settings.find((word) => word.startsWith(name))?.slice(name.length);
      return stated ? Number(stated) : undefined;
    };
    const size = numberOf("hps");
    const align = element.options.flatMap(({ name }) => alignOfOption.get(name) ?? [])[0];
    return putGuideOver(
      rest,
      raised.parts.flatMap((part) => this.write(part)).filter((run) => run.type === "text"),
      {
        fontSizePt: size === undefined ? undefined : size / 2,
        raisePt: shiftOf(raised),
        align: guideAligns[numberOf("jc") ?? -1] ?? align,
      },
    );
  }
}

/**
 * The part must hold one raised element and nothing else; even a blank beside it counts as another
 * part.
 */
function isRaised(parts: Parts): parts is readonly [EquationElement] {
  const [only, ...others] = parts;
  return others.length === 0 && only?.kind === "element" && only.name === "s" && shiftOf(only) > 0;
}

function shiftOf(element: EquationElement): number {
  const up = optionOf(element, "up");
  const down = optionOf(element, "do");
  return down ? -(down.number ?? USUAL_SHIFT) : (up?.number ?? USUAL_SHIFT);
}

function shifted(run: Run, points: number): Run {
  return run.type === "text" ? { ...run, position: (run.position ?? 0) + points } : run;
}

const circles: ReadonlySet<string> = new Set("○〇◯");
const squares: ReadonlySet<string> = new Set("□☐");
const otherFrames: ReadonlySet<string> = new Set("△◇");
const squareBorder = { style: "single", width: 0.5 };
/** Numbers, letters and words that have a sign with a circle around them. */
const enclosedSigns: ReadonlyMap<string, string> = new Map(
  [
    [0x2460, 0x2473],
    [0x24b6, 0x24ea],
    [0x3251, 0x325f],
    [0x3280, 0x32bf],
    [0x32d0, 0x32fe],
  ].flatMap(([first = 0, last = 0]) =>
    Array.from({ length: last - first + 1 }, (_, index): [string, string] => {
      const sign = String.fromCodePoint(first + index);
      // Compatibility normalization strips the circle, so ⑫ is filed under "12".
      return [sign.normalize("NFKC"), sign];
    }),
  ),
);

/**
 * Expects the frame first and the word in the runs after it. "○" with "1" and "2" becomes ⑫ in the
 * look of the frame, and a square becomes a border. Undefined means that there is no frame, which
 * leaves the runs to `markedLetters`.
 */
function enclosedSign(runs: readonly Run[]): TextRun | undefined {
  const texts = runs.filter((run) => run.type === "text");
  const [frame, first, ...others] = texts;
  if (!frame || !first || texts.length < runs.length) return undefined;
  const around = frame.text.trim();
  const word = [first, ...others].map(({ text }) => text).join("");
  if (squares.has(around)) return { ...first, text: word, border: squareBorder };
  // The word is normalized like the keys, so a full-width "１" finds ① as well.
  const sign = circles.has(around) && enclosedSigns.get(word.trim().normalize("NFKC"));
  if (sign) return { ...frame, text: sign };
  // The words matter more than their frame if there is no such sign.
  const hasFrame = circles.has(around) || otherFrames.has(around);
  return hasFrame ? { ...first, text: word } : undefined;
}

/** Signs that have a second form which stands on the letter before it. */
const marks: ReadonlyMap<string, string> = new Map([
  ..."¯‾ˉ￣".split("").map((sign) => [sign, "\u0305"] as const),
  ["^", "\u0302"],
  ["ˆ", "\u0302"],
  ["~", "\u0303"],
  ["˜", "\u0303"],
  ["˙", "\u0307"],
  ["¨", "\u0308"],
  ["/", "\u0338"],
  ["-", "\u0335"],
  ["_", "\u0332"],
]);

/** A mean is often written as an x with a line over it. */
function markedLetters(runs: readonly Run[]): TextRun | undefined {
  const [letters, sign, ...others] = runs;
  if (letters?.type !== "text" || sign?.type !== "text" || others.length > 0) return undefined;
  const mark = marks.get(sign.text.trim());
  // The mark goes behind every letter, as a combining sign acts on the one before it. The `u` flag
  // keeps letters of two code units whole.
  return mark ? { ...letters, text: letters.text.trim().replace(/./gu, `$&${mark}`) } : undefined;
}

function nodesOf(parts: Parts, field: OpenField): MathNode[] {
  return parts.flatMap((part): MathNode[] => {
    if (part.kind === "element") return [nodeOf(part, field)];
    // Taken from the bare instruction, so differing looks of single letters are lost in typeset
    // fields.
    const text = field.instruction.slice(part.start, part.end).trim();
    return text === "" ? [] : [{ kind: "run", text, style: "p" }];
  });
}

const closingBrackets: Readonly<Record<string, string>> = {
  "(": ")",
  "[": "]",
  "{": "}",
  "<": ">",
};

function nodeOf(element: EquationElement, field: OpenField): MathNode {
  const parts = element.parts.map((part) => nodesOf(part, field));
  // Parts that the field leaves out become empty lists, so `\f(1)` has an empty denominator.
  const [first = [], second = [], third = []] = parts;
  const all: MathNode = { kind: "group", items: parts.flat() };
  switch (element.name) {
    case "f":
      return { kind: "fraction", num: first, den: second };
    case "r":
      // With two parts the first is the index: `\r(3,x)` is a cube root, `\r(x)` a square root.
      return parts.length > 1
        ? { kind: "radical", index: first, radicand: second }
        : { kind: "radical", radicand: first };
    case "s":
      // The base is empty because the letters before it are nodes of their own.
      return shiftOf(element) > 0
        ? { kind: "sup", base: [], sup: all.items }
        : { kind: "sub", base: [], sub: all.items };
    case "a": {
      // At least one column, or the division below would fail for `\co0`. With `\co2`, three parts
      // make two rows, the last with one cell.
      const columns = Math.max(1, optionOf(element, "co")?.number ?? 1);
      const count = Math.ceil(parts.length / columns);
      const rows = Array.from({ length: count }, (_, row) =>
        parts.slice(row * columns, (row + 1) * columns),
      );
      return { kind: "array", rows };
    }
    case "b": {
      const both = optionOf(element, "bc")?.sign;
      const [left, right] = [optionOf(element, "lc")?.sign, optionOf(element, "rc")?.sign];
      // A bracket stated for one side alone leaves the other side empty, while `\bc` sets both. A
      // sign without a counterpart, such as "|", closes with itself.
      const isOneSided = both === undefined && (left !== undefined || right !== undefined);
      const begChar = left ?? (isOneSided ? "" : (both ?? "("));
      const endChar = right ?? (isOneSided ? "" : (closingBrackets[begChar] ?? begChar));
      return { kind: "delimiter", begChar, endChar, items: [parts.flat()] };
    }
    case "i": {
      const named = optionOf(element, "su") ? "∑" : optionOf(element, "pr") ? "∏" : "∫";
      const op = optionOf(element, "fc", "vc")?.sign ?? named;
      const limits = optionOf(element, "in") && { limLoc: "subSup" as const };
      // The parts are the lower limit, the upper limit and the body, in this order.
      return { kind: "nary", op, sub: first, sup: second, body: third, ...limits };
    }
    case "x": {
      const pos = optionOf(element, "to") ? "top" : optionOf(element, "bo") ? "bot" : undefined;
      if (pos) return { kind: "bar", base: all.items, pos };
      return element.options.length === 0 ? { kind: "borderBox", base: all.items } : all;
    }
    default:
      return all;
  }
}
