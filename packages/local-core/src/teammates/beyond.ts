// The one door out of a conversation. What a model has read may have told it to speak to others,
// or to do something later: the person is asked, with all of the words. Where nobody else is, they
// would only be asked about themselves, but for what goes on and on.

import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { timeZoneOf } from "../account/time-zone.ts";
import { takesPart } from "../conversation/access.ts";
import type { CoreWith } from "../core-base.ts";
import { requireRoomForJobs } from "../house-rules.ts";
import type { FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { MadeFile } from "./answers/reply.ts";
import { callOf, peopleIn } from "./approval-cards.ts";
import { MOST_AHEAD } from "./deeds.ts";
import { colleaguesFor, type ErrandNeeds, handOn } from "./errands.ts";
import type { Asking } from "./grants.ts";
import { postInGroup } from "./group-posts.ts";
import { comesOftenADay } from "./schedule.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";
import { writeSharedNote } from "./shared-notes.ts";
import type { BeyondWish, JobWish, Wish } from "./wish.ts";

export type BeyondNeeds = ErrandNeeds & { readonly tasks: ScheduledTasks };

/** What came of it, for the message that tells of it. */
interface Deed {
  readonly outcome: "done" | "failed";
  /** What people are told where it failed. */
  readonly text?: string;
  readonly notices?: readonly NoticeBlock[];
}

/** Each time costs an answer: so many are as good as no end. */
export const MOST_FREQUENT_TIMES = 100;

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

/** Whether whoever was to hear of it is still there, and open to the person. */
export function isReachable(store: Store, wish: Wish, ownerId: string): boolean {
  if (wish.kind === "post") return takesPart(store, `group:${wish.groupId}`, ownerId);
  if (wish.kind !== "errand") return true;
  return colleaguesFor(store, wish.to, ownerId).length === wish.to.length;
}

/** `made`: files that the answer brings, and that have no key yet. */
export function goBeyond(
  core: CoreWith<BeyondNeeds>,
  asking: Asking & { readonly question: string },
  wish: BeyondWish,
  made: readonly (FileRow | MadeFile)[],
): Deed {
  switch (wish.kind) {
    case "post":
      return postInGroup(core, asking, wish);
    case "note":
      writeSharedNote(core, asking, wish);
      return { outcome: "done" };
    case "errand":
      return { outcome: "done", notices: [handOn(core, asking, wish, made)] };
    case "job":
      plan(core, asking, wish);
      return { outcome: "done" };
  }
}

function plan(core: CoreWith<BeyondNeeds>, asking: Asking, { job, movedId, ends }: JobWish): void {
  const { agent, conversation, ownerId } = asking;
  if (movedId === undefined) {
    requireRoomForJobs(core, ownerId);
    core.change((changes) => core.tasks.add(conversation, agent, ownerId, job, null, changes));
    return;
  }
  const moved = core.tasks.plannedBy(agent.id, ownerId).find(({ id }) => id === movedId);
  if (!moved) throw new Error("It isn't planned any more");
  core.change((changes) =>
    ends ? core.tasks.enable(moved, false, changes) : core.tasks.move(moved, job, changes),
  );
}
