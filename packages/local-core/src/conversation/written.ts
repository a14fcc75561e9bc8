// What people write, as it enters a conversation. Everybody there gets it with every look, so
// it has a longest length, and so has all that goes along with it.

import type { CoreCommands } from "@orvane/protocol/core-operations";
import { LONGEST_MESSAGE } from "@orvane/protocol/records/drafts";
import { fail } from "../failure.ts";
import { type Given, text } from "../input.ts";

export const MOST_MENTIONS = 1000;
/** Somebody who pasted too much can still cut it down. */
const LONGEST_DRAFT = 5 * LONGEST_MESSAGE;

type Written = Pick<CoreCommands["conv.sendMessage"]["params"], "content" | "entities" | "replyTo">;

/** This is asked before a message is left for later, too: nobody could take it. */
export function requireSendable(args: Given<Written>): void {
  if (text(args, "content").length > LONGEST_MESSAGE)
    fail("validation", "message_too_long", `A message has at most ${LONGEST_MESSAGE} characters`);
  const { entities, replyTo } = args;
  const mentions = Array.isArray(entities) ? entities.length : 0;
  if (mentions > MOST_MENTIONS || JSON.stringify([entities, replyTo]).length > LONGEST_MESSAGE)
    fail("validation", "invalid_argument", `A message names at most ${MOST_MENTIONS} people`);
}

/** The draft as it is stored. */
export function draftText(draft: object): string {
  const stored = JSON.stringify(draft);
  if (stored.length > LONGEST_DRAFT)
    fail("validation", "message_too_long", `A draft has at most ${LONGEST_DRAFT} characters`);
  return stored;
}
