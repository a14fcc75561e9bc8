// What is drawn of a text. Whatever its writer meant to be read can be read: marks that
// aren't meant as such stand as they were written, and while more of it arrives nothing shows
// that the next letters would take away again. Long texts are drawn in passages, each parsed
// by itself, so that names which one of them defines are known to all.

import type { Root, RootContent } from "mdast";
import { type MentionPlace, sameName } from "./meaning.ts";
import { definitionsIn, type PartInHtml, parseProse } from "./parse.ts";
import { type Passage, passagesOf } from "./passages.ts";

export interface ProseText {
  readonly passages: readonly ProsePassage[];
  /** Notes stand in the order in which the text first speaks of them. */
  readonly notes: readonly ProseNote[];
  readonly noteNumbers: NoteNumbers;
}

export interface ProsePassage extends Passage {
  /** Where the links lead that it calls by a name: lines for the parser to read ahead of it. */
  readonly links: string;
  /** Names of the notes that it speaks of. */
  readonly notes: string;
  /** More of the text is to come, and it goes on here. */
  readonly isArriving: boolean;
  readonly isOpen: boolean;
  /** The text broke off here. */
  readonly isCutOff?: boolean;
}

export interface ProseNote {
  readonly name: string;
  readonly number: number;
  readonly passage: ProsePassage;
  /** Where the passage begins that speaks of it first. */
  readonly spokenOfAt: number;
}

export type NoteNumbers = ReadonlyMap<string, number>;

