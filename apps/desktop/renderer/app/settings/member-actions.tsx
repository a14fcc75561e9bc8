// Changes to who belongs to a workspace that are asked about first.

import type { CoreError } from "@orvane/protocol/core-protocol";
import type { WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { useState } from "react";
import { type ApiRequest, useApiRequest } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useToast } from "../../design/toast.tsx";
import type { TextFunction } from "../../i18n/provider.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export type MemberAction =
  | { readonly kind: "transfer" | "remove"; readonly userId: string; readonly name: string }
  | { readonly kind: "revoke"; readonly inviteId: string }
  | { readonly kind: "leave" };

const ownerTexts: Readonly<Record<string, string>> = {
  owner_role_locked: "workspace.owner_transfer_required",
  owner_must_transfer: "workspace.owner_transfer_required",
  free_workspace_limit: "workspace.transfer_owner_limit",
};

export function memberActionErrorText(
  t: TextFunction,
  error: CoreError | null,
  fallback: string,
): string {
  return t(ownerTexts[error?.code ?? ""] ?? fallback);
}

const failures = {
  transfer: "workspace.role_failed",
  revoke: "workspace.revoke_failed",
  remove: "workspace.remove_failed",
  leave: "workspace.remove_failed",
} as const;

export function useMemberActions(workspace: WorkspaceRecord) {
  const { t } = useI18n();
  const toast = useToast();
  const { closeSettings } = useWorkbenchActions();
  const viewer = useWorkspaceIdentity();
  const { execute, pending } = useApiRequest();
  const base = `/api/app/workspaces/${encodeURIComponent(workspace.id)}`;
  const memberPath = (userId: string) => `${base}/members/${encodeURIComponent(userId)}`;
  const send = async (request: ApiRequest, failure: string): Promise<boolean> => {
    const result = await execute(request);
    if (!result.ok) toast.error(memberActionErrorText(t, result.error, failure));
    return result.ok;
  };
  const requestOf = (action: MemberAction): ApiRequest => {
    switch (action.kind) {
      case "transfer":
        return { method: "PATCH", path: memberPath(action.userId), body: { role: "owner" } };
      case "revoke":
        return {
          method: "DELETE",
          path: `${base}/invites/${encodeURIComponent(action.inviteId)}`,
        };
      default:
        return {
          method: "DELETE",
          path: memberPath(action.kind === "remove" ? action.userId : (viewer?.user_id ?? "")),
        };
    }
  };
  return {
    busy: pending,
    changeRole: (userId: string, role: string) =>
      send({ method: "PATCH", path: memberPath(userId), body: { role } }, failures.transfer),
    /** True when the question may close. */
    runMemberAction: async (action: MemberAction): Promise<boolean> => {
      const done = await send(requestOf(action), failures[action.kind]);
      if (done && action.kind === "leave") closeSettings();
      return done;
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
  const name = "name" in last ? last.name : "";
  const text = (part: string) =>
    t(`workspace.confirm.${last.kind}_${part}`, { name, workspace: workspace.name });
  return (
    <ConfirmDialog
      open={action !== null}
      onOpenChange={(open) => !open && onClose()}
      title={text("title")}
      body={text("body")}
      cancelLabel={t("workspace.confirm.cancel")}
      confirmLabel={text("action")}
      destructive={last.kind !== "revoke"}
      onConfirm={() => onConfirm(last)}
    />
  );
}
