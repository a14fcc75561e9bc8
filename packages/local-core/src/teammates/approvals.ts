// A teammate asks before it acts outside the conversation. The answer is final, and
// the teammate goes on from there. A question that nobody answers lapses. What a program
// of this computer asks for, it does itself.

import { randomUUID } from "node:crypto";
import { hostname } from "node:os";
import type {
  ApprovalStatus,
  ComputerApproval,
  ConnectorApproval,
  ConnectorRequest,
  ConnectorRequestStatus,
  MarketplaceApproval,
} from "@orvane/protocol/records/approvals";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { conversationById, placeIn } from "../conversation/access.ts";
import type { LocalCore } from "../core.ts";
import { fail, notFound } from "../failure.ts";
import type { Store } from "../store/store.ts";
import { agentById } from "../workspace/agents.ts";
import type { Reply, Wish } from "./answers/reply.ts";
import { addEntry, findEntry } from "./catalogue.ts";
import { type Asking, isAllowed, keepGrant, placeOfAccount } from "./grants.ts";
import { QUESTION_LIFETIME_MS } from "./open-questions.ts";

interface ApprovalRow {
  readonly id: string;
  readonly kind: string;
  readonly conversation_id: string;
  readonly agent_id: string;
  readonly status: string;
  /** The wish and what pages read of it. */
  readonly record: string;
  readonly created_at: number;
}

/** What pages read of a question, by its kind. */
export interface ApprovalRecords {
  readonly computer: ComputerApproval;
  readonly connector: ConnectorApproval;
  readonly request: ConnectorRequest;
  readonly marketplace: MarketplaceApproval;
}

type ApprovalRecord = ApprovalRecords[keyof ApprovalRecords];

interface Kept {
  readonly wish: Wish;
  readonly shown: ApprovalRecord;
}

/** What was allowed ahead is not asked again: the teammate goes on at once. */
export function withoutAllowedWish(store: Store, asking: Asking, reply: Reply): Reply {
  const { wish } = reply;
  if (!wish || !("afterwards" in wish) || !isAllowed(store, asking, wish)) return reply;
  return { text: `You allowed this before, so I didn't ask again. ${wish.afterwards}` };
}

