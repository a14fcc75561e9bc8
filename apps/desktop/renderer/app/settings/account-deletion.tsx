/*
 * Lets users delete their account, in two requests. The first asks what deletion would entail, and
 * its answer decides which dialog opens: one that names the workspaces standing in the way, or one
 * that asks for confirmation. Only the confirmation sends the second request, and success signs
 * the user out. Both dialogs share one open flag and split on whether anything blocks, so they
 * can't be open together.
 */
import type { AccountDeletionCheck, WorkspaceName } from "@orvane/protocol/records/account";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useIsUnpaid, useWorkspaceIdentity } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { Dialog, DialogContent, DialogFooter, DialogHeader } from "../../design/dialog.tsx";
import { useI18n, useTextsFrom } from "../../i18n/provider.tsx";

export function AccountDeletion({ onSignOut }: { readonly onSignOut: () => void }) {
  const { t } = useI18n();
  const unpaid = useIsUnpaid();
  const me = useWorkspaceIdentity();
  // Names the service by its host, or this computer for a local account. `new URL` throws on
  // anything but an absolute URL, so `origin` is parsed only for accounts at a service.
  const place = me?.at_service ? new URL(me.origin).host : t("desktop.accounts.here");
  // Handed to both commands as their failure text, so a failed check and a failed deletion read
  // the same.
  const failed = t("settings.account.security.delete_failed");
  const checking = useCoreCommand("GET /api/app/me/deletion", failed);
  const deleting = useCoreCommand("DELETE /api/app/me", failed);
  // Null until the first check succeeds. It is kept when a dialog closes and replaced by the next
  // successful check.
  const [check, setCheck] = useState<AccountDeletionCheck | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  // Puts the prefix before each key: "account" becomes "settings.account.security.delete_account".
  const text = useTextsFrom("settings.account.security.delete_");
  const start = async () => {
    // Ignores further clicks while a check is in flight, so one answer can't overtake another.
    if (checking.pending) return;
    const result = await checking.execute({});
    // After a failed check no dialog opens, because there would be nothing to base the choice
    // between them on.
    if (!result.ok) return;
    // Set together with the open flag, so the dialog that opens already rests on the new answer
    // rather than the previous one.
    setCheck(result.data);
    setIsOpen(true);
  };
  // The result is returned to the confirm dialog even on failure, so the dialog can react to it.
  // Signing out comes first and only on success.
  const remove = async () => {
    const result = await deleting.execute({});
    if (result.ok) onSignOut();
    return result;
  };
  // False before any check, which alone would select the confirmation; `isOpen` keeps it shut
  // until an answer is there.
  const isBlocked = (check?.blocking_workspaces.length ?? 0) > 0;
  return (
    <>
      <Button
        variant="outline"
        className="text-destructive"
        loading={checking.pending}
        onClick={() => void start()}
      >
        {text("account")}
      </Button>
      <Dialog open={isOpen && isBlocked} onOpenChange={setIsOpen}>
        <DialogContent className="sm:max-w-md">
          <DialogHeader title={text("blocked_title")} description={text("blocked_body")} />
          <Names workspaces={check?.blocking_workspaces ?? []} />
          <DialogFooter>
            <Button onClick={() => setIsOpen(false)}>{text("blocked_ok")}</Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
      <ConfirmDialog
        open={isOpen && !isBlocked}
        onOpenChange={setIsOpen}
        title={text("confirm_title")}
        body={unpaid ? t("desktop.account.delete_body") : text("confirm_body")}
        // Somebody may have one at this computer and others at services.
        subject={me ? `${me.email} · ${place}` : undefined}
        cancelLabel={text("cancel")}
        confirmLabel={text("confirm_action")}
        onConfirm={remove}
      >
        {check && check.workspaces_to_delete.length > 0 && (
          <div className="rounded-lg border bg-muted/60 px-3 py-2">
            <p>{text("confirm_workspaces")}</p>
            <Names workspaces={check.workspaces_to_delete} />
            {!unpaid && (
              <p className="text-muted-foreground text-xs">{text("confirm_subscriptions")}</p>
            )}
          </div>
        )}
      </ConfirmDialog>
    </>
  );
}

/**
 * Lists the workspaces by id as key, since two of them may share a name. Used for the blocking
 * ones and for those deleted along with the account.
 */
function Names({ workspaces }: { readonly workspaces: readonly WorkspaceName[] }) {
  return (
    <ul className="my-1 list-disc pl-5 font-medium">
      {workspaces.map(({ id, name }) => (
        <li key={id}>{name}</li>
      ))}
    </ul>
  );
}
