// Changes to who belongs to a workspace that are asked about first, and its end.

import type { WorkspaceInvite } from "@orvane/protocol/records/members";
import type { Role, WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { type ComponentProps, useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useClearNames } from "../../data/unclear-names.ts";
import { useIsUnpaid, useWorkspaceIdentity } from "../../data/workspace.ts";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * Each kind carries just what its request and its question need. A new kind needs a case in
 * carryOut and its own title, body and action texts, because MemberQuestion builds their keys from
 * the kind.
 */
type MemberAction =
  | { readonly kind: "transfer" | "remove"; readonly userId: string; readonly name: string }
  | { readonly kind: "revoke"; readonly invite: WorkspaceInvite }
  /** Both are about the person who asks. */
  | { readonly kind: "leave" | "demote" }
  | { readonly kind: "delete" };

/** `ask` brings up the question about an action, which is to be drawn; `onDone` follows a yes. */
export function useMemberActions(workspace: WorkspaceRecord, onDone?: () => void) {
  const { t } = useI18n();
  const { closeSettings, left } = useWorkbenchActions();
  const viewer = useWorkspaceIdentity();
  const { id } = workspace;
  // Texts for particular reasons of refusal, shared by the role and the removal commands. Two of
  // the reasons come down to the same advice and so have the same text.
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
  // The question is rendered from the start, though closed, and needs some action to take its
  // texts from. This first value is replaced by ask before the dialog opens.
  const [action, setAction] = useState<MemberAction>({ kind: "leave" });
  // Kept apart from the action, so that closing the dialog does not take away the action its texts
  // are made from.
  const [isAsking, setIsAsking] = useState(false);
  // Also returned to the caller, for role changes that need no question first.
  const changeRole = (userId: string, role: Role) => roles.execute({ id, userId, body: { role } });
  const carryOut = () => {
    switch (action.kind) {
      case "transfer":
        // Ownership is handed over by giving the other member the owner role; no second request
        // from here changes the viewer's own.
        return changeRole(action.userId, "owner");
      case "revoke":
        return invites.execute({ id, inviteId: action.invite.id });
      case "remove":
        return members.execute({ id, userId: action.userId });
      case "demote":
        return changeRole(viewer?.user_id ?? "", "member");
      case "leave":
        // Leaving is the same request as removing a member, made for the viewer's own id.
        return members.execute({ id, userId: viewer?.user_id ?? "" });
      case "delete":
        return workspaces.execute({ id });
    }
  };
  /** True when the question may close. */
  const runMemberAction = async (): Promise<boolean> => {
    // After either of these the workspace is gone for the viewer, so they need steps that the
    // other actions do not.
    const isFarewell = action.kind === "leave" || action.kind === "delete";
    // The id is marked before the request goes out, so anything that looks at left while it is
    // under way already finds it there. If the request fails, the mark is taken back below;
    // otherwise a workspace the viewer still belongs to would stay marked.
    if (isFarewell) left.add(id);
    const { ok } = await carryOut();
    // Settings close only once the request has succeeded, so after a refusal the viewer is still
    // where the question was asked.
    if (isFarewell && ok) closeSettings();
    if (isFarewell && !ok) left.delete(id);
    if (ok) onDone?.();
    return ok;
  };
  return {
    busy: roles.pending || members.pending || invites.pending,
    changeRole,
    // React batches both updates when this is called from an event handler, so the dialog does not
    // open with the texts of the previous action.
    ask(next: MemberAction) {
      setAction(next);
      setIsAsking(true);
    },
    question: (
      <MemberQuestion
        workspace={workspace}
        action={action}
        open={isAsking}
        onOpenChange={setIsAsking}
        onConfirm={runMemberAction}
      />
    ),
  };
}

type Asked = Pick<ComponentProps<typeof ConfirmDialog>, "open" | "onOpenChange" | "onConfirm">;

interface MemberQuestionProps extends Asked {
  readonly workspace: WorkspaceRecord;
  readonly action: MemberAction;
}

function MemberQuestion({ workspace, action, ...asked }: MemberQuestionProps) {
  const { t } = useI18n();
  const clearName = useClearNames();
  // Only transfer and remove are about another person and carry a name. The rest pass an empty one
  // to the texts.
  const name = "name" in action ? clearName({ user_id: action.userId, name: action.name }) : "";
  // The key is put together from kind and part: remove and "title" give
  // "workspace.confirm.remove_title".
  const text = (part: "title" | "body" | "action") =>
    t(`workspace.confirm.${action.kind}_${part}`, { name, workspace: workspace.name });
  const { id, can } = workspace;
  // The invites matter only to the question about removing someone, so they are requested only
  // while that question is open and the viewer may invite. In other cases the list can be missing
  // and the usual body is used.
  const invites = useApiQuery(
    "GET /api/app/workspaces/{id}/invites",
    { id },
    { enabled: can.invite && asked.open && action.kind === "remove" },
  ).data?.invites;
  const unpaid = useIsUnpaid();
  const body = () => {
    // While the list is loading, the ordinary body is shown; it changes to the one about links if
    // any invites turn up.
    if (action.kind === "remove" && invites?.length)
      return t("workspace.confirm.remove_links_body", { name });
    return action.kind === "delete" && unpaid ? t("desktop.workspace.delete_body") : text("body");
  };
  return (
    <ConfirmDialog
      {...asked}
      title={text("title")}
      body={body()}
      subject={
        action.kind === "revoke" && action.invite.code ? `/join/${action.invite.code}` : undefined
      }
      cancelLabel={t("workspace.confirm.cancel")}
      confirmLabel={text("action")}
      destructive={action.kind !== "revoke"}
    >
      {(action.kind === "leave" || action.kind === "remove") && (
        <p className="text-muted-foreground text-ui">
          {t(`workspace.confirm.${action.kind}_groups`, { name })}
        </p>
      )}
    </ConfirmDialog>
  );
}
