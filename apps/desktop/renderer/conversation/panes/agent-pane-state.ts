// Who a conversation is with, what they are doing, and how far it has come.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type {
  ChatSnapshot,
  DirectMeta,
  NewerMessages,
  SessionMeta,
} from "@orvane/protocol/records/conversation";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import type { ChatMessage, OutboxItem, StreamingPreview } from "@orvane/protocol/records/messages";
import { useMemo } from "react";
import { isGone } from "../../data/errors.ts";
import { useCoreSelection } from "../../data/hooks.ts";
import type { LiveQueryState } from "../../data/live-query.ts";
import {
  useAgentMap,
  useAgentsById,
  useInboxRow,
  type WorkspaceAgent,
} from "../../data/workspace.ts";
import { useOutbox } from "../composer/outgoing.ts";
import { groupAgentRuns } from "../rows/agent-runs.ts";
import type { AnswerProgress } from "../rows/progress-rows.tsx";

/** A conversation without the words that are being written, which change many times a second. */
interface ChatState extends Omit<ChatSnapshot, "streaming_preview"> {
  /**
   * True as soon as a preview exists, even while `arriving` is null because there are no words
   * yet, `newer` is set, or the answer already stands in the list.
   */
  readonly isStreaming: boolean;
  /** The message that they will be, once there are any. */
  readonly arriving: Arriving | null;
}

export interface Arriving {
  readonly id: string;
  readonly authorName: string;
}

/**
 * Runs as a selector, so the growing words of the preview stay behind here and only the id and the
 * author's name go on to the pane.
 */
function chatState({ data, error }: LiveQueryState<ChatSnapshot>): ChatState | undefined {
  // An error that isGone recognizes outweighs data that is still held: the conversation then
  // counts as unknown and useChat reports it missing. Data that comes with another error is kept.
  if (!data || isGone(error)) return undefined;
  const { streaming_preview: preview, ...state } = data;
  // A preview with the id "m2" and the content "Hi" gives an arriving row until a message "m2" is
  // in the list. Then this turns false, so the same answer is not drawn twice.
  const isShown =
    preview && !data.newer && hasWords(preview) && !hasArrived(preview, data.messages);
  const arriving = isShown ? { id: preview.message_id, authorName: preview.sender_name } : null;
  return { ...state, isStreaming: Boolean(preview), arriving };
}

function useSnapshot(workspaceId: string, convStreamId: string) {
  // As a const tuple it can be spread into the leading arguments of both selections; a plain array
  // would lose the type of each position.
  const question = [[`conv:${convStreamId}`], "conv.open", { workspaceId, convStreamId }] as const;
  const snapshot = useCoreSelection(...question, chatState);
  // The status needs a selector of its own, because chatState gives undefined both before the
  // first data and after the conversation is gone.
  const isLoading = useCoreSelection(
    ...question,
    ({ status }) => status === "idle" || status === "loading",
  );
  return { snapshot, isLoading };
}

/** What an agent does while it answers; its words are a message of the list. */
export function useAnswerProgress(
  workspaceId: string,
  convStreamId: string,
): AnswerProgress | null {
  return useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId },
    ({ data }: { readonly data: ChatSnapshot | undefined }) => {
      const preview = data?.streaming_preview;
      if (!preview) return null;
      const { sender_name, stage, screen } = preview;
      // The content is read for this flag alone and not returned, so further words leave the
      // result's fields as they were.
      const hasBegun = hasWords(preview) && !hasArrived(preview, data.messages);
      return { sender_name, stage, screen, hasBegun };
    },
  );
}

export interface ChatIdentity {
  readonly isDirect: boolean;
  readonly id: string;
  readonly row: InboxRow | undefined;
  readonly agent: SessionMeta["agent"] | undefined;
  readonly peer: DirectMeta["peer"] | undefined;
  readonly title: string | null;
  readonly name: string;
  /** Whether the service lets the user write here. */
  readonly writable: boolean;
  readonly deletable: boolean;
}

