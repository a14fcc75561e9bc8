/*
 * Shows how far a message has got: being sent, waiting, or failed. The parts hold no state of the
 * message and act only through the callbacks they are given. Where a callback is missing, its
 * button is missing too, and a failed badge without any callback is a plain sign with a tooltip.
 */
import { Clock } from "lucide-react";
import { useState } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { mergeClassNames } from "./class-names.ts";
import { leavesWhenPressed } from "./focus.ts";
import { Popover, PopoverContent, PopoverTrigger } from "./popover.tsx";
import { TooltipHint } from "./tooltip.tsx";

/**
 * Hidden from screen readers, so whoever uses it must supply the words. The arc is a quarter of
 * the circle: it runs from the top, 8 − 6.5 = 1.5, to the right edge, 8 + 6.5 = 14.5.
 */
export function Spinner({ size }: { readonly size: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 16 16" aria-hidden="true" className="animate-spin">
      <circle
        cx="8"
        cy="8"
        r="6.5"
        fill="none"
        stroke="currentColor"
        strokeWidth="2"
        opacity="0.25"
      />
      <path
        d="M8 1.5A6.5 6.5 0 0 1 14.5 8"
        fill="none"
        stroke="currentColor"
        strokeWidth="2"
        strokeLinecap="round"
      />
    </svg>
  );
}

interface SendingSpinnerProps {
  readonly size?: number;
  readonly label?: string;
  readonly className?: string;
}

/**
 * The label sits on the status element, since the drawing inside has no name of its own.
 */
export function SendingSpinner({ size = 16, label, className }: SendingSpinnerProps) {
  const { t } = useI18n();
  return (
    <span
      role="status"
      aria-label={label ?? t("desktop.message.sending")}
      className={mergeClassNames("inline-flex text-muted-foreground", className)}
    >
      <Spinner size={size} />
    </span>
  );
}

/**
 * onDelete must be passed even when it is undefined, so that a caller can't forget it. Without it
 * only the clock and the text are shown.
 */
interface MessageWaitsProps {
  readonly text: string;
  readonly onDelete: (() => void) | undefined;
}

/** It goes by itself: all that its sender can do is to take it back. */
export function MessageWaits({ text, onDelete }: MessageWaitsProps) {
  const { t } = useI18n();
  return (
    <span className="inline-flex items-center gap-1.5 text-muted-foreground text-xs">
      <Clock className="size-3.5 shrink-0" />
      <span role="status">{text}</span>
      {onDelete && (
        <button
          {...leavesWhenPressed}
          type="button"
          className="underline hover:text-foreground"
          onClick={onDelete}
        >
          {t("settings.threads.action_delete")}
        </button>
      )}
    </span>
  );
}

/**
 * The keys are also the type of the badge's size prop, so a new size needs an entry here and
 * nothing else.
 */
const badgeSizes = { sm: "size-4 text-[0.625rem]", md: "size-4.5 text-[0.6875rem]" };

/**
 * errorMessage is the detail for the eye: the tooltip's content, or a line above the buttons. The
 * accessible name stays the general label in both cases.
 */
interface SendFailedBadgeProps {
  readonly onRetry?: (() => void) | undefined;
  readonly onDelete?: (() => void) | undefined;
  readonly retryLabel?: string;
  readonly deleteLabel?: string;
  readonly errorMessage?: string | undefined;
  readonly size?: keyof typeof badgeSizes;
  readonly className?: string;
}

export function SendFailedBadge({
  onRetry,
  onDelete,
  retryLabel,
  deleteLabel,
  errorMessage,
  size = "md",
  className,
}: SendFailedBadgeProps) {
  const { t } = useI18n();
  // This state stands before the early return below because hooks must run in the same order on
  // every render, and callbacks may come or go between renders.
  const [open, setOpen] = useState(false);
  const label = t("settings.chat.send_failed");
  const look = mergeClassNames(
    "inline-flex shrink-0 items-center justify-center rounded-full bg-destructive font-bold text-background",
    badgeSizes[size],
    className,
  );
  // With nothing to do there is no button either, so that nobody is led to press it.
  if (!onRetry && !onDelete) {
    return (
      <TooltipHint content={errorMessage ?? label}>
        <span role="img" aria-label={label} className={look}>
          !
        </span>
      </TooltipHint>
    );
  }
  // Wraps an action as a click handler. Closing is asked for first, so the popover closes even if
  // the action throws.
  const choose = (action: () => void) => () => {
    setOpen(false);
    action();
  };
  const item = "flex h-8 w-full items-center rounded-md px-2 text-left text-ui hover:bg-accent";
  // The popover is controlled: the trigger and outside presses change it through setOpen, and
  // choose closes it after a pick.
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger aria-label={label} className={look}>
        !
      </PopoverTrigger>
      <PopoverContent
        aria-label={label}
        side="top"
        sideOffset={6}
        className="w-auto min-w-32 max-w-72 gap-0 p-1"
      >
        {errorMessage && (
          <p className="px-2 py-1.5 text-muted-foreground text-xs">{errorMessage}</p>
        )}
        {onRetry && (
          <button {...leavesWhenPressed} type="button" className={item} onClick={choose(onRetry)}>
            {retryLabel ?? t("settings.chat.activity_retry")}
          </button>
        )}
        {onDelete && (
          <button
            {...leavesWhenPressed}
            type="button"
            className={mergeClassNames(item, "text-destructive")}
            onClick={choose(onDelete)}
          >
            {deleteLabel ?? t("settings.threads.action_delete")}
          </button>
        )}
      </PopoverContent>
    </Popover>
  );
}
