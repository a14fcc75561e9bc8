// Whoever has a file corrected gets another one of the same name. The one that is open stays
// as it was, and would be saved or sent in place of it.

import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { ConversationSnapshot } from "@orvane/protocol/records/conversation";
import type { ChatMessage, GroupMessage } from "@orvane/protocol/records/messages";
import { useMemo } from "react";
import { useCoreSelection } from "../../data/hooks.ts";
import { toMediaUrl } from "../../data/media-url.ts";
import { useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { fileNameWithExtension } from "../../design/files/names.ts";
import { attachedTo } from "../files/media-list.ts";

type Message = ChatMessage | GroupMessage;

/** Looks through the conversation beside the file, and the thread that the file covers. */
export function useNewerFile(
  workspaceId: string,
  file: AttachmentOpenRequest,
): AttachmentOpenRequest | undefined {
  const convStreamId = useWorkbenchState((state) => state.activeConvStreamId) ?? "";
  const rootId = useWorkbenchState((state) => state.activeRightPanel.threadRootId);
  const threadId = rootId && convStreamId.replace(/^group:(.*)$/, `thread:$1:${rootId}`);
  const said = useMessages(workspaceId, convStreamId);
  const replies = useMessages(workspaceId, threadId ?? convStreamId);
  return useMemo(
    () => newerFile(replies === said ? said : [...said, ...replies], file),
    [said, replies, file],
  );
}

const none: readonly Message[] = [];

const useMessages = (workspaceId: string, convStreamId: string): readonly Message[] =>
  useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId },
    ({ data }: { readonly data: ConversationSnapshot | undefined }) => data?.messages ?? none,
    { enabled: convStreamId !== "" },
  );

/** The latest file by which teammates have replaced this one since. */
export function newerFile(
  messages: readonly Message[],
  { url, name }: Pick<AttachmentOpenRequest, "url" | "name">,
): AttachmentOpenRequest | undefined {
  const source = messages.find((message) => filesOf(message).some((file) => file.url === url));
  if (!source) return undefined;
  let latest = saidAt(source);
  let newer: AttachmentOpenRequest | undefined;
  for (const message of messages) {
    if (!isAnswer(message) || saidAt(message) <= latest) continue;
    const found = filesOf(message).find((file) => file.name === name);
    if (!found) continue;
    newer = found;
    latest = saidAt(message);
  }
  return newer;
}

function filesOf(message: Message): readonly AttachmentOpenRequest[] {
  return attachedTo(message).map((attached) => {
    const url = toMediaUrl(attached.url);
    const name = fileNameWithExtension({ url, name: attached.name });
    return { url, name, sizeBytes: attached.size_bytes };
  });
}

const saidAt = (message: Message): number =>
  Date.parse("createdAt" in message ? message.createdAt : message.created_at);

/** One that is still being written may change its files. */
const isAnswer = (message: Message): boolean =>
  "blocks" in message
    ? message.author === "agent" && !message.streaming
    : message.sender.kind === "agent";
