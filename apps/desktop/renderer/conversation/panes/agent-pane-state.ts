// Who a conversation is with, and what they are doing.

import type { ChatSnapshot, DirectMeta, SessionMeta } from "@orvane/protocol/records/conversation";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import type { ChatMessage, StreamingPreview } from "@orvane/protocol/records/messages";
import { isGone } from "../../data/errors.ts";
import { useCoreSelection } from "../../data/hooks.ts";
import type { LiveQueryState } from "../../data/live-query.ts";
import type { AnswerProgress } from "../rows/progress-rows.tsx";

/** A conversation without the words that are being written, which change many times a second. */
interface ChatState extends Omit<ChatSnapshot, "streaming_preview"> {
  readonly isStreaming: boolean;
  /** The message that they will be, once there are any. */
  readonly arriving: Arriving | null;
}

export interface Arriving {
  readonly id: string;
  readonly authorName: string;
}

function chatState({ data, error }: LiveQueryState<ChatSnapshot>): ChatState | undefined {
  if (!data || isGone(error)) return undefined;
  const { streaming_preview: preview, ...state } = data;
  const isShown = preview && hasWords(preview) && !hasArrived(preview, data.messages);
  const arriving = isShown ? { id: preview.message_id, authorName: preview.sender_name } : null;
  return { ...state, isStreaming: Boolean(preview), arriving };
}

export function useChat(workspaceId: string, convStreamId: string) {
  const question = [[`conv:${convStreamId}`], "conv.open", { workspaceId, convStreamId }] as const;
  const snapshot = useCoreSelection(...question, chatState);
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
export function isRowOf(row: InboxRow, convStreamId: string): boolean {
  if (row.kind === "session") return convStreamId === `session:${row.session_id}`;
  return (
    row.kind === "direct" &&
    [row.direct_id, row.peer.user_id].some((id) => convStreamId === `direct:${id}`)
  );
}

export function chatIdentity(
  convStreamId: string,
  snapshot: Pick<ChatSnapshot, "meta"> | undefined,
  row: InboxRow | undefined,
): ChatIdentity {
  const isDirect = convStreamId.startsWith("direct:");
  const id = convStreamId.slice(convStreamId.indexOf(":") + 1);
  const directRow = row?.kind === "direct" ? row : undefined;
  const sessionRow = row?.kind === "session" ? row : undefined;
  const session = (isDirect ? null : snapshot?.meta) as SessionMeta | null | undefined;
  const direct = (isDirect ? snapshot?.meta : null) as DirectMeta | null | undefined;
  const agent = isDirect ? undefined : (session?.agent ?? sessionRow?.agent);
  const peer = isDirect
    ? (direct?.peer ?? (directRow && { ...directRow.peer, member: true }))
    : undefined;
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

const hasWords = ({ content, ui }: StreamingPreview) => content !== "" || Boolean(ui);

/** Whether the answer that is being written is already in the list as a message. */
function hasArrived(preview: StreamingPreview, messages: readonly ChatMessage[]): boolean {
  const { message_id: id, content } = preview;
  if (!id) return false;
  if (messages.some((message) => message.id === id)) return true;
  const sinceHuman = messages.slice(messages.findLastIndex(({ author }) => author === "human") + 1);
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
