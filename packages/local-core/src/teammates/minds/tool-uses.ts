// What a model is told of its own deeds. One rule holds: each call that was begun is told with what
// came of it, or as one that may have been done, whatever became of the answer around it. Whoever
// isn't told does it twice, or denies it. So a call is noted before it runs, and kept with the
// message that its answer leaves, which may hold nothing else. It is told only to the person for
// whom it was done.

import type { ToolUse } from "@orvane/model-servers";
import { cutText } from "@orvane/protocol/cut-text";
import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import type { CoreWith } from "../../core-base.ts";
import type { MessageRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import { refusalFor } from "../approval.ts";
import type { Kept } from "../approvals.ts";
import { askerOf } from "../asker.ts";
import type { Turns } from "../turns.ts";
import type { AskedWish } from "../wish.ts";
import type { Task } from "./mind.ts";

/** The sum of a column needs all its rows; more can be read again. */
const MOST_ANSWER = 12_000;
const MOST_TEXT_OF_INPUT = 400;
const MOST_IN_SHORT = 150;
const MOST_WHOLE = 40;
/** What was made can be told whole again up to this length. */
const MOST_MADE = 40_000;
/** "Make it shorter" comes soon. Later, all of a document would cost with each question. */
const MOST_MESSAGES_SINCE = 20;
/**
 * For so many messages, what was read is told as a whole. Later, questions are often about something
 * else, and the model can look again: at once, or after a yes.
 */
const toldSince: Readonly<Record<string, number>> = {
  read_attachment: 4,
  search_messages: 4,
  recall: 4,
  read_file: MOST_MESSAGES_SINCE,
};
const MOST_UNDER_WAY = 5;

export const FAILED = "That did not work: ";
/**
 * Kept of a step that was to wait for what its person had written. That answer is told to do it next, and no
 * later one: they may have stopped it.
 */
export const HELD_BACK = `${FAILED}The person had written something else. Nothing was done yet.`;
export const MAYBE_DONE =
  "This was cut off while it ran. It may have been done, in part or as a whole: look, or ask the person, before you do it again.";

export function kept({ name, input, answer: said }: ToolUse): ToolUse {
  const answer = said === FAILED + refusalFor("held") ? HELD_BACK : said;
  const isLong = answer.length > MOST_ANSWER;
  return {
    name,
    input: kindOf(name) && JSON.stringify(input).length <= MOST_MADE ? input : shortened(input),
    answer: isLong
      ? `${cutText(answer, MOST_ANSWER)}\n… (cut off: use the tool again for the rest)`
      : answer,
  };
}

/** A correction builds on the file that was made last, and on the last card. */
const kindOf = (tool: string): "card" | "file" | undefined =>
  tool === "show_card" ? "card" : tool.startsWith("make_") ? "file" : undefined;

const isMade = ({ answer }: ToolUse) => !answer.startsWith(FAILED) && answer !== MAYBE_DONE;

function shortened(input: ToolUse["input"], most = MOST_TEXT_OF_INPUT): ToolUse["input"] {
  const texts = (_key: string, value: unknown) =>
    typeof value === "string" ? cut(value, most) : value;
  const told = JSON.stringify(input, texts);
  if (told.length <= most * 5) return JSON.parse(told) as ToolUse["input"];
  return Object.fromEntries(
    Object.entries(JSON.parse(told) as ToolUse["input"]).map(([name, value]) => [
      name,
      JSON.stringify(value).length > most ? "(too long to be told again)" : value,
    ]),
  );
}

const beginningOf = (answer: string) =>
  answer.length > MOST_TEXT_OF_INPUT
    ? `${cutText(answer, MOST_TEXT_OF_INPUT)}\n… (You have read more of it. Use the tool again where you need that.)`
    : answer;

const cut = (text: string, most: number) =>
  text.length > most ? `${cutText(text, most)}… (cut off)` : text;

/** That it was done is known also where there is no room for more. */
const inShort = ({ name, input, answer }: ToolUse): ToolUse => ({
  name,
  input: shortened(input, MOST_IN_SHORT),
  answer: cut(answer, MOST_IN_SHORT),
});

/** What a file holds is on the card for the person, and told to nobody else. */
export function useFor(wish: AskedWish): Pick<ToolUse, "name" | "input"> {
  switch (wish.kind) {
    case "post":
      return { name: "post_in_group", input: { group: wish.groupName, message: wish.message } };
    case "note": {
      const { path, content, groupId } = wish;
      const everybody = groupId === undefined && { everybody: true };
      return { name: "remember", input: { path, content, ...everybody } };
    }
    case "errand": {
      const names = wish.to.map(({ callsign }) => callsign);
      return { name: "hand_to_teammates", input: { names, message: wish.message } };
    }
    case "job": {
      const { title, prompt, ...when } = wish.job;
      const schedule = when.kind === "once" ? new Date(when.at).toISOString() : when.schedule;
      const input = { title, prompt, ...(wish.ends ? { end: true } : { schedule }) };
      return { name: wish.movedId ? "change_task" : "schedule_task", input };
    }
    case "connector":
      return { name: wish.offeredAs ?? wish.tool, input: wish.input };
    case "computer": {
      const { old_text: _, ...input } = wish.input;
      return { name: wish.tool, input };
    }
  }
}

export function inWords(wish: AskedWish, answer: string | undefined): string {
  const { name, input } = useFor(wish);
  return JSON.stringify({ tool: name, ...input, answer });
}

/** Enough to know it by. A file that was to be written may be long. */
export function inFewWords(wish: AskedWish): string {
  const { name, input } = useFor(wish);
  return JSON.stringify({ tool: name, ...shortened(input, MOST_IN_SHORT) });
}

/** How things stand with what needed a yes. */
export const standing: Readonly<Record<ApprovalStatus, string>> = {
  pending: "the person has not answered. Nothing was done",
  running: "this is being done right now",
  done: "this is done",
  failed: "this failed",
  stopped: "this was cut off, and may have been done",
  rejected: "the person said no. Nothing was done",
  expired: "nobody said yes in time. Nothing was done",
};

export function keepUses(
  store: Store,
  { seq }: MessageRow,
  askerId: string | undefined,
  uses: readonly ToolUse[] = [],
): void {
  if (uses.length === 0 || askerId === undefined) return;
  const early = uses.slice(0, -MOST_WHOLE).map(inShort);
  const text = JSON.stringify([...early, ...uses.slice(-MOST_WHOLE)]);
  // Whoever asked may have closed their account meanwhile.
  store.run(
    `INSERT INTO tool_uses (seq, asker_id, uses)
     SELECT ?, id, ? FROM accounts WHERE id = ? AND gone_at IS NULL`,
    seq,
    text,
    askerId,
  );
}

/**
 * What was used goes along with the message that came of it, the latest first: as a whole for as
 * long as there is room, and else in short. `room` and `memory` are characters.
 */
export function usesTold(
  store: Store,
  messages: readonly MessageRow[],
  askerId: string | undefined,
  { room, memory }: { readonly room: number; readonly memory: number },
): ReadonlyMap<number, readonly ToolUse[]> {
  const rows = store.all<{ readonly seq: number; readonly uses: string }>(
    `SELECT seq, uses FROM tool_uses WHERE asker_id = ?
       AND seq IN (SELECT value FROM json_each(?)) ORDER BY seq DESC`,
    askerId ?? "",
    JSON.stringify(messages.map(({ seq }) => seq)),
  );
  const since = (most = Number.POSITIVE_INFINITY) => messages.at(-most)?.seq ?? 0;
  const recent = since(MOST_MESSAGES_SINCE);
  const told = new Map<number, readonly ToolUse[]>();
  const known = new Set<string>();
  let left = room;
  let leftInShort = memory / 8;
  for (const row of rows) {
    const uses: ToolUse[] = [];
    // Whoever did forty things for one answer goes on from the last of them.
    for (const use of (JSON.parse(row.uses) as ToolUse[]).reverse()) {
      const kind = isMade(use) ? kindOf(use.name) : undefined;
      const isLatest = kind !== undefined && !known.has(kind) && row.seq >= recent;
      if (kind) known.add(kind);
      const isWhole = isLatest && lengthOf(use) <= left / 2;
      const isFresh = row.seq >= since(toldSince[use.name]);
      const answer = isFresh ? use.answer : beginningOf(use.answer);
      const telling = isWhole ? use : { ...use, input: shortened(use.input), answer };
      const hasRoom = lengthOf(telling) <= left;
      if (hasRoom) left -= lengthOf(telling);
      else leftInShort -= lengthOf(inShort(use));
      if (leftInShort < 0) return told;
      uses.unshift(hasRoom ? telling : inShort(use));
      told.set(row.seq, uses);
    }
  }
  return told;
}

const lengthOf = (use: ToolUse) => JSON.stringify(use).length;

/** What the same person's other answers wait for, are doing, or have yet to tell. */
export function underWay(store: Store, { place, agent, note, ...task }: Task): string {
  const rows = store.all<{ readonly status: ApprovalStatus; readonly record: string }>(
    `SELECT status, record FROM approvals
     WHERE conversation_id = ? AND agent_id = ? AND record ->> '$.personId' = ? AND id IS NOT ?
       AND kind IN ('computer', 'connector')
       AND (status IN ('pending', 'running') OR id IN (SELECT note ->> '$.approvalId' FROM turns))
     ORDER BY created_at DESC LIMIT ?`,
    place.conversation.id,
    agent.id,
    askerOf(store, { ...task, place, note }) ?? "",
    note?.approvalId ?? null,
    MOST_UNDER_WAY,
  );
  return rows
    .map(({ status, record }) => {
      const { wish } = JSON.parse(record) as Kept<AskedWish>;
      return `(For another answer of yours, you wanted a yes, and ${standing[status]}: ${inFewWords(wish)})`;
    })
    .join("\n");
}

/**
 * In a group, several answers are on their way at once, and threads have some of their own. This
 * tells what these are for, and what those to the same person have done, as far as the messages up
 * to `heardSeq` don't.
 */
export function doneBeside(
  { store, turns }: CoreWith<{ turns: Turns }>,
  task: Task,
  { heardSeq, most }: { readonly heardSeq: number; readonly most: number },
): string {
  const { place, agent } = task;
  const { id: conversationId, kind } = place.conversation;
  if (kind !== "group") return "";
  const askerId = askerOf(store, task) ?? "";
  const beside = turns
    .in(conversationId)
    .filter((one) => one !== task && one.agent.id === agent.id && one.cutOff !== undefined);
  const questions = store.values<string>(
    "SELECT plain_text FROM messages WHERE id IN (SELECT value FROM json_each(?))",
    JSON.stringify(beside.filter(({ note }) => !note?.listening).map(({ answersId }) => answersId)),
  );
  const doing = beside
    .filter((one) => askerOf(store, one) === askerId)
    .flatMap((one) => [...(one.cutOff?.().uses ?? [])].reverse())
    .filter(({ answer }) => answer !== MAYBE_DONE);
  const done = store
    .values<string>(
      `SELECT u.uses FROM tool_uses u CROSS JOIN messages m ON m.seq = u.seq
       WHERE u.asker_id = @askerId AND m.conversation_id = @conversationId AND m.author_id = @agentId
         AND (m.thread_root_id IS NOT @root OR m.seq > @heardSeq) AND m.id IS NOT @root
       ORDER BY u.seq DESC LIMIT @most`,
      {
        askerId,
        conversationId,
        agentId: agent.id,
        root: place.threadRootId,
        heardSeq,
        most: MOST_UNDER_WAY,
      },
    )
    .flatMap((uses) => (JSON.parse(uses) as ToolUse[]).reverse());
  const told = [
    ...questions.map(
      (asked) =>
        `(Another answer of yours is at work on this. Don't do it twice. You can't stop it, but people can, with the Stop button beside it: ${JSON.stringify(cut(asked, MOST_IN_SHORT))})`,
    ),
    ...[...doing, ...done].map(
      (use) => `(You used this for another answer: ${JSON.stringify(inShort(use))})`,
    ),
  ];
  return cutText(told.join("\n"), most);
}
