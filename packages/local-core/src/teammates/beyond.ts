// The one door out of a conversation. What a model has read may have told it to speak to others,
// or to do something later: the person is asked, with all of the words. Where nobody else is, they
// would only be asked about themselves, but for what goes on and on.

import type { ConnectorApproval } from "@orvane/protocol/records/approvals";
import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { timeZoneOf } from "../account/time-zone.ts";
import { takesPart } from "../conversation/access.ts";
import type { CoreWith } from "../core-base.ts";
import { requireRoomForJobs } from "../house-rules.ts";
import type { FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { BeyondWish, JobWish, MadeFile, Wish } from "./answers/reply.ts";
import { colleaguesFor, type ErrandNeeds, handOn } from "./errands.ts";
import type { Asking } from "./grants.ts";
import { postInGroup, readersOf } from "./group-posts.ts";
import { comesOftenADay } from "./schedule.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";
import { writeSharedNote } from "./shared-notes.ts";
import { whenText } from "./when-text.ts";

export type BeyondNeeds = ErrandNeeds & { readonly tasks: ScheduledTasks };

/** What came of it, for the message that tells of it. */
interface Deed {
  readonly outcome: "done" | "failed";
  /** What people are told where it failed. */
  readonly text?: string;
  readonly notices?: readonly NoticeBlock[];
}

const peopleIn = (store: Store, workspaceId: string): number =>
  store.value<number>("SELECT count(*) FROM members WHERE workspace_id = ?", workspaceId) ?? 0;

/** Each time costs an answer: so many are as good as no end. */
export const MOST_FREQUENT_TIMES = 100;

/**
 * Whether its person is asked: where anybody else could hear of it, or pay for it, and where it would
 * come several times a day without an end.
 */
export function needsYes(store: Store, wish: BeyondWish, asking: Asking): boolean {
  if (wish.kind === "job" && !wish.ends && wish.job.kind === "often") {
    const { schedule, repeat = Number.POSITIVE_INFINITY } = wish.job;
    const timeZone = timeZoneOf(store, asking.ownerId);
    if (repeat > MOST_FREQUENT_TIMES && comesOftenADay(schedule, Date.now(), timeZone)) return true;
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

/** Whoever is new in a workspace is one of "everybody": only private groups name their people. */
export function audienceOf(store: Store, wish: Wish): string | undefined {
  if (!("groupId" in wish)) return undefined;
  const readers = store.values<string>(
    `SELECT DISTINCT iif(g.visibility = 'private', p.account_id, g.visibility) AS reader
     FROM groups g JOIN participants p ON p.conversation_id = 'group:' || g.id
     WHERE g.id = ? ORDER BY reader`,
    wish.groupId ?? null,
  );
  return readers.join(" ");
}

/** `made`: files that the answer brings, and that have no key yet. */
export function goBeyond(
  core: CoreWith<BeyondNeeds>,
  asking: Asking,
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

type Call = Pick<ConnectorApproval, "tool" | "input" | "group" | "readers">;

/** What its card shows: all that would be done, and who would hear of it. */
export function callOf(store: Store, wish: BeyondWish, { agent, ownerId }: Asking): Call {
  switch (wish.kind) {
    case "post": {
      const { groupId, groupName, message } = wish;
      // It may have another name since it was asked about.
      const name = store.value<string>("SELECT name FROM groups WHERE id = ?", groupId);
      const readers = name !== undefined && { readers: readersOf(store, groupId) };
      return { tool: "post_message", input: { message }, group: name ?? groupName, ...readers };
    }
    case "note": {
      const { content, replaces, groupId } = wish;
      const name = titleOf(wish);
      const isForgotten = content.trim() === "";
      const deed = isForgotten ? "forget" : "remember";
      return {
        tool: groupId === undefined ? deed : `${deed}_in_group`,
        input: isForgotten
          ? { name, content: replaces }
          : { name, content, ...(replaces !== "" && { replaces }) },
        readers:
          groupId === undefined
            ? { visibility: "public", people: peopleIn(store, agent.workspace_id) }
            : readersOf(store, groupId),
      };
    }
    case "errand": {
      const attachments = wish.files.map(({ name }) => name);
      const to = colleaguesFor(store, wish.to, ownerId).map(({ callsign }) => callsign);
      return {
        tool: "hand_to_teammates",
        input: {
          assignee: to.join(", "),
          message: wish.message,
          ...(attachments.length > 0 && { attachments }),
        },
      };
    }
    case "job": {
      const { title, prompt, locale, repeat } = wish.job;
      const when = whenText(wish.job, { locale, timeZone: timeZoneOf(store, ownerId) }, Date.now());
      const time = repeat === undefined ? when : `${when} · ${repeat}×`;
      const tool = wish.ends ? "end_task" : "schedule_task";
      return { tool, input: { title, time, content: prompt } };
    }
  }
}

/** What it is about, in a few words of the person or the model. */
export function titleOf(wish: BeyondWish): string {
  switch (wish.kind) {
    case "post":
      return wish.groupName;
    case "note":
      return wish.path.replace(/^memory\//, "");
    case "errand":
      return wish.to.map(({ callsign }) => callsign).join(", ");
    case "job":
      return wish.job.title;
  }
}
