// What came of each wish, by the question that it goes back to. Whoever works on one question shares
// that: all who were asked together, colleagues to whom it was handed on, and the next try. So the very
// same is done once for each question, and a no is a no for all of them. What a broken answer did is
// still news: it belongs to the next question, too, until its person has been told. Approvals are the
// record. A deed that needs none leaves one as well, and no card.

import { createHash, randomUUID } from "node:crypto";
import { stableText } from "@orvane/connectors";
import type { DoneBefore } from "@orvane/protocol/records/approvals";
import type { CoreBase, CoreWith } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import type { Outcome } from "./approval.ts";
import { askerOf } from "./asker.ts";
import type { AskingFor } from "./grants.ts";
import type { Task } from "./minds/mind.ts";
import type { Turn, Turns } from "./turns.ts";
import type { AskedWish, ToolWish, Wish } from "./wish.ts";

/** What all tries of one run go back to, in a query. */
export const QUESTION = "(task_id || ' ' || due_at)";

/** The message of a person, or one time of a scheduled job, however often it is tried. */
export function questionOf(
  store: Store,
  { answersId, note }: Omit<Task, "place" | "agent">,
): string {
  return (
    note?.question ??
    store.value<string>(
      `SELECT ${QUESTION} FROM task_runs WHERE id = @runId
       UNION ALL SELECT ifnull(body ->> '$.question', id) FROM messages WHERE id = @answersId`,
      { runId: note?.runId ?? null, answersId },
    ) ??
    ""
  );
}

/**
 * Two wishes with the same print would do the same, whatever the things in them are called by now. What
 * is done at another computer only that one knows.
 */
export function printOf(wish: Wish): string {
  const deed =
    wish.kind === "connector"
      ? [wish.accountId, wish.tool, inEssence(wish.input)]
      : wish.kind === "computer"
        ? [wish.elsewhere?.id, wish.tool, wish.input]
        : wish;
  return createHash("sha256")
    .update(stableText({ deed }) ?? randomUUID())
    .digest("base64url");
}

/** Whoever says the same again may write a number as a text, add blanks, or a field with nothing in it. */
const inEssence = (input: ToolWish["input"]): unknown =>
  JSON.parse(
    JSON.stringify(input, (_key, value: unknown) =>
      typeof value === "object" ? (value ?? undefined) : String(value).trim() || undefined,
    ),
  );

export const askingFor = (
  store: Store,
  task: Task,
  personId: string,
  ownerId = personId,
): AskingFor => ({
  conversation: task.place.conversation,
  agent: task.agent,
  ownerId,
  question: questionOf(store, task),
  personId,
  streamId: task.place.streamId,
});

/** As queries name it. */
const named = ({ conversation, agent, ...asking }: AskingFor) => ({
  ...asking,
  conversationId: conversation.id,
  agentId: agent.id,
});

/** What this teammate did there for this person, who hasn't been told. */
const UNTOLD = `told_at IS NULL AND conversation_id = @conversationId AND agent_id = @agentId
  AND record ->> '$.personId' = @personId AND record ->> '$.streamId' = @streamId`;

/**
 * In this conversation, or in that of a colleague to whom something was handed on: it goes back to what was
 * last said here. Threads are left out, so that the index finds those messages.
 */
const NEARBY = `(conversation_id = @conversationId OR question IN (
    SELECT id FROM messages WHERE thread_root_id IS NULL
      AND conversation_id = (SELECT conversation_id FROM messages WHERE id = @question)
    ORDER BY seq DESC LIMIT 100))`;

const ASKED_AT = "(SELECT created_at FROM messages WHERE id = @question)";

/** What a colleague did is no news here any more, but still is where that one broke off. */
const TOLD_HERE_SINCE = `d.rowid < ifnull((SELECT max(rowid) FROM approvals
    WHERE ${NEARBY} AND account_id = @ownerId AND print = @print
      AND told_at < ${ASKED_AT}), 0)`;

