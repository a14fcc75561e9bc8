// What came of each wish, by the question that it goes back to. Whoever works on one question shares
// that: all who were asked together, colleagues to whom it was handed on, and the next try. So what was
// allowed ahead is allowed once for each question, and a no is a no for all of them. Approvals are the
// record. A deed that needs none leaves one as well, and no card.

import { createHash, randomUUID } from "node:crypto";
import { stableText } from "@orvane/connectors";
import type { DoneBefore } from "@orvane/protocol/records/approvals";
import type { CoreBase } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import type { Outcome } from "./approval.ts";
import type { Asking } from "./grants.ts";
import type { Task } from "./minds/mind.ts";
import type { AskedWish, ToolWish, Wish } from "./wish.ts";

/** After so many uses of one tool for one question, its person is asked whether it is to go on. */
export const MOST_AHEAD = 10;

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
 * "Charge Ann" and "please!" are one order: what a teammate has done for either may be what the other
 * asks for, unless it said something in between. A card alone says nothing, and a late yes is as good as
 * "go on" below it. A no is one to its own message: "sorry, do it" takes it back.
 */
const NEAR = `
  WITH near AS MATERIALIZED (
      SELECT id, seq, author_id, created_at, instr(body, '"connector_approval"') > 0 AS is_card
      FROM messages WHERE seq IN (
        SELECT m.seq FROM messages q JOIN messages m USING (conversation_id)
        WHERE q.id = @question ORDER BY m.seq DESC LIMIT 50)),
    said AS MATERIALIZED (
      SELECT author_id AS agent_id, max(created_at) AS at FROM near
      WHERE NOT is_card AND seq < (SELECT seq FROM near WHERE id = @question) GROUP BY author_id)`;
const MEANT = `question IN (SELECT @question UNION ALL SELECT id FROM near)
  AND (question = @question OR ifnull(record ->> '$.decidedAt', d.created_at) > ifnull(said.at, 0))`;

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

/**
 * How often it was done for this question, or may have been. `id`: the one that asks doesn't count. A
 * look changes nothing, and people have commands repeated, but for one that was cut off.
 */
export function doneBefore(
  store: Store,
  { ownerId, question }: Pick<Asking, "ownerId"> & { readonly question: string },
  wish: Wish,
  id: string | null = null,
): DoneBefore | undefined {
  if (wish.kind === "connector" && wish.isReading) return undefined;
  const states = wish.kind === "computer" ? ["stopped"] : ["running", "done", "stopped"];
  const read = (which: string, named: Readonly<Record<string, string>>) =>
    store.get<DoneBefore>(
      `${NEAR} SELECT callsign AS agent_name, count(*) AS count
       FROM approvals d JOIN agents a ON a.id = d.agent_id LEFT JOIN said USING (agent_id)
       WHERE ${MEANT} AND question <> '' AND account_id = @ownerId AND d.id IS NOT @id
         AND status IN (SELECT value FROM json_each(@states)) AND ${which} HAVING max(d.rowid)`,
      { question, ownerId, id, states: JSON.stringify(states), ...named },
    );
  const same = read("print = @print", { print: printOf(wish) });
  if (same || wish.kind !== "connector") return same;
  const alike = read(
    "record ->> '$.wish.accountId' = @accountId AND record ->> '$.wish.tool' = @tool",
    { accountId: wish.accountId, tool: wish.tool },
  );
  return alike && alike.count % MOST_AHEAD === 0 ? alike : undefined;
}

/** One row for each wish, whether somebody is asked or not. */
export function keepDeed(
  store: Store,
  { conversation, agent, ownerId }: Asking,
  deed: Readonly<Record<"id" | "kind" | "status" | "question", string>>,
  record: { readonly wish: Wish },
): void {
  store.insert("approvals", {
    ...deed,
    account_id: ownerId,
    conversation_id: conversation.id,
    agent_id: agent.id,
    record: JSON.stringify(record),
    created_at: Date.now(),
    print: printOf(record.wish),
  });
}

/** Nobody is asked, and no card tells of it. Gives what notes its end. */
export function beginDeed(
  core: Pick<CoreBase, "store" | "attempt">,
  asking: Asking,
  wish: AskedWish,
  question: string,
): (outcome?: Outcome) => void {
  const isCommand = wish.kind === "computer";
  if (isCommand && wish.tool !== "exec") return () => undefined;
  const { store } = core;
  const id = randomUUID();
  keepDeed(store, asking, { id, kind: "unasked", status: "running", question }, { wish });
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
