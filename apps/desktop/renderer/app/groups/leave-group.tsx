// How a person leaves a group, or deletes it. Whoever is its last member does both at once.

import type { GroupMeta } from "@orvane/protocol/records/conversation";
import type { GroupVisibility } from "@orvane/protocol/records/groups";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { DialogFooter } from "../../design/dialog.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * Visibility is passed separately from the record because it is the value the settings show, so
 * the leave button comes and goes together with the choice made there.
 */
interface LeaveGroupProps {
  readonly record: GroupMeta;
  readonly visibility: GroupVisibility;
  readonly onClose: () => void;
}

/**
 * Offers leaving, deleting, both or nothing. Each button opens its own question, and the group is
 * closed in the workbench after the server has agreed.
 */
export function LeaveGroup({ record: { group, members }, visibility, onClose }: LeaveGroupProps) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const workbench = useWorkbenchActions();
  const viewer = useWorkspaceIdentity();
  const failed = t("settings.chat.action_failed");
  const leaving = useCoreCommand("DELETE /api/app/groups/{id}/members/{memberId}", failed);
  const deleting = useCoreCommand("DELETE /api/app/groups/{id}", failed);
  const [isAsking, setIsAsking] = useState(false);
  const [isLeaving, setIsLeaving] = useState(false);
  // Agents do not count: one person with three agents is the last member, two people without
  // agents are not.
  const isLast = members.filter(({ kind }) => kind !== "agent").length === 1;
  /** What the question says. Others may come or go while somebody is about to answer it. */
  const [asksOfLast, setAsksOfLast] = useState(isLast);
  // The kind is compared too, so an agent whose id equalled the viewer's would not be taken for
  // them. The request to leave needs member_id, which is a different field from the id matched
  // here.
  const own = members.find(({ kind, id }) => kind !== "agent" && id === viewer?.user_id);
  // Stays undefined in a public group, which therefore has no leave button even for its members.
  const membership = visibility === "private" ? own?.member_id : undefined;
  // Must stay below the hooks, because React needs the same hooks to run in every render.
  if (!membership && !group.can.delete) return null;
  // Shared by leaving and deleting, and called after success alone; after a failure the settings
  // and the conversation stay open.
  const forget = () => {
    onClose();
    workbench.leave(`group:${group.id}`, { workspaceId, page: null });
  };
  const askToLeave = () => {
    // Fixes the wording at the moment of asking, so the question does not change under the reader
    // when the members do.
    setAsksOfLast(isLast);
    setIsLeaving(true);
  };
  const leave = async () => {
    const result = await leaving.execute({ id: group.id, memberId: membership ?? "", workspaceId });
    if (result.ok) forget();
    return result;
  };
  const remove = async () => {
    const result = await deleting.execute({ id: group.id, workspaceId });
    if (result.ok) forget();
    return result;
  };
  const filesGo = <p className="text-muted-foreground">{t("desktop.conversation.files_go")}</p>;
  // The second question deletes only if it spoke of the last member and that still holds. If it
  // did and somebody has joined since, confirming just leaves. If it spoke of leaving and the
  // others have gone since, it also just leaves, because deletion was never mentioned.
  return (
    <DialogFooter>
      {membership && (
        <Button variant="outline" onClick={askToLeave}>
          {t("settings.chat.group_leave")}
        </Button>
      )}
      {group.can.delete && (
        <Button variant="ghost" className="text-destructive" onClick={() => setIsAsking(true)}>
          {t("settings.chat.group_delete")}
        </Button>
      )}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t("settings.chat.group_delete")}
        body={t("settings.chat.group_delete_confirm")}
        subject={group.name}
        cancelLabel={t("settings.chat.group_cancel")}
        confirmLabel={t("settings.chat.group_delete")}
        onConfirm={remove}
      >
        {filesGo}
      </ConfirmDialog>
      <ConfirmDialog
        open={isLeaving}
        onOpenChange={setIsLeaving}
        title={t(`desktop.group.${asksOfLast ? "last" : "leave"}_title`, { name: group.name })}
        body={t(`desktop.group.${asksOfLast ? "last" : "leave"}_body`)}
        cancelLabel={t("settings.chat.group_cancel")}
        confirmLabel={t(`settings.chat.group_${asksOfLast ? "delete" : "leave"}`)}
        onConfirm={asksOfLast && isLast ? remove : leave}
      >
        {asksOfLast && filesGo}
      </ConfirmDialog>
    </DialogFooter>
  );
}
