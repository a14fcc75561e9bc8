// A teammate asks before it acts outside the conversation. The answer is final, and
// the teammate goes on from there. A question that nobody answers lapses. What a program
// of this computer asks for, it does itself; tools of connected servers run here.

import { randomUUID } from "node:crypto";
import { hostname } from "node:os";
import type { Connectors } from "@orvane/connectors";
import type {
  ApprovalStatus,
  ComputerApproval,
  ConnectorApproval,
  ConnectorApprovalNotice,
  ConnectorRequest,
  ConnectorRequestNotice,
  ConnectorRequestStatus,
  GroupConnectorCards,
  MarketplaceApproval,
} from "@orvane/protocol/records/approvals";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { accountById } from "../account/accounts.ts";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { folderList } from "../computer/folder-list.ts";
import { isPaused } from "../computer/installation.ts";
import { conversationById, placeIn, takesPart } from "../conversation/access.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import type { Store } from "../store/store.ts";
import { agentById } from "../workspace/agents.ts";
import { readOwnerKey } from "../workspace/owner-key.ts";
import type { Answering } from "./answering.ts";
import type { Reply, RequestWish, ToolWish, Wish } from "./answers/reply.ts";
import { addEntry, findEntry } from "./catalogue.ts";
import { type Asking, isAllowed, keepGrant, placeOfAccount } from "./grants.ts";
import type { ComputerWish } from "./minds/mind.ts";
import { type OpenQuestions, QUESTION_LIFETIME_MS } from "./open-questions.ts";
import type { TeammateTools } from "./tools.ts";

/** What asking takes: the accounts that wishes are about, and the tools that run after a yes. */
export interface AskNeeds {
  readonly connectors: Connectors;
  readonly tools: TeammateTools;
}

export interface DecisionNeeds extends AskNeeds {
  readonly questions: OpenQuestions;
  readonly teammates: Answering;
}

/** The page in the browser is good for no longer. */
const REQUEST_LIFETIME_MS = 10 * 60 * 1000;