/** A direct conversation may be asked for by the person's id. */
function isRowOf(row: InboxRow, convStreamId: string): boolean {
  if (row.kind === "session") return convStreamId === `session:${row.session_id}`;
  // A row with direct_id "d1" and user_id "u1" answers to "direct:d1" and to "direct:u1".
  // useOwnDirectId in the pane then moves from the second to the first.
  return (
    row.kind === "direct" &&
    [row.direct_id, row.peer.user_id].some((id) => convStreamId === `direct:${id}`)
  );
}

/**
 * Works with whatever has come so far: the snapshot's meta goes first, and the inbox row fills in
 * agent, peer or title where it has none. With neither, agent and peer are undefined and the name
 * is empty.
 */
function chatIdentity(
  convStreamId: string,
  snapshot: Pick<ChatSnapshot, "meta"> | undefined,
  row: InboxRow | undefined,
): ChatIdentity {
  const isDirect = convStreamId.startsWith("direct:");
  // Cuts after the first colon, so "session:s1" gives "s1" and any later colon stays in the id.
  const id = convStreamId.slice(convStreamId.indexOf(":") + 1);
  const directRow = row?.kind === "direct" ? row : undefined;
  const sessionRow = row?.kind === "session" ? row : undefined;
  // The prefix of the id alone decides which of the two types meta is read as; the casts check
  // nothing at run time.
  const session = (isDirect ? null : snapshot?.meta) as SessionMeta | null | undefined;
  const direct = (isDirect ? snapshot?.meta : null) as DirectMeta | null | undefined;
  const agent = isDirect ? undefined : (session?.agent ?? sessionRow?.agent);
  // A peer taken from the inbox row is given `member: true`, so a direct conversation counts as
  // writable until the snapshot says otherwise.
  const peer = isDirect
    ? (direct?.peer ?? (directRow && { ...directRow.peer, member: true }))
    : undefined;
  // An unknown permission leans a different way for each flag: without `can`, a session is
  // writable but not deletable.
  return {
    isDirect,
    id,
    row,
    agent,
    peer,
    title: session?.title ?? (isDirect ? null : (sessionRow?.title ?? null)),
    name: agent?.name ?? peer?.name ?? "",
    writable: isDirect ? peer?.member !== false : session?.can?.write !== false,
    deletable: session?.can?.delete ?? false,
  };
}

export interface Chat extends ChatIdentity {
  /** Neither the conversation nor whoever it is with is known. */
  readonly isMissing: boolean;
  /**
   * Covers the first load only: it is false once there is a snapshot, even if the query loads
   * again.
   */
  readonly isLoading: boolean;
  /** The first messages are still to come. */
  readonly isFilling: boolean;
  readonly record: AgentRecord | undefined;
  readonly profile: WorkspaceAgent | undefined;
  readonly archived: boolean;
  readonly canWrite: boolean;
  readonly messages: readonly ChatMessage[];
  /** The messages as they are shown. */
  readonly grouped: readonly ChatMessage[];
  readonly hasOlder: boolean;
  readonly newer: NewerMessages | undefined;
  readonly outbox: readonly OutboxItem[];
  readonly arriving: Arriving | null;
  /** The agent is at work. */
  readonly busy: boolean;
}

/**
 * One shared array, because a new one on each draw would make the memo in useChat group again
 * every time.
 */
const noMessages: readonly ChatMessage[] = [];

