// How the rest of the core has teammates answer, whoever thinks for them.

import type { Changes } from "../changes.ts";
import type { ConversationPlace } from "../conversation/access.ts";
import type { AgentRow } from "../store/rows.ts";
import type { Reply } from "./answers/reply.ts";
import type { Heard } from "./listening.ts";
import type { Task } from "./minds/mind.ts";

/** What an answer is about: the message that asked for it, and what is to be known beside it. */
export interface Matter extends Partial<Pick<Task, "answersId" | "note">> {
  /** What is known beforehand is said at the pace of somebody who writes. Else, it is thought out. */
  readonly reply?: Reply | undefined;
}

export interface Answering {
  /** Part of the message's own transaction, so that no question is forgotten. */
  hear(place: ConversationPlace, heard: Heard, changes: Changes): void;
  speak(place: ConversationPlace, agent: AgentRow, about: Matter, changes: Changes): void;
}
