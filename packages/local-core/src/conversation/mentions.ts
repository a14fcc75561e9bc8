// Whoever writes "@Ben" by hand means the same as who chose Ben from the list: he hears of it,
// and it shows as a mention.

import type { GroupMeta } from "@orvane/protocol/records/conversation";
import type { CoreBase } from "../core-base.ts";
import { optionalText, record } from "../input.ts";
import type { ConversationRow } from "../store/rows.ts";
import { calledIn, plainName, quotedLines } from "../teammates/names.ts";
import { groupById } from "../workspace/groups.ts";
import type { GroupBody } from "./message-bodies.ts";
import { MOST_MENTIONS } from "./written.ts";

type People = GroupMeta["members"];

interface Written {
  readonly content: string;
  readonly entities: readonly unknown[];
}

/** The mentions of a message with those that were written by hand. Quotes mention nobody. */
export function allMentions({ content, entities }: Written, people: People): readonly unknown[] {
  if (!/[@＠﹫]/.test(content)) return entities;
  // Of two with one name, the person has chosen.
  const chosen = new Set(
    entities.map((entity) => plainName(optionalText(record(entity), "name") ?? "")),
  );
  const said = content.replace(quotedLines, (quote) => " ".repeat(quote.length));
  const byHand = calledIn(said, callNames(people))
    .filter(({ person }) => !chosen.has(plainName(person.whole)))
    .map(({ person: { kind, id, name }, at }) => ({
      type: "mention",
      kind: kind === "agent" ? "agent" : "member",
      id,
      name,
      offset: at,
      length: name.length + 1,
    }));
  return [...entities, ...byHand].slice(0, MOST_MENTIONS);
}

/** Nobody writes a whole name who can be called by the first one. */
function callNames(people: People) {
  const whole = people.map(({ kind, id, name }) => ({ kind, id, name, whole: name }));
  const first = whole.flatMap((person) => {
    const [name = "", last] = person.name.trim().split(/\s+/, 2);
    return last === undefined ? [] : [{ ...person, name }];
  });
  const bearers = new Map<string, number>();
  for (const { name } of [...whole, ...first])
    bearers.set(plainName(name), (bearers.get(plainName(name)) ?? 0) + 1);
  return [...whole, ...first.filter(({ name }) => bearers.get(plainName(name)) === 1)];
}

/** Teammates write by hand as well. They ask each other in other ways. */
export function withPeopleMentioned(
  { store, shownToAll }: Pick<CoreBase, "store" | "shownToAll">,
  { group_id: groupId }: ConversationRow,
  body: GroupBody,
): GroupBody {
  const people = shownToAll.peopleOf(groupById(store, groupId ?? ""));
  const persons = people.filter(({ kind }) => kind !== "agent");
  return { ...body, entities: allMentions({ ...body, entities: [] }, persons) };
}
