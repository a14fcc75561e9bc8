// Ends an agent's work: for a while, or for good.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useErrorText } from "../../data/errors.ts";
import { useGoTo } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { LabeledControlRow, SettingsBox, SettingsSection } from "../../design/settings.tsx";
import { useAgentsApi } from "./agents-api.ts";
import { useAgentText } from "./models.ts";

interface AgentDangerZoneProps {
  readonly agent: AgentRecord;
  /** Without a heading, for pages that have one. */
  readonly bare?: boolean;
}

export function AgentDangerZone({ agent, bare = false }: AgentDangerZoneProps) {
  const text = useAgentText();
  const errorText = useErrorText();
  const goTo = useGoTo();
  const { updateAgent, deleteAgent } = useAgentsApi();
  const [isAsking, setIsAsking] = useState(false);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const isArchived = agent.archived_at !== null;
  const attempt = async (action: Promise<unknown>, failure: string): Promise<boolean> => {
    setBusy(true);
    setError("");
    try {
      await action;
      return true;
    } catch (reason) {
      setError(errorText(reason, text(failure)));
      return false;
    }
  };
  const archive = async () => {
    await attempt(updateAgent(agent.id, { archived: !isArchived }), "settings_archive_failed");
    setBusy(false);
  };
  // Once the agent is gone its page is left, and nothing on it can be pressed again.
  const remove = async () => {
    const isGone = await attempt(deleteAgent(agent.id), "settings_danger_failed");
    if (isGone) goTo({ page: { kind: "members" } });
    else setBusy(false);
    return isGone;
  };
  const problem = error && (
    <p role="alert" className="text-destructive">
      {error}
    </p>
  );
  const label = (key: string) =>
    text(agent.system_owned ? "settings_danger_system_agent" : `settings_${key}`);
  const isFixed = busy || agent.system_owned;
  const rows = (
    <div className="flex flex-col gap-3">
      <SettingsBox>
        <LabeledControlRow
          hint={text(`settings_${isArchived ? "restore" : "archive"}_description`)}
        >
          <Button variant="outline" size="sm" disabled={isFixed} onClick={() => void archive()}>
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
              setError("");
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
