// Approvals as the store keeps them: asked, decided once, and ended by whoever acted. One that
// nobody answers lapses.

import { randomUUID } from "node:crypto";
import type { Connectors } from "@orvane/connectors";
import type {
  ApprovalStatus,
  ComputerApproval,
  ConnectorApproval,
  ConnectorRequest,
  ConnectorRequestStatus,
  GroupConnectorCards,
} from "@orvane/protocol/records/approvals";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { accountById } from "../account/accounts.ts";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { conversationById, takesPart } from "../conversation/access.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import type { Store } from "../store/store.ts";
import { agentById } from "../workspace/agents.ts";
import { clearName } from "../workspace/clear-name.ts";
import { readOwnerKey } from "../workspace/owner-key.ts";
import { canFollow } from "./approval.ts";
import {
  type ApprovalRecord,
  type ApprovalRecords,
  audienceOf,
  callNotice,
  cardFor,
  isCall,
  recordKindOf,
  requestNotice,
} from "./approval-cards.ts";
import { isFurther, keepDeed } from "./deeds.ts";
import type { AskingFor } from "./grants.ts";
import { type OpenQuestions, QUESTION_LIFETIME_MS } from "./open-questions.ts";
import type { Wish } from "./wish.ts";

/** The page in the browser is good for no longer. */
const REQUEST_LIFETIME_MS = 10 * 60 * 1000;

export interface ApprovalRow {
  readonly id: string;
  readonly kind: string;
  readonly account_id: string;
  readonly conversation_id: string;
  readonly agent_id: string;
  readonly status: ApprovalStatus | ConnectorRequestStatus;
  /** The wish and what pages read of it. */
  readonly record: string;
  readonly created_at: number;
  /** What it goes back to, as `questionOf` names it. */
  readonly question: string;
}

export interface Kept<Asked extends Wish = Wish> {
  readonly wish: Asked;
  readonly shown: ApprovalRecord;
  /** Whom it would reach in a group: a yes is for these. */
  readonly audience?: string | undefined;
  /** Where the answer goes: a thread has no conversation of its own. */
  readonly streamId?: string;
  /** Whom the answer is for. Others may own what is asked about. */
  readonly personId?: string;
  /** The run of a scheduled job that asks: the question ends with it. */
  readonly runId?: number | undefined;
  /** The answer that asks. */
  readonly turnId?: string | undefined;
  /** When the person was last sent to the browser. */
  readonly openedAt?: number;
}

/** What is asked about somebody's account is asked of them. */
export interface AskNeeds {
  readonly connectors: Connectors;
}

export interface Asked {
  readonly id: string;
  /** The card that asks, or tells what is done. */
  readonly notice: MessageBlock;
}

/** Keeps the question, and gives the card that asks it, or tells that it was allowed ahead. */
export function askApproval(
  core: CoreWith<AskNeeds>,
  asking: AskingFor,
  wish: Wish,
  isAllowed: boolean,
  changes: Changes,
  askedFrom: Pick<Kept, "runId" | "turnId"> = {},
): Asked {
  const { store } = core;
  const id = (wish.kind === "computer" && wish.elsewhere?.id) || randomUUID();
  const { shown, notice } = cardFor(core, id, wish, asking, isAllowed);
  const audience = audienceOf(store, wish);
  // A yes goes for what its card said when it was asked.
  const covers: Pick<ConnectorApproval, "covers"> =
    wish.kind === "connector" && !wish.isReading && !isAllowed
      ? { covers: isFurther(store, asking, wish) ? "all" : "first" }
      : {};
  const kept: Kept = { wish, shown: { ...shown, ...covers }, audience, ...askedFrom };
  const status = isAllowed ? "running" : shown.status;
  keepDeed(store, asking, { id, kind: recordKindOf(wish), status }, kept);
  changes.tell("connectors", "connectors_changed");
  return { id, notice };
}

/** The yes has to come from the owner of the account or computer, whoever asked the teammate for it. */
export function ownerOf({ connectors }: AskNeeds, wish: Wish, personId: string): string {
  if (wish.kind === "computer" && wish.elsewhere) return wish.elsewhere.ownerId;
  const accountId = "accountId" in wish ? wish.accountId : undefined;
  const account = accountId === undefined ? undefined : connectors.find(accountId);
  return account ? readOwnerKey(account.owner).personId : personId;
}

