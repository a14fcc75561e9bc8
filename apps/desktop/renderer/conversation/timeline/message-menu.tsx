/*
 * Renders the content of a message's context menu from the actions that the message allows. Its
 * entries go through one local helper, which yields nothing when there is no function to run, so
 * the menu shrinks to what is possible. Copying is built here from the message's text, while the
 * wish to react is only passed on to the parent through onReact.
 */
import { AppWindow, Copy, MessageSquareText, Quote, Reply, SmilePlus } from "lucide-react";
import type { ReactNode } from "react";
import { useCopied } from "../../design/copied.ts";
import { shortcutText } from "../../design/keys.ts";
import {
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
} from "../../design/menu.tsx";
import { type PlainRestOf, useI18n } from "../../i18n/provider.tsx";
import { formattedText } from "../../prose/formatted-text.ts";
import type { MessageActions } from "./message-actions.ts";

interface MessageContextMenuProps {
  readonly actions: MessageActions;
  /** Called once the menu is gone. */
  readonly onReact: () => void;
}

export function MessageContextMenu({ actions, onReact }: MessageContextMenuProps) {
  const { t } = useI18n();
  const { reply, quote, thread, threadWindow, react, text, isByAgent } = actions;
  const item = (
    key: PlainRestOf<"desktop.message.">,
    icon: ReactNode,
    run: (() => void) | undefined,
    keys?: string,
  ) =>
    run && (
      <ContextMenuItem onClick={run}>
        {icon} {t(`desktop.message.${key}`)}
        {keys && <ContextMenuShortcut>{keys}</ContextMenuShortcut>}
      </ContextMenuItem>
    );
  const { copy: copyText } = useCopied();
  // An empty text leaves this undefined, which drops the entry. The separator may go with it,
  // since that needs an entry on both of its sides.
  const copy = text ? () => void copyText(formattedText(text, isByAgent)) : undefined;
  return (
    <ContextMenuContent className="w-60" aria-label={t("desktop.message.actions")}>
      {item("reply", <Reply />, reply, shortcutText("messageReply"))}
      {item("quote", <Quote />, quote, shortcutText("messageQuote"))}
      {item("open_thread", <MessageSquareText />, thread, shortcutText("messageThread"))}
      {item("react", <SmilePlus />, react && onReact, shortcutText("messageReact"))}
      {(reply || quote || thread || react) && (copy || threadWindow) && <ContextMenuSeparator />}
      {item("copy", <Copy />, copy, shortcutText("messageCopy"))}
      {item("open_thread_window", <AppWindow />, threadWindow)}
    </ContextMenuContent>
  );
}
