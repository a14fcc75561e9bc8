// These notices stand above the composer, when the credits of cloud agents run low or have run
// out.

import type { BillingStatus } from "@orvane/protocol/records/workspace";
import { ArrowRight, ChevronDown, TriangleAlert } from "lucide-react";
import { useEffect, useState } from "react";
import {
  creditsBlockReason,
  formatCredits,
  isCreditsBlocked,
  isLowFreeCredit,
  isOwnLimitNear,
  isUnpaid,
  LOW_CREDIT_THRESHOLD,
  readAmount,
} from "../../data/billing.ts";
import { usePricingPageOpener } from "../../data/pricing.ts";
import { readStoredFlag, removeStored, writeStoredFlag } from "../../data/stored.ts";
import { AppLogo } from "../../design/app-logo.tsx";
import { Button } from "../../design/button.tsx";
import { IconButton } from "../../design/icon-button.tsx";
import type { TextKey } from "../../i18n/catalogs/en.ts";
import { type PlainRestOf, useI18n } from "../../i18n/provider.tsx";

/**
 * The hint keys of the catalog without their "settings.threads." prefix. Since quotaCase builds
 * its hints from parts, a combination that has no text in the catalog fails to compile.
 */
type QuotaHint =
  Extract<
    TextKey,
    `settings.threads.${"credits" | "member"}_${string}_hint`
  > extends `settings.threads.${infer Rest}`
    ? Rest
    : never;

interface QuotaCase {
  readonly title: PlainRestOf<"settings.threads.">;
  readonly hint: QuotaHint;
  /**
   * Left out where there is nothing to do but wait, as while credits renew.
   */
  readonly button?: PlainRestOf<"settings.threads.">;
  /** Where the pricing page opens. */
  readonly source?: string;
  /**
   * The anchor on the pricing page, such as "#purchase-options".
   */
  readonly place?: string;
}

/**
 * The order of the checks decides. A limit on the member comes first, then a renewal in progress,
 * then the way to recover. With recovery "plan" the hint is credits_depleted_plan_hint, and the
 * button is credits_depleted_upgrade for those who may manage billing, else
 * credits_depleted_view_billing.
 */
function quotaCase(status: BillingStatus): QuotaCase {
  const reason = creditsBlockReason(status);
  if (reason === "member_paused" || reason === "member_limit") {
    return {
      title: `${reason}_title`,
      hint: `${reason}_hint`,
      button: "member_limit_view",
      source: "member_limit",
    };
  }
  if (status.renewing) return { title: "credits_renewing_title", hint: "credits_renewing_hint" };
  // A recovery that is missing or not in the table gives undefined, and the tier case steps in.
  // The const assertions keep the literal words, from which the text keys below are typed.
  const [kind, action, place] =
    {
      payment_method: ["payment", "update_payment", "#payment-status"] as const,
      plan: ["plan", "upgrade", "#purchase-options"] as const,
    }[status.recovery ?? ""] ?? (["tier", "increase", "#purchase-options"] as const);
  return {
    title: "credits_depleted_title",
    hint: `credits_depleted_${kind}_hint`,
    button: `credits_depleted_${status.can?.manage_billing ? action : "view_billing"}`,
    source: "credits_depleted",
    place,
  };
}

function CreditsQuotaHint({ status }: { readonly status: BillingStatus }) {
  const { t, formatDateTime } = useI18n();
  const openPricing = usePricingPageOpener();
  const { title, hint, button, source = "", place } = quotaCase(status);
  const resetsAt = status.member_limit?.resets_at;
  // Stays empty when the member's limit has no time at which it resets.
  const date = resetsAt ? formatDateTime(resetsAt, { dateStyle: "medium" }) : "";
  // An alert, so that screen readers say it when it appears. The button is left out for an unpaid
  // status even if the case has one.
  return (
    <div
      role="alert"
      className="flex gap-3 rounded-xl border-warning border-l-3 bg-warning-soft px-4 py-3"
    >
      <TriangleAlert className="mt-0.5 size-4 shrink-0 text-warning" />
      <div className="min-w-0 grow">
        <div className="font-medium">{t(`settings.threads.${title}`)}</div>
        <p className="mt-0.5 text-muted-foreground">{t(`settings.threads.${hint}`, { date })}</p>
      </div>
      {button && !isUnpaid(status) && (
        <Button
          size="sm"
          variant="outline"
          className="self-center"
          onClick={() => openPricing(source, place)}
        >
          {t(`settings.threads.${button}`)} <ArrowRight />
        </Button>
      )}
    </div>
  );
}

