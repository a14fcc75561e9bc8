/*
 * Draws a small icon for the kind of a conversation, with the same translated label as its tooltip
 * and its accessible name.
 */
import { Lock, Monitor, UserRound, UsersRound } from "lucide-react";
import { useI18n } from "../i18n/provider.tsx";
import { TooltipHint } from "./tooltip.tsx";

/**
 * Give visibility only with "group": the label then speaks of a group whatever kind is, while the
 * icon goes by kind alone.
 */
interface ConversationKindBadgeProps {
  readonly kind: "local" | "human" | "group";
  readonly visibility?: "public" | "private" | undefined;
}

export function ConversationKindBadge({ kind, visibility }: ConversationKindBadgeProps) {
  const { t } = useI18n();
  const label = visibility
    ? `${t("settings.chat.badge_group")} · ${t(`settings.chat.group_visibility_${visibility}`)}`
    : t(`settings.chat.badge_${kind}`);
  // A private group gets a lock beside this icon, a public one does not.
  const Icon = kind === "group" ? UsersRound : kind === "local" ? Monitor : UserRound;
  return (
    <TooltipHint content={label}>
      <span
        role="img"
        aria-label={label}
        className="inline-flex h-4.5 min-w-4.5 shrink-0 items-center justify-center gap-0.5 rounded bg-muted px-0.5 text-muted-foreground"
      >
        <Icon className={visibility ? "size-3.5" : "size-3"} />
        {visibility === "private" && <Lock className="size-2.5" />}
      </span>
    </TooltipHint>
  );
}
