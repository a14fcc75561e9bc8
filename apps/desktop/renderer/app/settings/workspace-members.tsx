// Who belongs to the workspace, in which role, and the links that let others in.

import type { BillingMemberRow } from "@orvane/protocol/records/billing";
import type { InviteJoin, WorkspaceInvite } from "@orvane/protocol/records/members";
import type { MemberRecord, Role, WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { Copy, Plus, Trash2, UsersRound, X } from "lucide-react";
import { useState } from "react";
import { useApiQuery } from "../../data/hooks.ts";
import { useWish } from "../../data/wish.ts";
import { useIsUnpaid, useMembersQuery, useWorkspaceIdentity } from "../../data/workspace.ts";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { IconButton } from "../../design/icon-button.tsx";
import { LoadFailure } from "../../design/load-failure.tsx";
import { SelectField } from "../../design/select.tsx";
import { SettingsSection } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { TableContainer } from "../../design/table.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { InviteDialog } from "../invite/invite-dialog.tsx";
import { useCopyInviteLink } from "../invite/invite-link.ts";
import { CreditLimitCell, CreditLimitDialog } from "./credit-limit.tsx";
import { useMemberActions } from "./member-actions.tsx";

/**
 * Members, joins and billing load separately, so the table appears without waiting for the other
 * two. Steps that need a confirmation go through `ask`, and the resulting `question` is rendered
 * once for the whole section. `busy` locks the remove, revoke and new link buttons together.
 */
export function WorkspaceMembers({ workspace }: { readonly workspace: WorkspaceRecord }) {
  const { t } = useI18n();
  const { id, can } = workspace;
  const members = useMembersQuery(id);
  // Asked for only by those who may invite. For others it stays undefined, and the rows simply
  // leave out how somebody joined.
  const joins = useApiQuery(
    "GET /api/app/workspaces/{id}/invite-joins",
    { id },
    { enabled: can.invite },
  ).data?.joins;
  const billing = useApiQuery(
    "GET /api/app/billing/members",
    { workspaceId: id },
    { enabled: can.manage_spending, topics: [`inbox:${id}`] },
  );
  const { busy, changeRole, ask, question } = useMemberActions(workspace);
  // The member whose credit limit is being edited, or null while that dialog is closed. The dialog
  // is keyed by the user id, so it starts afresh for another member and can't carry over what was
  // typed for the last one.
  const [limited, setLimited] = useState<BillingMemberRow | null>(null);
  const unpaid = useIsUnpaid();
  // Undefined until the first answer. The placeholder and the load failure both require that there
  // are no rows, so members that were loaded once stay on screen if a later request fails.
  const rows = members.data?.members;
  // The credit column waits until billing has answered or failed, so it doesn't appear empty
  // during loading. After a failure without any data the cells say that usage is unavailable; data
  // from an earlier answer still wins over the error.
  const hasCredits = can.manage_spending && (billing.data !== undefined || billing.isError);
  return (
    <SettingsSection
      icon={UsersRound}
      title={t("workspace.manage")}
      description={t(unpaid ? "desktop.members.privacy_hint" : "workspace.page_hint")}
    >
      <TableContainer>
        <caption className="pb-2 text-left font-medium">{t("workspace.members")}</caption>
        <thead>
          <tr>
            <th scope="col">{t("workspace.member")}</th>
            <th scope="col">{t("workspace.role_label")}</th>
            {hasCredits && <th scope="col">{t("workspace.credit_usage_label")}</th>}
            <td />
          </tr>
        </thead>
        <tbody>
          {!rows && !members.isError && (
            <tr>
              <td colSpan={4}>
                <Skeleton className="h-8" />
              </td>
            </tr>
          )}
          {rows?.map((member) => (
            <tr key={member.user_id}>
              <td>
                <MemberName member={member} joins={joins} />
              </td>
              <td>
                <RoleCell
                  member={member}
                  workspace={workspace}
                  onRole={async (role) => (await changeRole(member.user_id, role)).ok}
                  onTransfer={() =>
                    ask({ kind: "transfer", userId: member.user_id, name: member.name })
                  }
                  onDemoteOneself={() => ask({ kind: "demote" })}
                />
              </td>
              {hasCredits && (
                <td>
                  {billing.data ? (
                    <CreditLimitCell
                      row={billing.data.members.find(({ user_id }) => user_id === member.user_id)}
                      canEdit={billing.data.can.manage_limits}
                      onEdit={setLimited}
                    />
                  ) : (
                    t("workspace.credit_usage_unavailable")
                  )}
                </td>
              )}
              <td className="w-8">
                <RemoveButton member={member} canRemove={can.invite} busy={busy} onAction={ask} />
              </td>
            </tr>
          ))}
        </tbody>
      </TableContainer>
      {!rows && members.isError && <LoadFailure query={members} />}
      {can.invite && (
        <InviteLinks
          workspaceId={id}
          joins={joins ?? []}
          members={rows ?? []}
          busy={busy}
          onRevoke={(invite) => ask({ kind: "revoke", invite })}
        />
      )}
      {question}
      <CreditLimitDialog
        key={limited?.user_id}
        member={limited}
        periodEnd={billing.data?.period_end ?? ""}
        onOpenChange={(open) => !open && setLimited(null)}
      />
    </SettingsSection>
  );
}

interface MemberNameProps {
  readonly member: MemberRecord;
  /**
   * Undefined while loading, or if the reader may not invite.
   */
  readonly joins: readonly InviteJoin[] | undefined;
}

function MemberName({ member, joins }: MemberNameProps) {
  const { t } = useI18n();
  // Members without a matching join get no extra line. If there is a join but the inviter's name
  // is empty, the label for a former member takes its place.
  const join = joins?.find(({ user_id: userId }) => userId === member.user_id);
  return (
    <>
      <div className="wrap-anywhere min-w-40 font-medium">{member.name}</div>
      <div className="wrap-anywhere text-muted-foreground text-xs">{member.email}</div>
      {join && (
        <div className="text-muted-foreground text-xs">
          {t(join.revoked ? "workspace.joined_via_revoked" : "workspace.joined_via", {
            name: join.inviter_name || t("settings.chat.group_former_member"),
          })}
        </div>
      )}
    </>
  );
}

interface RoleCellProps {
  readonly member: MemberRecord;
  readonly workspace: WorkspaceRecord;
  /** Answers whether they have it now. */
  readonly onRole: (role: Role) => Promise<boolean>;
  /**
   * Opens the question about the transfer and doesn't change the role by itself.
   */
  readonly onTransfer: () => void;
  /** Only others can take it back. */
  readonly onDemoteOneself: () => void;
}

/**
 * Shows a badge where the role can't be changed and a choice elsewhere. `ask` gathers the two
 * remaining callbacks, which lead to a question first.
 */
function RoleCell({ member, workspace, onRole, ...ask }: RoleCellProps) {
  const { t } = useI18n();
  // This hook and the next stand above the early return, because React needs the same hooks to run
  // on every render.
  const isOwn = member.user_id === useWorkspaceIdentity()?.user_id;
  // The role displayed is the wished one, so a choice is visible while its request is still under
  // way. `onRole` reports whether it went through.
  const [role, choose] = useWish(member.role, onRole);
  // The owner's row is never a choice: ownership moves only by picking the owner entry in somebody
  // else's row.
  if (!workspace.can.invite || role === "owner")
    return <Badge>{t(`workspace.role.${role}`)}</Badge>;
  const roles: readonly Role[] = ["member", "admin"];
  const choices = roles.map((value) => ({
    value,
    label: t(`workspace.role.${value}`),
  }));
  // Offered only to the owner of the workspace. It shares the list with the roles, but picking it
  // starts a transfer.
  if (workspace.role === "owner")
    choices.push({ value: "owner", label: t("workspace.transfer_owner") });
  return (
    <SelectField
      size="sm"
      className="w-36"
      aria-label={t("workspace.role_label")}
      value={role}
      options={choices}
      onValueChange={(next) => {
        // The first two cases don't touch the wish. As the field is bound to `role`, it keeps
        // showing the present role while the question is open, and cancelling has nothing to undo.
        if (next === "owner") ask.onTransfer();
        else if (isOwn && next === "member") ask.onDemoteOneself();
        else void choose(next);
      }}
    />
  );
}

interface RemoveButtonProps {
  readonly member: MemberRecord;
  readonly canRemove: boolean;
  readonly busy: boolean;
  /**
   * Taken from the hook, so the kinds of action accepted here follow those it offers.
   */
  readonly onAction: ReturnType<typeof useMemberActions>["ask"];
}

function RemoveButton({ member, canRemove, busy, onAction }: RemoveButtonProps) {
  const { t } = useI18n();
  const { user_id: userId, name, role } = member;
  const isOwn = userId === useWorkspaceIdentity()?.user_id;
  // Nobody gets a button on the owner's row. On other rows it takes the right to remove, except on
  // one's own: a plain member sees a single button, which means leaving.
  if (role === "owner" || (!isOwn && !canRemove)) return null;
  const label = t("workspace.remove_member");
  return (
    <IconButton
      label={label}
      title={label}
      disabled={busy}
      onClick={() => onAction(isOwn ? { kind: "leave" } : { kind: "remove", userId, name })}
    >
      <X />
    </IconButton>
  );
}

interface InviteLinksProps {
  readonly workspaceId: string;
  readonly joins: readonly InviteJoin[];
  readonly members: readonly MemberRecord[];
  readonly busy: boolean;
  /**
   * Asks for confirmation, as the parent passes the invite on to `ask`.
   */
  readonly onRevoke: (invite: WorkspaceInvite) => void;
}

/**
 * Rendered only for those who may invite, which is why this query needs no condition of its own.
 */
function InviteLinks({ workspaceId, joins, members, busy, onRevoke }: InviteLinksProps) {
  const { t } = useI18n();
  const query = useApiQuery("GET /api/app/workspaces/{id}/invites", { id: workspaceId });
  const [isInviting, setIsInviting] = useState(false);
  // Names the present members who came in through one invite. Somebody who has left is no longer
  // in `members` and adds nothing: with joins by u2 and u9, of whom only u2 is still there as Bo,
  // the result is "Bo". Without any match it is an empty string.
  const namesOf = (inviteId: string) =>
    joins
      .filter((join) => join.invite_id === inviteId)
      .flatMap((join) => members.find(({ user_id }) => user_id === join.user_id)?.name ?? [])
      .join(", ");
  // Undefined while loading, which is different from an empty list: the text that there are no
  // invites waits for a real answer.
  const invites = query.data?.invites;
  return (
    <section id="invites">
      <div className="flex items-center justify-between">
        <h3 className="font-medium">{t("workspace.invites")}</h3>
        <Button size="sm" variant="outline" disabled={busy} onClick={() => setIsInviting(true)}>
          <Plus /> {t("workspace.new_invite")}
        </Button>
      </div>
      {!invites &&
        (query.isError ? (
          <LoadFailure query={query} className="mt-3" />
        ) : (
          <Skeleton className="mt-3 h-14" />
        ))}
      {invites?.length === 0 && (
        <p className="mt-3 text-muted-foreground">{t("workspace.no_invites")}</p>
      )}
      <ul className="mt-2 divide-y">
        {invites?.map((invite) => (
          <InviteRow
            key={invite.id}
            invite={invite}
            joined={namesOf(invite.id)}
            busy={busy}
            onRevoke={() => onRevoke(invite)}
          />
        ))}
      </ul>
      <InviteDialog open={isInviting} onOpenChange={setIsInviting} location="settings_members" />
    </section>
  );
}

interface InviteRowProps {
  readonly invite: WorkspaceInvite;
  /**
   * Names separated by commas; when empty, the row leaves the line out.
   */
  readonly joined: string;
  readonly busy: boolean;
  readonly onRevoke: () => void;
}

/** Why the link lets nobody in any more. */
function refusalOf(invite: WorkspaceInvite): "expired" | "used_up" | undefined {
  const { max_uses: max, used_count: count, expires_at: expiresAt, now = Date.now() } = invite;
  // The moment of expiry itself already counts as expired. This check comes first, so a link that
  // is both late and full is called expired. Null means that it doesn't expire.
  if (expiresAt !== null && expiresAt <= now) return "expired";
  // With 2 uses, a maximum of 2 is used up and one of 3 still has a place. Null sets no maximum.
  return max !== null && count >= max ? "used_up" : undefined;
}

/**
 * A refused link stays in the list with its reason and can still be revoked, but it loses the copy
 * button. So does one with an empty code, whose path is shown with an ellipsis.
 */
function InviteRow({ invite, joined, busy, onRevoke }: InviteRowProps) {
  const { t, formatDateTime } = useI18n();
  const copyLink = useCopyInviteLink();
  const { code, role, max_uses: max, used_count: count, expires_at: expiresAt } = invite;
  const refusal = refusalOf(invite);
  // Parts of the small line under the link. An invite without a group leaves an empty entry here,
  // which is filtered out before joining so that no doubled separator appears.
  const details = [
    t("workspace.invite_created_by", {
      name: invite.created_by_name || t("settings.chat.group_former_member"),
    }),
    invite.group_name && t("workspace.invite_joins_group", { group: invite.group_name }),
    max === null ? t("workspace.uses", { count }) : t("workspace.uses_of", { count, max }),
    expiresAt === null
      ? t("workspace.invite_never")
      : t("workspace.invite_expires", {
          date: formatDateTime(expiresAt, { dateStyle: "medium", timeStyle: "short" }),
        }),
  ];
  return (
    <li className="flex items-center gap-2 py-2.5">
      <div className="mr-auto min-w-0">
        <div className="flex items-center gap-2 font-mono">
          /join/{code || "…"}
          {role === "admin" && <Badge>{t("workspace.role.admin")}</Badge>}
        </div>
        <div className="text-muted-foreground text-xs">{details.filter(Boolean).join(" · ")}</div>
        {refusal && <div className="text-warning text-xs">{t(`desktop.invite.${refusal}`)}</div>}
        {joined && (
          <div className="text-muted-foreground text-xs">
            {t("workspace.invite_joined", { names: joined })}
          </div>
        )}
      </div>
      {!refusal && code !== "" && (
        <IconButton
          label={t("workspace.invite_copy")}
          onClick={() => void copyLink(invite, t("workspace.invite_copied"))}
        >
          <Copy />
        </IconButton>
      )}
      <IconButton label={t("workspace.confirm.revoke_action")} disabled={busy} onClick={onRevoke}>
        <Trash2 />
      </IconButton>
    </li>
  );
}
