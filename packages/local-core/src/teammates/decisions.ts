// A person's yes or no. It is final, and whoever asked goes on from there.

import type { ConnectorRequest } from "@orvane/protocol/records/approvals";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { isPaused } from "../computer/installation.ts";
import { fail } from "../failure.ts";
import { refusalFor } from "./approval.ts";
import type { ApprovalRecords } from "./approval-cards.ts";
import {
  askingOf,
  type FoundApproval,
  findApproval,
  hasChanged,
  isElsewhere,
  noteStatus,
} from "./approvals.ts";
import { carryOutAtOnce } from "./done-at-once.ts";
import { keepGrant } from "./grants.ts";
import { knownAnswer } from "./known-answer.ts";
import { endLate, type GoOnNeeds, goOn, isAskedAnew } from "./late-answers.ts";
import type { TeammateTools } from "./tools.ts";
import type { UnansweredNeeds } from "./unanswered.ts";

export interface DecisionNeeds extends UnansweredNeeds {
  readonly tools: TeammateTools;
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
  const found = findApproval(call, kind, id);
  const { row, kept, record } = found;
  if (record.status !== "pending")
    fail("conflict", "already_decided", "This question was answered already, or has lapsed");
  if (isElsewhere(kept))
    fail("permission", "forbidden", "Only the computer that it is about takes an answer");
  if (isApproved && kept.wish.kind === "computer" && isPaused(call.core))
    fail("conflict", "computer_off", "Access to this computer is off");
  // The card may have changed under the hand of whoever says yes: they are asked anew.
  if (isApproved && hasChanged(found)) return noteStatus(call.store, row, kept, "pending", changes);
  if (isApproved && remember !== null) {
    const { wish, shown } = kept;
    // A yes to a tool that only looks goes for whatever comes up, and its card doesn't say so.
    const isLook = wish.kind === "connector" && wish.isReading === true;
    const coversAll = isLook || ("covers" in shown && shown.covers === "all");
    keepGrant(call.store, askingOf(call.store, row), wish, remember, coversAll);
  }
  const answered = answer(call, found, isApproved, changes);
  // The same may be asked more than once: a no is for all who work on this question, and after a yes
  // the other cards tell of it.
  const same = call.store.values<string>(
    `SELECT o.id FROM approvals a JOIN approvals o USING (print, account_id, kind)
     JOIN participants p ON p.conversation_id = o.conversation_id AND p.account_id = o.account_id
     WHERE a.id = ? AND a.question <> '' AND o.status = 'pending'
       AND (o.question = a.question OR ? AND o.conversation_id = a.conversation_id)`,
    id,
    Number(isApproved),
  );
  for (const other of same.map((otherId) => findApproval(call, kind, otherId)))
    if (isApproved) noteStatus(call.store, other.row, other.kept, "pending", changes);
    else answer(call, other, false, changes);
  return answered;
}

/**
 * What this person's settings have come to allow goes on at their computer. Where nobody waits any more,
 * it may no longer be wanted: that takes a yes of its own.
 */
export function answerAllowed(call: Call<DecisionNeeds>, changes: Changes): void {
  const { core, store, account } = call;
  const open = store.values<string>(
    `SELECT a.id FROM approvals a
     JOIN participants p ON p.conversation_id = a.conversation_id AND p.account_id = a.account_id
     WHERE a.account_id = ? AND a.status = 'pending' AND a.kind = 'computer'`,
    account.id,
  );
  for (const id of open) {
    if (!core.questions.isAwaited(id)) continue;
    const found = findApproval(call, "computer", id);
    const { wish } = found.kept;
    if (wish.kind !== "computer" || wish.elsewhere || isPaused(core)) continue;
    if (knownAnswer(core, askingOf(store, found.row), wish) === true)
      answer(call, found, true, changes);
  }
}

function answer<Kind extends keyof ApprovalRecords>(
  call: Call<DecisionNeeds>,
  { row, kept }: FoundApproval<Kind>,
  isApproved: boolean,
  changes: Changes,
): ApprovalRecords[Kind] {
  const { core, store } = call;
  const done = isApproved ? carryOutAtOnce(call, row, kept, changes) : undefined;
  if (done) {
    goOn(core, row, kept, { reply: done.reply }, changes);
    return noteStatus(store, row, { ...kept, shown: done.shown }, done.status, changes);
  }
  const status = isApproved ? "running" : "rejected";
  const noted = noteStatus<ApprovalRecords[Kind]>(store, row, kept, status, changes);
  if (core.questions.isAwaited(row.id))
    changes.afterwards(() => core.questions.tell(row.id, isApproved ? "yes" : "no"));
  else if (isApproved && kept.wish.kind !== "computer")
    changes.afterwards(() => void core.tools.carryOutLate(row.id));
  else if (isApproved || !isAskedAnew(core, row))
    endLate(core, row, kept, { status, ...(!isApproved && { answer: refusalFor("no") }) }, changes);
  else if (kept.runId !== undefined) core.tasks.ended(kept.runId, undefined, changes);
  return noted;
}

/** Nobody is asked twice for what they didn't want to connect. */
export function cancelRequest(
  call: Call<GoOnNeeds>,
  id: string,
  changes: Changes,
): ConnectorRequest {
  const { row, kept, record } = findApproval(call, "request", id);
  if (record.status !== "requested" && record.status !== "pending")
    fail("conflict", "connector_request_done", "This request has been answered already");
  endLate(call.core, row, kept, { status: "rejected" }, changes);
  return noteStatus(call.store, row, kept, "cancelled", changes);
}