const noNumbers: NoteNumbers = new Map();
const noteMark = /\[\^([^\s[\]^]{1,60})\]/g;
/** Who speaks, or another definition: neither speaks of a link. */
const labels = /^[ \t]*\[(?:[^[\]\\]|\\.){1,200}\]:/gm;
const linkName = /\[((?:[^[\]\\]|\\.){1,200})\]/g;
/** Nobody would see these marks and remarks. */
const nothingButMarks = /^(?:[\s*_#>=~`|+-]|<!--[^>]*-->)+$/;

export function readProse(
  text: string,
  isArriving: boolean,
  isCutOff = false,
  isWhole = false,
): ProseText {
  const isMeant = !isArriving && text.length < 100 && nothingButMarks.test(text);
  const all: readonly Passage[] =
    isMeant && text.trim() !== ""
      ? [{ start: 0, text, lines: text.trim().split("\n").length, kind: "plain" }]
      : passagesOf(text, isArriving, isWhole);
  const last = isArriving || isCutOff ? all.findLastIndex(({ kind }) => kind !== "blank") : -1;
  const names = namesIn(all, isArriving);
  const read = all.map((passage, index): ProsePassage => {
    const { links = "", notes = "" } = names?.used[index] ?? {};
    const isOpen = isArriving && index === last;
    return { ...passage, links, notes, isArriving, isOpen, isCutOff: !isOpen && index === last };
  });
  const noteNumbers = names?.noteNumbers ?? noNumbers;
  return {
    passages: read.filter((passage) => passage.kind !== "blank" && !names?.isTold(passage)),
    noteNumbers,
    notes: notesOf(read, noteNumbers),
  };
}

interface Names {
  /** What each passage names. */
  readonly used: readonly Pick<ProsePassage, "links" | "notes">[];
  readonly noteNumbers: NoteNumbers;
  /** Whether a passage says no more than what stands elsewhere. */
  readonly isTold: (passage: Passage) => boolean;
}

/** Most texts name nothing. */
function namesIn(passages: readonly Passage[], isArriving: boolean): Names | undefined {
  const defining = passages.filter(({ defines }) => defines);
  const mayDefine = isArriving && passages.some(({ text }) => text.includes("[^"));
  if (defining.length === 0 && !mayDefine) return undefined;
  const links = new Map<string, string>();
  /** Where the first text of each begins. */
  const notes = new Map<string, number>();
  for (const { defines, text, start } of defining) {
    if (defines?.isNote) notes.set(defines.name, notes.get(defines.name) ?? start);
    else if (defines && !links.has(sameName(defines.name)))
      links.set(sameName(defines.name), `${text.trim()}\n`);
  }

  const noteNumbers = new Map<string, number>();
  const usedLinks = new Set<string>();
  const used = passages.map(({ defines, text, kind }) => {
    if (kind !== "markdown" || defines?.isNote === false) return { links: "", notes: "" };
    const own = defines ? text.slice(text.indexOf("]:") + 1) : text;
    const spokenOf = namesOf(own, noteMark).filter(
      // The notes of a text that arrives come last.
      (name) => notes.has(name) || (isArriving && /^\d+$/.test(name)),
    );
    for (const name of spokenOf)
      if (!noteNumbers.has(name)) noteNumbers.set(name, noteNumbers.size + 1);
    const needed = links.size > 0 ? namesOf(own.replace(labels, ""), linkName).map(sameName) : [];
    const known = [...new Set(needed)].filter((name) => links.has(name));
    for (const name of known) usedLinks.add(name);
    return {
      links: known.map((name) => links.get(name)).join(""),
      notes: spokenOf.join(" "),
    };
  });
  const isTold = ({ defines, start }: Passage) =>
    defines !== undefined &&
    (defines.isNote
      ? noteNumbers.has(defines.name) && notes.get(defines.name) === start
      : usedLinks.has(sameName(defines.name)));
  return { used, noteNumbers, isTold };
}

const namesOf = (text: string, pattern: RegExp) =>
  Array.from(text.matchAll(pattern), ([, name = ""]) => name);

function notesOf(passages: readonly ProsePassage[], numbers: NoteNumbers): readonly ProseNote[] {
  if (numbers.size === 0) return [];
  const told = new Map<string, ProsePassage>();
  const spokenOf = new Map<string, number>();
  for (const passage of passages) {
    const { defines, notes, start } = passage;
    if (defines?.isNote && !told.has(defines.name)) told.set(defines.name, passage);
    for (const name of notes.split(" ")) if (!spokenOf.has(name)) spokenOf.set(name, start);
  }
  return [...numbers].flatMap(([name, number]) => {
    const passage = told.get(name);
    if (!passage) return [];
    return [{ name, number, passage: noteText(passage), spokenOfAt: spokenOf.get(name) ?? 0 }];
  });
}

/** What a note says, without its name and as if it stood at the line's start. */
function noteText(passage: ProsePassage): ProsePassage {
  const { text, start } = passage;
  const named = text.indexOf("]:") + 2;
  return {
    ...passage,
    start: start + named,
    text: text.slice(named).replace(/\n(?: {2,4}|\t)/g, "\n"),
  };
}

export interface Reading {
  readonly isByPerson?: boolean;
  /** All that looks like HTML is text. */
  readonly hasNoTags?: boolean;
  /** Those within the passage. */
  readonly mentions?: readonly MentionPlace[];
  readonly inHtml?: PartInHtml;
}

const asWritten = (kind: Passage["kind"], value: string): RootContent =>
  kind === "code"
    ? { type: "code", value }
    : { type: "paragraph", children: [{ type: "text", value }] };

export function treeOf(passage: ProsePassage, reading: Reading = {}): Root {
  const { text, kind, head = "", links, notes, isArriving, isOpen, isCutOff, start } = passage;
  // Its marks would cost the parser too much, or are none.
  if (kind !== "markdown") return { type: "root", children: [asWritten(kind, text)] };
  const { isByPerson = false, hasNoTags = isByPerson, mentions = [], inHtml } = reading;
  const by = head.length - start;
  const writing = {
    isByPerson,
    hasNoTags,
    isArriving,
    isOpen,
    isCutOff,
    notes: new Set(notes.split(" ")),
    links: definitionsIn(links),
    mentions: mentions.map(({ start, end, index }) => ({
      start: start + by,
      end: end + by,
      index,
    })),
  };
  return parseProse(head + text, writing, inHtml);
}

const told = ["text", "head", "links", "notes", "isArriving", "isOpen", "isCutOff"] as const;

export const isSamePassage = (one: ProsePassage, other: ProsePassage): boolean =>
  told.every((fact) => one[fact] === other[fact]);
