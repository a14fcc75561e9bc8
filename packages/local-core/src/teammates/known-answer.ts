// Every deed passes here, whatever was allowed ahead: it is done once for each question that led to it.
// Whoever was refused doesn't ask again, nor does a colleague.

import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import { answerAhead } from "../computer/allowed.ts";
import type { CoreBase } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { needsYes } from "./beyond.ts";
import { doneBefore, printOf } from "./deeds.ts";
import { type Asking, isAllowed } from "./grants.ts";
import type { AskedWish } from "./wish.ts";

/** Whoever is asked again and again gets tired, and says yes. */
const MOST_REFUSED = 5;

/** True for what was allowed ahead, false after a no, and undefined where its person is to be asked. */
export function knownAnswer(
  core: Pick<CoreBase, "store" | "config">,
  asking: Asking,
  wish: AskedWish,
  question: string,
): boolean | undefined {
  const { store } = core;
  // Its computer knows what its owner said, and tells it.
  if (wish.kind === "computer" && wish.elsewhere) return undefined;
  const refused = store.values<string>(
    `SELECT DISTINCT print FROM approvals
     WHERE question = ? AND question <> '' AND status = 'rejected' AND account_id = ?`,
    question,
    asking.ownerId,
  );
  if (refused.length >= MOST_REFUSED || refused.includes(printOf(wish))) return false;
  const ahead = answeredAhead(core, asking, wish);
  return ahead && isOnceMore(store, question, wish) ? undefined : ahead;
}

function answeredAhead(
  core: Pick<CoreBase, "store" | "config">,
  asking: Asking,
  wish: AskedWish,
): boolean | undefined {
  if (wish.kind === "computer") return answerAhead(core, asking, wish);
  if (wish.kind === "connector") return isAllowed(core.store, asking, wish) || undefined;
  return needsYes(core.store, wish, asking) ? undefined : true;
}

/** Whatever command follows one that was cut off may be another way to the same. */
function isOnceMore(store: Store, question: string, wish: AskedWish): boolean {
  if (wish.kind !== "computer") return doneBefore(store, question, wish) !== undefined;
  const last = store.value<ApprovalStatus>(
    `SELECT status FROM approvals WHERE question = ? AND question <> ''
       AND record ->> '$.wish.tool' = 'exec' ORDER BY rowid DESC LIMIT 1`,
    question,
  );
  return wish.tool === "exec" && last === "stopped";
}
