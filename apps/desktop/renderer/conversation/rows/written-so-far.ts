// An answer is the same row of the list from its first word on. While it is written, only
// that row hears of each new one, and when it ends nothing in it is drawn anew.

import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import type {
  ChatMessage,
  MessageBlock,
  StreamingPreview,
} from "@orvane/protocol/records/messages";
import { useMemo } from "react";
import { useCoreSelection } from "../../data/hooks.ts";

function blocksOf({ message_id: id, content, ui }: StreamingPreview): readonly MessageBlock[] {
  return [
    ...(content === "" ? [] : [{ type: "text", text: content, streaming: true } as const]),
    // What is filled in meanwhile belongs to the card of the finished message.
    ...(ui ? [{ type: "ui", spec: ui, id: `${id}:card`, previewOf: id } as const] : []),
  ];
}

export function useWrittenSoFar(
  message: ChatMessage,
  workspaceId: string,
  convStreamId: string,
): ChatMessage {
  const preview = useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId },
    ({ data }: { readonly data: ChatSnapshot | undefined }) => data?.streaming_preview ?? null,
    { enabled: message.streaming === true && message.blocks.length === 0 },
  );
  return useMemo(
    () =>
      preview?.message_id === message.id ? { ...message, blocks: blocksOf(preview) } : message,
    [message, preview],
  );
}
