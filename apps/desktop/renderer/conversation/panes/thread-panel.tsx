// The replies to one message of a group, beside it.

import type { GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { GroupMessage } from "@orvane/protocol/records/messages";
import type { BillingStatus } from "@orvane/protocol/records/workspace";
import { X } from "lucide-react";
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { GroupConnectorCards } from "../../cards/connectors/group-cards.tsx";
import { useCoreQuery } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { leaveBy } from "../../design/focus.ts";
import { headerButton } from "../../design/icon-button.tsx";
import { isFreeEscape } from "../../design/panel-escape.ts";
import { usePanelResize } from "../../design/panel-resize.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useOutbox } from "../composer/outgoing.ts";
import { onlyBeside, takesAll } from "../panel-room.ts";
import { emptyGroup, GroupMessageList } from "../rows/group-list.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import { ConversationSurface, useConversationSurface } from "./conversation-surface.tsx";
import { ConversationHeaderActions } from "./headers.tsx";

/**
 * `groupId` and `rootId` name the thread together. `record` may be null: then there are no
 * members, the group's name is empty and mentioning everyone is off.
 */
interface ThreadPanelProps {
  readonly workspaceId: string;
  readonly groupId: string;
  readonly rootId: string;
  /** The first message, when the group has it already. */
  readonly seedRoot: GroupMessage | null;
  readonly record: GroupMeta | null;
  readonly billing: BillingStatus | undefined;
  readonly standaloneWindow: boolean;
  /** A file lies over the thread. */
  readonly hidden: boolean;
  readonly onClose: () => void;
}

export function ThreadPanel(props: ThreadPanelProps) {
  const { workspaceId, groupId, rootId, seedRoot, record, standaloneWindow, hidden, onClose } =
    props;
  const { t } = useI18n();
  const { setRightPanelWidth, scrollToMessage, isJustSelected } = useWorkbenchActions();
  // Group "g1" and root "m1" give "thread:g1:m1". The query, the outbox and the surface all take
  // this one id, so they speak of the same thread.
  const convStreamId = `thread:${groupId}:${rootId}`;
  const { data } = useCoreQuery<"conv.open", GroupSnapshot>([`conv:${convStreamId}`], "conv.open", {
    workspaceId,
    convStreamId,
  });
  const outbox = useOutbox({ workspaceId, convStreamId }, data);
  // Until the query has answered, `emptyGroup` supplies the fields, so the code below needs no
  // case for missing data. The memo hands the list the same object until the data or the outbox
  // changes.
  const state = useMemo(() => ({ ...(data ?? emptyGroup), outbox }), [data, outbox]);
  // In a thread's snapshot `meta` is the root message. The seed fills in until it arrives, so the
  // first message can be seen at once.
  const root = (data?.meta as GroupMessage | null | undefined) ?? seedRoot;
  // Root r with replies a and b gives [r, a, b]; without a root only the replies are left. The
  // surface gets this joined list, while the message list below takes the replies in `state` and
  // the root apart, through `thread`.
  const shown = useMemo(
    () => (root ? [root, ...state.messages] : state.messages),
    [root, state.messages],
  );
  const surface = useConversationSurface({
    workspaceId,
    convStreamId,
    standaloneWindow,
    messages: shown,
    outbox: state.outbox,
    hasOlder: state.has_older,
    newer: state.newer,
  });
  const { searchOpen } = surface.search;
  const members = record?.members ?? [];
  const panel = useRef<HTMLElement>(null);
  // The upper limit is 60% of the window, but at most 720 and at least 320: a window of 1000 gives
  // 600, one of 1600 gives 720, and one of 400 would give 240 and is raised to 320. So the maximum
  // does not fall below the minimum.
  const { width, separatorProps } = usePanelResize({
    storageKey: "orvane.chat.thread-width",
    initial: 420,
    min: 320,
    max: Math.max(320, Math.min(720, Math.floor(innerWidth * 0.6))),
    edge: "left",
  });
  // While hidden, the panel leaves the shared width alone. `hidden` is among the dependencies so
  // that it reports its own width again as soon as it shows.
  useEffect(() => {
    if (!hidden) setRightPanelWidth(width);
  }, [hidden, width, setRightPanelWidth]);
  // One that comes back with its group leaves the focus to it, if that is in sight.
  const [takesFocus, setTakesFocus] = useState(() => !isJustSelected(`group:${groupId}`));
  // Looks at the element before the panel, which can only be done once both are in the document.
  // If there is none or it cannot be seen, the focus has nowhere else to go and the thread takes
  // it. A layout effect settles this before the first paint, and only on mount.
  useLayoutEffect(() => {
    if (!panel.current?.previousElementSibling?.checkVisibility()) setTakesFocus(true);
  }, []);
  // Keys from everything inside the panel bubble up to here. While the search is open Escape does
  // not close the thread, nor does it when `isFreeEscape` refuses the key.
  const onKeyDown = (event: KeyboardEvent) => {
    if (searchOpen || !isFreeEscape(event)) return;
    event.preventDefault();
    leaveBy(onClose);
  };
  // A hidden panel stays mounted, so its state and hooks live on. The inline `display` is left out
  // then, because an inline style takes precedence over the browser's own rule for `hidden`.
  // `claimFind` also refuses while hidden; otherwise it claims the shortcut when its search is
  // open or the focus is inside, which `tabIndex` allows for the panel itself too.
  return (
    <aside
      ref={panel}
      data-thread-panel=""
      aria-label={t("settings.chat.group_thread")}
      tabIndex={-1}
      hidden={hidden}
      onKeyDown={onKeyDown}
      style={hidden ? {} : { width, display: "flex" }}
      className={`relative max-w-[60%] shrink-0 border-l outline-none ${takesAll}`}
    >
      <div
        {...separatorProps}
        title={t("settings.chat.aria_resize_thread")}
        className={`absolute inset-y-0 -left-1 z-10 w-2 cursor-col-resize touch-none ${onlyBeside}`}
      />
      <ConversationSurface
        frame={surface.frame}
        name={t("settings.chat.group_thread")}
        claimFind={() =>
          !hidden && (searchOpen || panel.current?.contains(document.activeElement) === true)
        }
        header={
          <header className="flex h-12 shrink-0 items-center gap-1 border-b px-3 [-webkit-app-region:drag] [&_button]:[-webkit-app-region:no-drag]">
            <button
              type="button"
              onClick={() => scrollToMessage(`group:${groupId}`, rootId)}
              className="mr-auto rounded-md px-1.5 py-1 font-semibold hover:bg-accent"
            >
              {t("settings.chat.group_thread")}
            </button>
            <ConversationHeaderActions {...surface.search} />
            <button
              type="button"
              aria-label={t("settings.chat.aria_close")}
              onClick={(click) => leaveBy(onClose, click)}
              className={headerButton}
            >
              <X />
            </button>
          </header>
        }
      >
        <GroupMessageList
          {...surface.timeline}
          state={state}
          members={members}
          delivery={surface.delivery}
          onReply={surface.reply}
          onQuote={surface.quote}
          thread={{ rootId, root }}
        />
        {!hidden && (
          <GroupConnectorCards
            groupId={groupId}
            groupName={record?.group.name ?? ""}
            workspaceId={workspaceId}
            onOpenFile={surface.delivery.rows.onOpenFile}
          />
        )}
        <ComposerDock
          {...surface.composer}
          compact
          billing={props.billing}
          surface="thread"
          threadRootId={rootId}
          autoFocus={takesFocus}
          members={members}
          canMentionAll={record?.group.can.mention_everyone ?? false}
        />
      </ConversationSurface>
    </aside>
  );
}
