// What follows the messages: those on their way, and what the agent is doing.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { useRef } from "react";
import { useCoreCommand, useCoreEvents, useCoreSelection } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { OutboxMessageRow } from "../rows/outbox-rows.tsx";
import { type AgentLook, StreamingPreviewTail } from "../rows/progress-rows.tsx";
import { useAnswerProgress } from "./agent-pane-state.ts";

interface OutboxRowsProps {
  readonly outbox: readonly OutboxItem[];
  readonly rows: MessageRowCallbacks;
  readonly onRetryOutbox: (localId: string) => void;
  readonly onDeleteOutbox: (localId: string) => void;
}

export function OutboxRows({ outbox, ...row }: OutboxRowsProps) {
  // Keyed by the local id, so a row keeps its state when others before it leave the outbox.
  return outbox.map((item) => <OutboxMessageRow key={item.local_id} outboxItem={item} {...row} />);
}

/** The message whose card asks for a yes. */
const lastQuestion = ({ data }: { readonly data: ChatSnapshot | undefined }) =>
  data?.messages.findLast(({ blocks }) =>
    blocks.some((block) => block.type === "notice" && /^c\w+_approval$/.test(block.key)),
  )?.id;

interface AgentTailProps extends AgentLook {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly agentName: string;
  readonly busy: boolean;
  readonly rows: MessageRowCallbacks;
}

/**
 * Draws one row from two sources: useAnswerProgress while a preview exists, and otherwise `busy`
 * with the agent's name. Both come from the same conversation topic.
 */
export function AgentTail({
  workspaceId,
  convStreamId,
  agentName,
  busy,
  rows,
  ...agentLook
}: AgentTailProps) {
  const progress = useAnswerProgress(workspaceId, convStreamId);
  const { execute: stop } = useCoreCommand("conv.stopAnswers");
  // A ref and not state, because previews come many times a second and noting the time must not
  // draw the tail again. It is 0 until the first one is heard.
  const heardAt = useRef(0);
  useCoreEvents([`conv:${convStreamId}`], ({ kind }) => {
    if (kind === "preview_snapshot") heardAt.current = Date.now();
  });
  const onStop = () => void stop({ workspaceId, convStreamId });
  const { scrollToMessage } = useWorkbenchActions();
  // The search runs only while the row can be seen; the findLast in the selector picks the newest
  // such message.
  const askedId = useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId },
    lastQuestion,
    { enabled: progress !== null || busy },
  );
  // With no such message there is no handler at all, so the row can tell that there is nothing to
  // go to.
  const onShowQuestion = askedId ? () => scrollToMessage(convStreamId, askedId) : undefined;
  const { onMessageAgent, onOpenAgentProfile } = rows;
  const actions = { onMessageAgent, onOpenAgentProfile, onStop, onShowQuestion };
  const look = { ...agentLook, ...actions, heardAt };
  // Either one is enough: an archived agent is not busy, but a preview still being written keeps
  // the row. The return has to follow all hooks.
  if (!progress && !busy) return null;
  // One row from the question to the end: another in its place would be told as news again.
  const preview = progress ?? { sender_name: agentName, stage: "", hasBegun: false };
  // The handlers are spread last, together with the ref itself and not its value, so the row can
  // read the latest time whenever it needs to.
  return <StreamingPreviewTail preview={preview} {...look} />;
}
