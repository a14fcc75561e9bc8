// What a model used for its answers, and what came of it. It is kept with each answer, so that
// the next question can build on it, and told only to the person for whom it was done.

import type { ToolUse } from "@orvane/model-servers";
import { cutText } from "@orvane/protocol/cut-text";
import type { MessageRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";

/** The sum of a column needs all its rows; more can be read again. */
const MOST_ANSWER = 12_000;
const MOST_INPUT = 2000;
const MOST_TEXT_OF_INPUT = 400;
const MOST_USES = 40;

export function shortened({ name, input, answer }: ToolUse): ToolUse {
  const texts = (_key: string, value: unknown) =>
    typeof value === "string" && value.length > MOST_TEXT_OF_INPUT
      ? `${cutText(value, MOST_TEXT_OF_INPUT)}… (cut off)`
      : value;
  const told = JSON.stringify(input, texts);
  const isLong = answer.length > MOST_ANSWER;
  return {
    name,
    input: told.length > MOST_INPUT ? {} : (JSON.parse(told) as ToolUse["input"]),
    answer: isLong
      ? `${cutText(answer, MOST_ANSWER)}\n… (cut off: use the tool again for the rest)`
      : answer,
  };
}

export function keepUses(
  store: Store,
  { seq }: MessageRow,
  askerId: string | undefined,
  uses: readonly ToolUse[] = [],
): void {
  if (uses.length === 0 || askerId === undefined) return;
  const text = JSON.stringify(uses.slice(-MOST_USES));
  store.run("INSERT INTO tool_uses (seq, asker_id, uses) VALUES (?, ?, ?)", seq, askerId, text);
}

/**
 * What was used goes along with the message that came of it, the latest first, for as long
 * as there is room.
 */
export function usesTold(
  store: Store,
  messages: readonly MessageRow[],
  askerId: string | undefined,
  room: number,
): ReadonlyMap<number, readonly ToolUse[]> {
  const rows = store.all<{ readonly seq: number; readonly uses: string }>(
    `SELECT seq, uses FROM tool_uses WHERE asker_id = ?
       AND seq IN (SELECT value FROM json_each(?)) ORDER BY seq DESC`,
    askerId ?? "",
    JSON.stringify(messages.map(({ seq }) => seq)),
  );
  const told = new Map<number, readonly ToolUse[]>();
  let left = room;
  for (const row of rows) {
    const uses = JSON.parse(row.uses) as ToolUse[];
    // Whoever did forty things for one answer goes on from the last of them.
    const first = uses.findLastIndex((use) => {
      left -= JSON.stringify(use).length;
      return left < 0;
    });
    if (first < uses.length - 1) told.set(row.seq, uses.slice(first + 1));
    if (left < 0) break;
  }
  return told;
}
