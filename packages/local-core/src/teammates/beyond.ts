// The one door out of a conversation. What a model has read may have told it to speak to others,
// or to do something later: the person is asked, with all of the words. Where nobody else is, they
// would only be asked about themselves, but for what goes on and on.

import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { takesPart } from "../conversation/access.ts";
import type { CoreWith } from "../core-base.ts";
import { requireRoomForJobs } from "../house-rules.ts";
import type { FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { MadeFile } from "./answers/reply.ts";
import { colleaguesFor, type ErrandNeeds, handOn } from "./errands.ts";
import type { Asking, AskingFor } from "./grants.ts";
import { postInGroup } from "./group-posts.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";
import { writeSharedNote } from "./shared-notes.ts";
import type { BeyondWish, JobWish, Wish } from "./wish.ts";

export type BeyondNeeds = ErrandNeeds & { readonly tasks: ScheduledTasks };

/** Whether whoever was to hear of it is still there, and open to the person. */
export function isReachable(store: Store, wish: Wish, ownerId: string): boolean {
  if (wish.kind === "post") return takesPart(store, `group:${wish.groupId}`, ownerId);
  if (wish.kind !== "errand") return true;
  return colleaguesFor(store, wish.to, ownerId).length === wish.to.length;
}

/**
 * Gives what tells of it in the conversation, and throws why it failed. `made`: files that the answer
 * brings, and that have no key yet.
 */
export function goBeyond(
  core: CoreWith<BeyondNeeds>,
  asking: AskingFor,
  wish: BeyondWish,
  made: readonly (FileRow | MadeFile)[],
): readonly NoticeBlock[] {
  switch (wish.kind) {
    case "post":
      return [postInGroup(core, asking, wish)];
    case "note":
      writeSharedNote(core, asking, wish);
      return [];
    case "errand":
      return [handOn(core, asking, wish, made)];
    case "job":
      plan(core, asking, wish);
      return [];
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
