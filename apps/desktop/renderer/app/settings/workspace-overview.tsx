// The workspace at a glance, and leaving it or deleting it.

import type { WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { Building2, Check, Copy } from "lucide-react";
import { useState } from "react";
import { formatCredits, isUnpaid, planIdOf, readAmount } from "../../data/billing.ts";
import { useComputersList } from "../../data/computers.ts";
import { useApiQuery } from "../../data/hooks.ts";
import { useAgentsQuery, useBillingStatus } from "../../data/workspace.ts";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import { IconButton } from "../../design/icon-button.tsx";
import { LabeledControlRow, PageHeader, SettingsBox } from "../../design/settings.tsx";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { useMemberActions } from "./member-actions.tsx";
import { OrphanedTasks } from "./orphaned-tasks.tsx";
import { WorkspaceProfileDialog } from "./workspace-profile.tsx";

/**
 * The page and its two boxes, Counts and Balance, take the same props. The tab ids passed to
 * onOpen from here are "members", "computers" and "usage", so the settings need pages under those
 * names.
 */
interface WorkspaceOverviewProps {
  readonly workspace: WorkspaceRecord;
  /** Opens another page of the settings. */
  readonly onOpen: (tab: string) => void;
}

/**
 * Shared by the buttons in Counts and Balance. They stay real buttons, since they call onOpen and
 * have no address to link to.
 */
const linkLook = "text-link hover:underline";

/**
 * The role is only named in the text; what the person may do comes from the flags in can. With
 * can.edit false, neither the edit button nor the profile dialog is rendered, so both conditions
 * have to change together.
 */
export function WorkspaceOverview({ workspace, onOpen }: WorkspaceOverviewProps) {
  const { t } = useI18n();
  const { id, name, avatar, role, can } = workspace;
  // Lives here because the button that opens the dialog and the dialog itself are siblings. The
  // dialog reports its own closing through the same setter.
  const [isEditing, setIsEditing] = useState(false);
  return (
    <div className="flex flex-col gap-6">
      <div>
        <PageHeader icon={Building2} title={t("workspace.general")} />
        <div className="mt-5 flex items-center gap-3">
          <EntityAvatar kind="workspace" name={name} avatar={avatar} size="md" />
          <div className="mr-auto min-w-0">
            <h2 className="wrap-anywhere font-semibold text-base">{name}</h2>
            <p className="text-muted-foreground">
              {t("workspace.your_role", { role: t(`workspace.role.${role}`) })}
            </p>
          </div>
          {can.edit && (
            <Button variant="outline" onClick={() => setIsEditing(true)}>
              {t("workspace.edit_profile")}
            </Button>
          )}
        </div>
        <WorkspaceId id={id} />
      </div>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(15rem,100%),1fr))] gap-4">
        <Counts workspace={workspace} onOpen={onOpen} />
        <Balance workspace={workspace} onOpen={onOpen} />
      </div>
      <OrphanedTasks isAdmin={can.edit} />
      <Farewell workspace={workspace} />
      {can.edit && (
        <WorkspaceProfileDialog
          workspace={workspace}
          open={isEditing}
          onOpenChange={setIsEditing}
        />
      )}
    </div>
  );
}

function WorkspaceId({ id }: { readonly id: string }) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  // One text serves as both label and title of the button, so both switch together with the icon
  // while copied is true.
  const label = t(copied ? "workspace.id_copied" : "workspace.copy_id");
  return (
    <div className="mt-3 flex items-center gap-2 text-muted-foreground text-xs">
      <span className="shrink-0">{t("workspace.field_id")}</span>
      <code className="select-all truncate text-foreground">{id}</code>
      <IconButton
        label={label}
        title={label}
        onClick={() => void copy(id, t("workspace.id_copy_failed"))}
      >
        {copied ? <Check /> : <Copy />}
      </IconButton>
    </div>
  );
}

/**
 * The member count comes with the workspace record, while the other two are lengths of queried
 * lists. A list without data gives undefined and shows a dash, whereas a loaded, empty list has
 * length 0 and shows a formatted zero.
 */
