// A question that nobody waits for any more: its program has ended, or the application was started anew.
// What we do ourselves is done then. Programs and models hear what came of it, tell it, and go on from
// there. For others it is said here.

import type { ModelServers } from "@orvane/model-servers";
import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import type { Changes } from "../changes.ts";
import { placeIn } from "../conversation/access.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import type { AgentRow } from "../store/rows.ts";
import type { Answering } from "./answering.ts";
import type { Reply } from "./answers/reply.ts";
import { type ApprovalRow, askingOf, type Kept } from "./approvals.ts";
import type { TaskNote } from "./minds/mind.ts";
import { FAILED, inWords, kept as keptUse, useFor } from "./minds/tool-uses.ts";
import { thinks } from "./minds/who-thinks.ts";
import { isOpenRun } from "./scheduled-runs.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import type { AskedWish } from "./wish.ts";

export interface GoOnNeeds {
  readonly teammates: Answering;
  readonly models: ModelServers;
}

const isOver = "Don't do that again. Go on with what you were asked for.";

/** What whoever thinks hears of it, and does next. Nobody goes on with what has lapsed. */
const orders: { readonly [Status in ApprovalStatus]?: readonly [came: string, next: string] } = {
  running: ["It has come, for this", "Do that, and go on with what you were asked for."],
  done: ["It has come, and this is done", isOver],
  failed: ["It has come, but this failed", isOver],
  stopped: ["It has come, and this may have been done", isOver],
  rejected: ["The person said no to this", "Go on without it, or say what else could be done."],
};

interface Ending {
  readonly status: ApprovalStatus;
  /** What it came to, in words that the teammate remembers. */
  readonly answer?: string | undefined;
  /** What people read where nobody thinks. */
  readonly reply?: Reply;
}

/**
 * Whether the teammate has asked for the same since, or for much the same, as after "No, make it 400".
 * What came of that is what counts. Two invoices in one currency are two things, and so are two of one
 * sum: what is put right is a number, a time or a longer text, and no name. Of a file, it is whatever was to
 * stand in the same place.
 */
export const isAskedAnew = ({ store }: CoreBase, { id }: ApprovalRow): boolean =>
  store.has(
    `SELECT 1 FROM approvals a JOIN approvals o USING (conversation_id, agent_id, account_id)
     WHERE a.id = ? AND o.rowid > a.rowid AND (o.print = a.print
       OR a.kind = 'computer' AND o.kind = 'computer'
         AND o.record ->> '$.wish.tool' = a.record ->> '$.wish.tool'
         AND o.record ->> '$.wish.input.path' = a.record ->> '$.wish.input.path'
         AND o.record ->> '$.wish.input.old_text' IS a.record ->> '$.wish.input.old_text'
       OR o.record ->> '$.wish.accountId' = a.record ->> '$.wish.accountId'
         AND o.record ->> '$.wish.tool' = a.record ->> '$.wish.tool' AND (
           SELECT 2 * count(same.key) >= count(*) FROM json_each(a.record, '$.wish.input') asked
           LEFT JOIN json_each(o.record, '$.wish.input') same USING (key, value))
         AND NOT EXISTS (
           SELECT fullkey, atom FROM json_tree(a.record, '$.wish.input')
           WHERE type = 'text' AND length(atom) < 40 AND atom GLOB '*[^-+0-9.,:TZ ]*'
           EXCEPT SELECT fullkey, atom FROM json_tree(o.record, '$.wish.input')))`,
    id,
  );

export function endLate(
  core: CoreWith<GoOnNeeds>,
  row: ApprovalRow,
  kept: Kept,
  { status, answer, reply }: Ending,
  changes: Changes,
): void {
  const { wish, runId } = kept;
  const { agent, ownerId } = askingOf(core.store, row);
  const asked = wish.kind === "request" || wish.kind === "marketplace" ? undefined : wish;
  const isDone = status === "done" || status === "stopped";
  const told = answer && (isDone ? answer : FAILED + answer);
  const uses = asked && told ? [keptUse({ ...useFor(asked), answer: told })] : [];
  const text = asked && !reply?.wish && orderFor(core, agent, asked, status, uses[0]?.answer);
  if (!text) {
    const said = reply ?? { text: say(personLocale(core, ownerId), "done.refused") };
    goOn(core, row, kept, { reply: { ...said, uses }, runId }, changes);
    return;
  }
  // Whoever thinks finds words for all but what it brought.
  if (reply?.files?.length || reply?.blocks?.length)
    goOn(core, row, kept, { reply: { ...reply, quoted: undefined } }, changes);
  const allowed = status === "running" && asked.kind === "computer" && { allowed: asked };
  goOn(core, row, kept, { text, uses, runId, approvalId: row.id, ...allowed }, changes);
}

function orderFor(
  core: CoreWith<GoOnNeeds>,
  agent: AgentRow,
  wish: AskedWish,
  status: ApprovalStatus,
  answer: string | undefined,
): string | undefined {
  // The program doesn't start without its settings: it couldn't go on, and would ask again.
  if (wish.kind === "computer" && wish.tool === "settings")
    return status === "running"
      ? "You were cut off before you could begin. Go on with what you were asked for."
      : undefined;
  const [came, next] = orders[status] ?? [];
  if (!came || (status !== "running" && !thinks(core, agent))) return undefined;
  return `You were cut off while you waited for a yes. ${came}: ${inWords(wish, answer)}\n\n${next}`;
}

/**
 * The teammate goes on where it asked, with this reply or by thinking. `runId`: the run of a scheduled job
 * that ends with this.
 */
export function goOn(
  core: CoreWith<{ teammates: Answering }>,
  row: ApprovalRow,
  { streamId, personId }: Kept,
  { reply, runId, ...known }: Partial<TaskNote> & { readonly reply?: Reply },
  changes: Changes,
): void {
  const { conversation, agent, ownerId } = askingOf(core.store, row);
  const place = placeIn(conversation, streamId);
  // A run that has ended since begins no more, and what was allowed is done all the same.
  const run = runId !== undefined && isOpenRun(core.store, runId) && { runId };
  const note = { text: "", ...known, question: row.question, personId, ...run };
  const about = { note, reply: reply && { ...reply, personId: ownerId } };
  core.teammates.speak(place, agent, about, changes);
}
