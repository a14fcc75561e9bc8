// Whoever writes "@Ben" by hand means the same as who chose Ben from the list: he hears of it,
// and it shows as a mention.

import type { GroupMeta } from "@orvane/protocol/records/conversation";
import { optionalText, record } from "../input.ts";
import { calledIn, plainName, quotedLines } from "../teammates/names.ts";
import { MOST_MENTIONS } from "./written.ts";

interface Written {
  readonly content: string;
  readonly entities: readonly unknown[];
}

/** The mentions of a message with those that were written by hand. Quotes mention nobody. */
export function allMentions(
  { content, entities }: Written,
  people: GroupMeta["members"],
): readonly unknown[] {
  // Of two with one name, the person has chosen.
  const chosen = new Set(
    entities.map((entity) => plainName(optionalText(record(entity), "name") ?? "")),
  );
  const said = content.replace(quotedLines, (quote) => " ".repeat(quote.length));
  const byHand = calledIn(said, people)
    .filter(({ person }) => !chosen.has(plainName(person.name)))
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
