/*
 * Gives conversation panes a common header: a bar that drags the window, and the search and
 * new-window buttons inside it. The bar is a size container named header, and the two exported
 * class strings hide elements by its width, not the window's, so they need to be used within it.
 * Nothing is stored here; callers pass in the search state and the handlers.
 */
import { AppWindow, Search } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { HintedButton, headerButton } from "../../design/icon-button.tsx";
import { ariaKeyShortcuts, platformName, shortcutText } from "../../design/keys.ts";
import { useI18n } from "../../i18n/provider.tsx";

/** There may be room for little more than the name beside an open file. */
export const onlyWithRoom = "@max-xs/header:hidden";
/** What the name itself needs more. */
export const unlessTight = "@max-3xs/header:hidden";

interface HeaderBarProps {
  readonly standaloneWindow: boolean;
  readonly children: ReactNode;
}

/** The window is dragged by it. */
export function HeaderBar({ standaloneWindow, children }: HeaderBarProps) {
  // Links and buttons are taken out of the drag region, since a press on them would otherwise move
  // the window. Another kind of control placed in the bar needs the same exception.
  return (
    <header
      className={mergeClassNames(
        "@container/header flex h-12 shrink-0 select-none items-center gap-1 overflow-hidden border-b px-3 [-webkit-app-region:drag] [&_a]:[-webkit-app-region:no-drag] [&_button]:[-webkit-app-region:no-drag]",
        standaloneWindow && platformName === "macos" && "pl-[84px]",
      )}
    >
      {children}
    </header>
  );
}

export interface HeaderActionsProps {
  readonly searchOpen: boolean;
  readonly onToggleSearch: () => void;
  /**
   * Without it the button for a new window isn't rendered at all.
   */
  readonly onOpenWindow?: (() => void) | undefined;
}

export function ConversationHeaderActions({
  searchOpen,
  onToggleSearch,
  onOpenWindow,
}: HeaderActionsProps) {
  const { t } = useI18n();
  const find = t("desktop.shortcuts.find_in_conversation");
  const openWindow = t("desktop.inbox.open_new_window");
  return (
    <>
      <HintedButton
        label={find}
        shortcut={shortcutText("findInConversation")}
        side="bottom"
        aria-keyshortcuts={ariaKeyShortcuts("findInConversation")}
        aria-pressed={searchOpen}
        onClick={onToggleSearch}
        className={headerButton}
      >
        <Search />
      </HintedButton>
      {onOpenWindow && (
        <HintedButton
          label={openWindow}
          side="bottom"
          onClick={onOpenWindow}
          className={mergeClassNames(headerButton, onlyWithRoom)}
        >
          <AppWindow />
        </HintedButton>
      )}
    </>
  );
}
