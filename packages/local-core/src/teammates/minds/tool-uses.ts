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
/** What was made can be told whole again up to this length. */
const MOST_MADE = 40_000;
/** "Make it shorter" comes soon. Later, all of a document would cost with each question. */
const MOST_MESSAGES_SINCE = 20;

export const FAILED = "That did not work: ";

export function kept({ name, input, answer }: ToolUse): ToolUse {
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

function shortened(input: ToolUse["input"]): ToolUse["input"] {
  const texts = (_key: string, value: unknown) =>
    typeof value === "string" && value.length > MOST_TEXT_OF_INPUT
      ? `${cutText(value, MOST_TEXT_OF_INPUT)}… (cut off)`
      : value;
  const told = JSON.stringify(input, texts);
  if (told.length <= MOST_INPUT) return JSON.parse(told) as ToolUse["input"];
  return Object.fromEntries(
    Object.entries(JSON.parse(told) as ToolUse["input"]).map(([name, value]) => [
      name,
      JSON.stringify(value).length > MOST_TEXT_OF_INPUT ? "(too long to be told again)" : value,
    ]),
  );
}

export function keepUses(
  store: Store,
  { seq }: MessageRow,
  askerId: string | undefined,
  uses: readonly ToolUse[] = [],
): void {
  if (uses.length === 0 || askerId === undefined) return;
  const text = JSON.stringify(uses.slice(-MOST_USES));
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
  const recent = messages.at(-MOST_MESSAGES_SINCE)?.seq ?? 0;
  const told = new Map<number, readonly ToolUse[]>();
  const known = new Set<string>();
  let left = room;
  for (const row of rows) {
    const uses: ToolUse[] = [];
    // Whoever did forty things for one answer goes on from the last of them.
    for (const use of (JSON.parse(row.uses) as ToolUse[]).reverse()) {
      const kind = use.answer.startsWith(FAILED) ? undefined : kindOf(use.name);
      const isLatest = kind !== undefined && !known.has(kind) && row.seq >= recent;
      if (kind) known.add(kind);
      const hasRoom = JSON.stringify(use).length <= left / 2;
      const telling = isLatest && hasRoom ? use : { ...use, input: shortened(use.input) };
      left -= JSON.stringify(telling).length;
      if (left < 0) break;
      uses.unshift(telling);
    }
    if (uses.length > 0) told.set(row.seq, uses);
    if (left < 0) break;
  }
  return told;
}
