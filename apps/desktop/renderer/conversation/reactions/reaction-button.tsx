/*
 * Opens a popover that starts as a row of quick reactions and can switch to the full picker in
 * place. A pick from either goes through one function, which closes the popover and then reports
 * the emoji with the place it came from. Whether it is open may be governed by the parent or by
 * the button's own state.
 */
import { Ellipsis, SmilePlus } from "lucide-react";
import { type ComponentProps, type ReactNode, useState } from "react";
import { moveByArrows } from "../../design/arrow-keys.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { hoverButton } from "../../design/icon-button.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../design/popover.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { QUICK_REACTIONS } from "./emoji-data.ts";
import { EmojiPicker } from "./emoji-picker.tsx";

/**
 * Where a pick was made: "bar" is the quick row, "panel" the full picker, and "chip" a reaction
 * already on the message, which the chips report themselves.
 */
export type ReactionSource = "chip" | "bar" | "panel";

interface ReactionAddButtonProps {
  readonly onPick: (emoji: string, source: ReactionSource) => void;
  readonly className?: string;
  /**
   * When given, this wins over the button's own state, so the parent must follow onOpenChange for
   * the popover to open and close.
   */
  readonly open?: boolean;
  readonly onOpenChange?: (open: boolean) => void;
  readonly children?: ReactNode;
  readonly keys?: string;
  readonly finalFocus?: ComponentProps<typeof PopoverContent>["finalFocus"];
}

export function ReactionAddButton({
  onPick,
  className,
  open,
  onOpenChange,
  children,
  keys,
  finalFocus,
}: ReactionAddButtonProps) {
  const { t } = useI18n();
  const [ownOpen, setOwnOpen] = useState(false);
  // Besides the content this switches the arrow handling: the quick row needs moveByArrows, while
  // the full picker handles the arrows itself and must not have them handled twice.
  const [full, setFull] = useState(false);
  const label = t("settings.chat.reaction_add");
  const change = (next: boolean) => {
    // Goes back to the quick row on closing, so that the next opening doesn't start in the full
    // picker.
    if (!next) setFull(false);
    setOwnOpen(next);
    onOpenChange?.(next);
  };
  const pick = (emoji: string, source: ReactionSource) => {
    // Closing comes first, so the parent hears onOpenChange(false) before it hears of the pick.
    change(false);
    onPick(emoji, source);
  };
  return (
    <Popover open={open ?? ownOpen} onOpenChange={change}>
      <PopoverTrigger
        aria-label={label}
        title={label}
        aria-keyshortcuts={keys}
        className={mergeClassNames(hoverButton, className)}
      >
        {children ?? <SmilePlus />}
      </PopoverTrigger>
      <PopoverContent
        aria-label={label}
        side="top"
        align="start"
        className={full ? "w-80" : "w-auto flex-row gap-0 p-1"}
        onKeyDown={full ? undefined : moveByArrows}
        {...(finalFocus && { finalFocus })}
      >
        {full ? (
          <EmojiPicker value="" focusSearch onPick={(emoji) => pick(emoji, "panel")} />
        ) : (
          <>
            {QUICK_REACTIONS.map((emoji) => (
              <button
                key={emoji}
                type="button"
                onClick={() => pick(emoji, "bar")}
                className="flex size-8 items-center justify-center rounded-md text-lg hover:bg-accent"
              >
                {emoji}
              </button>
            ))}
            <button
              type="button"
              aria-label={t("settings.chat.reaction_more")}
              title={t("settings.chat.reaction_more")}
              onClick={() => setFull(true)}
              className="flex size-8 items-center justify-center rounded-md text-muted-foreground hover:bg-accent"
            >
              <Ellipsis className="size-4" />
            </button>
          </>
        )}
      </PopoverContent>
    </Popover>
  );
}