/** Keeps the question, and gives the card that asks it. */
export function askApproval(
  { store }: LocalCore,
  asking: Asking,
  wish: Wish,
): { readonly id: string; readonly notice: MessageBlock } {
  const { conversation, agent } = asking;
  const id = randomUUID();
  const { shown, notice } = questionOf(store, id, wish, asking);
  const kept: Kept = { wish, shown };
  store.run(
    `INSERT INTO approvals (id, kind, account_id, conversation_id, agent_id, status, record, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    wish.kind,
    conversation.owner_id,
    conversation.id,
    agent.id,
    shown.status,
    JSON.stringify(kept),
    Date.now(),
  );
  return { id, notice };
}

function questionOf(
  store: Store,
  id: string,
  wish: Wish,
  asking: Asking,
): { readonly shown: ApprovalRecord; readonly notice: MessageBlock } {
  switch (wish.kind) {
    case "computer": {
      const { tool, summary, input } = wish;
      const computer = hostname();
      return {
        shown: { tool, computer_name: computer, status: "pending", summary, input },
        notice: { type: "notice", key: "computer_approval", approval: { id, tool, computer } },
      };
    }
    case "connector": {
      const { connector, title, tool, input } = wish;
      const place = placeOfAccount(store, asking, connector);
      return {
        shown: { status: "pending", tool, input, account_name: title, place },
        notice: { type: "notice", key: "connector_approval", approval: { id, title, connector } },
      };
    }
    case "request": {
      const { connector, title } = wish;
      const request = { id, kind: "connect", title, connector };
      return {
        shown: { status: "requested", place: null },
        notice: { type: "notice", key: "connector_request", request },
      };
    }
    case "marketplace": {
      const { kind, name, members } = findEntry(wish.entryId) ?? notFound("The entry");
      const slots = Math.max(1, members.length);
      const names = members.map((member) => member.name);
      const status = "pending";
      return {
        shown: { kind, entry: name, name, members: names, slots, status, link: null },
        notice: {
          type: "notice",
          key: "marketplace_approval",
          approval: { id, kind, entry: name, name },
        },
      };
    }
  }
}

export function findApproval<Kind extends keyof ApprovalRecords>(
  { store, account }: Pick<Call, "store" | "account">,
  kind: Kind,
  id: string,
): { readonly row: ApprovalRow; readonly kept: Kept; readonly record: ApprovalRecords[Kind] } {
  const row =
    store.get<ApprovalRow>(
      "SELECT * FROM approvals WHERE id = ? AND kind = ? AND account_id = ?",
      id,
      kind,
      account.id,
    ) ?? notFound("The approval");
  const kept = JSON.parse(row.record) as Kept;
  const hasLapsed = row.status === "pending" && Date.now() - row.created_at >= QUESTION_LIFETIME_MS;
  const status = hasLapsed ? "expired" : row.status;
  return { row, kept, record: { ...kept.shown, status } as ApprovalRecords[Kind] };
}

interface Decision {
  readonly isApproved: boolean;
  /** How far a yes reaches; null for this once. */
  readonly remember: string | null;
}

export function decideApproval<Kind extends keyof ApprovalRecords>(
  call: Call,
  kind: Kind,
  id: string,
  { isApproved, remember }: Decision,
  changes: Changes,
): ApprovalRecords[Kind] {
  const { row, kept, record } = findApproval(call, kind, id);
  if (record.status !== "pending")
    fail("conflict", "already_decided", "This question was answered already, or has lapsed");
  const conversation = conversationById(call.store, row.conversation_id);
  if (isApproved && remember !== null) {
    const agent = agentById(call.store, row.agent_id);
    keepGrant(call.store, { conversation, agent }, kept.wish, remember);
  }
  if (kept.wish.kind === "computer" && kept.wish.afterwards === undefined)
    return answerProgram(call, row, kept, isApproved, changes);
  const { shown, reply } = isApproved
    ? carryOut(call, conversation.workspace_id, kept, changes)
    : { shown: kept.shown, reply: refusalTaken };
  return settle(call, row, { ...kept, shown }, isApproved ? "done" : "rejected", reply, changes);
}

/** Nobody is asked twice for what they didn't want to connect. */
export function cancelRequest(call: Call, id: string, changes: Changes): ConnectorRequest {
  const { row, kept } = findApproval(call, "request", id);
  if (row.status !== "requested")
    fail("conflict", "connector_request_done", "This request has been answered already");
  return settle(call, row, kept, "cancelled", refusalTaken, changes);
}

const refusalTaken: Reply = { text: "All right, I'll leave it. Nothing has changed." };

function settle<Shown extends ApprovalRecord>(
  call: Call,
  row: ApprovalRow,
  kept: Kept,
  status: ApprovalStatus | ConnectorRequestStatus,
  reply: Reply,
  changes: Changes,
): Shown {
  const { core, store } = call;
  const answer = noteStatus<Shown>(store, row, kept, status, changes);
  const place = placeIn(conversationById(store, row.conversation_id));
  core.teammates.speak(place, agentById(store, row.agent_id), reply, changes);
  return answer;
}

/** Tells all pages how the question stands, and gives its record. */
function noteStatus<Shown extends ApprovalRecord>(
  store: Store,
  row: ApprovalRow,
  kept: Kept,
  status: ApprovalStatus | ConnectorRequestStatus,
  changes: Changes,
): Shown {
  store.run(
    "UPDATE approvals SET status = ?, record = ? WHERE id = ?",
    status,
    JSON.stringify(kept),
    row.id,
  );
  const path = row.kind === "request" ? "connector-requests" : `${row.kind}-approvals`;
  changes.lists(`/api/app/${path}/${row.id}`);
  changes.tell("connectors", "connectors_changed");
  return { ...kept.shown, status } as Shown;
}

/** It waits and goes on, or is gone since the last run and takes it up anew. */
function answerProgram<Shown extends ApprovalRecord>(
  { core, store }: Call,
  row: ApprovalRow,
  kept: Kept,
  isAllowed: boolean,
  changes: Changes,
): Shown {
  const { questions } = core.teammates;
  const isAwaited = questions.isAwaited(row.id);
  if (isAwaited) changes.afterwards(() => questions.tell(row.id, isAllowed));
  else if (kept.wish.kind === "computer") {
    const place = placeIn(conversationById(store, row.conversation_id));
    const agent = agentById(store, row.agent_id);
    const { tool, input } = kept.wish;
    const asked = JSON.stringify({ tool, ...input });
    const text = isAllowed
      ? `You were cut off while you waited for a yes. It has come, for this: ${asked}\n\nDo that, and go on with what you were asked for.`
      : `You were cut off while you waited for a yes. The person said no to this: ${asked}\n\nGo on without it, or say what else could be done.`;
    const note = { text, ...(isAllowed && { allowed: kept.wish }) };
    core.teammates.think(place, agent, { answersId: null, note }, changes);
  }
  const yes = isAwaited ? "running" : "done";
  return noteStatus(store, row, kept, isAllowed ? yes : "rejected", changes);
}

/** How it went with what a program asked for. What was decided otherwise stays. */
export function endQuestion(
  core: LocalCore,
  id: string,
  status: "done" | "failed" | "expired",
): void {
  core.attempt(() =>
    core.change((changes) => {
      const wanted = status === "expired" ? "pending" : "running";
      const row = core.store.get<ApprovalRow>(
        "SELECT * FROM approvals WHERE id = ? AND status = ?",
        id,
        wanted,
      );
      if (row) noteStatus(core.store, row, JSON.parse(row.record) as Kept, status, changes);
    }),
  );
}

/** The programs that did it ended with the last run. */
export function endCutOffQuestions(store: Store): void {
  store.run(
    "UPDATE approvals SET status = 'failed' WHERE kind = 'computer' AND status = 'running'",
  );
}

function carryOut(
  { store, account }: Call,
  workspaceId: string,
  { wish, shown }: Kept,
  changes: Changes,
): { readonly shown: ApprovalRecord; readonly reply: Reply } {
  if (wish.kind === "computer" || wish.kind === "connector")
    return { shown, reply: { text: wish.afterwards ?? "" } };
  if (wish.kind === "request") return notFound("The approval");
  const entry = findEntry(wish.entryId) ?? notFound("The entry");
  const target = addEntry(store, workspaceId, account, entry, entry.name, changes);
  const place =
    target.kind === "agent"
      ? `${encodeURIComponent(target.agent_id)}/${encodeURIComponent(target.session_id)}`
      : `group/${encodeURIComponent(target.group_id)}`;
  const link = `/app/w/${encodeURIComponent(workspaceId)}/chat/${place}`;
  return {
    shown: { ...(shown as MarketplaceApproval), link },
    reply: { text: `**${entry.name}** is here. [Say hello](${link})` },
  };
}
