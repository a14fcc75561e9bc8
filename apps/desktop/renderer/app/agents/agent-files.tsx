// The files of an agent's workspace: all of them in a list, or one in the editor.

import { ChevronLeft, ChevronRight, Files, FileText, NotebookText } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useApiQuery } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { LoadFailure } from "../../design/load-failure.tsx";
import { SettingsSection } from "../../design/settings.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentFileEditor, useUnsavedFiles } from "./agent-file-editor.tsx";
import { identityFiles, isMemoryEntry } from "./identity-files.ts";
import { useAgentText } from "./models.ts";
import { ScriptedNote } from "./scripted-note.tsx";

/**
 * Switches between a list of an agent's files and an editor for the one picked. `picked` holds the
 * path and decides which is shown: a row sets it through `onPick`, and the button back, a save, a
 * deletion or a cancel clears it. The button back leaves a draft where it is, and the list then
 * shows that draft in place of the file's help text. The list draws the files it knows at once and
 * adds the entries from its query when they arrive.
 */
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
        <div className="flex flex-col gap-3">
          <div className="flex items-center gap-2">
            <Button variant="ghost" size="sm" onClick={() => setPicked(undefined)}>
              <ChevronLeft /> {text("settings_files_all")}
            </Button>
            <span className="truncate font-mono text-xs">{picked}</span>
          </div>
          <AgentFileEditor
            key={picked}
            agentId={agentId}
            relPath={picked}
            label={picked}
            className="max-h-[70vh] min-h-[50vh]"
            onDone={() => setPicked(undefined)}
          />
        </div>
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
  // Just the further memory entries depend on this query. The known files come from
  // `identityFiles` and can be opened even when it fails.
  const query = useApiQuery("GET /api/app/agents/{id}/resources", { id: agentId, workspaceId });
  const { data } = query;
  const { t } = useI18n();
  const unsaved = useUnsavedFiles(agentId);
  // Serves known files and entries alike. A draft takes the place of the help text, also when it
  // is empty, as only undefined means that there is none.
  const row = (path: string, help: string) => {
    const begun = unsaved(path);
    return (
      <AgentFileRow
        key={path}
        path={path}
        help={begun === undefined ? help : `${t("desktop.inbox.draft_prefix")}${begun}`}
        onPick={onPick}
      />
    );
  };
  // Splits the known files by path, so that each lands in exactly one group: a path such as
  // `SOUL.md` comes with `known(false)`, one that begins with `memory/` with `known(true)`.
  const known = (isMemory: boolean) =>
    identityFiles
      .filter(({ path }) => path.startsWith("memory/") === isMemory)
      .map(({ path, help }) => row(path, text(help)));
  // Entries keep the order of the response, after the known memory files. The last row stands for
  // them until there is data and tells of loading or failure; once entries are there, a later
  // error doesn't remove them.
  return (
    <div className="flex flex-col gap-5">
      <AgentFileGroup label={text("settings_files_group_identity")}>{known(false)}</AgentFileGroup>
      <AgentFileGroup label={text("settings_files_group_memory")}>
        {known(true)}
        {(data?.entries ?? []).map((path) => row(path, text("settings_files_help_entry")))}
        {!data && (
          <li className="px-3 py-2.5 text-muted-foreground text-xs">
            {query.isError ? <LoadFailure query={query} /> : text("settings_files_loading")}
          </li>
        )}
      </AgentFileGroup>
    </div>
  );
}

interface AgentFileGroupProps {
  readonly label: string;
  /**
   * Goes straight into a `ul`, so each child has to be an `li`, as `AgentFileRow` and the loading
   * row are.
   */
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
  /**
   * Shown as it is and handed to `onPick` unchanged, so it has to be the path that the editor can
   * load.
   */
  readonly path: string;
  /**
   * May be a whole draft of many lines: the row shows it on one line and cuts off the rest.
   */
  readonly help: string;
  readonly onPick: (path: string) => void;
}

/**
 * `isMemoryEntry` picks the icon here, and in the editor the same test decides whether the file
 * can be deleted.
 */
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