/** Somebody is still at work on it, who will tell, or asks for a yes. */
const UNDER_WAY = `(question, agent_id) IN (
    SELECT ifnull(body ->> '$.question', m.id), agent_id FROM turns JOIN messages m ON m.id = answers_id
    UNION ALL SELECT question, agent_id FROM approvals WHERE status = 'pending')`;

/**
 * One card for whatever comes up is enough: its person has answered that since, for other words. Such cards
 * are looked for once, and not for each deed.
 */
const ASKED_SINCE = `EXISTS (
    WITH wide AS MATERIALIZED (SELECT rowid AS place, question FROM approvals
      WHERE ${NEARBY} AND account_id = @ownerId AND told_at < ${ASKED_AT}
        AND record ->> '$.shown.covers' = 'all')
    SELECT 1 FROM wide WHERE place > d.rowid AND question <> d.question)`;

/**
 * Left by an answer that broke off: one of this teammate in another thread, or one of a colleague, of whose
 * looks nothing has come here.
 */
const LEFT_NEARBY = `told_at IS NULL AND kind <> 'unasked' AND record ->> '$.personId' = @personId
  AND ${NEARBY}
  AND iif(conversation_id = @conversationId, agent_id = @agentId, record ->> '$.wish.isReading' IS NULL)
  AND NOT ${UNDER_WAY} AND NOT ${ASKED_SINCE}`;

/**
 * How often the very same was done, or may have been, for this question, or before it without its person
 * knowing when they wrote. `id`: the one that asks doesn't count. A look changes nothing, and people have
 * commands repeated, but for one that was cut off. Where it was done stands apart from when, so that indexes
 * find it.
 */
export function doneBefore(
  store: Store,
  asking: AskingFor,
  wish: Wish,
  id: string | null = null,
): DoneBefore | undefined {
  if (wish.kind === "connector" && (wish.isReading || wish.isRepeatable)) return undefined;
  return store.get<DoneBefore>(
    `SELECT callsign AS agent_name, count(*) AS count
     FROM approvals d JOIN agents a ON a.id = d.agent_id
     WHERE print = @print AND account_id = @ownerId AND d.id IS NOT @id
       AND (question = nullif(@question, '') OR ${NEARBY})
       AND (question = nullif(@question, '') OR told_at IS NULL OR told_at > ${ASKED_AT})
       AND (status = 'stopped' OR @isOnce AND status IN ('running', 'done'))
       AND (conversation_id = @conversationId OR NOT ${TOLD_HERE_SINCE})
     HAVING max(d.rowid)`,
    { ...named(asking), id, print: printOf(wish), isOnce: Number(wish.kind !== "computer") },
  );
}

/**
 * Whether more than the words of its person may have led to it: whatever was read can ask for things, also
 * the page of an error, and nobody writes to a job. After a no, "What was that?!" is no yes; "Make it 400"
 * below an open card is an order like the first.
 */
export function isFurther(store: Store, asking: AskingFor, wish: ToolWish): boolean {
  const { agent, question } = asking;
  if (wish.isReading) return false;
  // Programs read by themselves. All that goes back to a message has its id.
  if (agent.program !== null || question === "" || question.includes(" ")) return true;
  return store.has(
    `SELECT 1 FROM approvals d
     WHERE (question = @question OR ${UNTOLD} OR ${LEFT_NEARBY})
       AND status NOT IN ('pending', 'rejected', 'expired')
       AND (record ->> '$.wish.kind' = 'computer' OR record ->> '$.wish.kind' = 'connector'
         AND (status <> 'failed' OR record ->> '$.wish.isReading'))
     UNION ALL
     SELECT 1 FROM approvals
     WHERE rowid IN (
         SELECT max(rowid) FROM approvals WHERE conversation_id = @conversationId
           AND record ->> '$.wish.accountId' = @accountId AND record ->> '$.wish.tool' = @tool
         UNION ALL
         SELECT max(rowid) FROM approvals WHERE conversation_id = @conversationId AND print = @print)
       AND (status IN ('rejected', 'expired')
         OR status = 'pending' AND (print = @print OR record ->> '$.shown.covers' = 'all'))`,
    { ...named(asking), accountId: wish.accountId, tool: wish.tool, print: printOf(wish) },
  );
}

