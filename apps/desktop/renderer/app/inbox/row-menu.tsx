// The right-click menu of the rows. One for the whole list: a menu of its own for each
// of thousands of rows would cost more than the rows.

import { inboxRowKey } from "@orvane/protocol/list-news";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import { AppWindow, Bell, BellOff, Pin, PinOff } from "lucide-react";
import { type MouseEvent, type ReactNode, useState } from "react";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from "../../design/menu.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** The same for all rows, and for as long as the list stands. */
export interface RowActions {
  readonly open: (row: InboxRow) => void;
  readonly togglePinned: (row: InboxRow) => void;
  readonly toggleMuted: (row: InboxRow) => void;
  readonly openWindow: (row: InboxRow) => void;
}

interface ConversationRowMenuProps {
  readonly rows: readonly InboxRow[];
  readonly actions: RowActions;
  /** The list, whose rows carry their key as `data-row-key`. */
  readonly children: ReactNode;
}

export function ConversationRowMenu({ rows, actions, children }: ConversationRowMenuProps) {
  const { t } = useI18n();
  const [rowKey, setRowKey] = useState<string>();
  const row = rowKey === undefined ? undefined : rows.find((one) => inboxRowKey(one) === rowKey);
  const chooseRow = (event: MouseEvent) => {
    const key = (event.target as Element).closest<HTMLElement>("[data-row-key]")?.dataset.rowKey;
    setRowKey(key);
    // A menu that is opened between the rows would be about nothing.
    if (key === undefined) event.stopPropagation();
  };
  return (
    <ContextMenu>
      <ContextMenuTrigger onContextMenuCapture={chooseRow}>{children}</ContextMenuTrigger>
      {row && (
        <ContextMenuContent className="w-52" aria-label={t("settings.chat.conversation_actions")}>
          <ContextMenuItem onClick={() => actions.togglePinned(row)}>
            {row.pinned ? <PinOff /> : <Pin />}
            {t(row.pinned ? "settings.chat.unpin_conversation" : "settings.chat.pin_conversation")}
          </ContextMenuItem>
          <ContextMenuItem onClick={() => actions.toggleMuted(row)}>
            {row.muted ? <Bell /> : <BellOff />}
            {t(row.muted ? "settings.chat.unmute_conversation" : "settings.chat.mute_conversation")}
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem onClick={() => actions.openWindow(row)}>
            <AppWindow /> {t("desktop.inbox.open_new_window")}
          </ContextMenuItem>
        </ContextMenuContent>
      )}
    </ContextMenu>
  );
}
