import { nameFrom } from "@orvane/protocol/names";
import { LONGEST_WORKSPACE_NAME } from "@orvane/protocol/records/workspace";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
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
  const { execute, pending, problem } = useCoreCommand("POST /api/app/workspaces", {
    failed: t("create_failed"),
    reasons: { free_workspace_limit: t("free_limit_reached") },
    shownHere: true,
  });
  const openWorkspace = useOpenWorkspace();
  useModalScreen("workspace_create", open);
  const wanted = nameFrom(name);

  const create = async () => {
    if (!wanted || pending) return;
    const result = await execute({ body: { name: wanted } });
    if (!result.ok) return;
    // It exists now, whatever comes of this: a second try would make another one.
    setName("");
    onOpenChange(false);
    void openWorkspace(result.data.workspace.id);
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
          maxLength={LONGEST_WORKSPACE_NAME}
          onChange={(event) => setName(event.currentTarget.value)}
          onKeyDown={(event) =>
            event.key === "Enter" && !isComposingEvent(event.nativeEvent) && void create()
          }
          placeholder={t("name_placeholder")}
          aria-label={t("name_label")}
          autoFocus
        />
        {problem && (
          <p role="alert" className="text-destructive">
            {problem}
          </p>
        )}
        <DialogFooter>
          <Button variant="outline" onClick={() => onOpenChange(false)}>
            {t("cancel")}
          </Button>
          <Button disabled={!wanted} loading={pending} onClick={() => void create()}>
            {t("create")}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
