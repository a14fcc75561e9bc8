// One text that an agent reads, folded to a line, and edited where it stands. Cloud
// agents show a copy: their own file is read once somebody edits it.

import type { AgentAssets, AgentRecord } from "@orvane/protocol/records/agents";
import type { RouteAnswer } from "@orvane/protocol/web-routes";
import { ChevronRight } from "lucide-react";
import { useId, useState } from "react";
import { type QueryResult, useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Textarea } from "../../design/input.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { MessageProse } from "../../prose/message-prose.tsx";
import { firstParagraphSummary, withoutTitle } from "./file-summary.ts";
import { type IdentityPath, identityFiles } from "./identity-files.ts";
import { useAgentText } from "./models.ts";

const RESOURCE = "GET /api/app/agents/{id}/resources/{path...}";

interface AgentFileSectionProps {
  readonly agent: AgentRecord;
  readonly assets: AgentAssets | undefined;
  readonly relPath: IdentityPath;
  readonly title: string;
  /** Stands for a file without text. */
  readonly empty: string;
}

export function AgentFileSection({ agent, assets, relPath, title, empty }: AgentFileSectionProps) {
  const workspaceId = useWorkspaceId();
  const text = useAgentText();
  const id = useId();
  const [expanded, setExpanded] = useState(false);
  const [isEditing, setIsEditing] = useState(false);
  const isLocal = agent.runtime_kind === "local";
  const live = useApiQuery(
    RESOURCE,
    { id: agent.id, path: relPath, workspaceId },
    { enabled: isLocal || isEditing },
  );
  const asset = identityFiles.find(({ path }) => path === relPath)?.asset;
  const copy = isLocal || !asset ? undefined : assets?.[asset];
  const content = live.data?.content ?? copy;
  const isReading = live.isLoading || (!isLocal && !assets);
  const summary =
    isReading && !content ? text("page_reading") : firstParagraphSummary(content) || empty;
  return (
    <li>
      <button
        type="button"
        aria-expanded={expanded}
        aria-controls={id}
        onClick={() => setExpanded(!expanded)}
        className="flex min-h-11 w-full items-center gap-3 px-4 py-2 text-left hover:bg-accent/40"
      >
        <span className="@xl:flex min-w-0 grow items-baseline gap-3">
          <span className="block w-36 shrink-0 font-medium">{title}</span>
          <span className="block min-w-0 grow truncate text-muted-foreground text-xs">
            {!expanded && summary}
          </span>
        </span>
        <ChevronRight
          className={mergeClassNames(
            "size-4 shrink-0 text-muted-foreground transition-transform duration-fast",
            expanded && "rotate-90",
          )}
        />
      </button>
      {expanded && (
        <div id={id} className="flex flex-col items-start gap-2 px-4 pb-4">
          {isEditing ? (
            <InlineEditor
              agentId={agent.id}
              relPath={relPath}
              title={title}
              live={live}
              onDone={() => setIsEditing(false)}
            />
          ) : (
            <>
              {isReading && !content ? (
                <Skeleton className="h-16 w-full" />
              ) : isLocal && live.isError && !live.data ? (
                <p className="text-muted-foreground">{text("page_file_read_failed")}</p>
              ) : content?.trim() ? (
                <div className="max-h-80 w-full overflow-y-auto rounded-lg bg-muted/50 px-4 py-3">
                  <MessageProse content={withoutTitle(content)} variant="agent" tone="card" />
                </div>
              ) : (
                <p className="text-muted-foreground">{empty}</p>
              )}
              {agent.can.edit && (
                <Button variant="outline" size="sm" onClick={() => setIsEditing(true)}>
                  {text("page_edit")}
                </Button>
              )}
            </>
          )}
        </div>
      )}
    </li>
  );
}

interface InlineEditorProps {
  readonly agentId: string;
  readonly relPath: IdentityPath;
  readonly title: string;
  readonly live: QueryResult<RouteAnswer<typeof RESOURCE>>;
  readonly onDone: () => void;
}

function InlineEditor({ agentId, relPath, title, live, onDone }: InlineEditorProps) {
  const workspaceId = useWorkspaceId();
  const text = useAgentText();
  const { execute: put, pending: saving } = useCoreCommand(
    "PUT /api/app/agents/{id}/resources/{path...}",
    text("settings_files_save_failed"),
  );
  const [typed, setTyped] = useState<string>();
  const cancel = (
    <Button variant="outline" size="sm" disabled={saving} onClick={onDone}>
      {text("settings_files_cancel")}
    </Button>
  );
  if (!live.data) {
    if (!live.isError) return <Skeleton className="h-32 w-full" />;
    return (
      <>
        <p className="text-muted-foreground">{text("page_file_read_failed")}</p>
        <div className="flex gap-2">
          {cancel}
          <Button size="sm" onClick={() => void live.refetch()}>
            {text("create.runtime_retry")}
          </Button>
        </div>
      </>
    );
  }
  const content = typed ?? live.data.content;
  const save = async () => {
    if ((await put({ id: agentId, path: relPath, workspaceId, body: { content } })).ok) onDone();
  };
  return (
    <>
      <Textarea
        ref={focusOnce}
        aria-label={title}
        disabled={saving}
        value={content}
        onChange={(event) => setTyped(event.target.value)}
        className="max-h-96 min-h-32 font-mono text-ui"
      />
      <div className="flex gap-2 self-end">
        {cancel}
        <Button size="sm" loading={saving} onClick={() => void save()}>
          {text("settings_files_save")}
        </Button>
      </div>
    </>
  );
}

function focusOnce(field: HTMLTextAreaElement | null): void {
  field?.focus();
}
