// Questions that end without an answer: nobody gave one in time, or what they were about is gone.
// Nothing was done then. Whoever still waits hears it, and goes on. Where nobody waits any more, as
// after a restart, the teammate says so in the conversation, and remembers it.

import { accountById } from "../account/accounts.ts";
import type { Changes } from "../changes.ts";
import { linkOf } from "../computer/linked-computers.ts";
import { conversationById } from "../conversation/access.ts";
import type { CoreWith } from "../core-base.ts";
import type { Reply } from "./answers/reply.ts";
import { refusalFor } from "./approval.ts";
import {
  type ApprovalRow,
  type AskNeeds,
  isElsewhere,
  type Kept,
  noteStatus,
} from "./approvals.ts";
import { endLate, type GoOnNeeds, isAskedAnew } from "./late-answers.ts";
import { type OpenQuestions, QUESTION_LIFETIME_MS, type Verdict } from "./open-questions.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import { quotedTitle, titleOfAsked } from "./told-deeds.ts";

export interface UnansweredNeeds extends GoOnNeeds {
  readonly questions: OpenQuestions;
  readonly tasks: { ended(runId: number, error: string | undefined, changes: Changes): void };
}

/** The code of a turn that ended so. Pages have words for it, and offer to try again. */
const UNANSWERED = "unanswered";

export function endUnanswered(
  core: CoreWith<UnansweredNeeds>,
  row: ApprovalRow,
  why: Extract<Verdict, "late" | "gone">,
  changes: Changes,
): void {
  const kept = JSON.parse(row.record) as Kept;
  const { wish, runId } = kept;
  const { question } = row;
  noteStatus(core.store, row, kept, "expired", changes);
  const isSettled = isAskedAnew(core, row);
  if (runId !== undefined) core.tasks.ended(runId, isSettled ? undefined : UNANSWERED, changes);
  if (core.questions.isAwaited(row.id)) {
    changes.afterwards(() => core.questions.tell(row.id, why));
    return;
  }
  // Nobody promised anything with a card that only proposes somebody.
  if (isSettled || wish.kind === "request" || wish.kind === "marketplace") return;
  const locale = personLocale(core, row.account_id);
  const isGroup = conversationById(core.store, row.conversation_id).kind === "group";
  const owner = isGroup ? (accountById(core.store, row.account_id)?.name ?? "") : undefined;
  const title = titleOfAsked(wish, locale, owner);
  // Others in a group never saw the question. What it was about on somebody's computer stays there.
  const reply: Reply =
    isGroup && wish.kind !== "computer"
      ? { text: say(locale, "done.unanswered", { title: quotedTitle(title) }) }
      : { text: "", blocks: [{ type: "quote", text: title }], error: UNANSWERED, question };
  endLate(core, row, kept, { status: "expired", answer: refusalFor(why), reply }, changes);
}

/** Those that somebody still waits for have a clock of their own. */
export function endLateQuestions(core: CoreWith<UnansweredNeeds>, changes: Changes): void {
  const late = core.store.all<ApprovalRow>(
    "SELECT * FROM approvals WHERE status = 'pending' AND kind <> 'request' AND created_at <= ?",
    Date.now() - QUESTION_LIFETIME_MS,
  );
  for (const row of late)
    if (!core.questions.isAwaited(row.id)) endUnanswered(core, row, "late", changes);
}

/** Nobody can say yes any more for an account or a computer that was disconnected. */
export function endGoneQuestions(
  core: CoreWith<UnansweredNeeds & AskNeeds>,
  personId: string,
  changes: Changes,
): void {
  const open = core.store.all<ApprovalRow>(
    `SELECT * FROM approvals
     WHERE account_id = ? AND status = 'pending' AND kind IN ('computer', 'connector')`,
    personId,
  );
  for (const row of open) if (isGone(core, row)) endUnanswered(core, row, "gone", changes);
}

function isGone({ store, connectors }: CoreWith<AskNeeds>, row: ApprovalRow): boolean {
  const kept = JSON.parse(row.record) as Kept;
  if (kept.wish.kind === "connector") return !connectors.find(kept.wish.accountId);
  if (kept.wish.kind !== "computer" || isElsewhere(kept)) return false;
  const { workspace_id: workspaceId } = conversationById(store, row.conversation_id);
  return linkOf(store, workspaceId)?.account_id !== row.account_id;
}
