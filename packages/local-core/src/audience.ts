// Who hears what is told. Callers at this computer and at others hear by it.

import { getOrMake } from "@orvane/core/get-or-make";
import { containingConversation } from "@orvane/protocol/conv-stream-id";
import type { Store } from "./store/store.ts";

/** People by their ids, or the stream id of a conversation, for those who take part in it. */
export type Hearers = ReadonlySet<string> | string;

/** The people of workspaces and conversations, each looked up at most once. */
export class Audiences {
  readonly #known = new Map<string, ReadonlySet<string>>();

  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  /** Who may see what the topic is about. */
  ofTopic(topic: string): ReadonlySet<string> {
    const id = topic.slice(topic.indexOf(":") + 1);
    return topic.startsWith("conv:")
      ? this.of(id)
      : this.#find(id, "SELECT account_id FROM members WHERE workspace_id = ?");
  }

  of(hearers: Hearers): ReadonlySet<string> {
    if (typeof hearers !== "string") return hearers;
    return this.#find(
      containingConversation(hearers),
      "SELECT account_id FROM participants WHERE conversation_id = ?",
    );
  }

  #find(id: string, sql: string): ReadonlySet<string> {
    return getOrMake(this.#known, id, () => new Set(this.#store.values<string>(sql, id)));
  }
}
