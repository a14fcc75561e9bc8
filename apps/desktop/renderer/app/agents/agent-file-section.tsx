// One text that an agent reads, folded to a line, and edited where it stands. Cloud
// agents show a copy: their own file is read once somebody edits it.

import type { AgentAssets, AgentRecord } from "@orvane/protocol/records/agents";
import { useState } from "react";
import { Button } from "../../design/button.tsx";
import { FoldArrow, useFold } from "../../design/fold.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { MessageProse } from "../../prose/message-prose.tsx";
import { AgentFileEditor, useAgentFile, useUnsavedFiles } from "./agent-file-editor.tsx";
import { firstParagraphSummary, withoutTitle } from "./file-summary.ts";
import { type IdentityPath, identityFiles } from "./identity-files.ts";
import { useAgentText } from "./models.ts";

/**
 * Shows one known file of an agent as a row that unfolds to its text or, on demand, to an editor.
 * The text comes from the live file if that has been read, else from the copy in `assets`, which
 * agents with a local runtime don't use. A draft comes before both in the summary of the folded
 * row, and makes the section start in the editor. When the editor is done, the section goes back
 * to showing the text.
 */
interface AgentFileSectionProps {
  readonly agent: AgentRecord;
  readonly assets: AgentAssets | undefined;
  readonly relPath: IdentityPath;
  readonly title: string;
  /** Stands for a file without text. */
  readonly empty: string;
}

export function AgentFileSection({ agent, assets, relPath, title, empty }: AgentFileSectionProps) {
  const text = useAgentText();
  const { open, id, button } = useFold();
  const { t } = useI18n();
  const begun = useUnsavedFiles(agent.id)(relPath);
  // Read once, at the first render. A draft begun in another place is thus met in the editor as
  // soon as the row is unfolded.
  const [isEditing, setIsEditing] = useState(begun !== undefined);
  const isLocal = agent.runtime_kind === "local";
  const live = useAgentFile(agent.id, relPath, isLocal || isEditing);
  const asset = identityFiles.find(({ path }) => path === relPath)?.asset;
  const copy = isLocal || !asset ? undefined : assets?.[asset];
  // With `??` a live file that is empty still wins over a copy that has text.
  const content = live.data?.content ?? copy;
  // For agents that aren't local, the wait for `assets` counts as reading too. Text that is
  // already there is shown in the meantime.
  const isReading = live.isLoading || (!isLocal && !assets);
  // A draft comes first, then the wait, then the file's first paragraph. The `||` puts `empty` in
  // place of a summary without text.
  const summary =
    begun !== undefined
      ? `${t("desktop.inbox.draft_prefix")}${firstParagraphSummary(begun)}`
      : isReading && !content
        ? text("page_reading")
        : firstParagraphSummary(content) || empty;
  // The summary gives way once the row is open, where the text itself stands. The failure to read
  // is told here for local agents; for others the file is requested only for editing, and the
  // editor tells of the failure itself.
  return (
    <li>
      <button
        {...button}
        className="flex min-h-11 w-full items-center gap-3 px-4 py-2 text-left hover:bg-accent/40"
      >
        <span className="@xl:flex min-w-0 grow items-baseline gap-3">
          <span className="block w-36 shrink-0 font-medium">{title}</span>
          <span className="block min-w-0 grow truncate text-muted-foreground text-xs">
            {!open && summary}
          </span>
        </span>
        <FoldArrow open={open} className="text-muted-foreground" />
      </button>
      {open && (
        <div id={id} className="flex flex-col items-start gap-2 px-4 pb-4">
          {isEditing ? (
            <AgentFileEditor
              agentId={agent.id}
              relPath={relPath}
              label={title}
              className="max-h-96 min-h-32"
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
