// Conversations begin when somebody wants to write: with an agent under an id that
// the page chose, with a person under the one id that both sides arrive at.

import { createHash } from "node:crypto";
import type { Command } from "../call.ts";
import { fail, notFound } from "../failure.ts";
import { record, text } from "../input.ts";
import type { ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { requireRole, roleIn } from "../workspace/access.ts";
import { agentIn, mayTalkTo } from "../workspace/agents.ts";
import { findPlace } from "./access.ts";

/**
 * May be repeated for the same id: the insert then changes nothing, and findPlace decides whether
 * the conversation is the caller's.
 */
export const prepareSession: Command<"conv.prepareSession"> = (
  { store, account },
  args,
  changes,
) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const sessionId = text(args, "sessionId");
  // Letters, digits, underscores and hyphens, 64 at most. A colon is kept out, since it parts the
  // kind from the rest in a stream id.
  if (!/^[\w-]{1,64}$/.test(sessionId))
    fail("validation", "invalid_argument", "sessionId must be an identifier");
  const agent = agentIn(store, workspaceId, text(record(args.agent), "id"));
  if (!mayTalkTo(agent, account.id))
    fail("permission", "forbidden", "This agent works on somebody else's computer");
  const convStreamId = `session:${sessionId}`;
  addSession(store, {
    id: convStreamId,
    workspace_id: workspaceId,
    owner_id: account.id,
    agent_id: agent.id,
  });
  // Somebody else's session may have the id already.
  findPlace(store, workspaceId, convStreamId, account.id);
  // A new agent shows in the list from its first conversation.
  if (agent.created_by === account.id) changes.ownInbox(account.id, workspaceId);
  return { convStreamId };
};

type NeededOfSession = "id" | "workspace_id" | "owner_id" | "agent_id";

/**
 * The session is spread last, so a caller's own kind or time wins over the defaults. A row that
 * has the id already stays as it is.
 */
export function addSession(
  store: Store,
  session: Pick<ConversationRow, NeededOfSession> & Partial<ConversationRow>,
): void {
  const row = { kind: "session", last_activity_at: Date.now(), ...session };
  store.insert("conversations", row, "IGNORE");
}

export const prepareDirect: Command<"conv.prepareDirect"> = ({ store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const peerId = text(record(args.peer), "user_id");
  // Oneself and somebody outside the workspace get the same answer.
  if (peerId === account.id || !roleIn(store, workspaceId, peerId)) notFound("The person");
  // Sorted, so that b writing to a and a writing to b arrive at the same pair. The defaults only
  // satisfy the type: there are always two.
  const [first = "", second = ""] = [account.id, peerId].sort();
  // The workspace is part of the name, so the same two people have another conversation in another
  // workspace.
  const name = createHash("sha256").update([workspaceId, first, second].join(" ")).digest("hex");
  const convStreamId = `direct:${name.slice(0, 32)}`;
  // Whoever comes second finds the row there already. The owner is the first of the sorted pair,
  // not the one who began.
  store.insert(
    "conversations",
    {
      id: convStreamId,
      workspace_id: workspaceId,
      kind: "direct",
      owner_id: first,
      peer_id: second,
      last_activity_at: Date.now(),
    },
    "IGNORE",
  );
  return { convStreamId };
};
