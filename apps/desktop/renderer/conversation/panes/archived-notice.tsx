/*
 * Tells that the agent is archived and offers to restore it where the user may edit it. Restoring
 * sends a patch; after it succeeds, the agents and the inbox are asked for again, since nothing
 * here changes them directly. A failure is written above the notice and cleared when another agent
 * is shown.
 */
import { useEffect } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useAgentsQuery, useInbox } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ComposerFrame } from "../composer/frame.tsx";

interface ArchivedNoticeProps {
  readonly workspaceId: string;
  readonly agentId: string;
  readonly canEdit: boolean;
}

/** This stands in the composer's place while the agent is archived. */
export function ArchivedNotice({ workspaceId, agentId, canEdit }: ArchivedNoticeProps) {
  const { t } = useI18n();
  const toast = useToast();
  // `problem` is drawn in the notice itself, which goes with `shownHere`.
  const { execute, pending, problem, reset } = useCoreCommand("PATCH /api/app/agents/{id}", {
    failed: t("settings.agents.settings_archive_failed"),
    shownHere: true,
  });
  // Both queries are held here for their refetch alone.
  const agents = useAgentsQuery(workspaceId);
  const inbox = useInbox(workspaceId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another agent has had no failure yet
  useEffect(reset, [agentId]);
  const restore = async () => {
    const { ok } = await execute({ id: agentId, workspaceId, body: { archived: false } });
    // After a failure nothing is fetched and no toast appears; the notice stays, with the button
    // there for another try.
    if (!ok) return;
    // Not awaited, so the toast may come before the fresh agents do and the notice can stay a
    // moment longer.
    void agents.refetch();
    void inbox.refetch();
    toast.success(t("settings.threads.archived_restored_toast"));
  };
  return (
    <ComposerFrame>
      {problem && <p className="text-center text-destructive">{problem}</p>}
      <div className="flex items-center gap-3 rounded-2xl border bg-muted/60 px-4 py-3">
        <p className="min-w-0 grow text-muted-foreground">
          <b className="font-medium text-foreground">{t("settings.threads.archived_title")}</b> ·{" "}
          {t(
            canEdit
              ? "settings.threads.archived_hint_editable"
              : "settings.threads.archived_hint_readonly",
          )}
        </p>
        {canEdit && (
          <Button size="sm" loading={pending} onClick={() => void restore()}>
            {t("settings.agents.settings_restore")}
          </Button>
        )}
      </div>
    </ComposerFrame>
  );
}
