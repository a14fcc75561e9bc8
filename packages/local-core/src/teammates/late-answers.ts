// An answer that nobody waits for any more: the program has ended, or the application was
// started anew. What we do ourselves is done then, and the teammate tells of it. Programs and
// models take it up anew, and go on from there.

import type { ModelServers, ToolUse } from "@orvane/model-servers";
import type { Changes } from "../changes.ts";
import { placeIn } from "../conversation/access.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import type { Answering } from "./answering.ts";
import type { BeyondWish, Reply, ToolWish } from "./answers/reply.ts";
import { type Outcome, refusalFor } from "./approval.ts";
import { type ApprovalRow, askingOf, type Kept } from "./approvals.ts";
import type { AskedWish, TaskNote } from "./minds/mind.ts";
import { FAILED, inWords, useFor } from "./minds/tool-uses.ts";
import { thinks } from "./minds/who-thinks.ts";
import type { Verdict } from "./open-questions.ts";
import { isOpenRun } from "./scheduled-runs.ts";
import { personLocale } from "./spoken/person-locale.ts";
import { say } from "./spoken/spoken.ts";
import type { TeammateTools } from "./tools.ts";

export const refusalTaken = (core: CoreBase, personId: string): Reply => ({
  text: say(personLocale(core, personId), "done.refused"),
});

/** How the teammate remembers what it asked for in vain. */
export const refusedUse = (wish: AskedWish, answer: Verdict): ToolUse => ({
  ...useFor(wish),
  answer: FAILED + refusalFor(answer),
});

export interface GoOnNeeds {
  readonly teammates: Answering;
  readonly models: ModelServers;
}

export interface LateNeeds extends GoOnNeeds {
  readonly tools: TeammateTools;
}

export function takeUpDecision(
  core: CoreWith<LateNeeds>,
  row: ApprovalRow,
  kept: Kept,
  isAllowed: boolean,
  changes: Changes,
): void {
  const { wish } = kept;
  const { agent, ownerId } = askingOf(core.store, row);
  const isOurs = wish.kind !== "computer" || wish.isScripted;
  if (isOurs && isAllowed) {
    changes.afterwards(() => void core.tools.carryOutLate(row.id));
    return;
  }
  // The program doesn't start without its settings: it couldn't go on, and would ask again.
  const isStart = wish.kind === "computer" && wish.tool === "settings";
  const isAsked = wish.kind !== "request" && wish.kind !== "marketplace";
  if (!isAsked || (isStart && !isAllowed) || (isOurs && !thinks(core, agent))) {
    const uses = isAsked ? [refusedUse(wish, "no")] : [];
    speakOn(core, row, kept, { ...refusalTaken(core, ownerId), uses }, changes, kept.runId);
    return;
  }
  const asked = inWords(wish);
  const text = isStart
    ? "You were cut off before you could begin. Go on with what you were asked for."
    : isAllowed
      ? `You were cut off while you waited for a yes. It has come, for this: ${asked}\n\nDo that, and go on with what you were asked for.`
      : `You were cut off while you waited for a yes. The person said no to this: ${asked}\n\nGo on without it, or say what else could be done.`;
  const known = isAllowed
    ? wish.kind === "computer" && { allowed: wish, approvalId: row.id }
    : { uses: [refusedUse(wish, "no")] };
  thinkOn(core, row, kept, { text, ...known }, changes);
}

/** What was asked for is done or has failed, and the teammate has told of it. */
export function goOnAfterDeed(
  core: CoreWith<GoOnNeeds>,
  row: ApprovalRow,
  kept: Kept<ToolWish | BeyondWish>,
  outcome: Outcome,
  changes: Changes,
): void {
  if (!thinks(core, askingOf(core.store, row).agent)) return;
  const text = `You were cut off while you waited for a yes. It has come, ${came[outcome]}: ${inWords(kept.wish)}\n\nDon't do that again. Go on with what you were asked for.`;
  thinkOn(core, row, kept, { text }, changes);
}

const came: Readonly<Record<Outcome, string>> = {
  done: "and this is done",
  failed: "but this failed",
  stopped: "and this may have been done",
};

/** Whoever thinks goes on where it asked. */
export function thinkOn(
  core: CoreWith<{ teammates: Answering }>,
  row: ApprovalRow,
  { streamId, personId, runId }: Kept,
  wanted: TaskNote,
  changes: Changes,
): void {
  const { conversation, agent } = askingOf(core.store, row);
  // A run that has ended since begins no more, and what was allowed is done all the same.
  const isOpen = runId !== undefined && isOpenRun(core.store, runId);
  const note = { ...wanted, personId, ...(isOpen && { runId }) };
  core.teammates.think(placeIn(conversation, streamId), agent, { answersId: null, note }, changes);
}

/** The teammate goes on where it asked. `runId`: the run of a scheduled job that ends with this. */
export function speakOn(
  core: CoreWith<{ teammates: Answering }>,
  row: ApprovalRow,
  { streamId, personId }: Kept,
  reply: Reply,
  changes: Changes,
  runId?: number,
): void {
  const { conversation, agent, ownerId } = askingOf(core.store, row);
  const place = placeIn(conversation, streamId);
  const about = { answersId: null, note: { text: "", personId, runId } };
  core.teammates.speak(place, agent, { ...reply, personId: ownerId }, changes, about);
}
