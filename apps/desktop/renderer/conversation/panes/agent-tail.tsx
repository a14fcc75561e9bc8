// What follows the messages: those on their way, and the answer that is being written.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { useCoreCommand } from "../../data/hooks.ts";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { OutboxMessageRow } from "../rows/outbox-rows.tsx";
import { type AgentLook, AgentProgressRow, StreamingPreviewTail } from "../rows/progress-rows.tsx";
import { hasArrived, useStreamingPreview } from "./agent-pane-state.ts";

interface AgentTailProps extends AgentLook {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly messages: readonly ChatMessage[];
  readonly outbox: readonly OutboxItem[];
  readonly agentName: string;
  readonly busy: boolean;
  readonly rows: MessageRowCallbacks;
  readonly onRetryOutbox: (localId: string) => void;
  readonly onDeleteOutbox: (localId: string) => void;
}

export function AgentTail({
  workspaceId,
  convStreamId,
  messages,
  outbox,
  agentName,
  busy,
  rows,
  onRetryOutbox,
  onDeleteOutbox,
  ...agentLook
}: AgentTailProps) {
  const preview = useStreamingPreview(workspaceId, convStreamId);
  const { execute: stop } = useCoreCommand("conv.stopAnswers");
  const onStop = () => void stop({ workspaceId, convStreamId });
  const { onMessageAgent, onOpenAgentProfile } = rows;
  const look = { ...agentLook, onMessageAgent, onOpenAgentProfile };
  return (
    <>
      {outbox.map((item) => (
        <OutboxMessageRow
          key={item.local_id}
          outboxItem={item}
          rows={rows}
          onRetryOutbox={onRetryOutbox}
          onDeleteOutbox={onDeleteOutbox}
        />
      ))}
      {preview ? (
        <StreamingPreviewTail
          preview={hasArrived(preview, messages) ? { ...preview, content: "", ui: null } : preview}
          currentWorkspaceId={workspaceId}
          onNavigateLink={rows.onNavigateLink}
          onStop={onStop}
          {...look}
        />
      ) : (
        busy && <AgentProgressRow agentName={agentName} onStop={onStop} {...look} />
      )}
    </>
  );
}
