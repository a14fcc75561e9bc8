// The foot stands below the list of conversations, and takes its place while it loads.

import { Store, UserPlus, UsersRound } from "lucide-react";
import { mergeClassNames } from "../../design/class-names.ts";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * The svg selectors reach direct children only, so an icon wrapped in another element would lose
 * its size and colour.
 */
const navRow =
  "flex h-9 w-full items-center gap-2.5 rounded-lg px-2 text-left [&>svg]:size-4 [&>svg]:text-muted-foreground";
/**
 * Holds shape and text size but no colours, which each button adds for itself. `shrink-0` keeps
 * the pill whole while the text beside it is truncated.
 */
const pill = "flex h-6 shrink-0 items-center gap-1 rounded-full px-2.5 font-medium text-xs";

/**
 * The picture is decoration, and its empty `alt` makes screen readers pass over it.
 */
export function FreePlanCard({ onPurchase }: { readonly onPurchase: () => void }) {
  const { t } = useI18n();
  return (
    <div className="flex h-11 items-center gap-2.5 rounded-lg border bg-card px-2">
      <img src="/avatars/orvane/fold-smile-orange.svg" alt="" width={26} height={26} />
      <span className="min-w-0 grow truncate font-medium">
        {t("settings.billing.promotion_title")}
      </span>
      <button
        type="button"
        onClick={onPurchase}
        className={mergeClassNames(pill, "bg-primary text-primary-foreground hover:opacity-90")}
      >
        {t("settings.billing.purchase_short")}
      </button>
    </div>
  );
}

interface NavRowProps {
  readonly active: boolean;
  readonly onOpen: () => void;
}

/**
 * When the row is inactive, undefined leaves the `aria-current` attribute out altogether.
 */
export function MarketplaceNavRow({ active, onOpen }: NavRowProps) {
  const { t } = useI18n();
  return (
    <button
      type="button"
      aria-current={active ? "page" : undefined}
      onClick={onOpen}
      className={mergeClassNames(navRow, active ? "bg-accent" : "hover:bg-accent/60")}
    >
      <Store /> {t("agent-marketplace.title")}
    </button>
  );
}

interface MembersNavRowProps extends NavRowProps {
  readonly canInvite: boolean;
  readonly onInvite: () => void;
}

/**
 * A button can't contain another button, so the two stand side by side in a div. The background
 * belongs to that div, which makes hover and selection cover the whole row, invitation included.
 * `min-w-0` lets the label shrink and truncate instead of pushing the pill out of a narrow
 * sidebar.
 */
export function MembersNavRow({ active, canInvite, onOpen, onInvite }: MembersNavRowProps) {
  const { t } = useI18n();
  return (
    <div
      className={mergeClassNames(
        "flex items-center rounded-lg pr-1.5",
        active ? "bg-accent" : "hover:bg-accent/60",
      )}
    >
      <button
        type="button"
        aria-current={active ? "page" : undefined}
        onClick={onOpen}
        className={mergeClassNames(navRow, "min-w-0")}
      >
        <UsersRound className="shrink-0" />
        <span className="truncate">{t("settings.chat.nav_members")}</span>
      </button>
      {canInvite && (
        <button
          type="button"
          onClick={onInvite}
          className={mergeClassNames(pill, "border bg-card hover:bg-accent")}
        >
          <UserPlus className="@max-3xs:hidden size-3.5" /> {t("workspace.invite_person")}
        </button>
      )}
    </div>
  );
}

/**
 * Six rows are drawn whatever the real list will hold. The numbers serve as keys only, which is
 * fine for rows that never change their order. The list is hidden from assistive technology
 * because it has nothing to read out.
 */
export function InboxListSkeleton() {
  return (
    <ul aria-hidden="true">
      {[0, 1, 2, 3, 4, 5].map((row) => (
        <li key={row} className="flex items-center gap-2.5 px-2 py-1.5">
          <Skeleton className="size-10 shrink-0 rounded-xl" />
          <div className="flex grow flex-col gap-2">
            <Skeleton className="h-3 w-1/2" />
            <Skeleton className="h-3 w-4/5" />
          </div>
        </li>
      ))}
    </ul>
  );
}
