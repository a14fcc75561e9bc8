/*
 * Draws a strip with an icon, a text and, when asked for, an action and a close button. The tone
 * chooses both the classes and the icon. Pressing a button only calls back, so the owner must take
 * the banner away itself.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from "lucide-react";
import type { ReactNode } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { Button } from "./button.tsx";
import { mergeClassNames } from "./class-names.ts";
import { IconButton } from "./icon-button.tsx";

/**
 * In neutral and info only the icon is coloured, as a direct svg child; the other tones colour the
 * text too, which the close button takes over by text-current and the action button doesn't.
 */
const tones = {
  neutral: "bg-sidebar [&>svg]:text-muted-foreground",
  info: "bg-muted [&>svg]:text-mention",
  success: "border-success/20 bg-success-soft text-success",
  warning: "border-warning/20 bg-warning-soft text-warning",
  alert: "border-alert/20 bg-alert-soft text-alert",
  danger: "border-destructive/20 bg-destructive-soft text-destructive",
} as const;

const icons = {
  neutral: Info,
  info: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  alert: CircleAlert,
  danger: CircleAlert,
} as const;

export type BannerTone = keyof typeof tones;

function BannerToneIcon({ tone }: { readonly tone: BannerTone }) {
  const Icon = icons[tone];
  return <Icon className="size-4 shrink-0" aria-hidden="true" />;
}

interface InlineBannerProps {
  readonly tone?: BannerTone;
  readonly icon?: ReactNode;
  readonly children: ReactNode;
  /**
   * Without it, or when it is empty, no action button shows, even if onAction is given.
   */
  readonly actionLabel?: string;
  readonly onAction?: () => void;
  readonly onDismiss?: () => void;
  readonly compact?: boolean;
  readonly className?: string;
}

export function InlineBanner({
  tone = "neutral",
  icon,
  children,
  actionLabel,
  onAction,
  onDismiss,
  compact = false,
  className,
}: InlineBannerProps) {
  const { t } = useI18n();
  // As a status, it is read out politely, without cutting off what a screen reader is saying.
  return (
    <div
      role="status"
      className={mergeClassNames(
        "flex min-h-11 shrink-0 items-center gap-2.5 border-b px-4 py-1.5",
        !compact && "lg:min-h-12",
        tones[tone],
        className,
      )}
    >
      {icon ?? <BannerToneIcon tone={tone} />}
      <span className="wrap-anywhere min-w-0 grow">{children}</span>
      {actionLabel && (
        <Button size="sm" variant="outline" className="text-foreground" onClick={onAction}>
          {actionLabel}
        </Button>
      )}
      {onDismiss && (
        <IconButton
          className="text-current"
          label={t("common.components.close")}
          onClick={onDismiss}
        >
          <X />
        </IconButton>
      )}
    </div>
  );
}
