// What a teammate did, and what nobody allowed, in words. A model may say "Done" whatever came of it,
// or nothing at all, and in a group nobody sees the cards of others.

import type { ToolUse } from "@orvane/model-servers";
import { cutText } from "@orvane/protocol/cut-text";
import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import { readingTools } from "../computer/allowed.ts";
import type { CoreBase } from "../core-base.ts";
import { errorOf } from "./answers/message-body.ts";
import type { Reply } from "./answers/reply.ts";
import { titleOf } from "./approval-cards.ts";
import type { Kept } from "./approvals.ts";
import { askerOf } from "./asker.ts";
import { questionOf } from "./deeds.ts";
import { inOneLine } from "./minds/answer-draft.ts";
import { FAILED, useFor } from "./minds/tool-uses.ts";
import type { SpokenKey } from "./spoken/english.ts";
import { personLocale, say, stepText } from "./spoken/spoken.ts";
import type { Turn } from "./turns.ts";
import type { AskedWish } from "./wish.ts";

const MOST_WORDS = 4000;
const MOST_VALUES = 120;
/** What is longer is a letter, or the like: its words are for whoever was asked. */
const LONGEST_VALUE = 40;

/**
 * For whom, and how much: the same tool may have been asked for several times. What nobody allowed is
 * told to a group as the tool alone, and whose account it was for.
 */
export function titleOfAsked(wish: AskedWish, locale: string, ownerName?: string): string {
  if (wish.kind === "computer")
    return inOneLine(String(wish.input.command ?? wish.input.path ?? wish.tool));
  if (wish.kind !== "connector")
    return inOneLine(stepText(locale, useFor(wish).name, titleOf(wish)));
  if (ownerName !== undefined)
    return inOneLine(stepText(locale, wish.tool, [wish.title, ownerName].join(", ")));
  const values = Object.values(wish.input)
    .map((value) => (typeof value === "string" ? value : JSON.stringify(value)))
    .filter(({ length }) => length <= LONGEST_VALUE);
  const about = cutText([wish.title, ...values].join(", "), MOST_VALUES);
  return inOneLine(stepText(locale, wish.tool, about));
}

/** As it stands there, and no link or mention of ours. */
export const quotedTitle = (title: string): string => `\`${title.replaceAll("`", "'")}\``;

const words: { readonly [Status in ApprovalStatus]?: SpokenKey } = {
  rejected: "done.unanswered",
  expired: "done.unanswered",
  stopped: "used.cut_off",
  done: "used.beyond",
};

interface Told {
  readonly status: ApprovalStatus;
  readonly record: string;
  /** Who has done the same for this question. */
  readonly doer: string | null;
  readonly owner: string | null;
}

/** What was allowed ahead at the person's computer leaves no record. */
const hasActed = ({ name, answer }: ToolUse): boolean =>
  (name === "run_command" || name === "write_file") && !answer.startsWith(FAILED);

/** It was cut off once its job was done. Whoever has that done anew has it done twice. */
export const UNSAID = "unsaid";

/**
 * A single deed that went well is told by the words of the answer. Where those of a scheduled job are
 * missing, or those that follow a late yes, this is all that its person hears.
 */
export function withDeedsTold(core: CoreBase, turn: Turn, reply: Reply): Reply {
  const { conversation } = turn.place;
  const isGroup = conversation.kind === "group";
  const { runId, approvalId = null } = turn.note ?? {};
  const isJob = runId !== undefined && !turn.stop.signal.aborted;
  if (!isGroup && !((isJob || approvalId) && errorOf(reply))) return reply;
  const rows = core.store.all<Told>(
    `SELECT status, record, (
         SELECT callsign FROM approvals same JOIN agents a ON a.id = same.agent_id
         WHERE same.question = d.question AND same.print = d.print AND same.status = 'done'
       ) AS doer, (SELECT name FROM accounts WHERE id = d.account_id) AS owner
     FROM approvals d WHERE question = @question AND record ->> '$.wish.isReading' IS NULL
       AND iif(@isGroup, (record ->> '$.turnId' = @turnId OR id = @approvalId) AND kind <> 'computer',
         (@isJob OR id = @approvalId) AND conversation_id = @conversationId
           AND ifnull(record ->> '$.wish.tool', '') NOT IN (SELECT value FROM json_each(@reading)))
     ORDER BY status, rowid`,
    {
      question: questionOf(core.store, turn),
      isGroup: Number(isGroup),
      isJob: Number(isJob),
      turnId: turn.id,
      approvalId,
      conversationId: conversation.id,
      reading: JSON.stringify(readingTools),
    },
  );
  const isWhole = !errorOf(reply) && !reply.isCutOff;
  const isPlain = isWhole && rows.filter(({ status }) => status === "done").length < 2;
  const locale = personLocale(core, askerOf(core.store, turn) ?? "");
  const lines = new Map<string, number>();
  for (const { status, record, doer, owner } of rows) {
    const isUndone = words[status] === "done.unanswered";
    const isRepeated = isUndone && doer !== null;
    const key = isRepeated ? "done.by_colleague" : words[status];
    // Whoever stopped it knows what they didn't allow.
    if (!key || (status === "done" ? isPlain : isGroup && reply.text === "")) continue;
    if (isRepeated && doer === turn.agent.callsign) continue;
    const { wish } = JSON.parse(record) as Kept<AskedWish>;
    const title = quotedTitle(
      titleOfAsked(wish, locale, isGroup && isUndone ? (owner ?? "") : undefined),
    );
    const line = say(locale, key, { title, name: doer ?? "" });
    lines.set(line, (lines.get(line) ?? 0) + 1);
  }
  if (lines.size === 0)
    return isJob && reply.uses?.some(hasActed) ? { ...reply, error: "maybe_done" } : reply;
  const told = [...lines].map(([line, count]) => (count > 1 ? `${line} (${count}×)` : line));
  const deeds = cutText(told.join("\n\n"), MOST_WORDS);
  // Whoever reads of a broken answer reads first what it was about.
  const parts = isWhole ? [deeds, reply.text] : [reply.text, deeds];
  const text = parts.filter(Boolean).join("\n\n");
  const has = (wanted: ApprovalStatus) => rows.some(({ status }) => status === wanted);
  // Whoever wants the rest of a long answer can have it.
  const isUnsaid = has("done") && reply.error !== "model_cut_short";
  const error = has("stopped") ? "maybe_done" : isUnsaid ? UNSAID : reply.error;
  return { ...reply, text, ...(isJob && !reply.paused && { error }) };
}
