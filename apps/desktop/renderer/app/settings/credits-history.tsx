// Where the workspace's credits came from, and who spent them on what.

import type { BillingMemberRow, LedgerFilter, LedgerPage } from "@orvane/protocol/records/billing";
import { Building2, LockKeyhole } from "lucide-react";
import { useState } from "react";
import { formatCredits, isUnpaid, readAmount } from "../../data/billing.ts";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useListPages } from "../../data/list-pages.ts";
import { useModelsQuery } from "../../data/models.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useBillingStatus } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { SegmentedControl } from "../../design/segmented-control.tsx";
import { PageHeader } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { isLimitReached } from "./credit-limit.tsx";
import { LEDGER_FILTERS } from "./ledger.ts";
import { LedgerEntryRow, ledgerGrid } from "./ledger-entry.tsx";

/**
 * Holds the filter and the first page of the ledger, and decides between skeleton, failure, locked
 * notice and content. Activity fetches the later pages itself, and MemberUsage has a query of its
 * own, so neither of them is mounted until the viewer is known to have the permission.
 */
export function CreditsHistory() {
  const workspaceId = useWorkspaceId();
  const { openSettings } = useWorkbenchActions();
  const [filter, setFilter] = useState<LedgerFilter>("all");
  // The last page that arrived under any filter. Changing the filter can leave first.data empty
  // for a while; this page still carries the permission then, so the screen keeps its frame
  // instead of falling back to the skeleton or the locked notice.
  const [lastSeen, setLastSeen] = useState<LedgerPage>();
  const first = useApiQuery(
    "GET /api/app/billing/ledger",
    { workspaceId, query: { filter } },
    { topics: [`inbox:${workspaceId}`] },
  );
  // Setting state while rendering makes React render this component again at once, before its
  // children. The comparison by identity is what ends the loop, so first.data must stay the same
  // object between renders as long as nothing new has arrived.
  if (first.data && first.data !== lastSeen) setLastSeen(first.data);
  const text = useNamespacedT("settings.billing");
  // Shared by the failed, locked and normal views, so the heading stays the same whichever is
  // drawn.
  const head = {
    icon: Building2,
    title: text("credits_history_title"),
    description: text("credits_history_description"),
  };
  const back = (
    <Button variant="outline" onClick={() => openSettings("workspace")}>
      {text("back_to_general")}
    </Button>
  );
  // A refusal for lack of permission is told apart from other errors, so that it leads to the
  // locked notice and not to the message that loading failed.
  const isForbidden = first.error?.category === "permission";
  // The whole screen is a skeleton only until some page has been seen. After that, a change of
  // filter leaves the header and the members in place, and Activity draws placeholders for its
  // rows alone.
  if (first.isLoading && !lastSeen)
    return (
      <div className="flex flex-col gap-5">
        <Skeleton className="h-8 w-56" />
        <Skeleton className="h-80" />
      </div>
    );
  // Data still held for the present filter outlives a failed reload and stays on screen. The
  // message appears only when there is nothing to show for that filter.
  if (first.isError && !first.data && !isForbidden)
    return (
      <>
        <PageHeader {...head} />
        <p className="mt-5 text-destructive">{text("credits_history_load_failed")}</p>
      </>
    );
  // This must come after the loading and failure checks, because a missing page counts as no
  // permission here. On the render in which the first page lands, lastSeen is still empty and this
  // branch can be taken, but React discards that output, since setLastSeen was called above.
  if (isForbidden || !lastSeen?.can.view_workspace_usage)
    return (
      <>
        <PageHeader {...head} />
        <div className="mt-5 flex flex-col items-center gap-2 rounded-xl border px-6 py-12 text-center">
          <LockKeyhole className="size-6 text-muted-foreground" />
          <h3 className="font-medium">{text("credits_history_permission_title")}</h3>
          <p className="text-muted-foreground">{text("credits_history_permission_hint")}</p>
          {back}
        </div>
      </>
    );
  return (
    <div className="flex flex-col gap-6">
      <PageHeader {...head} actions={back} />
      <MemberUsage workspaceId={workspaceId} />
      <Activity workspaceId={workspaceId} filter={filter} onFilter={setFilter} first={first.data} />
    </div>
  );
}

/**
 * useListPages is given pages with items, while the ledger calls them entries. The first page and
 * the later ones both pass through here, so they have the same shape.
 */
const asItems = ({ entries: items, next_cursor }: LedgerPage) => ({ items, next_cursor });

interface ActivityProps {
  readonly workspaceId: string;
  readonly filter: LedgerFilter;
  readonly onFilter: (filter: LedgerFilter) => void;
  /**
   * Undefined while the first page for the chosen filter is not there. That is different from a
   * page without entries, which gets the empty notice.
   */
  readonly first: LedgerPage | undefined;
}

