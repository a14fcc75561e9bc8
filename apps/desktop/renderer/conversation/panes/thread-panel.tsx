// The replies to one message of a group, beside it.

import type { GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { DraftData, ReplyTarget } from "@orvane/protocol/records/drafts";
import type { GroupMessage } from "@orvane/protocol/records/messages";
import type { BillingStatus } from "@orvane/protocol/records/workspace";
import { X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { GroupConnectorCards } from "../../cards/connectors/group-cards.tsx";
import { inAppCardUrl } from "../../cards/html/card-url.ts";
import { useCoreCommand, useCoreQuery } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { focusComposer } from "../../design/focus.ts";
import { headerButton } from "../../design/icon-button-look.ts";
import { isFreeEscape } from "../../design/panel-escape.ts";
import { usePanelResize } from "../../design/panel-resize.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { MessageErrorBoundary } from "../../prose/error-boundaries.tsx";
import { useMessageRowProps } from "../blocks/row-callbacks.ts";
import { DropHint } from "../composer/drop-hint.tsx";
import { useFileDropZone } from "../composer/drop-zone.ts";
import type { StageFiles } from "../composer/staging.ts";
import { useConversationMedia } from "../files/media-list.ts";
import { PendingAgentRows, useGroupRows } from "../rows/group-list.tsx";
import { GroupMessageRow } from "../rows/group-row.tsx";
import { GroupOutbox } from "../rows/outbox-rows.tsx";
import { useTargetMessage } from "../rows/session-list.tsx";
import type { QuoteRequest } from "../timeline/message-actions.ts";
import { MessageTimeline } from "../timeline/message-timeline.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import { ConversationFind } from "./conversation-find.tsx";
import { ConversationHeaderActions } from "./headers.tsx";

interface ThreadPanelProps {
  readonly workspaceId: string;
  readonly groupId: string;
  readonly rootId: string;
  /** The first message, when the group has it already. */
  readonly seedRoot: GroupMessage | null;
  readonly record: GroupMeta | null;
  readonly billing: BillingStatus | undefined;
  readonly standaloneWindow: boolean;
  /** A file lies over it. */
  readonly hidden: boolean;
  readonly onClose: () => void;
}

const noMessages: readonly GroupMessage[] = [];

export function ThreadPanel(props: ThreadPanelProps) {
  const { workspaceId, groupId, rootId, seedRoot, record, standaloneWindow, hidden, onClose } =
    props;
  const { t } = useI18n();
  const { setRightPanelWidth, scrollToMessage } = useWorkbenchActions();
  const convStreamId = `thread:${groupId}:${rootId}`;
  const topics = [`conv:${convStreamId}`];
  const snapshot = useCoreQuery<GroupSnapshot>(topics, "conv.open", {
    workspaceId,
    convStreamId,
  }).data;
  const draft = useCoreQuery<DraftData>(topics, "conv.getDraft", { workspaceId, convStreamId });
  const { execute: loadOlder } = useCoreCommand("conv.loadOlder");
  const { rows, retry, discard } = useMessageRowProps(workspaceId, convStreamId, standaloneWindow);
  const [pendingQuote, setPendingQuote] = useState<QuoteRequest | null>(null);
  const [pendingReply, setPendingReply] = useState<ReplyTarget | null>(null);
  const [searchOpen, setSearchOpen] = useState(false);
  const panel = useRef<HTMLElement>(null);
  /** Messages that were delivered at once and never waited in the outbox. */
  const [sent, setSent] = useState(0);
  const scroller = useRef<HTMLDivElement>(null);
  const stageFiles = useRef<StageFiles>(null);
  const target = useTargetMessage(convStreamId);

  const root = (snapshot?.meta as GroupMessage | null | undefined) ?? seedRoot;
  const messages = snapshot?.messages ?? noMessages;
  const shown = useMemo(() => (root ? [root, ...messages] : messages), [root, messages]);
  useConversationMedia(convStreamId, shown, snapshot?.outbox);
  const outbox = snapshot?.outbox ?? [];
  const members = record?.members ?? [];
  const { replyTo, ...list } = useGroupRows(messages, rows, {
    reply: setPendingReply,
    quote: setPendingQuote,
    root,
  });
  const { width, separatorProps } = usePanelResize({
    storageKey: "orvane.chat.thread-width",
    initial: 420,
    min: 320,
    max: Math.max(320, Math.min(720, Math.floor(innerWidth * 0.6))),
    edge: "left",
  });
  useEffect(() => {
    if (!hidden) setRightPanelWidth(width);
  }, [hidden, width, setRightPanelWidth]);
  const { isDragOver, dropZoneProps } = useFileDropZone({
    disabled: !draft.data,
    stopPropagation: true,
    onDropFiles: (files) => void stageFiles.current?.(files),
  });
  const close = () => {
    onClose();
    focusComposer("main");
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (searchOpen || !isFreeEscape(event)) return;
    event.preventDefault();
    close();
  };
  // The first message belongs to the group, and so do the pages in its cards.
  const rootRows = useMemo(
    () => ({ ...rows, cardSrc: inAppCardUrl(`group:${groupId}`) }),
    [rows, groupId],
  );
  const head = (keyBar: ReactNode) => (
    <>
      {root && (
        <MessageErrorBoundary message={root}>
          <GroupMessageRow
            message={root}
            prev={null}
            quoted={null}
            onReplyMessage={replyTo}
            rows={rootRows}
            keyBar={keyBar}
          />
        </MessageErrorBoundary>
      )}
      <div className="flex items-center gap-3 pt-4 text-muted-foreground text-xs">
        {t("settings.chat.group_thread_replies", {
          count: Math.max(root?.reply_count ?? 0, messages.length),
        })}
        <span className="h-px grow bg-border" />
      </div>
    </>
  );
  return (
    <aside
      ref={panel}
      data-thread-panel=""
      aria-label={t("settings.chat.group_thread")}
      tabIndex={-1}
      hidden={hidden}
      onKeyDown={onKeyDown}
      {...dropZoneProps}
      style={hidden ? {} : { width, display: "flex" }}
      className="relative max-w-[60%] shrink-0 flex-col border-l outline-none"
    >
      <div
        {...separatorProps}
        title={t("settings.chat.aria_resize_thread")}
        className="absolute inset-y-0 -left-1 z-10 w-2 cursor-col-resize touch-none"
      />
      <header className="flex h-12 shrink-0 items-center gap-1 border-b px-3 [-webkit-app-region:drag] [&_button]:[-webkit-app-region:no-drag]">
        <button
          type="button"
          onClick={() => scrollToMessage(`group:${groupId}`, rootId)}
          className="mr-auto rounded-md px-1.5 py-1 font-semibold hover:bg-accent"
        >
          {t("settings.chat.group_thread")}
        </button>
        <ConversationHeaderActions
          searchOpen={searchOpen}
          onToggleSearch={() => setSearchOpen(!searchOpen)}
        />
        <button
          type="button"
          aria-label={t("settings.chat.aria_close")}
          onClick={close}
          className={headerButton}
        >
          <X />
        </button>
      </header>
      <ConversationFind
        workspaceId={workspaceId}
        convStreamId={convStreamId}
        open={searchOpen}
        onOpenChange={setSearchOpen}
        onJump={(messageId) => scrollToMessage(convStreamId, messageId)}
        claimFind={() =>
          !hidden && (searchOpen || panel.current?.contains(document.activeElement) === true)
        }
      />
      <MessageTimeline
        scrollerRef={scroller}
        cacheKey={convStreamId}
        items={messages}
        {...list}
        rootId={rootId}
        className="w-full px-4"
        hasOlder={snapshot?.has_older ?? false}
        onLoadOlder={async () => (await loadOlder({ workspaceId, convStreamId })).ok}
        loadLabel={t("settings.chat.group_load_earlier")}
        target={target}
        onQuote={setPendingQuote}
        outboxCount={outbox.length + sent}
        head={head}
        tail={
          <>
            <GroupOutbox
              outbox={outbox}
              last={messages.at(-1) ?? null}
              rightRail="narrow"
              rows={rows}
              onRetryOutbox={retry}
              onDeleteOutbox={discard}
            />
            <PendingAgentRows
              pending={snapshot?.pending ?? []}
              writing={snapshot?.writing ?? []}
              members={members}
              threadRootId={rootId}
            />
          </>
        }
      />
      <GroupConnectorCards
        groupId={groupId}
        groupName={record?.group.name ?? ""}
        workspaceId={workspaceId}
        onOpenFile={rows.onOpenFile}
      />
      <ComposerDock
        compact
        billing={props.billing}
        workspaceId={workspaceId}
        convStreamId={convStreamId}
        surface="thread"
        threadRootId={rootId}
        autoFocus
        draft={draft}
        members={members}
        canMentionAll={record?.group.can?.mention_everyone ?? false}
        pendingReply={pendingReply}
        onConsumePendingReply={() => setPendingReply(null)}
        pendingQuote={pendingQuote}
        onConsumePendingQuote={() => setPendingQuote(null)}
        onJumpToMessage={(messageId) => scrollToMessage(convStreamId, messageId)}
        onOpenFile={rows.onOpenFile}
        stageFilesRef={stageFiles}
        onSent={() => setSent(sent + 1)}
      />
      {isDragOver && <DropHint />}
    </aside>
  );
}
