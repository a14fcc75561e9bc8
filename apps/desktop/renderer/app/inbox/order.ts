// Here is decided in which order the list shows its conversations, and where the keys lead.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { conversationIdOfRow } from "@orvane/protocol/list-news";
import type { InboxRow } from "@orvane/protocol/records/inbox";

export interface OrderedRows {
  readonly visible: readonly InboxRow[];
  readonly archived: readonly InboxRow[];
}

/**
 * Pinned rows come first, and within both halves the incoming order stays, because a filter never
 * reorders. The archived split comes after that, so a pinned archived row leads the archived rows,
 * not the visible ones.
 */
export function orderRows(
  rows: readonly InboxRow[],
  archivedAgentIds: ReadonlySet<string>,
): OrderedRows {
  const pinnedFirst = [
    ...rows.filter(({ pinned }) => pinned),
    ...rows.filter(({ pinned }) => !pinned),
  ];
  const isArchived = (row: InboxRow) =>
    row.kind === "session" && archivedAgentIds.has(row.agent.id);
  return {
    visible: pinnedFirst.filter((row) => !isArchived(row)),
    archived: pinnedFirst.filter(isArchived),
  };
}

export interface CurrentPlace {
  readonly convStreamId: ConvStreamId | null;
  readonly agentId: string | null;
}

/**
 * A session row also counts as active when only its agent matches, so the row stays lit while
 * another session of the same agent is open.
 */
export function isActiveRow(row: InboxRow, { convStreamId, agentId }: CurrentPlace): boolean {
  if (convStreamId !== null && conversationIdOfRow(row) === convStreamId) return true;
  return row.kind === "session" && agentId !== null && row.agent.id === agentId;
}

export type Direction = 1 | -1;

/** The row beside the current one; the ends lead nowhere. */
export function neighbourRow(
  rows: readonly InboxRow[],
  current: CurrentPlace,
  direction: Direction,
): InboxRow | undefined {
  // The exact conversation is looked for before the looser match by agent, which could stop at an
  // earlier row of the same agent.
  const exact = rows.findIndex((row) => conversationIdOfRow(row) === current.convStreamId);
  const index = exact >= 0 ? exact : rows.findIndex((row) => isActiveRow(row, current));
  // With no current row, going down enters at the top and going up at the bottom.
  if (index < 0) return direction === 1 ? rows[0] : rows.at(-1);
  // Past either end the index is -1 or the length, and plain indexing gives undefined for both;
  // `at` would wrap -1 round to the last row.
  return rows[index + direction];
}

/** The next unread row, round the list. */
export function unreadRow(
  rows: readonly InboxRow[],
  current: CurrentPlace,
  direction: Direction,
): InboxRow | undefined {
  const found = rows.findIndex((row) => isActiveRow(row, current));
  // Without a current row the start lies just outside the list, so the first step lands on an end.
  // With five rows, going down starts at -1 and reads index 0; going up starts at 5 and reads (5 -
  // 1 + 5) % 5 = 4.
  const start = found >= 0 ? found : direction === 1 ? -1 : rows.length;
  for (let step = 1; step <= rows.length; step += 1) {
    // The length is added before the remainder because in JavaScript a negative number keeps its
    // sign there: from row 0 upwards in five rows, -1 + 5 gives 4.
    const row = rows[(start + step * direction + rows.length) % rows.length];
    // The last step comes back to the starting row, so the open conversation must be ruled out by
    // its id. A row that is active only through its agent can still be returned.
    if (row?.unread && conversationIdOfRow(row) !== current.convStreamId) return row;
  }
  return undefined;
}
