/*
 * Draws one entry of the credit history as a grid row, with two columns where it is narrow and
 * five where there is room. Amount, direction and label are read by the functions of ledger.ts;
 * here they are only rounded, signed and coloured. Cells that do not fit the narrow layout are
 * hidden, and a line under the label gives source and time instead. The widths are container
 * queries, so an ancestor has to be a container, as the list in Activity is. That list uses the
 * same grid for its headings, so the order of the cells must match theirs.
 */
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ModelEntry } from "@orvane/protocol/records/agents";
import type { LedgerEntry } from "@orvane/protocol/records/billing";
import { formatCredits } from "../../data/billing.ts";
import { useGoTo } from "../../data/store/workbench-store.tsx";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { addsCredits, ledgerEntryAmount, ledgerEntryKindKey } from "./ledger.ts";

/** Five columns where there is room; else what happened and the amount. */
export const ledgerGrid =
  "grid grid-cols-[1fr_auto] gap-3 px-4 py-2.5 @3xl:grid-cols-[7.5rem_minmax(8rem,1fr)_minmax(9rem,1.1fr)_7rem_8rem]";

/**
 * Hides a cell until the container is as wide as ledgerGrid needs for five columns. Both must use
 * the same breakpoint, or the number of visible cells would no longer fit the columns.
 */
const wide = "hidden @3xl:block";

function useSourceText(models: readonly ModelEntry[]): (entry: LedgerEntry) => string {
  const t = useNamespacedT("settings.billing");
  return ({ kind, agent, model_id: model }) => {
    if (kind !== "usage") return t("workspace_billing");
    // Each run of characters other than letters and digits becomes one underscore, since ids may
    // hold dots or slashes: "acme/large-2.5" gives "source_acme_large_2_5".
    const key = `source_${(model ?? "").replace(/[^A-Za-z0-9]+/g, "_")}`;
    // A model no longer in the list falls back to its id. Without a model this stays null and is
    // dropped from the joined text below.
    const name = models.find(({ id }) => id === model)?.name ?? model;
    // A translated text for the model wins over the name in the list.
    const source = model && t.has(key) ? t(key) : name;
    // Agent and source are joined with a dot in between, and whichever is missing is left out
    // together with the dot. If both are missing, a dash stands in.
    return [agent?.name, source].filter(Boolean).join(" · ") || "—";
  };
}

interface LedgerEntryRowProps {
  readonly row: LedgerEntry;
  /** Where nothing is paid for, there is none. */
  readonly hasBalance: boolean;
  /** Those that are there no more are called by their ids. */
  readonly models: readonly ModelEntry[];
}

export function LedgerEntryRow({ row, hasBalance, models }: LedgerEntryRowProps) {
  const { locale, formatDateTime } = useI18n();
  const t = useNamespacedT("settings.billing");
  const source = useSourceText(models)(row);
  const { created_at: time, input_tokens: read, output_tokens: written } = row;
  const adds = addsCredits(row);
  const kindKey = ledgerEntryKindKey(row);
  // Usage normally comes out positive although it takes credits, so the sign drawn below follows
  // adds and not the amount. Usage of 900000n and an adjustment of -7n both get a minus, while
  // zero gets no sign.
  const amount = ledgerEntryAmount(row);
  // A single answer mostly takes less than a credit.
  const absolute = String(amount < 0n ? -amount : amount);
  // Credits added are rounded down and credits taken are rounded up, so a row does not promise
  // more than was given or show less than was spent.
  const size = formatCredits(absolute, locale, adds ? "down" : "up", 3);
  return (
    <div className={ledgerGrid}>
      <div className={`${wide} text-muted-foreground`}>
        {formatDateTime(time, { dateStyle: "medium" })}
        <div className="text-xs">{formatDateTime(time, { timeStyle: "short" })}</div>
      </div>
      <div className="min-w-0">
        <span className="flex items-center gap-2 font-medium">
          <span
            className={mergeClassNames("size-2 rounded-full", adds ? "bg-success" : "bg-primary")}
          />
          {t.has(kindKey) ? t(kindKey) : row.kind}
        </span>
        <div className="truncate text-muted-foreground text-xs @3xl:hidden">
          {source} · {formatDateTime(time, { dateStyle: "medium", timeStyle: "short" })}
        </div>
      </div>
      <div className={`${wide} min-w-0`}>
        <span className="flex items-center gap-2">
          {row.agent && <AgentAvatar name={row.agent.name} avatar={row.agent.avatar} size="xs" />}
          <span className="truncate">{source}</span>
        </span>
        <ConversationLink row={row} />
      </div>
      <Tokens read={read ?? 0} written={written ?? 0} />
      <div className="text-right tabular-nums">
        <span className={mergeClassNames("font-medium", adds && "text-success")}>
          {amount !== 0n && (adds ? "+" : "−")}
          {size}
        </span>
        {hasBalance && (
          <div className="text-muted-foreground text-xs">
            {t("balance_after", { value: formatCredits(row.balance_after, locale) })}
          </div>
        )}
      </div>
    </div>
  );
}

function Tokens({ read, written }: { readonly read: number; readonly written: number }) {
  const { formatNumber } = useI18n();
  const compact = (value: number) =>
    formatNumber(value, { notation: "compact", maximumFractionDigits: 1 });
  // The row turns missing counts into 0, so entries without tokens, such as grants, end up here.
  // The dash still fills the cell, which keeps the amount in the last column.
  if (read + written === 0) return <div className={wide}>—</div>;
  return (
    <div className={`${wide} tabular-nums`}>
      {compact(read + written)}
      <div className="whitespace-nowrap text-muted-foreground text-xs">
        {compact(read)} / {compact(written)}
      </div>
    </div>
  );
}

function ConversationLink({ row }: { readonly row: LedgerEntry }) {
  const t = useNamespacedT("settings.billing");
  const goTo = useGoTo();
  // The link needs both a session and an agent; an entry with only one of them gets none.
  if (!row.session_id || !row.agent) return null;
  // The cast is not checked by the compiler, so the "session:" prefix has to be kept right by
  // hand.
  const open = () => goTo({ convStreamId: `session:${row.session_id}` as ConvStreamId });
  return (
    <button type="button" onClick={open} className="text-link text-xs hover:underline">
      {t("view_conversation")}
    </button>
  );
}
