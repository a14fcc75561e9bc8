// People and agents leave, and conversations are deleted, while an answer is on its way or waits
// for a yes. From then on nobody wants it any more, or nobody is there to give it.

import { takesPart } from "../conversation/access.ts";
import { groupPeople } from "../conversation/group-people.ts";
import type { AgentRow, ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { isDistant } from "../workspace/agents.ts";
import { groupById } from "../workspace/groups.ts";

interface Matter {
  readonly agent: AgentRow;
  readonly conversation: ConversationRow;
  /** Undefined where no person asked. */
  readonly askerId: string | undefined;
}

/** Undefined while it may go on. */
export function whyUnwanted(
  store: Store,
  { agent, conversation: { id, group_id: groupId }, askerId }: Matter,
): "over" | "agent_gone" | "asker_gone" | undefined {
  const isThere = store.has(
    `SELECT 1 FROM conversations c WHERE c.id = ? AND (c.kind <> 'session' OR EXISTS (
       SELECT 1 FROM members m
       WHERE m.workspace_id = c.workspace_id AND m.account_id = c.owner_id))`,
    id,
  );
  if (!isThere) return "over";
  const isHere =
    groupId === null
      ? store.has("SELECT 1 FROM agents WHERE id = ? AND archived_at IS NULL", agent.id)
      : groupPeople(store, groupById(store, groupId)).some((one) => one.id === agent.id);
  if (!isHere) return "agent_gone";
  // It works on the computer of somebody who has left.
  const isLent = () =>
    store.has(
      `SELECT 1 FROM member_computers m JOIN participants p ON p.account_id = m.account_id
       WHERE m.id = ? AND p.conversation_id = ?`,
      agent.computer_id,
      id,
    );
  if (isDistant(agent) && !isLent()) return "over";
  return askerId !== undefined && !takesPart(store, id, askerId) ? "asker_gone" : undefined;
}
