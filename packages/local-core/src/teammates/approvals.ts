// A teammate asks before it acts outside the conversation. The answer is final, and
// the teammate goes on from there. Nothing is ever run on this computer.

import { randomUUID } from "node:crypto";
import { hostname } from "node:os";
import type {
  ApprovalStatus,
  ComputerApproval,
  MarketplaceApproval,
} from "../../../../apps/desktop/shared/records/approvals.ts";
import type { MessageBlock } from "../../../../apps/desktop/shared/records/messages.ts";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { placeIn } from "../conversation/access.ts";
import type { LocalCore } from "../core.ts";
import { fail, notFound } from "../failure.ts";
import type { AgentRow, ConversationRow } from "../store/rows.ts";
import type { Reply, Wish } from "./answers/reply.ts";
import { addEntry, findEntry } from "./catalogue.ts";

interface ApprovalRow {
  readonly id: string;
  readonly kind: string;
  readonly conversation_id: string;
  readonly agent_id: string;
  readonly status: ApprovalStatus;
  /** The wish and what pages read of it. */
  readonly record: string;
}

type ApprovalRecord = ComputerApproval | MarketplaceApproval;

interface Kept {
  readonly wish: Wish;
  readonly shown: ApprovalRecord;
}

/** Keeps the question, and gives the card that asks it. */
export function askApproval(
  { store }: LocalCore,
  conversation: ConversationRow,
  agent: AgentRow,
  wish: Wish,
): MessageBlock {
  const id = randomUUID();
  const keep = (shown: ApprovalRecord) => {
    const kept: Kept = { wish, shown };
    store.run(
      `INSERT INTO approvals (id, kind, account_id, conversation_id, agent_id, status, record, created_at)
       VALUES (?, ?, ?, ?, ?, 'pending', ?, ?)`,
      id,
      wish.kind,
      conversation.owner_id,
      conversation.id,
      agent.id,
      JSON.stringify(kept),
      Date.now(),
    );
  };
  if (wish.kind === "computer") {
    const { tool, summary, input } = wish;
    const computer = hostname();
    keep({ tool, computer_name: computer, status: "pending", summary, input });
    return { type: "notice", key: "computer_approval", approval: { id, tool, computer } };
  }
  const entry = findEntry(wish.entryId) ?? notFound("The entry");
  const { kind, name, members } = entry;
  keep({
    kind,
    entry: name,
    name,
    members: members.map((member) => member.name),
    slots: Math.max(1, members.length),
    status: "pending",
    link: null,
  });
  return { type: "notice", key: "marketplace_approval", approval: { id, kind, entry: name, name } };
}

export function findApproval(
  { store, account }: Pick<Call, "store" | "account">,
  kind: string,
  id: string,
): { readonly row: ApprovalRow; readonly kept: Kept; readonly record: ApprovalRecord } {
  const row =
    store.get<ApprovalRow>(
      "SELECT * FROM approvals WHERE id = ? AND kind = ? AND account_id = ?",
      id,
      kind,
      account.id,
    ) ?? notFound("The approval");
  const kept = JSON.parse(row.record) as Kept;
  return { row, kept, record: { ...kept.shown, status: row.status } };
}

export function decideApproval(
  call: Call,
  kind: string,
  id: string,
  isApproved: boolean,
  changes: Changes,
): ApprovalRecord {
  const { core, store } = call;
  const { row, kept } = findApproval(call, kind, id);
  if (row.status !== "pending")
    fail("conflict", "already_decided", "This question has been answered already");
  const conversation = store.get<ConversationRow>(
    "SELECT * FROM conversations WHERE id = ?",
    row.conversation_id,
  ) as ConversationRow;
  const agent = store.get<AgentRow>("SELECT * FROM agents WHERE id = ?", row.agent_id) as AgentRow;
  const { shown, reply } = isApproved
    ? carryOut(call, conversation, kept, changes)
    : { shown: kept.shown, reply: { text: "All right, I'll leave it. Nothing has changed." } };
  const status: ApprovalStatus = isApproved ? "done" : "rejected";
  store.run(
    "UPDATE approvals SET status = ?, record = ? WHERE id = ?",
    status,
    JSON.stringify({ ...kept, shown }),
    id,
  );
  changes.lists(`/api/app/${kind}-approvals/${id}`);
  core.teammates.speak(placeIn(conversation), agent, reply, changes);
  return { ...shown, status };
}

function carryOut(
  { store, account }: Call,
  { workspace_id }: ConversationRow,
  { wish, shown }: Kept,
  changes: Changes,
): { readonly shown: ApprovalRecord; readonly reply: Reply } {
  if (wish.kind === "computer") return { shown, reply: { text: wish.afterwards } };
  const entry = findEntry(wish.entryId) ?? notFound("The entry");
  const target = addEntry(store, workspace_id, account, entry, entry.name, changes);
  const place =
    target.kind === "agent"
      ? `${encodeURIComponent(target.agent_id)}/${encodeURIComponent(target.session_id)}`
      : `group/${encodeURIComponent(target.group_id)}`;
  const link = `/app/w/${encodeURIComponent(workspace_id)}/chat/${place}`;
  return {
    shown: { ...(shown as MarketplaceApproval), link },
    reply: { text: `**${entry.name}** is here. [Say hello](${link})` },
  };
}
