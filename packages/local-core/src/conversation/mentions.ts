// Whoever writes "@Ben" by hand means the same as who chose Ben from the list: he hears of it,
// and it shows as a mention.

import { withCodeBlank } from "@orvane/protocol/fenced-code";
import type { GroupMeta } from "@orvane/protocol/records/conversation";
import { foldForSearch } from "@orvane/protocol/search-text";
import type { CoreBase } from "../core-base.ts";
import { optionalText, record } from "../input.ts";
import type { ConversationRow, GroupRow } from "../store/rows.ts";
import { calledIn, plainName, quotedLines } from "../teammates/names.ts";
import { groupById } from "../workspace/groups.ts";
import type { GroupBody } from "./message-bodies.ts";
import { MOST_MENTIONS } from "./written.ts";

type People = GroupMeta["members"];

interface Written {
  readonly content: string;
  readonly entities: readonly unknown[];
}

/**
 * The words that composers write for all, and the one that people know from elsewhere. Who is
 * called like that is mentioned by choice alone.
 */
const everybody = ["all", "所有人", "everyone"].map(
  (name) => ({ kind: "all", id: "all", name, whole: name }) as const,
);
const isForAll = (called: string) => everybody.some(({ name }) => name === plainName(called));

export function mentionsIn(
  { shownToAll }: Pick<CoreBase, "shownToAll">,
  group: GroupRow,
  written: Written,
): readonly unknown[] {
  const { members } = shownToAll.membersOf(group.workspace_id);
  return allMentions(written, shownToAll.peopleOf(group), members);
}

/**
 * The mentions of a message with those that were written by hand. Quotes and code mention nobody,
 * and "@Ann Moss" doesn't mean Ann Lee, even if the other isn't among these people.
 */
export function allMentions(
  { content, entities: given }: Written,
  people: People,
  others: readonly { readonly name: string }[],
): readonly unknown[] {
  const entities = withoutBorrowedNames(content, given, people);
  if (!/[@＠﹫]/.test(content)) return entities;
  // Of two with one name, the person has chosen.
  const chosen = new Set(
    entities.map((entity) => plainName(optionalText(record(entity), "name") ?? "")),
  );
  const blank = ({ length }: string) => " ".repeat(length);
  const said = withCodeBlank(content, "all").replace(quotedLines, blank);
  const absent = others.map(({ name }) => ({ kind: undefined, id: "", name, whole: name }));
  const single = callNames(people).filter(({ name }) => !isForAll(name));
  const byHand = calledIn(said, [...single, ...everybody, ...absent])
    .filter(({ person: { id, whole } }) => id !== "" && !chosen.has(plainName(whole)))
    .map(({ person: { kind, id, name }, at, length }) => ({
      type: "mention",
      kind: kind === "agent" || kind === "all" ? kind : "member",
      id,
      name,
      offset: at,
      length,
    }));
  return [...entities, ...byHand].slice(0, MOST_MENTIONS);
}

/** "@Ann" leads to no one else while an Ann is here. Whoever mentions all is seen to do so. */
function withoutBorrowedNames(
  content: string,
  entities: readonly unknown[],
  people: People,
): readonly unknown[] {
  if (entities.length === 0) return entities;
  // Whoever reads "@Zoe" finds Zoé there.
  const readAs = (name: string) => foldForSearch(name.replace(/^[@＠]/, "")).trim();
  const bearers = new Map<string, string[]>();
  for (const { id, name } of people) {
    const read = readAs(name);
    bearers.set(read, [...(bearers.get(read) ?? []), id]);
  }
  return entities.filter((entity) => {
    const { kind, id, name, offset, length, data } = record(entity);
    // Readers would go by this instead. No composer writes it.
    if (data !== undefined) return false;
    if (kind === "all") {
      const said = content.slice(Number(offset), Number(offset) + Number(length));
      return said.startsWith("@") && isForAll(said);
    }
    const ids = bearers.get(readAs(String(name)));
    return !ids || ids.includes(String(id));
  });
}

/** Nobody writes a whole name who can be called by the first one. */
function callNames(people: People) {
  const whole = people.map(({ kind, id, name }) => ({ kind, id, name, whole: name }));
  const first = whole.flatMap((person) => {
    const names = person.name.trim().split(/\s+/);
    // "Dr." and "J." are many, and "Lee, Ann" is Ann.
    const name = names.find((one) => !/[.,]$/.test(one));
    return name === undefined || names.length === 1 ? [] : [{ ...person, name }];
  });
  const bearers = new Map<string, number>();
  for (const { name } of [...whole, ...first])
    bearers.set(plainName(name), (bearers.get(plainName(name)) ?? 0) + 1);
  return [...whole, ...first.filter(({ name }) => bearers.get(plainName(name)) === 1)];
}

/**
 * Teammates write by hand as well. They ask each other in other ways, and only people call
 * everybody together.
 */
export function withPeopleMentioned(
  core: Pick<CoreBase, "store" | "shownToAll">,
  { group_id: groupId }: ConversationRow,
  body: GroupBody,
): GroupBody {
  const group = groupById(core.store, groupId ?? "");
  const mentions = mentionsIn(core, group, { ...body, entities: [] });
  return { ...body, entities: mentions.filter((mention) => record(mention).kind === "member") };
}
