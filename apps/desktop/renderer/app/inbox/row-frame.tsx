// What the rows of all conversations share.

import { BellOff, Pin } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import type { RowStatus } from "../../data/inbox-rows.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { SendFailedBadge } from "../../design/message-status.tsx";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";

interface SidebarRowButtonProps extends ComponentProps<"button"> {
  readonly active: boolean;
  readonly onOpen: () => void;
}

/**
 * The caller's props are spread before `aria-current`, `onClick` and `className`, so these cannot
 * be replaced from outside; `type` stands before the spread and can be. Further classes are merged
 * in last.
 */
export function SidebarRowButton({
  active,
  onOpen,
  onClick,
  className,
  ...props
}: SidebarRowButtonProps) {
  return (
    <button
      type="button"
      {...props}
      aria-current={active ? "page" : undefined}
      onClick={(event) => {
        // The caller's handler runs first and cannot hold back the opening: `onOpen` is called
        // whatever that handler does with the event.
        onClick?.(event);
        onOpen();
      }}
      className={mergeClassNames(
        "flex w-full items-center gap-2.5 rounded-lg px-2 py-1.5 text-left -outline-offset-2",
        active ? "bg-accent" : "hover:bg-accent/60",
        className,
      )}
    />
  );
}

interface RowTextProps {
  readonly title: string;
  readonly badge?: ReactNode;
  readonly time: string;
  readonly unread: boolean;
  /**
   * Wins over `unread` for the title: a muted title is grey and does not turn semibold.
   */
  readonly mutedTitle?: boolean;
  /**
   * Its text takes the place of the preview. An empty text leaves the preview standing, while the
   * kind still adds its sign: a failure badge for "unsent", a prefix for "draft".
   */
  readonly status?: RowStatus | null;
  readonly preview: ReactNode;
  readonly indicators?: ReactNode;
}

/**
 * Two lines of text beside the avatar. Title and preview are the parts that truncate; the time
 * keeps its width and is pushed to the right edge, and the indicators follow the preview. Both
 * text columns need `min-w-0`, since a flex item otherwise refuses to become narrower than its
 * content and nothing would be cut off.
 */
export function RowText({
  title,
  badge,
  time,
  unread,
  mutedTitle = false,
  status,
  preview,
  indicators,
}: RowTextProps) {
  const { t } = useI18n();
  return (
    <span className="flex min-w-0 grow flex-col gap-0.5">
      <span className="flex items-center gap-1.5">
        <span
          className={mergeClassNames(
            "truncate font-medium",
            mutedTitle ? "text-muted-foreground" : unread && "font-semibold",
          )}
        >
          {title}
        </span>
        {badge}
        <time
          className={mergeClassNames(
            "ml-auto shrink-0 text-xs tabular-nums",
            unread ? "text-primary" : "text-faint-foreground",
          )}
        >
          {time}
        </time>
      </span>
      <span
        className={mergeClassNames(
          "flex items-center gap-1.5 text-xs",
          unread ? "text-foreground" : "text-muted-foreground",
        )}
      >
        {status?.kind === "unsent" && <SendFailedBadge size="sm" className="size-3.5" />}
        <span dir="auto" className="min-w-0 grow truncate">
          {status?.kind === "draft" && (
            <b className="font-semibold">{t("desktop.inbox.draft_prefix")}</b>
          )}
          {status?.text || preview}
        </span>
        {indicators}
      </span>
    </span>
  );
}

interface RowMarksProps {
  readonly pinned: boolean;
  readonly muted: boolean;
  readonly unread: boolean;
  /**
   * Makes only the unread mark smaller; the two icons keep their size.
   */
  readonly compact?: boolean;
}

/**
 * Muting does not hide the unread mark, it only takes its colour away, so a muted conversation
 * with news shows both a grey mark and the bell.
 */
export function RowMarks({ pinned, muted, unread, compact = false }: RowMarksProps) {
  const { t } = useI18n();
  // Null rather than an empty span, because an empty flex item would still take up a gap beside
  // the preview.
  if (!pinned && !muted && !unread) return null;
  return (
    <span className="flex shrink-0 items-center gap-1 text-faint-foreground">
      {unread && (
        <span
          role="img"
          data-solid=""
          aria-label={t("settings.chat.unread")}
          className={mergeClassNames(
            "-skew-x-12 rounded-[2px]",
            compact ? "h-3 w-[7px]" : "h-3.5 w-2",
            muted ? "bg-faint-foreground" : "bg-primary",
          )}
        />
      )}
      {muted && (
        <Mark label={t("settings.chat.muted")}>
          <BellOff className="size-3" />
        </Mark>
      )}
      {pinned && (
        <Mark label={t("settings.chat.pinned")}>
          <Pin className="size-3 rotate-45" />
        </Mark>
      )}
    </span>
  );
}

/**
 * The label is given twice: as a tooltip for the pointer, and as the name of an image for screen
 * readers, which would get no words from the icon alone.
 */
function Mark({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <TooltipHint content={label}>
      <span role="img" aria-label={label}>
        {children}
      </span>
    </TooltipHint>
  );
}