/** A question may be asked at a member's own computer. All who take part see how it stands. */
export function readComputerApproval(
  call: Pick<Call, "core" | "store" | "account">,
  id: string,
): ComputerApproval {
  const { core, store, account } = call;
  const row = store.get<ApprovalRow>("SELECT * FROM approvals WHERE id = ?", id);
  const isSeen =
    row && isElsewhere(JSON.parse(row.record)) && takesPart(store, row.conversation_id, account.id);
  return isSeen ? foundIn<"computer">(core, row).record : findApproval(call, "computer", id).record;
}

export const isElsewhere = ({ wish }: Kept) =>
  wish.kind === "computer" && wish.elsewhere !== undefined;

export interface FoundApproval<Kind extends keyof ApprovalRecords = keyof ApprovalRecords> {
  readonly row: ApprovalRow;
  readonly kept: Kept;
  readonly record: ApprovalRecords[Kind];
}

/** Whoever has left a place says neither yes nor no there any more, and learns nothing new of it. */
export function findApproval<Kind extends keyof ApprovalRecords>(
  { core, store, account }: Pick<Call, "core" | "store" | "account">,
  kind: Kind,
  id: string,
): FoundApproval<Kind> {
  const row = store.get<ApprovalRow>(
    `SELECT a.* FROM approvals a
     JOIN participants p ON p.conversation_id = a.conversation_id AND p.account_id = a.account_id
     WHERE a.id = ? AND a.kind = ? AND a.account_id = ?`,
    id,
    kind,
    account.id,
  );
  return foundIn(core, row ?? notFound("The approval"));
}

function foundIn<Kind extends keyof ApprovalRecords>(
  core: CoreBase,
  row: ApprovalRow,
): FoundApproval<Kind> {
  const kept = keptNow(core, row);
  const status = hasLapsed(row, kept) ? "expired" : row.status;
  return { row, kept, record: { ...kept.shown, status } as ApprovalRecords[Kind] };
}

/** While nobody has answered, names and grants are shown as they are now: a yes is about those. */
function keptNow(core: CoreBase, row: ApprovalRow): Kept {
  const kept = JSON.parse(row.record) as Kept;
  if (row.status !== "pending" && row.status !== "requested") return kept;
  const { shown } = cardFor(core, row.id, kept.wish, askingOf(core.store, row), false);
  const audience = audienceOf(core.store, kept.wish);
  return { ...kept, shown: { ...kept.shown, ...shown }, audience };
}

/** Whether others would read it than when it was asked, or it was done meanwhile. */
export function hasChanged({ row, kept }: FoundApproval): boolean {
  const asked = JSON.parse(row.record) as Kept;
  return kept.audience !== asked.audience || timesBefore(kept) !== timesBefore(asked);
}

const timesBefore = ({ shown }: Kept) => "before" in shown && shown.before?.count;

/** Other questions are ended once their time is over. */
const hasLapsed = ({ kind, status }: ApprovalRow, { openedAt = 0 }: Kept): boolean =>
  kind === "request" && status === "pending" && Date.now() - openedAt >= REQUEST_LIFETIME_MS;

export function askingOf(store: Store, row: ApprovalRow): AskingFor {
  const kept = JSON.parse(row.record) as Kept;
  return {
    conversation: conversationById(store, row.conversation_id),
    agent: agentById(store, row.agent_id),
    ownerId: row.account_id,
    question: row.question,
    personId: kept.personId ?? row.account_id,
    streamId: kept.streamId ?? row.conversation_id,
  };
}

/** The person is on the way to the browser, where the rest happens. */
export function openRequest(call: Call, id: string, changes: Changes): ConnectorRequest {
  const { row, kept, record } = findApproval(call, "request", id);
  if (record.status === "connected" || record.status === "granted")
    fail("conflict", "connector_request_done", "This request has been answered already");
  return noteStatus(call.store, row, { ...kept, openedAt: Date.now() }, "pending", changes);
}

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
  changes.inboxWith(conversationById(store, row.conversation_id));
  return { ...kept.shown, status } as Shown;
}

