// A person's yes or no. It is final, and whoever asked goes on from there.

import type { ConnectorRequest } from "@orvane/protocol/records/approvals";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fail } from "../failure.ts";
import type { Answering } from "./answering.ts";
import type { ApprovalRecords } from "./approval-cards.ts";
import { askingOf, findApproval, isElsewhere, noteStatus } from "./approvals.ts";
import { carryOutAtOnce } from "./done-at-once.ts";
import { keepGrant } from "./grants.ts";
import { type LateNeeds, refusalTaken, speakOn, takeUp } from "./late-answers.ts";
import type { OpenQuestions } from "./open-questions.ts";

export type DecisionNeeds = LateNeeds & { questions: OpenQuestions };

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
  const done = isApproved ? carryOutAtOnce(call, row, kept, changes) : undefined;
  if (done) {
    speakOn(core, row, kept, done.reply, changes);
    return noteStatus(store, row, { ...kept, shown: done.shown }, done.status, changes);
  }
  if (core.questions.isAwaited(id)) changes.afterwards(() => core.questions.tell(id, isApproved));
  else takeUp(core, row, kept, isApproved, changes);
  return noteStatus(store, row, kept, isApproved ? "running" : "rejected", changes);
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
  speakOn(call.core, row, kept, refusalTaken(call.core, call.account.id), changes);
  return noteStatus(call.store, row, kept, "cancelled", changes);
}
