/*
 * Draws what stands between or above the messages of a list: a day's line, a notice that a message
 * is being fetched, and the button down to the latest. None of them keeps state; what changes in
 * them comes through props and translations.
 */
import { ArrowDown } from "lucide-react";
import { leavesWhenPressed } from "../../design/focus.ts";
import { Spinner } from "../../design/message-status.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export function DayDivider({ label }: { readonly label: string }) {
  return (
    <div
      aria-hidden="true"
      className="flex items-center justify-center gap-3 pt-6 pb-3 text-faint-foreground text-xs"
    >
      <span className="h-px w-8 bg-border" />
      {label}
      <span className="h-px w-8 bg-border" />
    </div>
  );
}

/** Most messages are there before anybody could read it. */
export function GoingToMessage() {
  const { t } = useI18n();
  // During the delay, the backwards fill holds the first frame of the animation.
  return (
    <div
      role="status"
      className="absolute inset-x-0 top-3 flex animate-appear justify-center [animation-delay:300ms] [animation-fill-mode:backwards]"
    >
      <span className="flex h-8 items-center gap-2 rounded-full bg-popover px-3 text-ui shadow-float ring-1 ring-border">
        <Spinner size={14} /> {t("desktop.message.going")}
      </span>
    </div>
  );
}

interface JumpToLatestProps {
  readonly unreadCount?: number;
  readonly onClick: () => void;
}

export function JumpToLatestButton({ unreadCount = 0, onClick }: JumpToLatestProps) {
  const { t } = useI18n();
  const label = t("settings.threads.jump_latest");
  // False when nothing is unread, so the plain label shows. With 3 unread, the button shows only
  // their text, while its `aria-label` joins both.
  const news = unreadCount > 0 && t("settings.chat.activity_new_messages", { count: unreadCount });
  return (
    <button
      {...leavesWhenPressed}
      type="button"
      aria-label={news ? `${news}, ${label}` : label}
      onClick={onClick}
      className="pointer-events-auto flex h-8 animate-appear items-center gap-1.5 rounded-full bg-popover px-3 font-medium text-ui shadow-float ring-1 ring-border hover:bg-accent"
    >
      <ArrowDown className="size-4" />
      {news || <span className="short:hidden">{label}</span>}
    </button>
  );
}
