// What was said so far, and the answer on its way.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { type RefObject, useMemo } from "react";
import { UiSubmitProvider } from "../../cards/submit-provider.tsx";
import { useSame } from "../../data/merge.ts";
import { SessionMessageList } from "../rows/session-list.tsx";
import { StarterPrompts } from "./agent-intro.tsx";
import { type Arriving, type Chat, continuesLast, isUnanswered } from "./agent-pane-state.ts";
import { AgentTail, OutboxRows } from "./agent-tail.tsx";
import type { Surface } from "./conversation-surface.tsx";

interface ChatMessagesProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly chat: Chat;
  readonly surface: Surface;
  /** Writes into the composer. */
  readonly setTextRef: RefObject<((text: string) => void) | null>;
}

export function ChatMessages({
  workspaceId,
  convStreamId,
  chat,
  surface: { delivery, timeline },
  setTextRef,
}: ChatMessagesProps) {
  // `messages` goes ungrouped to the submit provider, while the list below gets `chat.grouped`;
  // the two must not be swapped, as grouping is made for showing.
  const { agent, profile, record, canWrite, messages, outbox } = chat;
  const { rows } = delivery;
  // Where nobody can write, reactions are taken away too. The memo keeps the object the same
  // between draws, so the rows do not all see new callbacks.
  const shownRows = useMemo(
    () => (canWrite ? rows : { ...rows, onToggleReaction: undefined }),
    [rows, canWrite],
  );
  // Each row is drawn again for another one.
  const avatar = useSame(profile?.avatar ?? agent?.avatar ?? null);
  // Undefined unless chatState found words to show, so an answer without any appears in the tail
  // alone.
  const arriving = useArrivingMessage(chat.arriving, agent?.id);
  // Placed according to `arriving`: when an answer arrives these rows go before it, and otherwise
  // they open the tail. The tail leaves them out in the first case, or each would appear twice.
  const onTheirWay = <OutboxRows {...delivery} outbox={outbox} />;
  // The list is keyed by the conversation, so React builds it anew for another one and no state of
  // the old list is carried over. The provider around it stays mounted and gets the new id as a
  // prop.
  return (
    <UiSubmitProvider
      workspaceId={workspaceId}
      convStreamId={convStreamId}
      messages={messages}
      outbox={outbox}
      writable={canWrite}
    >
      <SessionMessageList
        {...timeline}
        key={convStreamId}
        messages={chat.grouped}
        arriving={arriving}
        beforeArriving={outbox.length > 0 && onTheirWay}
        avatar={avatar}
        rows={shownRows}
        tail={
          <>
            {!arriving && onTheirWay}
            <AgentTail
              workspaceId={workspaceId}
              convStreamId={convStreamId}
              rows={rows}
              agentName={chat.name}
              busy={chat.busy}
              avatar={avatar}
              continues={continuesLast(chat)}
              agentProfile={profile ?? (agent && { ...agent, runtime_kind: "cloud" })}
            />
            {isUnanswered(chat) && (
              <div className="w-full max-w-lg py-4 pl-11">
                <StarterPrompts
                  prompts={record?.starter_prompts}
                  onSelect={(prompt) => setTextRef.current?.(prompt)}
                />
              </div>
            )}
          </>
        }
      />
    </UiSubmitProvider>
  );
}

/** The message that an answer will be. Its words come to its own row, many times a second. */
function useArrivingMessage(
  arriving: Arriving | null,
  authorId: string | undefined,
): ChatMessage | undefined {
  // The memo also holds createdAt: without it each draw would give the message a new time and a
  // new identity. Both stay the same until `arriving` or the author's id changes. The blocks are
  // empty because the words are not part of the chat state.
  return useMemo(
    () =>
      arriving
        ? {
            ...arriving,
            author: "agent",
            ...(authorId !== undefined && { authorId }),
            createdAt: new Date().toISOString(),
            blocks: [],
            streaming: true,
          }
        : undefined,
    [arriving, authorId],
  );
}
