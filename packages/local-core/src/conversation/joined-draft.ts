// One person may write into the same draft at two computers at once. Whoever saves tells which
// texts they have seen there: these are replaced. Any others are from elsewhere, and stay, on lines
// of their own. When in doubt, words stand there twice before any are lost.

import type { ComposerMention, StoredDraft } from "@orvane/protocol/records/drafts";

interface Line {
  readonly text: string;
  /** With their places in this line. */
  readonly mentions: readonly ComposerMention[];
}

/** `known`: the latest text first. */
export function joinedDraft(
  there: StoredDraft | null,
  known: readonly string[],
  ours: StoredDraft,
): StoredDraft {
  const theirs = there?.text ?? "";
  if (!there || theirs === "" || known.includes(theirs) || ours.text.includes(theirs)) return ours;
  const [own, other] = [linesOf(ours), linesOf(there)];
  const seen = known.filter((text) => text !== "").map((text) => text.split("\n"));
  const joined =
    first(seen, (before) => inPlace(before, own, other) ?? besideOthers(before, own, other)) ??
    own.concat(other);
  return {
    ...textOf(joined),
    quote: ours.quote ?? there.quote,
    reply_to: ours.reply_to ?? there.reply_to,
  };
}

function first<Item, Found>(
  items: readonly Item[],
  find: (item: Item) => Found | undefined,
): Found | undefined {
  for (const item of items) {
    const found = find(item);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** What was seen stands there still, among other lines. */
function inPlace(before: readonly string[], own: Line[], other: Line[]): Line[] | undefined {
  const start = other.findIndex((_line, index) =>
    before.every((text, offset) => other[index + offset]?.text === text),
  );
  return start < 0 ? undefined : other.toSpliced(start, before.length, ...own);
}

/** Both went on from the same lines, each in others of them. */
function besideOthers(before: readonly string[], own: Line[], other: Line[]): Line[] | undefined {
  const [ours, theirs] = [changeFrom(before, own), changeFrom(before, other)];
  const isApart = ours.end <= theirs.start || theirs.end <= ours.start;
  const now = theirs.lines.map(({ text }) => text).join("\n");
  const isAllThere = before.slice(theirs.start, theirs.end).every((text) => now.includes(text));
  if (!isApart || !isAllThere) return undefined;
  const moved = ours.end <= theirs.start ? 0 : theirs.lines.length - (theirs.end - theirs.start);
  return other.toSpliced(ours.start + moved, ours.end - ours.start, ...ours.lines);
}

/** These lines took the place of those from `start` to `end`. */
function changeFrom(before: readonly string[], now: readonly Line[]) {
  const most = Math.min(before.length, now.length);
  let start = 0;
  while (start < most && before[start] === now[start]?.text) start += 1;
  let rest = 0;
  while (rest < most - start && before.at(-1 - rest) === now.at(-1 - rest)?.text) rest += 1;
  return { start, end: before.length - rest, lines: now.slice(start, now.length - rest) };
}

function linesOf({ text, entities }: StoredDraft): Line[] {
  if (text === "") return [];
  let start = 0;
  return text.split("\n").map((line) => {
    const from = start;
    start += line.length + 1;
    const mentions = entities.flatMap((mention) =>
      mention.offset >= from && mention.offset < start
        ? [{ ...mention, offset: mention.offset - from }]
        : [],
    );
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
  return { text: lines.map(({ text }) => text).join("\n"), entities };
}
