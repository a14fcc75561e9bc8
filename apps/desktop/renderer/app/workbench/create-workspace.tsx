/*
 * Asks for a name and creates a workspace from it, closing the dialog before the request is sent.
 * The button and the Enter key both lead to create, which hands goToNewWorkspace a callback that
 * makes the request and returns the new id, or undefined on failure. The typed name outlives the
 * closed dialog, so a failed request can open it again with the text and the problem in place.
 */
import { nameFrom } from "@orvane/protocol/names";
import { LONGEST_WORKSPACE_NAME } from "@orvane/protocol/records/workspace";
import { useState } from "react";
import { flushSync } from "react-dom";
import { useCoreCommand } from "../../data/hooks.ts";
import { useObjection } from "../../data/objection.ts";
import { useModalScreen } from "../../data/screens.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { Dialog, DialogContent, DialogFooter, DialogHeader } from "../../design/dialog.tsx";
import { Problem } from "../../design/field.tsx";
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
  // Tests the raw text and not wanted, so text from which nameFrom makes nothing still counts as
  // something written. A closed dialog raises no objection.
  useObjection(open && name !== "");
  const { execute, problem, reset } = useCoreCommand("POST /api/app/workspaces", {
    failed: t("create_failed"),
    reasons: { free_workspace_limit: t("free_limit_reached") },
    shownHere: true,
  });
  const { goToNewWorkspace } = useWorkbenchActions();
  useModalScreen("workspace_create", open);
  const wanted = nameFrom(name);

  const create = () => {
    // The disabled button does not cover the Enter key, which calls create directly.
    if (!wanted) return;
    // The message box takes no keys from below a dialog.
    flushSync(() => onOpenChange(false));
    // What is typed from here on is for the new workspace.
    void goToNewWorkspace(async () => {
      // Sends the name as nameFrom returned it, which may differ from the text in the field.
      const result = await execute({ body: { name: wanted } });
      // Cleared only on success; after a failure the reopened dialog needs the text for another
      // try.
      if (result.ok) setName("");
      else onOpenChange(true);
      return result.ok ? result.data.workspace.id : undefined;
    });
  };
  // Closing by hand drops the last problem but leaves the name in state, so it is there when the
  // dialog opens again.
  const change = (isOpen: boolean) => {
    if (!isOpen) reset();
    onOpenChange(isOpen);
  };

  return (
    <Dialog open={open} onOpenChange={change}>
      <DialogContent>
        <DialogHeader title={t("create")} description={t("create_hint")} />
        <Input
          value={name}
          maxLength={LONGEST_WORKSPACE_NAME}
          onChange={(event) => setName(event.currentTarget.value)}
          onKeyDown={(event) => {
            // During input method composition Enter confirms the composed characters and must not
            // submit a half-written name.
            if (event.key !== "Enter" || isComposingEvent(event.nativeEvent)) return;
            // It would begin a line where people write next.
            event.preventDefault();
            create();
          }}
          placeholder={t("name_placeholder")}
          aria-label={t("name_label")}
          autoFocus
        />
        <Problem text={problem} />
        <DialogFooter>
          <Button variant="outline" onClick={() => change(false)}>
            {t("cancel")}
          </Button>
          <Button disabled={!wanted} onClick={create}>
            {t("create")}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
