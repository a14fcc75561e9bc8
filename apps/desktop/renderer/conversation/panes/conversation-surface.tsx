// What every conversation has, in a pane or in a panel beside one: finding and jumping,
// quotes and answers, older pages, and files that are dropped anywhere on it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { NewerMessages } from "@orvane/protocol/records/conversation";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import type { ChatMessage, GroupMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useOnScreen } from "../../data/on-screen.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { say } from "../../design/spoken.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useMessageRowProps } from "../blocks/row-callbacks.ts";
import { DropHint } from "../composer/drop-hint.tsx";
import { useFileDropZone } from "../composer/drop-zone.ts";
import type { StageFiles } from "../composer/staging.ts";
import { useConversationMedia } from "../files/media-list.ts";
import { givesWay, hasPanels } from "../panel-room.ts";
import { UnsentBanner } from "../rows/outbox-rows.tsx";
import type { QuoteRequest } from "../timeline/message-actions.ts";
import { ConversationFind } from "./conversation-find.tsx";

interface Conversation {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly standaloneWindow: boolean;
  /** Messages that name nobody belong to this agent. */
  readonly agentId?: string | undefined;
  readonly canWrite?: boolean;
  /** The messages as they are shown. */
  readonly messages: readonly (ChatMessage | GroupMessage)[];
  readonly outbox: readonly OutboxItem[];
  readonly hasOlder: boolean;
  readonly newer: NewerMessages | undefined;
}

/** Each part of the answer is what one part of the conversation needs. */
export function useConversationSurface({
  workspaceId,
  convStreamId,
  standaloneWindow,
  agentId,
  canWrite = true,
  messages,
  outbox,
  hasOlder,
  newer,
}: Conversation) {
  const place = { workspaceId, convStreamId };
  const { scrollToMessage, popArtifact, closeThread } = useWorkbenchActions();
  const target = useWorkbenchState(({ targetMessage }) =>
    targetMessage?.convStreamId === convStreamId ? targetMessage : null,
  );
  const { rows, retry, discard } = useMessageRowProps(
    workspaceId,
    convStreamId,
    standaloneWindow,
    agentId,
  );
  const { execute: loadOlder } = useCoreCommand("conv.loadOlder", {
    // Whoever looks for a message that was deleted stays where they are.
    reasons: { not_found: null },
  });
  const [searchOpen, setSearchOpen] = useState(false);
  const [pendingQuote, setPendingQuote] = useState<QuoteRequest | null>(null);
  const [pendingReply, setPendingReply] = useState<ReplyTarget | null>(null);
  const scrollerRef = useRef<HTMLDivElement>(null);
  const goToEndRef = useRef<() => void>(null);
  const stageFilesRef = useRef<StageFiles>(null);
  useConversationMedia(convStreamId, messages, outbox);
  useEffect(() => {
    const section = target && scrollerRef.current?.closest("section");
    if (!section || getComputedStyle(section).display !== "none") return;
    // What stands in the conversation's place would hide the message.
    popArtifact();
    closeThread();
  }, [target, popArtifact, closeThread]);

  const jumpTo = (messageId: string, words?: string) =>
    scrollToMessage(convStreamId, messageId, words);
  return {
    reply: setPendingReply,
    quote: setPendingQuote,
    delivery: { rows, onRetryOutbox: retry, onDeleteOutbox: discard },
    search: { searchOpen, onToggleSearch: () => setSearchOpen(!searchOpen) },
    frame: {
      find: { ...place, open: searchOpen, onOpenChange: setSearchOpen, onJump: jumpTo },
      failed: outbox.filter(({ status }) => status === "failed").length,
      goToEndRef,
      stageFilesRef,
      takesFiles: canWrite,
    },
    timeline: {
      scrollerRef,
      goToEndRef,
      cacheKey: convStreamId,
      hasOlder,
      newer,
      onLoadOlder: async (around?: string | null) =>
        (await loadOlder({ ...place, ...(around !== undefined && { around }) })).ok,
      target,
      outboxCount: outbox.length,
      onQuote: canWrite ? setPendingQuote : undefined,
    },
    composer: {
      ...place,
      pendingQuote,
      onConsumePendingQuote: () => setPendingQuote(null),
      pendingReply,
      onConsumePendingReply: () => setPendingReply(null),
      onJumpToMessage: jumpTo,
      onOpenFile: rows.onOpenFile,
      stageFilesRef,
    },
  };
}

export type Surface = ReturnType<typeof useConversationSurface>;

interface ConversationSurfaceProps {
  readonly frame: Surface["frame"];
  readonly name: string;
  /** What it is about, where the name alone doesn't tell it from others. */
  readonly title?: string | null;
  readonly isLoading?: boolean;
  readonly header: ReactNode;
  /** Whether the shortcut for finding means this conversation; several may be shown. */
  readonly claimFind?: () => boolean;
  /** The messages, and the composer or what stands in its place. */
  readonly children: ReactNode;
  /** These stand beside the conversation. What is dropped there is taken, too. */
  readonly panels?: ReactNode;
}

export function ConversationSurface({
  frame: { find, failed, goToEndRef, stageFilesRef, takesFiles },
  name,
  title,
  isLoading = false,
  header,
  claimFind,
  children,
  panels,
}: ConversationSurfaceProps) {
  const { t } = useI18n();
  const section = useRef<HTMLElement>(null);
  useOnScreen(section, find.convStreamId);
  // The focus that comes along isn't always told, and says nothing of the conversation.
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once, when another one opens
  useEffect(
    () =>
      isLoading ? undefined : say(title ? t("desktop.message.row", { name, text: title }) : name),
    [find.convStreamId, isLoading],
  );
  const { isDragOver, dropZoneProps } = useFileDropZone({
    disabled: !takesFiles,
    stopPropagation: true,
    onDropFiles: (files) => void stageFilesRef.current?.(files),
  });
  return (
    <div className={`flex min-h-0 min-w-0 grow ${hasPanels}`} {...dropZoneProps}>
      <section
        ref={section}
        aria-label={name}
        aria-busy={isLoading}
        className={`relative flex min-w-[min(380px,38%)] grow flex-col ${givesWay}`}
      >
        {header}
        <ConversationFind {...find} claimFind={claimFind} />
        {failed > 0 && <UnsentBanner count={failed} onClick={() => goToEndRef.current?.()} />}
        {children}
        {isDragOver && <DropHint />}
      </section>
      {panels}
    </div>
  );
}
