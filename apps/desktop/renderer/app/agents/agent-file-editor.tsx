// One text of an agent in an editor. What was typed stays until it is saved or thrown away
// with "Cancel", wherever the file is opened next.

import { useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useReadTyped, useTyped } from "../../data/typed-texts.ts";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useUnsaved } from "../../design/dialog.tsx";
import { Problem } from "../../design/field.tsx";
import { Textarea } from "../../design/input.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { isMemoryEntry } from "./identity-files.ts";
import { useAgentText } from "./models.ts";

/**
 * Loads one file of an agent into a text field, and saves or deletes it. What is typed is kept
 * outside the component, under the key made here, together with `base`, the file's text when
 * typing began. The editor and `useUnsavedFiles` read the same place, which is how other
 * components learn of a draft. A save or deletion that succeeds forgets the draft first and then
 * calls `onDone`.
 */
const placeOf = (agentId: string, relPath: string) => `agents/${agentId}/${relPath}`;

/** What somebody has begun to write into a file and not saved. */
export function useUnsavedFiles(agentId: string): (relPath: string) => string | undefined {
  const read = useReadTyped();
  // Undefined means that there is no draft. An empty string is one: somebody has cleared the file
  // and not saved it.
  return (relPath) => read(placeOf(agentId, relPath)).content;
}

/**
 * A text of an agent. The name of a file may be too long for a topic of its own, in most letters
 * but Latin ones; the list of files changes with each of them.
 */
export function useAgentFile(agentId: string, relPath: string, enabled = true) {
  const workspaceId = useWorkspaceId();
  return useApiQuery(
    "GET /api/app/agents/{id}/resources/{path...}",
    { id: agentId, path: relPath, workspaceId },
    { enabled, topics: [`list:/api/app/agents/${agentId}/resources`] },
  );
}

interface AgentFileEditorProps {
  readonly agentId: string;
  readonly relPath: string;
  readonly label: string;
  /** How much room the text has. */
  readonly className: string;
  /**
   * Called after a save, a deletion or a cancel, with the draft already forgotten.
   */
  readonly onDone: () => void;
}

export function AgentFileEditor({
  agentId,
  relPath,
  label,
  className,
  onDone,
}: AgentFileEditorProps) {
  const workspaceId = useWorkspaceId();
  const text = useAgentText();
  const { t } = useI18n();
  const file = { id: agentId, path: relPath, workspaceId };
  const { data, isError, refetch } = useAgentFile(agentId, relPath);
  const saving = useCoreCommand("PUT /api/app/agents/{id}/resources/{path...}", {
    failed: text("settings_files_save_failed"),
    shownHere: true,
  });
  const deleting = useCoreCommand("DELETE /api/app/agents/{id}/resources/{path...}", {
    failed: text("settings_files_delete_failed"),
    shownHere: true,
  });
  const { typed, type, forget } = useTyped<"content" | "base">(placeOf(agentId, relPath));
  const [isDeleting, setIsDeleting] = useState(false);
  // The draft wins over the loaded text, so a refetch doesn't overwrite what was typed. It takes
  // `??` and not `||`, or a cleared field would fill up again with the file's text.
  const content = typed.content ?? data?.content ?? "";
  // A draft equal to the file is no change, for instance when the same words have been saved
  // elsewhere in the meantime.
  const isChanged = typed.content !== undefined && typed.content !== data?.content;
  useUnsaved(isChanged, forget);
  const busy = saving.pending || deleting.pending;
  // One line serves both commands, so each resets the other before it starts. Otherwise an old
  // failed save would hide why a deletion failed.
  const problem = saving.problem ?? deleting.problem;

  // Forgets before `onDone`: a draft left behind would still be shown as unsaved in the lists of
  // files.
  const end = () => {
    forget();
    onDone();
  };
  const save = async () => {
    deleting.reset();
    // After a failure the draft and the editor stay, and `problem` says what went wrong.
    if ((await saving.execute({ ...file, body: { content } })).ok) end();
  };
  const remove = async () => {
    saving.reset();
    const result = await deleting.execute(file);
    if (result.ok) end();
    return result;
  };
  // Made up here because two places use it: a draft can be given up even when its file can't be
  // read.
  const cancel = (
    <Button variant="outline" disabled={busy} onClick={end}>
      {text("settings_files_cancel")}
    </Button>
  );
  // Without the file there is nothing to take `base` from, so the field waits for it even when
  // there is a draft. An error with data at hand leaves the editor open.
  if (!data) {
    if (!isError) return <Skeleton className={className} />;
    return (
      <div className="flex flex-col items-start gap-3">
        <p className="text-muted-foreground">{text("page_file_read_failed")}</p>
        <div className="flex gap-2">
          {cancel}
          <Button onClick={() => void refetch()}>{text("create.runtime_retry")}</Button>
        </div>
      </div>
    );
  }
  // The first change stores the file's text as `base`, later ones keep it, and typing back to the
  // file's text drops the draft. With "a" in the file, typing "ab" stores base "a"; if the file
  // then becomes "c", base and file differ and the notice appears, while the field keeps "ab".
  return (
    <div className="flex w-full flex-col gap-3">
      <Textarea
        ref={focusOnce}
        aria-label={label}
        spellCheck={false}
        disabled={busy}
        value={content}
        onChange={({ target: { value } }) =>
          value === data.content
            ? forget()
            : type({ content: value, base: typed.base ?? data.content })
        }
        className={`${className} font-mono text-ui`}
      />
      <Problem text={isChanged && typed.base !== data.content && t("desktop.agent.file_changed")} />
      <Problem text={problem} />
      <div className="flex items-center gap-2">
        <span className="grow text-muted-foreground text-xs tabular-nums">
          {text("settings_files_chars", { count: content.length })}
        </span>
        {isMemoryEntry(relPath) && (
          <Button variant="destructive" disabled={busy} onClick={() => setIsDeleting(true)}>
            {text("settings_files_delete_log")}
          </Button>
        )}
        <ConfirmDialog
          open={isDeleting}
          onOpenChange={setIsDeleting}
          title={t("desktop.group.last_title", { name: relPath })}
          body={t("desktop.agent.delete_log_body")}
          cancelLabel={text("settings_files_cancel")}
          confirmLabel={text("settings_files_delete_log")}
          onConfirm={remove}
        />
        {cancel}
        <Button loading={busy} onClick={() => void save()}>
          {text("settings_files_save")}
        </Button>
      </div>
    </div>
  );
}

/** People go on behind the text. */
function focusOnce(field: HTMLTextAreaElement | null): void {
  // Null comes when the field goes away. As one function outside the component it stays the same
  // between renders, so React calls it when the field appears and not after each keystroke.
  field?.focus();
}
