/*
 * Asks for confirmation before a session is deleted, then sends the request and tells the caller
 * through onDeleted once it has succeeded.
 */
import { useCoreCommand } from "../../data/hooks.ts";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

interface DeleteSessionDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly workspaceId: string;
  readonly sessionId: string;
  readonly title: string;
  readonly onDeleted: () => void;
}

export function DeleteSessionDialog({
  open,
  onOpenChange,
  workspaceId,
  sessionId,
  title,
  onDeleted,
}: DeleteSessionDialogProps) {
  const { t } = useI18n();
  const toast = useToast();
  const { execute } = useCoreCommand(
    "DELETE /api/app/sessions/{id}",
    t("settings.threads.delete_failed"),
  );
  // Hands the result back to ConfirmDialog in both cases, so the dialog can tell a failure from a
  // success.
  const remove = async () => {
    const result = await execute({ id: sessionId, workspaceId });
    // A failure ends here, before the success toast and onDeleted; the caller must not act as if
    // the session were gone.
    if (!result.ok) return result;
    toast.success(t("settings.threads.deleted_toast"));
    // Called after the request was accepted, so a caller may leave the conversation here.
    onDeleted();
    return result;
  };
  return (
    <ConfirmDialog
      open={open}
      onOpenChange={onOpenChange}
      title={t("settings.threads.delete_title")}
      body={t("settings.threads.delete_body")}
      subject={title}
      cancelLabel={t("settings.threads.delete_cancel")}
      confirmLabel={t("settings.threads.delete_confirm")}
      onConfirm={remove}
    >
      <p className="text-muted-foreground">{t("desktop.conversation.files_go")}</p>
    </ConfirmDialog>
  );
}
