// Changes to who belongs to a workspace that are asked about first, and its end.

import type { WorkspaceInvite } from "@orvane/protocol/records/members";
import type { Role, WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useClearNames } from "../../data/unclear-names.ts";
import { useIsUnpaid, useWorkspaceIdentity } from "../../data/workspace.ts";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export type MemberAction =
  | { readonly kind: "transfer" | "remove"; readonly userId: string; readonly name: string }
  | { readonly kind: "revoke"; readonly invite: WorkspaceInvite }
  /** Both are about the person who asks. */
  | { readonly kind: "leave" | "demote" }
  | { readonly kind: "delete" };

export function useMemberActions(workspace: WorkspaceRecord) {
  const { t } = useI18n();
  const { closeSettings, left } = useWorkbenchActions();
  const viewer = useWorkspaceIdentity();
  const { id } = workspace;
  const reasons = {
    owner_role_locked: t("workspace.owner_transfer_required"),
    owner_must_transfer: t("workspace.owner_transfer_required"),
    free_workspace_limit: t("workspace.transfer_owner_limit"),
  };
  const roles = useCoreCommand("PATCH /api/app/workspaces/{id}/members/{userId}", {
    failed: t("workspace.role_failed"),
    reasons,
  });
  const members = useCoreCommand("DELETE /api/app/workspaces/{id}/members/{userId}", {
    failed: t("workspace.remove_failed"),
    reasons,
  });
  const invites = useCoreCommand(
    "DELETE /api/app/workspaces/{id}/invites/{inviteId}",
    t("workspace.revoke_failed"),
  );
  const workspaces = useCoreCommand(
    "DELETE /api/app/workspaces/{id}",
    t("workspace.delete_failed"),
  );
  const changeRole = (userId: string, role: Role) => roles.execute({ id, userId, body: { role } });
  const carryOut = (action: MemberAction) => {
    switch (action.kind) {
      case "transfer":
        return changeRole(action.userId, "owner");
      case "revoke":
        return invites.execute({ id, inviteId: action.invite.id });
      case "remove":
        return members.execute({ id, userId: action.userId });
      case "demote":
        return changeRole(viewer?.user_id ?? "", "member");
      case "leave":
        return members.execute({ id, userId: viewer?.user_id ?? "" });
      case "delete":
        return workspaces.execute({ id });
    }
  };
  return {
    busy: roles.pending || members.pending || invites.pending,
    changeRole,
    /** True when the question may close. */
    runMemberAction: async (action: MemberAction): Promise<boolean> => {
      const isFarewell = action.kind === "leave" || action.kind === "delete";
      if (!isFarewell) return (await carryOut(action)).ok;
      left.add(id);
      const { ok } = await carryOut(action);
      if (ok) closeSettings();
      else left.delete(id);
      return ok;
    },
  };
}

interface MemberActionDialogProps {
  readonly workspace: WorkspaceRecord;
  readonly action: MemberAction | null;
  readonly onClose: () => void;
  readonly onConfirm: (action: MemberAction) => Promise<boolean>;
}

export function MemberActionDialog({
  workspace,
  action,
  onClose,
  onConfirm,
}: MemberActionDialogProps) {
  const { t } = useI18n();
  // The words stay while the dialog fades away.
  const [last, setLast] = useState<MemberAction>({ kind: "leave" });
  if (action && action !== last) setLast(action);
  const clearName = useClearNames();
  const name = "name" in last ? clearName({ user_id: last.userId, name: last.name }) : "";
  const text = (part: "title" | "body" | "action") =>
    t(`workspace.confirm.${last.kind}_${part}`, { name, workspace: workspace.name });
  const { id, can } = workspace;
  const isRemoving = action?.kind === "remove";
  const invites = useApiQuery(
    "GET /api/app/workspaces/{id}/invites",
    { id },
    { enabled: can.invite && isRemoving },
  ).data?.invites;
  const unpaid = useIsUnpaid();
  const body = () => {
    if (last.kind === "remove" && invites?.length)
      return t("workspace.confirm.remove_links_body", { name });
    return last.kind === "delete" && unpaid ? t("desktop.workspace.delete_body") : text("body");
  };
  return (
    <ConfirmDialog
      open={action !== null}
      onOpenChange={(open) => !open && onClose()}
      title={text("title")}
      body={body()}
      subject={last.kind === "revoke" && last.invite.code ? `/join/${last.invite.code}` : undefined}
      cancelLabel={t("workspace.confirm.cancel")}
      confirmLabel={text("action")}
      destructive={last.kind !== "revoke"}
      onConfirm={() => onConfirm(last)}
    >
      {(last.kind === "leave" || last.kind === "remove") && (
        <p className="text-muted-foreground text-ui">
          {t(`workspace.confirm.${last.kind}_groups`, { name })}
        </p>
      )}
    </ConfirmDialog>
  );
}
