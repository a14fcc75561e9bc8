// What events say of lists that everybody shows: the inbox, and the people of a workspace.

import type { ConvStreamId } from "./conv-stream-id.ts";
import type { DirectInboxRow, GroupInboxRow, InboxRow, InboxSnapshot } from "./records/inbox.ts";
import type { MemberRecord } from "./records/workspace.ts";

/** The beginning of an event tells `CalmEvents` what it is about: the order of the fields counts. */
export type InboxNews =
  | {
      /** Somebody has written there. */
      readonly convStreamId: ConvStreamId;
      /** The reader is named in what they haven't read. */
      readonly mentioned?: true;
      readonly row: Partial<GroupInboxRow> | Partial<DirectInboxRow>;
    }
  /** What the reader has begun to write, as far as a row shows it. */
  | { readonly draft: { readonly convStreamId: ConvStreamId; readonly preview: string } }
  /** Somebody has another name or picture. */
  | { readonly person: MemberRecord };

/**
 * Undefined when the conversation isn't listed yet. Drafts also decide which of an agent's sessions
 * its row stands for.
 */
export function withInboxNews(snapshot: InboxSnapshot, news: InboxNews): InboxSnapshot | undefined {
  const { rows } = snapshot;
  if ("person" in news)
    return { ...snapshot, rows: rows.map((row) => withPerson(row, news.person)) };
  if ("draft" in news) {
    const { convStreamId, preview } = news.draft;
    const { [convStreamId]: before = "", ...others } = snapshot.draft_previews;
    const isBegun = before === "" || preview === "";
    if (convStreamId.startsWith("session:") && before !== preview && isBegun) return undefined;
    const draft_previews = preview === "" ? others : { ...others, [convStreamId]: preview };
    return { ...snapshot, draft_previews };
  }
  const before = rows.find((row) => inboxRowKey(row) === news.convStreamId);
  if (!before) return undefined;
  const row = {
    ...before,
    ...news.row,
    ...(news.mentioned && { mentioned: true }),
  } as InboxRow;
  const others = rows.filter((other) => other !== before);
  // What happened last comes first, behind what is pinned.
  const place = row.pinned ? 0 : others.filter(({ pinned }) => pinned).length;
  return { ...snapshot, rows: others.toSpliced(place, 0, row) };
}

function withPerson(row: InboxRow, { user_id, name, image }: MemberRecord): InboxRow {
  if (row.kind === "direct" && row.peer.user_id === user_id)
    return { ...row, peer: { user_id, name, image } };
  if (row.kind === "group" && row.preview_sender?.id === user_id)
    return { ...row, preview_sender: { ...row.preview_sender, name } };
  return row;
}

export function inboxRowKey(row: InboxRow): string {
  switch (row.kind) {
    case "session":
      return `agent:${row.agent.id}`;
    case "direct":
      return `direct:${row.direct_id}`;
    case "group":
      return `group:${row.group_id}`;
  }
}

/** A session's row stands for its agent, and opens the latest conversation with it. */
export function conversationIdOfRow(row: InboxRow): ConvStreamId {
  return row.kind === "session" ? `session:${row.session_id}` : inboxRowKey(row);
}

/** Newcomers stand at the end. */
export function withMember(
  members: readonly MemberRecord[],
  member: MemberRecord,
): readonly MemberRecord[] {
  const at = members.findIndex(({ user_id }) => user_id === member.user_id);
  return at < 0 ? [...members, member] : members.with(at, member);
}
