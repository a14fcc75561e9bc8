// The files of an agent's workspace: all of them in a list, and one in an editor.

import { ChevronLeft, ChevronRight, Files, FileText, NotebookText } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useUnsaved } from "../../design/dialog.tsx";
import { Textarea } from "../../design/input.tsx";
import { SettingsSection } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { identityFiles, isMemoryEntry } from "./identity-files.ts";
import { useAgentText } from "./models.ts";
import { ScriptedNote } from "./scripted-note.tsx";

export function AgentFilesPanel({ agentId }: { readonly agentId: string }) {
  const text = useAgentText();
  const [picked, setPicked] = useState<string>();
  return (
    <SettingsSection
      icon={Files}
      title={text("settings_files_title")}
      description={text("settings_files_description")}
    >
      <ScriptedNote agentIds={[agentId]} />
      {picked === undefined ? (
        <AgentFileList agentId={agentId} onPick={setPicked} />
      ) : (
        <AgentFileEditor
          key={picked}
          agentId={agentId}
          relPath={picked}
          onBack={() => setPicked(undefined)}
        />
      )}
    </SettingsSection>
  );
}

interface AgentFileListProps {
  readonly agentId: string;
  readonly onPick: (path: string) => void;
}

function AgentFileList({ agentId, onPick }: AgentFileListProps) {
  const workspaceId = useWorkspaceId();
  const text = useAgentText();
  const { data, isLoading } = useApiQuery("GET /api/app/agents/{id}/resources", {
    id: agentId,
    workspaceId,
  });
  const known = (isMemory: boolean) =>
    identityFiles
      .filter(({ path }) => path.startsWith("memory/") === isMemory)
      .map(({ path, help }) => (
        <AgentFileRow key={path} path={path} help={text(help)} onPick={onPick} />
      ));
  return (
    <div className="flex flex-col gap-5">
      <AgentFileGroup label={text("settings_files_group_identity")}>{known(false)}</AgentFileGroup>
      <AgentFileGroup label={text("settings_files_group_memory")}>
        {known(true)}
        {(data?.entries ?? []).map((path) => (
          <AgentFileRow
            key={path}
            path={path}
            help={text("settings_files_help_entry")}
            onPick={onPick}
          />
        ))}
        {isLoading && (
          <li className="px-3 py-2.5 text-muted-foreground text-xs">
            {text("settings_files_loading")}
          </li>
        )}
      </AgentFileGroup>
    </div>
  );
}

interface AgentFileGroupProps {
  readonly label: string;
  readonly children: ReactNode;
}

function AgentFileGroup({ label, children }: AgentFileGroupProps) {
  return (
    <section aria-label={label}>
      <h3 className="mb-1.5 font-medium text-[0.6875rem] text-muted-foreground uppercase tracking-wide">
        {label}
      </h3>
      <ul className="divide-y overflow-hidden rounded-xl border">{children}</ul>
    </section>
  );
}

interface AgentFileRowProps {
  readonly path: string;
  readonly help: string;
  readonly onPick: (path: string) => void;
}

function AgentFileRow({ path, help, onPick }: AgentFileRowProps) {
  const Icon = isMemoryEntry(path) ? NotebookText : FileText;
  return (
    <li>
      <button
        type="button"
        onClick={() => onPick(path)}
        className="flex w-full items-center gap-3 px-3 py-2 text-left hover:bg-accent/60"
      >
        <Icon className="size-4 shrink-0 text-muted-foreground" />
        <span className="min-w-0 grow">
          <span className="block truncate font-mono text-xs">{path}</span>
          <span className="block truncate text-muted-foreground text-xs">{help}</span>
        </span>
        <ChevronRight className="size-4 shrink-0 text-muted-foreground" />
      </button>
    </li>
  );
}

interface AgentFileEditorProps {
  readonly agentId: string;
  readonly relPath: string;
  readonly onBack: () => void;
}

function AgentFileEditor({ agentId, relPath, onBack }: AgentFileEditorProps) {
  const workspaceId = useWorkspaceId();
  const text = useAgentText();
  const { t } = useI18n();
  const file = { id: agentId, path: relPath, workspaceId };
  const { data, isError } = useApiQuery("GET /api/app/agents/{id}/resources/{path...}", file);
  const saving = useCoreCommand("PUT /api/app/agents/{id}/resources/{path...}", {
    failed: text("settings_files_save_failed"),
    shownHere: true,
  });
  const deleting = useCoreCommand("DELETE /api/app/agents/{id}/resources/{path...}", {
    failed: text("settings_files_delete_failed"),
    shownHere: true,
  });
  const busy = saving.pending || deleting.pending;
  const problem = saving.problem ?? deleting.problem;
  /** What was typed stays when the agent writes to the file meanwhile. */
  const [typed, setTyped] = useState<string>();
  const content = typed ?? data?.content ?? "";
  useUnsaved(typed !== undefined && typed !== data?.content);
  const [isDeleting, setIsDeleting] = useState(false);
  const save = async () => {
    deleting.reset();
    if ((await saving.execute({ ...file, body: { content } })).ok) onBack();
  };
  const remove = async () => {
    saving.reset();
    const result = await deleting.execute(file);
    if (result.ok) onBack();
    return result;
  };
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center gap-2">
        <Button variant="ghost" size="sm" disabled={busy} onClick={onBack}>
          <ChevronLeft /> {text("settings_files_all")}
        </Button>
        <span className="truncate font-mono text-xs">{relPath}</span>
      </div>
      {!data ? (
        isError ? (
          <p className="text-muted-foreground">{text("page_file_read_failed")}</p>
        ) : (
          <Skeleton className="h-[50vh]" />
        )
      ) : (
        <Textarea
          aria-label={relPath}
          spellCheck={false}
          disabled={busy}
          value={content}
          onChange={(event) => setTyped(event.target.value)}
          className="max-h-[70vh] min-h-[50vh] font-mono text-ui"
        />
      )}
      {problem && (
        <p role="alert" className="text-destructive">
          {problem}
        </p>
      )}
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
        <Button variant="outline" disabled={busy} onClick={onBack}>
          {text("settings_files_cancel")}
        </Button>
        <Button loading={busy} disabled={!data} onClick={() => void save()}>
          {text("settings_files_save")}
        </Button>
      </div>
    </div>
  );
}
