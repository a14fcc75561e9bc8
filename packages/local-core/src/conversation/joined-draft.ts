// One person may write into the same draft at two computers at once. Where it is known from which
// text a computer went on, both changes are made to that one, and what either deleted stays away.
// Otherwise, whoever saves tells which texts they have seen: these are replaced, and any others
// stay, on lines of their own. When in doubt, words stand there twice before any are lost. The work
// grows with the length of the texts alone, whatever stands in them.

import { createHash } from "node:crypto";
import type { ComposerMention, StoredDraft } from "@orvane/protocol/records/drafts";
import { wordsOfBoth } from "./joined-words.ts";

const MOST_KNOWN = 10;
const LONGEST_LATEST = 100_000;
const LONGEST_EARLIER = 10_000;

interface Line {
  readonly text: string;
  /** With their places in this line. */
  readonly mentions: readonly ComposerMention[];
}

/**
 * A save stays near the length of the draft: of long texts, only the latest is sent as it is. The
 * others can still be recognised.
 */
export function knownToSend(known: readonly string[]): readonly string[] {
  return known.map((text, index) =>
    text.length > (index === 0 ? LONGEST_LATEST : LONGEST_EARLIER) ? hashOf(text) : text,
  );
}

const hashOf = (text: string) => createHash("sha256").update(text).digest("base64");

/** Marks of the texts that each computer is known to have had, the latest first. */
export type SeenTexts = Readonly<Record<string, readonly string[]>>;

/** Answers lost on a broken line leave marks that their computer knows nothing of. */
const MOST_MARKS = 8;
const MOST_COMPUTERS = 8;

const markOf = (hash: string) => hash.slice(0, 16);

/** The computer has told this text, or was told it. */
export function withSeen(seen: SeenTexts, computer: string, text: string): SeenTexts {
  const mark = markOf(hashOf(text));
  const { [computer]: marks = [], ...others } = seen;
  const latest = [mark, ...marks.filter((one) => one !== mark)].slice(0, MOST_MARKS);
  return Object.fromEntries([
    [computer, latest],
    ...Object.entries(others).slice(0, MOST_COMPUTERS - 1),
  ]);
}

/** `known`: what the computer has seen, the latest text first. `marks`: what it is known to have had. */
export function draftOfBoth(
  there: StoredDraft,
  { known, marks = [] }: { readonly known: readonly string[]; readonly marks?: readonly string[] },
  ours: StoredDraft,
): StoredDraft {
  const before = lastSeen(marks, [...known, ours.text]);
  return before === undefined
    ? joinedDraft(there, known, ours)
    : withBothChanges(before, there, ours);
}

/** The text from which a computer went on. Undefined where nobody knows for sure. */
function lastSeen(marks: readonly string[], texts: readonly string[]): string | undefined {
  // Of long texts, only hashes come along.
  const byMark = new Map(texts.map((text) => [markOf(text), undefined as string | undefined]));
  for (const text of texts) byMark.set(markOf(hashOf(text)), text);
  return byMark.get(marks.find((mark) => byMark.has(mark)) ?? "");
}

function withBothChanges(before: string, there: StoredDraft, ours: StoredDraft): StoredDraft {
  if (there.text === before) return ours;
  const lines = before === "" ? [] : before.split("\n");
  const [own, other] = [linesOf(ours), linesOf(there)];
  const [change, otherChange] = [changeFrom(lines, own), changeFrom(lines, other)];
  const joined =
    besides(change, otherChange, other) ?? inSamePlace(lines, [change, otherChange], [own, other]);
  return {
    ...textOf(joined),
    quote: ours.quote ?? there.quote,
    reply_to: ours.reply_to ?? there.reply_to,
  };
}

function inSamePlace(
  before: readonly string[],
  changes: readonly Change[],
  [own, other]: readonly [readonly Line[], readonly Line[]],
): readonly Line[] {
  const start = Math.min(...changes.map((change) => change.start));
  const rest = before.length - Math.max(...changes.map((change) => change.end));
  const changed = before.slice(start, before.length - rest).join("\n");
  const within = (lines: readonly Line[]) => textOf(lines.slice(start, lines.length - rest));
  const joined = linesOf(wordsOfBoth(changed, within(other), within(own)));
  return [...own.slice(0, start), ...joined, ...own.slice(own.length - rest)];
}

