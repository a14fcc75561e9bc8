/*
 * Draws a toolbar inside a message row, with a button and its key for what can be done to that
 * message. The parent passes the actions and whether the reaction picker is open; the bar itself
 * keeps only its vertical offset and whether the row holds a control to step into. Both are worked
 * out in a layout effect that finds the row through the nearest ancestor with data-message-id, so
 * the bar has to be rendered inside such an element. Scrolling the list then moves the offset.
 */
import type { ShortcutId } from "@orvane/protocol/shortcuts";
import { CornerDownLeft, MessageSquareText, Quote, Reply } from "lucide-react";
import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { HintedButton } from "../../design/icon-button.tsx";
import { Kbd } from "../../design/kbd.tsx";
import { ariaKeyShortcuts, shortcutText } from "../../design/keys.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { ReactionAddButton } from "../reactions/reaction-button.tsx";
import type { MessageActions } from "./message-actions.ts";

interface MessageKeyBarProps {
  readonly actions: MessageActions;
  /** Takes the keyboard into the message. */
  readonly onEnter: () => void;
  readonly picking: boolean;
  readonly onPickingChange: (picking: boolean) => void;
  readonly listRef: RefObject<HTMLElement | null>;
}

/** Who wrote a message can be pressed in each of them. */
const holdsControls = (row: Element) =>
  [...row.querySelectorAll<HTMLElement>("a[href], button, input, textarea, select, summary")].some(
    (control) =>
      control.tabIndex >= 0 && !control.closest("[data-key-bar], [data-selection-ignore]"),
  );

/**
 * Apart from enter, which the component handles by itself, each action is also a key of
 * MessageActions. Because as const keeps the names literal, indexing actions by them type-checks.
 */
const buttons = [
  {
    action: "enter",
    text: "desktop.shortcuts.message_enter",
    shortcut: "messageEnter",
    Icon: CornerDownLeft,
  },
  { action: "reply", text: "desktop.message.reply", shortcut: "messageReply", Icon: Reply },
  { action: "quote", text: "desktop.message.quote", shortcut: "messageQuote", Icon: Quote },
  {
    action: "thread",
    text: "desktop.message.open_thread",
    shortcut: "messageThread",
    Icon: MessageSquareText,
  },
] as const satisfies readonly {
  readonly action: string;
  readonly text: string;
  readonly shortcut: ShortcutId;
  readonly Icon: unknown;
}[];

/** Stands on the chosen text, as far as there is room above it. */
export function MessageKeyBar({
  actions,
  onEnter,
  picking,
  onPickingChange,
  listRef,
}: MessageKeyBarProps) {
  const { t } = useI18n();
  const bar = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  const [isPressable, setPressable] = useState(false);
  // Runs before the browser paints, so the bar isn't seen at offset 0 first. The height and the
  // row's controls are read here, and not again on later renders with the same ref.
  useLayoutEffect(() => {
    const list = listRef.current;
    const row = bar.current?.closest<HTMLElement>("[data-message-id]");
    if (!list || !row || !bar.current) return undefined;
    setPressable(holdsControls(row));
    const { offsetHeight: height } = bar.current;
    const place = () => {
      const gap = Number.parseFloat(getComputedStyle(row).getPropertyValue("--row-gap")) || 0;
      // With a gap of 8 and a bar 32 high this is 8 + 2 - 32 = -22, so the bar's lower edge lies 2
      // pixels past the gap.
      const wanted = gap + 2 - height;
      // The offset that puts the bar 4 pixels below the list's top edge. For a row that begins 100
      // pixels above that edge it is 104.
      const highest = list.getBoundingClientRect().top + 4 - row.getBoundingClientRect().top;
      setTop(Math.max(wanted, highest));
    };
    place();
    list.addEventListener("scroll", place, { passive: true });
    return () => list.removeEventListener("scroll", place);
  }, [listRef]);
  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label={t("desktop.message.actions")}
      data-key-bar=""
      style={{ top }}
      // Where there is no room above, it lies where the text's lines end.
      className="absolute right-0 right-to-left:right-auto right-to-left:left-11 z-20 flex animate-appear items-center gap-0.5 rounded-lg bg-popover p-0.5 shadow-float ring-1 ring-border"
    >
      {buttons.map(({ action, text, shortcut, Icon }) => {
        // False or undefined when the action isn't possible, and then nothing is rendered for it.
        const run = action === "enter" ? isPressable && onEnter : actions[action];
        return (
          run && (
            <HintedButton
              label={t(text)}
              key={action}
              tabIndex={-1}
              aria-keyshortcuts={ariaKeyShortcuts(shortcut)}
              onClick={run}
              className="flex h-7 items-center gap-1.5 rounded-md px-2 text-muted-foreground hover:bg-accent hover:text-foreground"
            >
              <Icon className="size-4" />
              <Kbd className="@max-sm:hidden">{shortcutText(shortcut)}</Kbd>
            </HintedButton>
          )
        );
      })}
      {actions.react && (
        <span className="flex items-center gap-1 pr-1.5">
          <ReactionAddButton
            onPick={actions.react}
            open={picking}
            onOpenChange={onPickingChange}
            keys={ariaKeyShortcuts("messageReact")}
            finalFocus={listRef}
          />
          <Kbd className="@max-sm:hidden">{shortcutText("messageReact")}</Kbd>
        </span>
      )}
    </div>
  );
}
