// Ends an agent's work: for a while, or for good.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useGoTo, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useIsUnpaid } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { Problem } from "../../design/field.tsx";
import { LabeledControlRow, SettingsBox, SettingsSection } from "../../design/settings.tsx";
import { type PlainRestOf, useI18n } from "../../i18n/provider.tsx";
import { useAgentText } from "./models.ts";

interface AgentDangerZoneProps {
  readonly agent: AgentRecord;
  /** The zone has no heading of its own on pages that have one. */
  readonly bare?: boolean;
}

/**
 * Offers two ends for one agent: archiving, which the same button can undo, and deletion, which
 * asks first in a dialog. Each has its own command, but they share one line for problems, so the
 * handlers reset old outcomes before they go on.
 */
export function AgentDangerZone({ agent, bare = false }: AgentDangerZoneProps) {
  const text = useAgentText();
  const { t } = useI18n();
  const unpaid = useIsUnpaid();
  const goTo = useGoTo();
  const { id } = agent;
  const workspaceId = useWorkspaceId();
  const archiving = useCoreCommand("PATCH /api/app/agents/{id}", {
    failed: text("settings_archive_failed"),
    shownHere: true,
  });
  const deleting = useCoreCommand("DELETE /api/app/agents/{id}", {
    failed: text("settings_danger_failed"),
    shownHere: true,
  });
  const [isAsking, setIsAsking] = useState(false);
  const [isGone, setIsGone] = useState(false);
  // A finished delete is no longer pending while its page may still be on screen, so isGone keeps
  // both buttons disabled until the page has been left.
  const busy = archiving.pending || deleting.pending || isGone;
  // The archive button sends the opposite of this: with archived_at null the body is { archived:
  // true }, and with any date it is { archived: false }.
  const isArchived = agent.archived_at !== null;
  // Runs when the dialog is confirmed. The result goes back to ConfirmDialog either way; on a
  // failure the page stays and nothing is marked as gone.
  const remove = async () => {
    archiving.reset();
    const result = await deleting.execute({ id, workspaceId });
    if (!result.ok) return result;
    // Its page is left, and nothing on it can be pressed again.
    setIsGone(true);
    goTo({ page: { kind: "members" } });
    return result;
  };
  // An archive problem hides a delete problem here, which is why remove resets archiving first.
  // The element is shown in one place at a time: under the box while the dialog is closed, inside
  // the dialog while it is open.
  const problem = <Problem text={archiving.problem ?? deleting.problem} />;
  // For an agent that the system owns, both buttons carry the same text whatever key is asked for,
  // and isFixed disables them.
  const label = (key: PlainRestOf<"settings.agents.settings_">) =>
    text(agent.system_owned ? "settings_danger_system_agent" : `settings_${key}`);
  const isFixed = busy || agent.system_owned;
  const rows = (
    <div className="flex flex-col gap-3">
      <SettingsBox>
        <LabeledControlRow
          hint={
            unpaid
              ? t(`desktop.agents.${isArchived ? "restore" : "archive"}_hint`)
              : text(`settings_${isArchived ? "restore" : "archive"}_description`)
          }
        >
          <Button
            variant="outline"
            size="sm"
            disabled={isFixed}
            onClick={() =>
              void archiving.execute({ id, workspaceId, body: { archived: !isArchived } })
            }
          >
            {label(isArchived ? "restore" : "archive")}
          </Button>
        </LabeledControlRow>
        <LabeledControlRow hint={text("settings_danger_description")}>
          <Button
            variant="outline"
            size="sm"
            className="text-destructive"
            disabled={isFixed}
            onClick={() => {
              // Both commands are reset before the dialog opens, so that it doesn't start with the
              // problem of an earlier attempt.
              archiving.reset();
              deleting.reset();
              setIsAsking(true);
            }}
          >
            {label("danger_delete")}
          </Button>
        </LabeledControlRow>
      </SettingsBox>
      {!isAsking && problem}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={text("settings_danger_dialog_title", { name: agent.callsign })}
        body={text("settings_danger_dialog_description")}
        cancelLabel={text("settings_danger_cancel")}
        confirmLabel={text("settings_danger_confirm")}
        onConfirm={remove}
      >
        {problem}
      </ConfirmDialog>
    </div>
  );
  if (bare) return rows;
  return (
    <SettingsSection icon={TriangleAlert} title={text("settings_danger_title")} tone="danger">
      {rows}
    </SettingsSection>
  );
}
