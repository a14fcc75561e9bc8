// Ends what was asked of agents, once nobody can want it any more: the answers on their way, and
// the questions that were left open. A yes to these would have something done for nobody, by an
// agent that was sent away, or in a group that is gone.

import type { CoreWith } from "../core-base.ts";
import { type ApprovalRow, askingOf, type Kept, noteStatus } from "./approvals.ts";
import { isReachable } from "./beyond.ts";
import { type OpenQuestions, QUESTION_LIFETIME_MS } from "./open-questions.ts";
import type { Turns } from "./turns.ts";
import { whyUnwanted } from "./unwanted.ts";

export interface StopNeeds {
  readonly turns: Turns;
  readonly questions: OpenQuestions;
}

export function stopUnwanted(core: CoreWith<StopNeeds>): void {
  const { store, turns } = core;
  turns.stopUnwanted(store);
  // Those that nobody answered for a day have lapsed, and a store may keep thousands of them.
  const unwanted = store
    .all<ApprovalRow>(
      `SELECT * FROM approvals
       WHERE status = 'pending' AND kind <> 'request' AND created_at > ?`,
      Date.now() - QUESTION_LIFETIME_MS,
    )
    .map((row) => ({ row, kept: JSON.parse(row.record) as Kept }))
    .filter(({ row, kept }) => {
      const askerId = kept.personId || undefined;
      const isUnwanted = whyUnwanted(store, { ...askingOf(store, row), askerId }) !== undefined;
      return isUnwanted || !isReachable(store, kept.wish, row.account_id);
    });
  if (unwanted.length === 0) return;
  core.change((changes) => {
    for (const { row, kept } of unwanted) {
      noteStatus(store, row, kept, "expired", changes);
      changes.afterwards(() => core.questions.tell(row.id, "gone"));
    }
  });
}
