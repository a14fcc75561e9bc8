/*
 * Asks for a name, creates a workspace with it and opens that workspace. The Enter key and the
 * button both lead to the same function, which does the checking itself. On success the name is
 * cleared and the dialog closed before the new workspace opens; on failure the dialog stays with
 * the name still in it and an error beneath, with a text of its own for the limit on free
 * workspaces.
 */
import { useState } from "react";
import { useApiRequest } from "../../data/hooks.ts";
import { useOpenWorkspace } from "../../data/open-conversation.ts";
import { useModalScreen } from "../../data/screens.ts";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../design/dialog.tsx";
import { Input } from "../../design/input.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { useNamespacedT } from "../../i18n/provider.tsx";

interface CreateWorkspaceDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export function CreateWorkspaceDialog({ open, onOpenChange }: CreateWorkspaceDialogProps) {
  const t = useNamespacedT("workspace");
  const [name, setName] = useState("");
  const request = useApiRequest();
  const openWorkspace = useOpenWorkspace();
  useModalScreen("workspace_create", open);
  // Typing "  Acme " sends "Acme". Spaces alone give an empty text, which disables the button and
  // makes create return early.
  const wanted = name.trim();

  const create = async () => {
    // Enter gets here without passing the button, so its disabled state doesn't help. The pending
    // check keeps a second Enter from creating another workspace.
    if (!wanted || request.pending) return;
    const result = await request.execute({
      method: "POST",
      path: "/api/app/workspaces",
      body: { name: wanted },
    });
    if (!result.ok) return;
    // The cast only tells the compiler the shape; the id is expected under workspace in the
    // answer.
    const { id } = (result.data as { workspace: { id: string } }).workspace;
    // It exists now, whatever comes of this: a second try would make another one.
    setName("");
    onOpenChange(false);
    // Not waited for: the dialog is already closed, and the outcome of opening doesn't bring it
    // back.
    void openWorkspace(id);
  };

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t("create")}</DialogTitle>
          <DialogDescription>{t("create_hint")}</DialogDescription>
        </DialogHeader>
        <Input
          value={name}
          onChange={(event) => setName(event.currentTarget.value)}
          onKeyDown={(event) =>
            event.key === "Enter" && !isComposingEvent(event.nativeEvent) && void create()
          }
          placeholder={t("name_placeholder")}
          aria-label={t("name_label")}
          autoFocus
        />
        {request.error && (
          <p role="alert" className="text-destructive">
            {t(
              request.error.code === "free_workspace_limit"
                ? "free_limit_reached"
                : "create_failed",
            )}
          </p>
        )}
        <DialogFooter>
          <Button variant="outline" onClick={() => onOpenChange(false)}>
            {t("cancel")}
          </Button>
          <Button disabled={!wanted} loading={request.pending} onClick={() => void create()}>
            {t("create")}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