export function useChat(workspaceId: string, convStreamId: ConvStreamId): Chat {
  const { snapshot, isLoading } = useSnapshot(workspaceId, convStreamId);
  const row = useInboxRow(workspaceId, (one) => isRowOf(one, convStreamId));
  const identity = chatIdentity(convStreamId, snapshot, row);
  const { agent, peer } = identity;
  const record = useAgentMap(workspaceId).get(agent?.id ?? "");
  const profile = useAgentsById().get(agent?.id ?? "");
  const outbox = useOutbox({ workspaceId, convStreamId }, snapshot);
  const messages = snapshot?.messages ?? noMessages;
  const grouped = useMemo(() => groupAgentRuns(messages), [messages]);
  const archived = Boolean(record?.archived_at);
  // The inbox row counts too, so a running session is known to be at work before its snapshot is
  // there.
  const isAtWork =
    (snapshot?.pending ?? null) !== null ||
    snapshot?.isStreaming === true ||
    (row?.kind === "session" && row.running);
  // isMissing is also true during the first load, when there is no snapshot yet, so it has to be
  // read together with isLoading.
  return {
    ...identity,
    isLoading: isLoading && !snapshot,
    isMissing: !snapshot || (!agent && !peer),
    isFilling: snapshot?.loading ?? false,
    record,
    profile,
    archived,
    canWrite: identity.writable && !archived,
    messages,
    grouped,
    hasOlder: snapshot?.has_older ?? false,
    newer: snapshot?.newer,
    outbox,
    arriving: snapshot?.arriving ?? null,
    busy: agent !== undefined && !archived && isAtWork,
  };
}

/**
 * A busy agent makes the chat count as not empty, since its progress is drawn below the message
 * list and not in the empty state.
 */
export function isEmptyChat({ grouped, outbox, busy }: Chat): boolean {
  return grouped.length === 0 && outbox.length === 0 && !busy;
}

/**
 * Whether the agent has begun the conversation by itself, and nobody has answered yet. What
 * another agent asked of it is no beginning.
 */
export function isUnanswered({ agent, canWrite, busy, outbox, hasOlder, messages }: Chat): boolean {
  // Older messages that are not loaded could hold an answer, so hasOlder rules this out. A message
  // without an authorId counts as this agent's; one by "g2" in a chat with "g1" does not.
  return (
    canWrite &&
    !busy &&
    outbox.length === 0 &&
    !hasOlder &&
    messages.every(
      ({ author, authorId = agent?.id }) => author === "agent" && authorId === agent?.id,
    )
  );
}

/** Whether what the agent says next goes on from the last message. */
export function continuesLast({ agent, outbox, grouped }: Chat): boolean {
  // Rows of the outbox are drawn between the last message and the tail, so any of them breaks the
  // run. A last message without an author's name is taken for this agent's.
  const last = grouped.at(-1);
  return (
    agent !== undefined &&
    outbox.length === 0 &&
    last?.author === "agent" &&
    (!last.authorName || last.authorName === agent.name)
  );
}

/**
 * A card without any text counts as words too.
 */
const hasWords = ({ content, ui }: StreamingPreview) => content !== "" || Boolean(ui);

/** Whether the answer that is being written is already in the list as a message. */
function hasArrived(preview: StreamingPreview, messages: readonly ChatMessage[]): boolean {
  const { message_id: id, content } = preview;
  // Without an id the answer counts as still to come, even if its text is in the list.
  if (!id) return false;
  if (messages.some((message) => message.id === id)) return true;
  // Text is compared only after the last human message, so that the same words in an earlier
  // answer do not count. With no human message findLastIndex gives -1, and the slice from 0 keeps
  // the whole list.
  const sinceHuman = messages.slice(messages.findLastIndex(({ author }) => author === "human") + 1);
  // The answer may have been stored under another id or joined with more paragraphs. The content
  // "Done" matches the text "Done" and one that goes on after a blank line, but not "Done so far".
  return sinceHuman
    .filter(({ author }) => author === "agent")
    .flatMap(({ blocks }) => blocks)
    .some(
      (block) =>
        (block.type === "ui" && block.id === id) ||
        (block.type === "text" &&
          content !== "" &&
          (block.text === content || block.text.startsWith(`${content}\n\n`))),
    );
}
