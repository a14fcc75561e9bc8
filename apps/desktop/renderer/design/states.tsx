// What stands where there is nothing to show, and why: a small figure whose eyes tell
// the state, a sentence, and what can be done.

import {
  Check,
  type LucideIcon,
  MessageCircle,
  RotateCw,
  SearchX,
  TriangleAlert,
  Unlink,
  WifiOff,
} from "lucide-react";
import { type ComponentProps, type ReactNode, useId } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { Button } from "./button.tsx";
import { mergeClassNames } from "./class-names.ts";

/**
 * Start and end colour of each figure's fill. The keys also define Mascot, and `as const` keeps
 * every entry a pair, so that taking it apart as `[from, to]` yields two strings.
 */
const gradients = {
  empty: ["#fd994e", "#FD9140"],
  done: ["#86DDB8", "#6FD3A8"],
  offline: ["#C4B0FF", "#B49CFF"],
  failed: ["#C4B0FF", "#B49CFF"],
  gone: ["#8FB2FF", "#7AA2FF"],
} as const;

type Mascot = keyof typeof gradients;

const INK = "#342C40";
/**
 * The outline all figures share, in the 128 by 128 units of the viewBox. The eyes are placed in
 * the same units.
 */
const BODY =
  "M56 20H106Q116 20 116 30V60Q116 70 106 70H92Q82 70 82 80V96Q82 106 72 106H22Q12 106 12 96V64Q12 54 22 54H36Q46 54 46 44V30Q46 20 56 20Z";

/**
 * Two upright eyes, the second 20 units to the right: `bars(50, 50, 22)` draws them at x 50 and
 * 70, both from y 50 down to 72.
 */
const bars = (x: number, y: number, height: number) =>
  [x, x + 20].map((at) => (
    <rect key={at} x={at} y={y} width="7" height={height} rx="3.5" fill={INK} />
  ));
const strokes = (paths: string) => (
  <path
    d={paths}
    fill="none"
    stroke={INK}
    strokeWidth="5.5"
    strokeLinecap="round"
    strokeLinejoin="round"
  />
);

/**
 * A Record over Mascot, so a new gradient without eyes doesn't compile. Coordinates are those
 * before the group is tilted by 10 degrees, which turns body and eyes together. The eyes of `gone`
 * sit in the lower left part of the body, the others further up.
 */
const eyes: Readonly<Record<Mascot, ReactNode>> = {
  empty: bars(50, 50, 22),
  done: strokes("M45 66l7-9 7 9M67 66l7-9 7 9"),
  offline: strokes("M46 62h11M68 62h11"),
  failed: [53, 73].map((x) => <circle key={x} cx={x} cy="62" r="5" fill={INK} />),
  gone: bars(32, 74, 13),
};

interface StateIllustrationProps extends ComponentProps<"svg"> {
  readonly kind: Mascot;
  readonly size?: number;
}

function StateIllustration({ kind, size = 104, ...props }: StateIllustrationProps) {
  // An id counts for the whole document, so two figures of one kind need different ones, or both
  // fills would refer to the first gradient. The colons React may put into its ids are taken out
  // to keep the `url(#…)` reference plain.
  const gradient = `orvane-state-grad-${kind}-${useId().replaceAll(":", "")}`;
  const [from, to] = gradients[kind];
  return (
    <svg width={size} height={size} viewBox="0 0 128 128" aria-hidden="true" {...props}>
      <defs>
        <linearGradient id={gradient} x1="0" y1="0" x2="1" y2="1">
          <stop stopColor={from} />
          <stop offset="1" stopColor={to} />
        </linearGradient>
      </defs>
      <g transform="rotate(-10 64 64)">
        <path d={BODY} fill={`url(#${gradient})`} />
        {eyes[kind]}
      </g>
    </svg>
  );
}

interface Kind {
  readonly mascot: Mascot;
  readonly icon: LucideIcon;
  readonly badge: string;
}

/**
 * `satisfies` checks the entries but keeps their literal keys, from which EmptyState gets its
 * `kind` and the names of its texts. `no_results` borrows the figure of `empty` and differs by
 * icon and badge.
 */
const kinds = {
  empty: { mascot: "empty", icon: MessageCircle, badge: "bg-card text-foreground" },
  done: { mascot: "done", icon: Check, badge: "bg-success-soft text-success" },
  no_results: { mascot: "empty", icon: SearchX, badge: "bg-card text-muted-foreground" },
  offline: { mascot: "offline", icon: WifiOff, badge: "bg-warning-soft text-warning" },
  failed: { mascot: "failed", icon: TriangleAlert, badge: "bg-destructive-soft text-destructive" },
  gone: { mascot: "gone", icon: Unlink, badge: "bg-muted text-muted-foreground" },
} as const satisfies Readonly<Record<string, Kind>>;

interface EmptyStateProps {
  readonly kind: keyof typeof kinds;
  readonly title?: string;
  readonly description?: string;
  readonly retryLabel?: string;
  /**
   * The retry button depends on this: a `retryLabel` alone shows nothing.
   */
  readonly onRetry?: () => void;
  readonly action?: ReactNode;
  readonly compact?: boolean;
  readonly className?: string;
}

export function EmptyState({
  kind,
  title,
  description,
  retryLabel,
  onRetry,
  action,
  compact = false,
  className,
}: EmptyStateProps) {
  const { t } = useI18n();
  const { mascot, icon: Icon, badge } = kinds[kind];
  // Only a description left out falls back to the translation: `offline` reads
  // `desktop.state.offline_hint`. An empty string is kept, and then the paragraph is left out. A
  // new kind needs texts ending in `_hint` and `_title`.
  const hint = description ?? t(`desktop.state.${kind}_hint`);
  return (
    <div
      className={mergeClassNames(
        "flex flex-col items-center justify-center p-6 text-center",
        className,
      )}
    >
      <div className="relative mb-4">
        <StateIllustration kind={mascot} size={compact ? 80 : 104} />
        <span
          className={mergeClassNames(
            "absolute right-0 bottom-0 flex size-7 items-center justify-center rounded-full shadow-thumb ring-2 ring-background",
            badge,
          )}
        >
          <Icon className="size-3.5" aria-hidden="true" />
        </span>
      </div>
      <h2 className="font-semibold text-sm">{title ?? t(`desktop.state.${kind}_title`)}</h2>
      {hint && (
        <p className="mt-1 max-w-[300px] text-pretty text-muted-foreground text-ui">{hint}</p>
      )}
      {(onRetry || action) && (
        <div className="mt-4 flex items-center gap-2">
          {onRetry && (
            <Button size="sm" variant="secondary" onClick={onRetry}>
              <RotateCw /> {retryLabel ?? t("settings.chat.activity_retry")}
            </Button>
          )}
          {action}
        </div>
      )}
    </div>
  );
}
