import type { Store } from "../store/store.ts";
import type { Reply } from "./answers/reply.ts";
import type { Task } from "./minds/mind.ts";

/** The person who asks. A conversation between two has one, a group has many. */
export function askerOf(
  store: Store,
  { place, answersId, note }: Pick<Task, "place" | "answersId" | "note">,
): string | undefined {
  return (
    place.conversation.owner_id ??
    note?.personId ??
    store.value<string>(
      "SELECT author_id FROM messages WHERE id = ? AND author_kind = 'user'",
      answersId,
    )
  );
}

/** A person asks it in a conversation of their own, and neither a colleague nor a schedule. */
export const isAskedByPerson = (
  store: Store,
  { place, answersId }: Pick<Task, "place" | "answersId">,
): boolean =>
  place.conversation.kind === "session" &&
  store.has("SELECT 1 FROM messages WHERE id = ? AND author_kind = 'user'", answersId);

/**
 * What an agent leaves in a group belongs to whoever asked, else to the workspace's owner: nobody
 * may have asked, or they have closed their account since.
 */
export function keeperOf(store: Store, task: Parameters<typeof askerOf>[1]): string {
  return (
    store.value<string>(
      "SELECT id FROM accounts WHERE id = ? AND gone_at IS NULL",
      askerOf(store, task) ?? null,
    ) ??
    store.value<string>(
      "SELECT account_id FROM members WHERE workspace_id = ? AND role = 'owner'",
      task.place.conversation.workspace_id,
    ) ??
    ""
  );
}

/**
 * The person whom an answer is for: that of a conversation between two, or whoever asked in
 * a group.
 */
export const personOf = ({ conversation }: Task["place"], { personId }: Reply): string =>
  conversation.owner_id ?? personId ?? "";
