// Who may see what a topic is about. Callers at this computer and at others hear by it.

import { containingConversation } from "@orvane/protocol/conv-stream-id";
import type { Store } from "./store/store.ts";

export type Audience = () => ReadonlySet<string>;

/** Looked up at most once, however many listen. */
export function audienceOf(store: Store, topic: string): Audience {
  let people: ReadonlySet<string> | undefined;
  return () => {
    people ??= new Set(peopleOf(store, topic));
    return people;
  };
}

function peopleOf(store: Store, topic: string): readonly string[] {
  const id = topic.slice(topic.indexOf(":") + 1);
  return topic.startsWith("conv:")
    ? store.values<string>(
        "SELECT account_id FROM participants WHERE conversation_id = ?",
        containingConversation(id),
      )
    : store.values<string>("SELECT account_id FROM members WHERE workspace_id = ?", id);
}
