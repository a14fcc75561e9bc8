// Ends what was asked of agents, once nobody can want it any more: the answers on their way, and
// the questions that were left open. A yes to these would have something done for nobody, or by an
// agent that was sent away.

import type { CoreWith } from "../core-base.ts";
import { type ApprovalRow, askingOf, type Kept, noteStatus } from "./approvals.ts";
import { QUESTION_LIFETIME_MS } from "./open-questions.ts";
import type { Turns } from "./turns.ts";
import { whyUnwanted } from "./unwanted.ts";

export function stopUnwanted(core: CoreWith<{ turns: Turns }>): void {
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
      return whyUnwanted(store, { ...askingOf(store, row), askerId }) !== undefined;
    });
  if (unwanted.length === 0) return;
  core.change((changes) => {
    for (const { row, kept } of unwanted) noteStatus(store, row, kept, "expired", changes);
  });
}
