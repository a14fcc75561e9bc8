// Fields that count: `LISTNUM` puts numbers into the middle of a text, as in "we shall (a) deliver
// and (b) pay", `AUTONUM` and its like stand before paragraphs. Files keep no result of them.

import { instructionWords, type OpenField } from "../text/fields.ts";
import type { List, ListLevel, Numberings } from "./numberings.ts";
import type { ListPlace } from "./open-text.ts";

export interface ParagraphPlace extends ListPlace {
  /** Only headings have one. */
  readonly outlineLevel?: number | undefined;
}

const LEVELS = 9;
const eachLevel = (label: (depth: number) => string) =>
  Array.from({ length: LEVELS }, (_, index) => label(index + 1)).join(" ");

/** What each level begins with, in the lists that every document has. */
const firstLabels: ReadonlyMap<string, string> = new Map([
  ["numberdefault", "1) a) i) (1) (a) (i) 1. a. i."],
  ["outlinedefault", "I. A. 1. a) (1) (a) (i) (a) (i)"],
  ["legaldefault", eachLevel((depth) => "1.".repeat(depth))],
  ["autonum", eachLevel(() => "1.")],
]);
const paragraphLists: ReadonlyMap<string, string> = new Map([
  ["autonum", "autonum"],
  ["autonumlgl", "legaldefault"],
  ["autonumout", "outlinedefault"],
]);
const formats: Readonly<Record<string, string>> = {
  a: "lowerLetter",
  i: "lowerRoman",
  A: "upperLetter",
  I: "upperRoman",
};

/** Where the field counts; nothing for fields that don't. */
export function numberPlaceOf(
  { type, instruction, occurrenceId }: OpenField,
  { list: own, index: ownIndex, outlineLevel = 0 }: ParagraphPlace,
  numberings: Numberings,
): Required<ListPlace> | undefined {
  const forParagraphs = paragraphLists.get(type);
  // The field type serves as `definitionId`, so `autonumlgl` borrows the labels of `legaldefault`
  // without sharing its count. Paragraphs that aren't headings count at index 0.
  if (forParagraphs) return { list: commonList(type, forParagraphs), index: outlineLevel };
  if (type !== "listnum") return undefined;
  const words = instructionWords(instruction.toLowerCase());
  // A switch with no number behind it, or with 0, counts as absent, since `||` drops `NaN` and 0
  // alike.
  const numberBehind = (name: string) =>
    words.includes(name) ? Number(words[words.indexOf(name) + 1]) || undefined : undefined;
  const [, name = ""] = words;
  const named = firstLabels.has(name) ? commonList(name, name) : numberings.listNamed(name);
  // Without a known name, the field goes on in the paragraph's own list only if the next deeper
  // level exists and isn't a bullet.
  const { format = "bullet" } = own?.levels.get(ownIndex + 1) ?? {};
  const isMeant = named ? own?.name === name : format !== "bullet";
  const isOwn = own !== undefined && isMeant;
  const list = isOwn ? own : (named ?? commonList("numberdefault", "numberdefault"));
  // Levels count from 1, indexes from 0: in a paragraph at index 0 of its own list, the field
  // takes level 2, thus index 1. A level of 12 is cut to 9, index 8.
  const level = numberBehind("\\l") ?? (isOwn ? ownIndex + 2 : 1);
  const index = Math.max(1, Math.min(LEVELS, Math.trunc(level))) - 1;
  const start = numberBehind("\\s");
  if (start === undefined) return { list, index };
  // The copy keeps `definitionId`, by which lists count on together, while its own negative id
  // ties the new start to this field.
  return { list: { ...list, id: -occurrenceId, startOverrides: new Map([[index, start]]) }, index };
}

function commonList(definitionId: string, name: string): List {
  const levels = (firstLabels.get(name) ?? "").split(" ").map((label, index): ListLevel => {
    const signs = label.match(/\w/g) ?? [];
    // Signs count up to the label's own level: `1.1.1.` at index 2 has three, so `level` starts at
    // 0 and the text becomes `%1.%2.%3.`, while `a)` at index 1 becomes `%2)`.
    let level = index + 1 - signs.length;
    return {
      start: 1,
      format: formats[signs.at(-1) ?? ""] ?? "decimal",
      text: label.replace(/\w/g, () => `%${++level}`),
      isLegal: false,
      suffix: "nothing",
      alignment: "left",
      paragraph: {},
      run: {},
    };
  });
  return { id: 0, definitionId, levels: new Map(levels.entries()), startOverrides: new Map() };
}
