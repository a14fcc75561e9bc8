import { CircleCheck, Info, TriangleAlert, X } from "lucide-react";
import type { ReactNode } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { Button } from "./button.tsx";
import { mergeClassNames } from "./class-names.ts";

const tones = {
  neutral: "bg-muted text-foreground",
  success: "bg-success-soft text-success",
  warning: "bg-warning-soft text-warning",
  alert: "bg-warning-soft text-warning",
  danger: "bg-destructive-soft text-destructive",
} as const;

export type BannerTone = keyof typeof tones;

export function BannerToneIcon({ tone }: { readonly tone: BannerTone }) {
  const Icon = tone === "success" ? CircleCheck : tone === "neutral" ? Info : TriangleAlert;
  return <Icon className="size-4 shrink-0" aria-hidden="true" />;
}

interface InlineBannerProps {
  readonly tone?: BannerTone;
  readonly icon?: ReactNode;
  readonly children: ReactNode;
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
  return (
    <div
      role="status"
      className={mergeClassNames(
        "flex h-11 shrink-0 items-center gap-2.5 px-4",
        !compact && "lg:h-12",
        tones[tone],
        className,
      )}
    >
      {icon ?? <BannerToneIcon tone={tone} />}
      <span className="min-w-0 grow truncate">{children}</span>
      {actionLabel && (
        <Button size="sm" variant="outline" onClick={onAction}>
          {actionLabel}
        </Button>
      )}
      {onDismiss && (
        <Button
          size="icon-sm"
          variant="ghost"
          aria-label={t("common.components.close")}
          onClick={onDismiss}
        >
          <X />
        </Button>
      )}
    </div>
  );
}