function Counts({ workspace, onOpen }: WorkspaceOverviewProps) {
  const { t, formatNumber } = useI18n();
  const agents = useAgentsQuery(workspace.id).data?.agents;
  // Unlike the agents query, this one takes no workspace id.
  const computers = useComputersList().data?.computers;
  // Each label is a text key and also the React key of its entry, so the same label must not
  // appear twice.
  const counts: readonly (readonly [label: PlainTextKey, count: number | undefined])[] = [
    ["workspace.members", workspace.member_count],
    ["workspace.overview_agents", agents?.length],
    ["workspace.overview_computers", computers?.length],
  ];
  return (
    <section className="flex flex-col gap-3 rounded-xl border p-4">
      <h3 className="font-medium">{t("workspace.overview_title")}</h3>
      <dl className="flex flex-wrap gap-x-6 gap-y-2">
        {counts.map(([label, count]) => (
          <div key={label} className="flex flex-col-reverse justify-end">
            <dt className="text-muted-foreground text-xs">{t(label)}</dt>
            <dd className="font-semibold text-lg tabular-nums">
              {count === undefined ? "—" : formatNumber(count)}
            </dd>
          </div>
        ))}
      </dl>
      <div className="flex flex-wrap gap-x-4 gap-y-1">
        <button type="button" className={linkLook} onClick={() => onOpen("members")}>
          {t("workspace.manage")}
        </button>
        <button type="button" className={linkLook} onClick={() => onOpen("computers")}>
          {t("workspace.overview_computers")}
        </button>
      </div>
    </section>
  );
}

/**
 * One box for two figures: the balance, or the credits used by members when isUnpaid says so. The
 * heading follows the same switch, so showsUse has to decide both.
 */
function Balance({ workspace, onOpen }: WorkspaceOverviewProps) {
  const { t, locale } = useI18n();
  const planText = useNamespacedT("settings.billing");
  const billing = useBillingStatus(workspace.id, true);
  // The key is put together at run time, so a plan may have no text of its own. The has check
  // below then drops the badge instead of asking for a missing text.
  const plan = `plan_${planIdOf(billing?.plan ?? "")}`;
  const showsUse = isUnpaid(billing);
  // Called on every render, because hooks can't stand behind a condition. The flag keeps the
  // request from going out when the balance is what shows.
  const used = useCreditsUsed(workspace, showsUse);
  // Without a billing status, or while the usage has no data yet, this stays empty and the box
  // shows a dash.
  const amount = showsUse ? used : billing && formatCredits(billing.balance, locale);
  // Whoever can't edit gets no usage from useCreditsUsed, so the box would keep its dash for good.
  // This return has to stay below the hooks above, or their number would differ between renders.
  if (showsUse && !workspace.can.edit) return null;
  return (
    <section className="flex flex-col gap-3 rounded-xl border p-4">
      <h3 className="flex items-center justify-between font-medium">
        {t(showsUse ? "settings.billing.member_usage_title" : "workspace.overview_balance")}
        {planText.has(plan) && <Badge tone="brand">{planText(plan)}</Badge>}
      </h3>
      <div>
        <div className="font-semibold text-lg tabular-nums">{amount ?? "—"}</div>
        <div className="text-muted-foreground text-xs">{t("settings.billing.credits")}</div>
      </div>
      {workspace.can.edit && (
        <button type="button" className={`self-start ${linkLook}`} onClick={() => onOpen("usage")}>
          {t("settings.billing.view_credit_usage")}
        </button>
      )}
    </section>
  );
}

/** What all members have used in this period. */
function useCreditsUsed({ id, can }: WorkspaceRecord, enabled: boolean): string | undefined {
  const { locale } = useI18n();
  // Asked only when the caller wants the figure and the person can edit the workspace. In other
  // cases data stays without members, and the result is undefined.
  const { data } = useApiQuery(
    "GET /api/app/billing/members",
    { workspaceId: id },
    { enabled: enabled && can.edit },
  );
  // Adds up as bigint, starting from 0n, so large amounts lose no digits. Amounts of 5n and 7n
  // give 12n, and an empty member list gives 0n, while missing data gives undefined.
  const used = data?.members.reduce((sum, member) => sum + readAmount(member.used), 0n);
  // Compares with undefined on purpose: 0n is falsy, so a plain truth check would turn a real
  // total of zero into "not known".
  return used === undefined ? undefined : formatCredits(String(used), locale, "up");
}

/**
 * Offers one way out, never both: whoever can delete the workspace sees no way to leave it here.
 */
function Farewell({ workspace }: { readonly workspace: WorkspaceRecord }) {
  const { t } = useI18n();
  // Both parts come from one call and belong together: the button calls ask, and question has to
  // be rendered below.
  const { ask, question } = useMemberActions(workspace);
  // This word picks the label, the hint and the question. A further kind would need texts under
  // workspace.<kind> and workspace.<kind>_hint.
  const kind = workspace.can.delete ? "delete" : "leave";
  return (
    <SettingsBox>
      <LabeledControlRow label={t(`workspace.${kind}`)} hint={t(`workspace.${kind}_hint`)}>
        <Button variant="outline" className="text-destructive" onClick={() => ask({ kind })}>
          {t(`workspace.${kind}`)}
        </Button>
      </LabeledControlRow>
      {question}
    </SettingsBox>
  );
}