/** `known`: the latest text first. Answers `ours` itself when nothing else is to stay. */
export function joinedDraft(
  there: StoredDraft,
  known: readonly string[],
  ours: StoredDraft,
): StoredDraft {
  const theirs = there.text;
  if (theirs === "" || known.includes(theirs) || known.includes(hashOf(theirs))) return ours;
  const [own, other] = [linesOf(ours), linesOf(there)];
  if (startOf(other.map(textOfLine), own) >= 0) return ours;
  // Its own text may have arrived before, with no answer.
  const seen = [...known.slice(0, MOST_KNOWN), ours.text]
    .filter((text) => text !== "")
    .map((text) => text.split("\n"));
  let joined: readonly Line[] | undefined;
  for (const before of seen)
    joined ??= inPlace(before, own, other) ?? besideOthers(before, own, other);
  return {
    ...textOf(joined ?? own.concat(other)),
    quote: ours.quote ?? there.quote,
    reply_to: ours.reply_to ?? there.reply_to,
  };
}

/** What was seen stands there still, among other lines. */
function inPlace(before: readonly string[], own: Line[], other: Line[]): Line[] | undefined {
  const start = startOf(before, other);
  return start < 0 ? undefined : spliced(other, start, before.length, own);
}

/** Where these lines stand among others, or -1. No line is looked at again for each that repeats. */
function startOf(wanted: readonly string[], lines: readonly Line[]): number {
  /** For each line that fits, how many of the first ones fit up to there as well. */
  const repeated = [0];
  const fit = (length: number, text: string | undefined) => {
    let rest = length;
    while (rest > 0 && wanted[rest] !== text) rest = repeated[rest - 1] ?? 0;
    return wanted[rest] === text ? rest + 1 : 0;
  };
  for (let index = 1; index < wanted.length; index += 1)
    repeated.push(fit(repeated[index - 1] ?? 0, wanted[index]));
  let length = 0;
  const end = lines.findIndex(({ text }) => {
    length = fit(length, text);
    return length === wanted.length;
  });
  return end < 0 ? -1 : end + 1 - wanted.length;
}

const spliced = (lines: Line[], start: number, count: number, added: readonly Line[]) =>
  lines.slice(0, start).concat(added, lines.slice(start + count));

/** Both went on from the same lines, each in others of them. */
function besideOthers(before: readonly string[], own: Line[], other: Line[]): Line[] | undefined {
  const [ours, theirs] = [changeFrom(before, own), changeFrom(before, other)];
  let next = 0;
  const isNext = (text: string) => {
    const line = theirs.lines[next]?.text ?? text;
    return line.startsWith(text) || line.endsWith(text);
  };
  const isAllThere = before.slice(theirs.start, theirs.end).every((text) => {
    while (!isNext(text)) next += 1;
    next += 1;
    return next <= theirs.lines.length;
  });
  return isAllThere ? besides(ours, theirs, other) : undefined;
}

/** Undefined when both changed the same lines. */
function besides(ours: Change, theirs: Change, other: Line[]): Line[] | undefined {
  if (ours.end > theirs.start && theirs.end > ours.start) return undefined;
  const moved = ours.end <= theirs.start ? 0 : theirs.lines.length - (theirs.end - theirs.start);
  return spliced(other, ours.start + moved, ours.end - ours.start, ours.lines);
}

/** These lines took the place of those from `start` to `end`. */
interface Change {
  readonly start: number;
  readonly end: number;
  readonly lines: readonly Line[];
}

function changeFrom(before: readonly string[], now: readonly Line[]): Change {
  const most = Math.min(before.length, now.length);
  let start = 0;
  while (start < most && before[start] === now[start]?.text) start += 1;
  let rest = 0;
  while (rest < most - start && before.at(-1 - rest) === now.at(-1 - rest)?.text) rest += 1;
  return { start, end: before.length - rest, lines: now.slice(start, now.length - rest) };
}

const textOfLine = ({ text }: Line) => text;

function linesOf({ text, entities }: Pick<StoredDraft, "text" | "entities">): Line[] {
  if (text === "") return [];
  const waiting = entities.toSorted((one, other) => other.offset - one.offset);
  let start = 0;
  return text.split("\n").map((line) => {
    const from = start;
    start += line.length + 1;
    const mentions: ComposerMention[] = [];
    for (let next = waiting.at(-1); next && next.offset < start; next = waiting.at(-1)) {
      mentions.push({ ...next, offset: next.offset - from });
      waiting.pop();
    }
    return { text: line, mentions };
  });
}

function textOf(lines: readonly Line[]): Pick<StoredDraft, "text" | "entities"> {
  let start = 0;
  const entities = lines.flatMap(({ text, mentions }) => {
    const from = start;
    start += text.length + 1;
    return mentions.map((mention) => ({ ...mention, offset: mention.offset + from }));
  });
  return { text: lines.map(textOfLine).join("\n"), entities };
}
