/*
 * Draws small labels that stay on one line. Badge passes what a span can take on to its element
 * and picks its colours by tone, while RoleBadge has one look and picks its words, translated
 * unless the caller brings its own.
 */
import type { ComponentProps, ReactNode } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { mergeClassNames } from "./class-names.ts";

/**
 * Its keys are the tones that callers may name, as BadgeTone is derived from them.
 */
const tones = {
  neutral: "bg-muted text-muted-foreground",
  stamp: "bg-accent text-muted-foreground",
  primary: "bg-primary text-primary-foreground",
  brand: "bg-brand text-brand-foreground",
  success: "bg-success-soft text-success",
  warning: "bg-warning-soft text-warning",
  danger: "bg-destructive-soft text-destructive",
  alert: "bg-alert-soft text-alert",
  mention: "bg-mention-pill text-white",
} as const;

export type BadgeTone = keyof typeof tones;

interface BadgeProps extends ComponentProps<"span"> {
  readonly tone?: BadgeTone;
}

export function Badge({ tone = "neutral", className, ...props }: BadgeProps) {
  // The spread comes last, so a caller can replace data-slot; className was taken out before, so
  // it is merged and doesn't wipe the rest.
  return (
    <span
      data-slot="badge"
      className={mergeClassNames(
        "inline-flex shrink-0 select-none items-center gap-1 whitespace-nowrap rounded px-1.5 font-medium text-[0.6875rem] tabular-nums leading-4",
        tones[tone],
        className,
      )}
      {...props}
    />
  );
}

/**
 * Keys of the translations, not words to show.
 */
const roleTexts = {
  local: "settings.chat.badge_local",
  cloud: "settings.agents.page_pill_cloud",
  group: "settings.chat.badge_group",
  private: "settings.chat.group_visibility_private",
  person: "workspace.role.member",
  owner: "workspace.role.owner",
  admin: "workspace.role.admin",
  guest: "desktop.identity.guest",
} as const;

interface RoleBadgeProps {
  readonly kind?: keyof typeof roleTexts;
  readonly label?: string;
  readonly children?: ReactNode;
}

/** What somebody or something is in this workspace. */
export function RoleBadge({ kind = "cloud", label, children }: RoleBadgeProps) {
  const { t } = useI18n();
  // Children win over label, and label over kind. An empty label still counts as given, as ??
  // passes over only null and undefined.
  return (
    <span className="inline-flex h-[17px] shrink-0 select-none items-center whitespace-nowrap rounded-full bg-accent px-1.5 font-medium text-[0.6875rem] text-muted-foreground">
      {children ?? label ?? t(roleTexts[kind])}
    </span>
  );
}