/** One row for each wish, whether somebody is asked or not. */
export function keepDeed(
  store: Store,
  { conversation, agent, ownerId, question, personId, streamId }: AskingFor,
  deed: Readonly<Record<"id" | "kind" | "status", string>>,
  record: { readonly wish: Wish },
): void {
  store.insert("approvals", {
    ...deed,
    question,
    account_id: ownerId,
    conversation_id: conversation.id,
    agent_id: agent.id,
    record: JSON.stringify({ personId, streamId, ...record }),
    created_at: Date.now(),
    print: printOf(record.wish),
  });
}

/** Nobody is asked, and no card tells of it. Gives what notes its end. */
export function beginDeed(
  core: Pick<CoreBase, "store" | "attempt">,
  asking: AskingFor,
  wish: AskedWish,
): (outcome?: Outcome) => void {
  const isCommand = wish.kind === "computer";
  if (isCommand && wish.tool !== "exec") return () => undefined;
  const { store } = core;
  const id = randomUUID();
  keepDeed(store, asking, { id, kind: "unasked", status: "running" }, { wish });
  return (outcome = "done") =>
    core.attempt(() => {
      // Of commands, only one that was cut off is asked about.
      if (isCommand && outcome !== "stopped")
        store.run("DELETE FROM approvals WHERE status = 'running' AND id = ?", id);
      else
        store.run(
          "UPDATE approvals SET status = ? WHERE status = 'running' AND id = ?",
          outcome,
          id,
        );
    });
}

/** What a model was told of files, of older messages, or by a computer unasked may ask for things. */
export function noteRead(store: Store, task: Task): void {
  const asking = askingFor(store, task, askerOf(store, task) ?? "");
  const input = { question: asking.question };
  const wish = { kind: "computer", tool: "read", summary: "", input } as const;
  keepDeed(store, asking, { id: randomUUID(), kind: "unasked", status: "done" }, { wish });
}

/**
 * All with the same print are told together: whoever knows of the last one knows of those before. What
 * still runs is news later on.
 */
function tell(
  store: Store,
  which: string,
  asking: Readonly<Record<string, string | number>>,
): void {
  const over = `conversation_id = @conversationId AND told_at IS NULL
    AND status NOT IN ('pending', 'running')`;
  store.run(
    `UPDATE approvals AS d SET told_at = @now WHERE ${over} AND EXISTS (
       SELECT 1 FROM approvals WHERE print = d.print AND rowid >= d.rowid AND ${over} AND ${which})`,
    { now: Date.now(), ...asking },
  );
}

/**
 * A whole answer has told its person of all that its teammate did for them there. What was written
 * beforehand tells of its own question alone, as do cards without a word. Where something may have been
 * done for that, the person may still say "go on", and mean the same.
 */
export function noteTold(
  { store, turns }: CoreWith<{ turns: Turns }>,
  turn: Turn,
  isWordless: boolean,
): void {
  const atWork = turns
    .in(turn.place.conversation.id)
    .filter(({ agent }) => agent.id === turn.agent.id)
    .map((one) => questionOf(store, one));
  tell(
    store,
    `${UNTOLD} AND question NOT IN (SELECT value FROM json_each(@atWork))
       AND iif(question = @question, status <> 'stopped', @isThought)`,
    {
      ...named(askingFor(store, turn, askerOf(store, turn) ?? "")),
      atWork: JSON.stringify(atWork),
      isThought: Number(turn.reply === null && !isWordless),
    },
  );
}

/** What a job does each time is wanted anew when it comes round. */
export const noteComingRound = (store: Store, conversationId: string, taskId: string): void =>
  tell(store, "question GLOB @runs", { conversationId, runs: `${taskId} *` });
