// Every deed passes here, whatever was allowed ahead: it is done once for each question that led to it.
// Whoever was refused doesn't ask again, nor does a colleague.

import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import { timeZoneOf } from "../account/time-zone.ts";
import { answerAhead } from "../computer/allowed.ts";
import type { CoreBase } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { callOf, peopleIn } from "./approval-cards.ts";
import { doneBefore, MOST_AHEAD, printOf } from "./deeds.ts";
import { type Asking, isAllowed } from "./grants.ts";
import { comesOftenADay } from "./schedule.ts";
import type { AskedWish, BeyondWish } from "./wish.ts";

/** Whoever is asked again and again gets tired, and says yes. */
const MOST_REFUSED = 5;

/**
 * True for what was allowed ahead, false after a no, "tired" after many to other things, and undefined
 * where its person is to be asked.
 */
export function knownAnswer(
  core: Pick<CoreBase, "store" | "config">,
  asking: Asking,
  wish: AskedWish,
  question: string,
): boolean | "tired" | undefined {
  const { store } = core;
  // Its computer knows what its owner said, and tells it.
  if (wish.kind === "computer" && wish.elsewhere) return undefined;
  const refused = store.values<string>(
    `SELECT DISTINCT print FROM approvals
     WHERE question = ? AND question <> '' AND status = 'rejected' AND account_id = ?`,
    question,
    asking.ownerId,
  );
  if (refused.includes(printOf(wish))) return false;
  const ahead = answeredAhead(core, asking, wish);
  const known = ahead && isOnceMore(store, { ...asking, question }, wish) ? undefined : ahead;
  return known ?? (refused.length >= MOST_REFUSED ? "tired" : undefined);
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

/**
 * Whether its person is asked: where anybody else could hear of it, or pay for it, now or once they have
 * joined, and where it would come several times a day, and more than a few times.
 */
export function needsYes(store: Store, wish: BeyondWish, asking: Asking): boolean {
  // The answer tells what was planned, but for groups, where messages are words alone.
  const isUnseen = wish.kind === "job" && asking.conversation.kind === "group";
  if (wish.kind === "note" || isUnseen) return true;
  if (wish.kind === "job" && !wish.ends && wish.job.kind === "often") {
    const { schedule, repeat = Number.POSITIVE_INFINITY } = wish.job;
    const timeZone = timeZoneOf(store, asking.ownerId);
    if (repeat > MOST_AHEAD && comesOftenADay(schedule, Date.now(), timeZone)) return true;
  }
  const { readers } = callOf(store, wish, asking);
  return (readers?.people ?? peopleIn(store, asking.agent.workspace_id)) > 1;
}

/** Whatever command follows one that was cut off may be another way to the same. */
function isOnceMore(
  store: Store,
  asking: Asking & { readonly question: string },
  wish: AskedWish,
): boolean {
  if (wish.kind !== "computer") return doneBefore(store, asking, wish) !== undefined;
  const last = store.value<ApprovalStatus>(
    `SELECT status FROM approvals WHERE question = ? AND question <> ''
       AND record ->> '$.wish.tool' = 'exec' ORDER BY rowid DESC LIMIT 1`,
    asking.question,
  );
  return wish.tool === "exec" && last === "stopped";
}
