// Every deed passes here, whatever was allowed ahead: the very same takes a yes of its own until its
// person knows of the first. Whoever was refused doesn't ask again, nor does a colleague.

import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import { timeZoneOf } from "../account/time-zone.ts";
import { answerAhead } from "../computer/allowed.ts";
import type { CoreBase } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { callOf, peopleIn } from "./approval-cards.ts";
import { doneBefore, isFurther, printOf } from "./deeds.ts";
import { type Asking, type AskingFor, isAllowed } from "./grants.ts";
import { comesOftenADay } from "./schedule.ts";
import type { AskedWish, BeyondWish } from "./wish.ts";

/** Whoever is asked again and again gets tired, and says yes. */
export const MOST_REFUSED = 5;
/** Several times a day, a job comes round so often without being asked about. */
const MOST_TIMES = 10;

/**
 * True for what was allowed ahead, false after a no, "tired" after many to other things, and undefined
 * where its person is to be asked.
 */
export function knownAnswer(
  core: Pick<CoreBase, "store" | "config">,
  asking: AskingFor,
  wish: AskedWish,
): boolean | "tired" | undefined {
  // Its computer knows what its owner said, and tells it.
  if (wish.kind === "computer" && wish.elsewhere) return undefined;
  // A program asks for its settings whenever it starts: whoever tries again wants to be asked.
  const refused = core.store.values<string>(
    `SELECT DISTINCT print FROM approvals
     WHERE question = ? AND question <> '' AND status = 'rejected' AND account_id = ?
       AND NOT (kind = 'computer' AND record ->> '$.wish.tool' = 'settings')`,
    asking.question,
    asking.ownerId,
  );
  if (refused.includes(printOf(wish))) return false;
  return (
    answeredAhead(core, asking, wish) ?? (refused.length >= MOST_REFUSED ? "tired" : undefined)
  );
}

function answeredAhead(
  core: Pick<CoreBase, "store" | "config">,
  asking: AskingFor,
  wish: AskedWish,
): boolean | undefined {
  const { store } = core;
  if (wish.kind === "computer") {
    const ahead = answerAhead(core, asking, wish);
    return ahead && wish.tool === "exec" && wasCutOff(store, asking) ? undefined : ahead;
  }
  const isAhead =
    wish.kind === "connector"
      ? isAllowed(store, asking, wish, isFurther(store, asking, wish))
      : !needsYes(store, wish, asking);
  return (isAhead && !doneBefore(store, asking, wish)) || undefined;
}

/** Whatever command follows one that was cut off may be another way to the same. */
const wasCutOff = (store: Store, { question }: AskingFor): boolean =>
  store.value<ApprovalStatus>(
    `SELECT status FROM approvals WHERE question = ? AND question <> ''
       AND record ->> '$.wish.tool' = 'exec' AND status IN ('running', 'done', 'failed', 'stopped')
     ORDER BY rowid DESC LIMIT 1`,
    question,
  ) === "stopped";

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
    if (repeat > MOST_TIMES && comesOftenADay(schedule, Date.now(), timeZone)) return true;
  }
  const { readers } = callOf(store, wish, asking);
  return (readers?.people ?? peopleIn(store, asking.agent.workspace_id)) > 1;
}