/** What its owner decided at the computer that it is about. */
export function decideElsewhere(
  core: CoreWith<{ questions: OpenQuestions }>,
  id: string,
  isAllowed: boolean,
): void {
  endApproval(core, id, isAllowed ? "running" : "rejected");
  core.questions.tell(id, isAllowed ? "yes" : "no");
}

/** What was decided otherwise meanwhile stays. */
export function endApproval(core: CoreBase, id: string, status: ApprovalStatus): void {
  core.attempt(() =>
    core.change((changes) => {
      const row = core.store.get<ApprovalRow>("SELECT * FROM approvals WHERE id = ?", id);
      if (row && canFollow(status, row.status as ApprovalStatus))
        noteStatus(core.store, row, JSON.parse(row.record) as Kept, status, changes);
    }),
  );
}

/** Its card offers to stop it from now on. */
export function outliveAnswer(core: CoreBase, id: string): void {
  core.attempt(() =>
    core.change((changes) => {
      const row = core.store.get<ApprovalRow>("SELECT * FROM approvals WHERE id = ?", id);
      if (row?.status !== "running") return;
      const kept = JSON.parse(row.record) as Kept;
      const shown = { ...kept.shown, outlives_answer: true } as ApprovalRecord;
      noteStatus(core.store, row, { ...kept, shown }, "running", changes);
    }),
  );
}

/** Ends the program that does it. */
export function stopOutliving(
  call: Call<{ questions: OpenQuestions }>,
  id: string,
  changes: Changes,
): ComputerApproval {
  const { row, kept, record } = findApproval(call, "computer", id);
  const { outliving } = call.core.questions;
  const stop = outliving.get(id);
  if (!stop || record.status !== "running") return record;
  outliving.delete(id);
  changes.afterwards(stop);
  return noteStatus(call.store, row, kept, "stopped", changes);
}

/** The programs that did it ended with the last run, but for what is taken up anew. */
export function endCutOffQuestions(store: Store): void {
  store.run(
    `UPDATE approvals SET status = 'stopped' WHERE kind IN ('computer', 'unasked') AND status = 'running'
       AND id NOT IN (SELECT ifnull(note ->> '$.approvalId', '') FROM turns)`,
  );
  // Those of other computers were asked for an answer that nobody waits for any more.
  store.run(
    `UPDATE approvals SET status = 'expired' WHERE kind = 'computer' AND status = 'pending'
       AND record ->> '$.wish.elsewhere.id' IS NOT NULL`,
  );
}

/** What waits for this person alone in a conversation that others read, and what all see. */
export function openQuestions(
  { core, store, account }: Pick<Call, "core" | "store" | "account">,
  conversationId: string,
): GroupConnectorCards {
  const rows = store.all<ApprovalRow>(
    `SELECT * FROM approvals WHERE conversation_id = ? AND status IN ('pending', 'running', 'requested')
       AND kind IN ('computer', 'connector', 'request')
       AND (account_id = ? OR record ->> '$.wish.elsewhere.id' IS NOT NULL)
     ORDER BY created_at`,
    conversationId,
    account.id,
  );
  const { workspace_id: workspaceId } = conversationById(store, conversationId);
  const open = rows.flatMap((row) => {
    const kept = keptNow(core, row);
    const isOpen = !hasLapsed(row, kept) && Date.now() - row.created_at < QUESTION_LIFETIME_MS;
    const asker = kept.personId !== account.id && accountById(store, kept.personId ?? "");
    const by = {
      agent_name: agentById(store, row.agent_id).callsign,
      ...(asker && { asked_by: clearName(store, asker, workspaceId) }),
    };
    return isOpen ? [{ id: row.id, wish: kept.wish, shown: kept.shown, by }] : [];
  });
  const computers = open.flatMap(({ id, shown, by }) =>
    "computer_name" in shown
      ? [{ id, tool: shown.tool, computer: shown.computer_name, ...by }]
      : [],
  );
  return {
    approvals: open.flatMap(({ id, wish, by }) =>
      isCall(wish) ? [{ ...callNotice(id, wish), ...by }] : [],
    ),
    requests: open.flatMap(({ id, wish, by }) =>
      wish.kind === "request" ? [{ ...requestNotice(id, wish), ...by }] : [],
    ),
    ...(computers.length > 0 && { computers }),
  };
}