export interface ApprovalRow {
  readonly id: string;
  readonly kind: string;
  readonly account_id: string;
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

export interface Kept<Asked extends Wish = Wish> {
  readonly wish: Asked;
  readonly shown: ApprovalRecord;
  /** Where the answer goes: a thread has no conversation of its own. */
  readonly streamId?: string;
  /** When the person was last sent to the browser. */
  readonly openedAt?: number;
}

/** What was allowed ahead is not asked again: the teammate goes on at once. */
export function withoutAllowedWish(core: CoreBase, asking: Asking, reply: Reply): Reply {
  const { wish } = reply;
  if (wish?.kind !== "computer" || !isAllowed(core.store, asking, wish)) return reply;
  const { text, ...found } = lookAround(core, wish);
  return { ...found, text: `You allowed this before, so I didn't ask again. ${text}` };
}

/** The one thing that a script does on a computer: it reads the names in a folder. */
function lookAround(core: CoreBase, { input }: ComputerWish): Reply {
  const path = String(input.path);
  if (isPaused(core)) return { text: "Access to this computer is off, so I left it." };
  try {
    return { text: "Here's what I found.", quoted: { source: path, text: folderList(path) } };
  } catch (error) {
    return { text: `I couldn't look into it: ${(error as Error).message}.` };
  }
}

/** Keeps the question, and gives the card that asks it. */
export function askApproval(
  core: CoreWith<AskNeeds>,
  { conversation, agent, personId }: Omit<Asking, "ownerId"> & { readonly personId: string },
  wish: Wish,
  streamId: string,
  changes: Changes,
): { readonly id: string; readonly notice: MessageBlock } {
  const { store, tools } = core;
  const elsewhere = wish.kind === "computer" ? wish.elsewhere : undefined;
  const ownerId = elsewhere?.ownerId ?? ownerOf(core, wish, personId);
  const asking = { conversation, agent, ownerId };
  const id = elsewhere?.id ?? randomUUID();
  const { shown, notice } = questionOf(store, id, wish, asking);
  // A tool that is always allowed runs at once, and its card tells what it did.
  const runs = wish.kind === "connector" && isAllowed(store, asking, wish);
  const kept: Kept = { wish, shown, streamId };
  store.run(
    `INSERT INTO approvals (id, kind, account_id, conversation_id, agent_id, status, record, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    wish.kind,
    ownerId,
    conversation.id,
    agent.id,
    runs ? "running" : shown.status,
    JSON.stringify(kept),
    Date.now(),
  );
  changes.tell("connectors", "connectors_changed");
  if (runs) changes.afterwards(() => void tools.run(id));
  return { id, notice };
}

/** Whose yes it takes: the account's owner, whoever asked the teammate for it. */
function ownerOf({ connectors }: CoreWith<AskNeeds>, wish: Wish, personId: string): string {
  const accountId = "accountId" in wish ? wish.accountId : undefined;
  const account = accountId === undefined ? undefined : connectors.find(accountId);
  return account ? readOwnerKey(account.owner).personId : personId;
}

function questionOf(
  store: Store,
  id: string,
  wish: Wish,
  asking: Asking,
): { readonly shown: ApprovalRecord; readonly notice: MessageBlock } {
  switch (wish.kind) {
    case "computer": {
      const { tool, summary, input, elsewhere } = wish;
      const computer = elsewhere?.computer ?? hostname();
      const waits_for = elsewhere && (accountById(store, elsewhere.ownerId)?.name ?? "");
      return {
        shown: {
          ...{ tool, computer_name: computer, status: "pending", summary, input },
          ...(waits_for !== undefined && { waits_for }),
        },
        notice: { type: "notice", key: "computer_approval", approval: { id, tool, computer } },
      };
    }
    case "connector": {
      const { accountId, accountName, tool, input } = wish;
      const place = placeOfAccount(store, asking, accountId);
      return {
        shown: { status: "pending", tool, input, account_name: accountName, place },
        notice: { type: "notice", key: "connector_approval", approval: connectorNotice(id, wish) },
      };
    }
    case "request": {
      return {
        shown: { status: "requested", place: placeOfAccount(store, asking, "") },
        notice: { type: "notice", key: "connector_request", request: requestNotice(id, wish) },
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

const connectorNotice = (id: string, { title, connector }: ToolWish): ConnectorApprovalNotice => ({
  id,
  title,
  connector,
});

const requestNotice = (
  id: string,
  { ask, connector, title, address }: RequestWish,
): ConnectorRequestNotice => ({
  id,
  kind: ask,
  title,
  connector,
  host: address ? new URL(address).host : null,
});

/** Of a question at a member's own computer, all who take part see how it stands. */
export function readComputerApproval(
  call: Pick<Call, "store" | "account">,
  id: string,
): ComputerApproval {
  const { store, account } = call;
  const row = store.get<ApprovalRow>("SELECT * FROM approvals WHERE id = ?", id);
  const isSeen =
    row && isElsewhere(JSON.parse(row.record)) && takesPart(store, row.conversation_id, account.id);
  const reader = isSeen ? { ...account, id: row.account_id } : account;
  return findApproval({ store, account: reader }, "computer", id).record;
}

const isElsewhere = ({ wish }: Kept) => wish.kind === "computer" && wish.elsewhere !== undefined;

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
  const status = hasLapsed(row, kept) ? "expired" : row.status;
  return { row, kept, record: { ...kept.shown, status } as ApprovalRecords[Kind] };
}

function hasLapsed({ kind, status, created_at }: ApprovalRow, { openedAt = 0 }: Kept): boolean {
  if (status !== "pending") return false;
  return kind === "request"
    ? Date.now() - openedAt >= REQUEST_LIFETIME_MS
    : Date.now() - created_at >= QUESTION_LIFETIME_MS;
}

interface Decision {
  readonly isApproved: boolean;
  /** How far a yes reaches; null for this once. */
  readonly remember: string | null;
}

export function decideApproval<Kind extends keyof ApprovalRecords>(
  call: Call<DecisionNeeds>,
  kind: Kind,
  id: string,
  { isApproved, remember }: Decision,
  changes: Changes,
): ApprovalRecords[Kind] {
  const { core, store } = call;
  const { row, kept, record } = findApproval(call, kind, id);
  if (record.status !== "pending")
    fail("conflict", "already_decided", "This question was answered already, or has lapsed");
  if (isElsewhere(kept))
    fail("permission", "forbidden", "Only the computer that it is about takes an answer");
  if (isApproved && remember !== null) keepGrant(store, askingOf(store, row), kept.wish, remember);
  if (isApproved && kept.wish.kind === "connector") {
    changes.afterwards(() => void core.tools.run(id));
    return noteStatus(store, row, kept, "running", changes);
  }
  if (kept.wish.kind === "computer" && !kept.wish.isScripted)
    return answerProgram(call, row, kept, isApproved, changes);
  const { workspace_id: workspaceId } = conversationById(store, row.conversation_id);
  const { shown, reply, hasFailed } = isApproved
    ? carryOut(call, workspaceId, kept, changes)
    : { shown: kept.shown, reply: refusalTaken };
  const status = !isApproved ? "rejected" : hasFailed ? "failed" : "done";
  const answer = noteStatus<ApprovalRecords[Kind]>(store, row, { ...kept, shown }, status, changes);
  if (!core.tools.tell(id, { isError: true, text: "The person said no.", files: [] }))
    speakOn(core, row, kept, reply, changes);
  return answer;
}

export function askingOf(store: Store, row: ApprovalRow): Asking {
  return {
    conversation: conversationById(store, row.conversation_id),
    agent: agentById(store, row.agent_id),
    ownerId: row.account_id,
  };
}

/** Nobody is asked twice for what they didn't want to connect. */
export function cancelRequest(
  call: Call<{ teammates: Answering }>,
  id: string,
  changes: Changes,
): ConnectorRequest {
  const { row, kept, record } = findApproval(call, "request", id);
  if (record.status !== "requested" && record.status !== "pending")
    fail("conflict", "connector_request_done", "This request has been answered already");
  speakOn(call.core, row, kept, refusalTaken, changes);
  return noteStatus(call.store, row, kept, "cancelled", changes);
}

/** The person is on the way to the browser, where the rest happens. */
export function openRequest(call: Call, id: string, changes: Changes): ConnectorRequest {
  const { row, kept, record } = findApproval(call, "request", id);
  if (record.status === "connected" || record.status === "granted")
    fail("conflict", "connector_request_done", "This request has been answered already");
  return noteStatus(call.store, row, { ...kept, openedAt: Date.now() }, "pending", changes);
}

export const refusalTaken: Reply = { text: "All right, I'll leave it. Nothing has changed." };

/** Tells all pages how the question stands, and gives its record. */
export function noteStatus<Shown extends ApprovalRecord>(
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
  { core, store }: Call<DecisionNeeds>,
  row: ApprovalRow,
  kept: Kept,
  isAllowed: boolean,
  changes: Changes,
): Shown {
  const { questions } = core;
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
    const note = { text, ...(isAllowed && { allowed: kept.wish, approvalId: row.id }) };
    core.teammates.think(place, agent, { answersId: null, note }, changes);
  }
  return noteStatus(store, row, kept, isAllowed ? "running" : "rejected", changes);
}

/** What its owner decided at the computer that it is about. */
export function decideElsewhere(
  core: CoreWith<{ questions: OpenQuestions }>,
  id: string,
  isAllowed: boolean,
): void {
  endQuestion(core, id, isAllowed ? "running" : "rejected");
  core.questions.tell(id, isAllowed);
}

/** How it went with what a program asked for. What was decided otherwise stays. */
export function endQuestion(
  core: CoreBase,
  id: string,
  status: "running" | "rejected" | "done" | "failed" | "expired",
): void {
  core.attempt(() =>
    core.change((changes) => {
      const isAfterYes = status === "done" || status === "failed";
      const wanted = isAfterYes ? "running" : "pending";
      const row = core.store.get<ApprovalRow>(
        "SELECT * FROM approvals WHERE id = ? AND status = ?",
        id,
        wanted,
      );
      if (row) noteStatus(core.store, row, JSON.parse(row.record) as Kept, status, changes);
    }),
  );
}

/** The programs that did it ended with the last run, but for what is taken up anew. */
export function endCutOffQuestions(store: Store): void {
  store.run(
    `UPDATE approvals SET status = 'failed' WHERE kind = 'computer' AND status = 'running'
       AND id NOT IN (SELECT ifnull(note ->> '$.approvalId', '') FROM turns)`,
  );
  // Those of other computers were asked for an answer that nobody waits for any more.
  store.run(
    `UPDATE approvals SET status = 'expired' WHERE kind = 'computer' AND status = 'pending'
       AND record ->> '$.wish.elsewhere.id' IS NOT NULL`,
  );
}

/** The teammate goes on where it asked. */
export function speakOn(
  core: CoreWith<{ teammates: Answering }>,
  row: ApprovalRow,
  { streamId }: Kept,
  reply: Reply,
  changes: Changes,
): void {
  const { conversation, agent, ownerId } = askingOf(core.store, row);
  const place = placeIn(conversation, streamId);
  core.teammates.speak(place, agent, { ...reply, personId: ownerId }, changes);
}

/** What waits for this person alone in a conversation that others read, and what all see. */
export function openQuestions(
  { store, account }: Pick<Call, "store" | "account">,
  conversationId: string,
): GroupConnectorCards {
  const rows = store.all<ApprovalRow>(
    `SELECT * FROM approvals WHERE conversation_id = ? AND status IN ('pending', 'running', 'requested')
       AND (kind = 'computer' OR account_id = ? AND kind IN ('connector', 'request'))
     ORDER BY created_at`,
    conversationId,
    account.id,
  );
  const open = rows.flatMap((row) => {
    const kept = JSON.parse(row.record) as Kept;
    const isOpen = !hasLapsed(row, kept) && Date.now() - row.created_at < QUESTION_LIFETIME_MS;
    return isOpen ? [{ id: row.id, wish: kept.wish }] : [];
  });
  const computers = open.flatMap(({ id, wish }) =>
    wish.kind === "computer" && wish.elsewhere
      ? [{ id, tool: wish.tool, computer: wish.elsewhere.computer }]
      : [],
  );
  return {
    approvals: open.flatMap(({ id, wish }) =>
      wish.kind === "connector" ? [connectorNotice(id, wish)] : [],
    ),
    requests: open.flatMap(({ id, wish }) =>
      wish.kind === "request" ? [requestNotice(id, wish)] : [],
    ),
    ...(computers.length > 0 && { computers }),
  };
}

function carryOut(
  { core, store, account }: Call,
  workspaceId: string,
  { wish, shown }: Kept,
  changes: Changes,
): { readonly shown: ApprovalRecord; readonly reply: Reply; readonly hasFailed?: boolean } {
  if (wish.kind === "computer") {
    const reply = lookAround(core, wish);
    return { shown, reply, hasFailed: reply.quoted === undefined };
  }
  if (wish.kind !== "marketplace") return notFound("The approval");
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
