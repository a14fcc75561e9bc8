// An answer that nobody waits for any more: the program has ended, or the application was
// started anew. What we do ourselves is done then, and the teammate tells of it. Programs and
// models take it up anew, and go on from there.

import type { ModelServers, ToolUse } from "@orvane/model-servers";
import type { Changes } from "../changes.ts";
import { placeIn } from "../conversation/access.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import type { Answering } from "./answering.ts";
import type { Reply } from "./answers/reply.ts";
import { type Outcome, refusalFor } from "./approval.ts";
import { type ApprovalRow, askingOf, type Kept } from "./approvals.ts";
import type { TaskNote } from "./minds/mind.ts";
import { FAILED, inWords, useFor } from "./minds/tool-uses.ts";
import { thinks } from "./minds/who-thinks.ts";
import type { Verdict } from "./open-questions.ts";
import { isOpenRun } from "./scheduled-runs.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import type { AskedWish, BeyondWish, ToolWish } from "./wish.ts";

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
  const note = { ...wanted, personId, question: row.question, ...(isOpen && { runId }) };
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
  const about = { answersId: null, note: { text: "", personId, runId, question: row.question } };
  core.teammates.speak(place, agent, { ...reply, personId: ownerId }, changes, about);
}
