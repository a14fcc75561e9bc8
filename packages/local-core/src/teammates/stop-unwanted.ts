// Ends what was asked of agents, once nobody can want it any more: the answers on their way, and
// the questions that were left open. A yes to these would have something done for nobody, by an
// agent that was sent away, or in a group that is gone.

import { takesPart } from "../conversation/access.ts";
import type { CoreWith } from "../core-base.ts";
import { type ApprovalRow, askingOf, isElsewhere, type Kept, noteStatus } from "./approvals.ts";
import { isReachable } from "./beyond.ts";
import type { Turns } from "./turns.ts";
import { endUnanswered, type UnansweredNeeds } from "./unanswered.ts";
import { whyUnwanted } from "./unwanted.ts";

export interface StopNeeds extends UnansweredNeeds {
  readonly turns: Turns;
}

export function stopUnwanted(core: CoreWith<StopNeeds>): void {
  const { store, turns } = core;
  turns.stopUnwanted(store);
  const open = store.all<ApprovalRow>(
    "SELECT * FROM approvals WHERE status = 'pending' AND kind <> 'request'",
  );
  const found = open.flatMap((row) => {
    const kept = JSON.parse(row.record) as Kept;
    const askerId = kept.personId || undefined;
    const isUnwanted = whyUnwanted(store, { ...askingOf(store, row), askerId }) !== undefined;
    // Only the owner of an account can say yes for it.
    const canAnswer = isElsewhere(kept) || takesPart(store, row.conversation_id, row.account_id);
    const isEnded = isUnwanted || !canAnswer || !isReachable(store, kept.wish, row.account_id);
    return isEnded ? [{ row, kept, isUnwanted }] : [];
  });
  if (found.length === 0) return;
  core.change((changes) => {
    for (const { row, kept, isUnwanted } of found) {
      if (!isUnwanted) {
        endUnanswered(core, row, "gone", changes);
        continue;
      }
      // Nobody is left who could say so, or hear it.
      noteStatus(store, row, kept, "expired", changes);
      changes.afterwards(() => core.questions.tell(row.id, "gone"));
    }
  });
}
