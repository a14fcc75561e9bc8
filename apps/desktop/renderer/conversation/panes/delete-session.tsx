import { CoreCallError, useErrorText } from "../../data/errors.ts";
import { useApiRequest } from "../../data/hooks.ts";
import { useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../design/dialog.tsx";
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
  const errorText = useErrorText();
  const { forgetConversation } = useWorkbenchStore();
  const { execute, pending } = useApiRequest();
  const remove = async () => {
    const path = `/api/app/sessions/${encodeURIComponent(sessionId)}`;
    const result = await execute({ method: "DELETE", path, workspaceId });
    if (!result.ok) {
      const description = errorText(new CoreCallError(result.error));
      toast.error(t("settings.threads.delete_failed"), { description });
      return;
    }
    toast.success(t("settings.threads.deleted_toast"));
    onOpenChange(false);
    forgetConversation(`session:${sessionId}`);
    onDeleted();
  };
  return (
    <Dialog open={open} onOpenChange={(next) => !pending && onOpenChange(next)}>
      <DialogContent className="sm:max-w-md">
        <DialogHeader>
          <DialogTitle>{t("settings.threads.delete_title")}</DialogTitle>
          <DialogDescription>{t("settings.threads.delete_body")}</DialogDescription>
        </DialogHeader>
        <div className="truncate rounded-lg border bg-muted/60 px-3 py-2 font-medium">{title}</div>
        <DialogFooter>
          <Button variant="outline" disabled={pending} onClick={() => onOpenChange(false)}>
            {t("settings.threads.delete_cancel")}
          </Button>
          <Button variant="destructive" loading={pending} onClick={() => void remove()}>
            {t("settings.threads.delete_confirm")}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