function Activity({ workspaceId, filter, onFilter, first }: ActivityProps) {
  const { t } = useI18n();
  const billing = useBillingStatus(workspaceId, true);
  // Until the billing status is known, it counts as having no balance, so the rows leave out the
  // balance line and do not show one that may have to be taken away again.
  const hasBalance = billing !== undefined && !isUnpaid(billing);
  const models = useModelsQuery()?.models ?? [];
  // The same endpoint as the parent's query, but run as a command, because a further page is
  // fetched when asked for and needs a cursor.
  const { execute: readMore } = useCoreCommand(
    "GET /api/app/billing/ledger",
    t("settings.billing.credits_history_load_failed"),
  );
  // The first page comes from the parent's query and the later ones from readMore. Both use the
  // same filter, which matters because a cursor continues the list it came from. A failed request
  // gives undefined instead of a page.
  const pages = useListPages(filter, first && asItems(first), async (cursor) => {
    const result = await readMore({ workspaceId, query: { filter, cursor } });
    return result.ok ? asItems(result.data) : undefined;
  });
  // The empty default lets the count and the length checks below work before anything has loaded.
  // They look at first as well where loading and emptiness must be told apart.
  const { items: entries = [], hasMore, loading, loadMore } = pages;
  const text = useNamespacedT("settings.billing");
  return (
    <section>
      <div className="flex flex-wrap items-center gap-3">
        <h3 className="font-medium">{text("activity")}</h3>
        {first && (
          <span className="text-muted-foreground text-xs">
            {text("credits_history_loaded", { count: entries.length })}
          </span>
        )}
        <SegmentedControl
          role="radiogroup"
          aria-label={text("credits_history_filter_label")}
          className="ml-auto"
          value={filter}
          onValueChange={onFilter}
          options={LEDGER_FILTERS.map((value) => ({
            value,
            label: text(`credits_filter_${value}`),
          }))}
        />
      </div>
      <div className="mt-3 overflow-x-auto rounded-xl border">
        {!first && [0, 1, 2, 3, 4, 5].map((row) => <Skeleton key={row} className="m-3 h-9" />)}
        {first && entries.length === 0 && (
          <div className="py-12 text-center">
            <p className="font-medium">{text("activity_empty")}</p>
            <p className="text-muted-foreground">{text("credits_history_empty_hint")}</p>
          </div>
        )}
        {entries.length > 0 && (
          <div className="@container divide-y">
            <div className={`${ledgerGrid} hidden! py-2 text-muted-foreground text-xs @3xl:grid!`}>
              {(["time", "activity", "source", "tokens", "change"] as const).map((column) => (
                <span key={column} className="last:text-right">
                  {text(`credits_column_${column}`)}
                </span>
              ))}
            </div>
            {entries.map((entry) => (
              <LedgerEntryRow key={entry.id} row={entry} hasBalance={hasBalance} models={models} />
            ))}
          </div>
        )}
      </div>
      <div className="flex justify-center pt-3 text-muted-foreground text-xs">
        {hasMore ? (
          <Button variant="outline" size="sm" loading={loading} onClick={() => void loadMore()}>
            {text("credits_history_load_more")}
          </Button>
        ) : (
          entries.length > 0 && text("credits_history_end")
        )}
      </div>
    </section>
  );
}

function MemberUsage({ workspaceId }: { readonly workspaceId: string }) {
  const { t, formatDateTime } = useI18n();
  const { openSettings } = useWorkbenchActions();
  const { data, isError } = useApiQuery(
    "GET /api/app/billing/members",
    { workspaceId },
    { topics: [`inbox:${workspaceId}`] },
  );
  // The skeleton is for the first load only. Once there is an error, waiting ends even without
  // data, and the next line takes over.
  if (!data && !isError) return <Skeleton className="h-21.5" />;
  // Covers both a failed load and an empty list: the section disappears without a message, and the
  // history below it is still drawn.
  if (!data?.members.length) return null;
  // toSorted makes a new array, so the list held by the query is not reordered. The highest
  // spender comes first.
  const bySpending = data.members.toSorted((left, right) => {
    // The amounts are bigints, but a comparator has to return a number, so only the sign of the
    // difference is passed on. With left at 2000000 and right at 5000000 the difference is
    // 3000000n, which gives 1 and puts right first.
    const difference = readAmount(right.used) - readAmount(left.used);
    return difference > 0n ? 1 : difference < 0n ? -1 : 0;
  });
  // Who leads the workspace has no limit.
  const canSetLimits = data.can.manage_limits && data.members.some(({ role }) => role === "member");
  return (
    <section>
      <div className="flex items-baseline gap-3">
        <h3 className="font-medium">{t("settings.billing.member_usage_title")}</h3>
        <span className="text-muted-foreground text-xs">
          {t("settings.billing.member_usage_resets", {
            date: formatDateTime(data.period_end, { dateStyle: "medium" }),
          })}
        </span>
        {canSetLimits && (
          <button
            type="button"
            onClick={() => openSettings("members")}
            className="ml-auto text-link hover:underline"
          >
            {t("settings.billing.member_usage_manage")}
          </button>
        )}
      </div>
      <ul className="mt-3 divide-y rounded-xl border">
        {bySpending.map((row) => (
          <UsageRow key={row.user_id} row={row} />
        ))}
      </ul>
    </section>
  );
}

/**
 * Unlike CreditLimitCell, this does not look at the role. A row with a null limit gets the text
 * for no limit and can't turn to the warning colour, since isLimitReached is false for it.
 */
function UsageRow({ row }: { readonly row: BillingMemberRow }) {
  const { t, locale } = useI18n();
  const { name, email, used, limit } = row;
  // As the raw string "0" is tested before formatting, a limit that is merely small is still
  // written as a figure and not as paused.
  const limitText =
    limit === null
      ? t("settings.billing.member_usage_no_limit")
      : limit === "0"
        ? t("settings.billing.member_usage_paused")
        : t("settings.billing.member_usage_limit", { value: formatCredits(limit, locale) });
  return (
    <li className="flex items-center justify-between gap-3 px-4 py-2.5">
      <div className="min-w-0">
        <div className="truncate font-medium">{name}</div>
        <div className="truncate text-muted-foreground text-xs">{email}</div>
      </div>
      <div className="shrink-0 text-right tabular-nums">
        <div className={mergeClassNames("font-medium", isLimitReached(row) && "text-warning")}>
          {formatCredits(used, locale, "up")}
        </div>
        <div className="text-muted-foreground text-xs">{limitText}</div>
      </div>
    </li>
  );
}