interface LowCreditsProps {
  readonly status: BillingStatus;
  readonly workspaceId: string;
}

/**
 * From the gravest case down: blocked credits give the full alert, no shortage gives nothing, and
 * a shortage gives the reminder, in full or collapsed. The hooks come before these returns because
 * React needs them in each render.
 */
export function LowCreditsReminder({ status, workspaceId }: LowCreditsProps) {
  const { t, locale, formatNumber } = useI18n();
  const openPricing = usePricingPageOpener();
  // Kept per workspace, so collapsing the reminder in one leaves the others as they are.
  const key = `orvane.credits-reminder.collapsed:${workspaceId}`;
  const [collapsed, setCollapsed] = useState(() => readStoredFlag(key));
  const isOwn = isOwnLimitNear(status);
  // Near their own limit, a member sees what is left of that limit. If that isn't given, the
  // workspace's balance is used.
  const amount = (isOwn && status.member_limit?.left) || status.balance;
  const balance = readAmount(amount);
  // True once the shortage has passed: no own limit is near, and billing is off, the plan isn't
  // "free" or the balance is above the threshold.
  const isOver =
    !isOwn && (!status.enabled || status.plan !== "free" || balance > LOW_CREDIT_THRESHOLD);
  useEffect(() => {
    // Forgets the collapsing when the shortage is over, both in storage and in state, so the next
    // shortage is shown in full again.
    if (!isOver) return;
    removeStored(key);
    setCollapsed(false);
  }, [isOver, key]);
  if (isCreditsBlocked(status)) return <CreditsQuotaHint status={status} />;
  if (!isOwn && !isLowFreeCredit(status)) return null;
  const topUp = () => openPricing("low_credits", "#purchase-options");
  const topUpLabel = t("settings.threads.credits_low_top_up");
  // Near an own limit no topping up is offered, so there is no small button to collapse to and the
  // notice goes altogether.
  if (collapsed && isOwn) return null;
  if (collapsed) {
    return (
      <button
        type="button"
        onClick={topUp}
        className="flex h-9 items-center gap-2 self-end rounded-full bg-warning-soft pr-3 pl-1 font-medium text-warning"
      >
        <img src="/avatars/orvane/tee-smile-cyan.svg" alt="" width={28} height={28} />
        {topUpLabel} <ArrowRight className="size-4" />
      </button>
    );
  }
  // An amount of 999_999n reads "<1" rather than a rounded zero; from 1_000_000n on formatCredits
  // writes it.
  const shown = balance < 1_000_000n ? `<${formatNumber(1)}` : formatCredits(amount, locale);
  const collapseLabel = t("settings.threads.credits_low_collapse");
  return (
    <div className="flex items-center gap-3 rounded-xl bg-warning-soft px-3 py-2">
      <span className="max-sm:hidden">
        <AppLogo size={28} />
      </span>
      <div className="min-w-0 grow">
        <div className="truncate font-medium">
          {t(`settings.threads.${isOwn ? "member_limit_near" : "credits_low"}_title`)}
        </div>
        <div className="text-muted-foreground text-xs">
          {t("settings.threads.credits_low_remaining", { balance: shown })}
        </div>
      </div>
      {!isOwn && (
        <Button size="sm" onClick={topUp}>
          {topUpLabel}
        </Button>
      )}
      <IconButton
        label={collapseLabel}
        title={collapseLabel}
        onClick={() => {
          // The stored flag is read at the next mount, the state changes what is shown now; each
          // needs the other.
          writeStoredFlag(key, true);
          setCollapsed(true);
        }}
      >
        <ChevronDown />
      </IconButton>
    </div>
  );
}
