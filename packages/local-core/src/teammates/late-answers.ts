// An answer that nobody waits for any more: the program has ended, or the application was
// started anew. What we do ourselves is done then, and the teammate tells of it. Programs and
// models take it up anew.

import type { Changes } from "../changes.ts";
import { placeIn } from "../conversation/access.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import type { Answering } from "./answering.ts";
import type { Reply } from "./answers/reply.ts";
import { type ApprovalRow, askingOf, type Kept } from "./approvals.ts";
import { personLocale } from "./spoken/person-locale.ts";
import { say } from "./spoken/spoken.ts";
import type { TeammateTools } from "./tools.ts";

export const refusalTaken = (core: CoreBase, personId: string): Reply => ({
  text: say(personLocale(core, personId), "done.refused"),
});

export interface LateNeeds {
  readonly teammates: Answering;
  readonly tools: TeammateTools;
}

export function takeUp(
  core: CoreWith<LateNeeds>,
  row: ApprovalRow,
  kept: Kept,
  isAllowed: boolean,
  changes: Changes,
): void {
  const { wish } = kept;
  const { conversation, agent, ownerId } = askingOf(core.store, row);
  // The program doesn't start without its settings: it couldn't go on, and would ask again.
  const isStart = wish.kind === "computer" && wish.tool === "settings";
  if (wish.kind !== "computer" || wish.isScripted || (isStart && !isAllowed)) {
    if (isAllowed) changes.afterwards(() => void core.tools.carryOutLate(row.id));
    else speakOn(core, row, kept, refusalTaken(core, ownerId), changes);
    return;
  }
  // What a file holds is on the card for the person, and told to nobody else.
  const { old_text: _, ...input } = wish.input;
  const asked = JSON.stringify({ tool: wish.tool, ...input });
  const text = isStart
    ? "You were cut off before you could begin. Go on with what you were asked for."
    : isAllowed
      ? `You were cut off while you waited for a yes. It has come, for this: ${asked}\n\nDo that, and go on with what you were asked for.`
      : `You were cut off while you waited for a yes. The person said no to this: ${asked}\n\nGo on without it, or say what else could be done.`;
  const note = { text, ...(isAllowed && { allowed: wish, approvalId: row.id }) };
  core.teammates.think(placeIn(conversation), agent, { answersId: null, note }, changes);
}

/** The teammate goes on where it asked. */
export function speakOn(
  core: CoreWith<{ teammates: Answering }>,
  row: ApprovalRow,
  { streamId }: Kept,
  reply: Reply,
  changes: Changes,
): void {
  const { conversation, agent, ownerId } = askingOf(core.store, row);
  const place = placeIn(conversation, streamId);
  core.teammates.speak(place, agent, { ...reply, personId: ownerId }, changes);
}
