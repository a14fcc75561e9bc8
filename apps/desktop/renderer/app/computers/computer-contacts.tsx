// The workspace's agents that work on a computer.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ComputerRecord, LocalAgentProgram } from "@orvane/protocol/records/computers";
import { Plus, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { localAgentIssue } from "../../conversation/panes/local-agent.tsx";
import { localModelName } from "../../data/models.ts";
import { useGoTo } from "../../data/store/workbench-store.tsx";
import { useWorkspaceRecord } from "../../data/workspace.ts";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { CountChip } from "../../design/segmented-control.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { AddComputerAgentsDialog } from "./add-agents.tsx";
import { cardGrid } from "./computer-programs.tsx";

/**
 * Both values come ready from the page around it: the record and the agents already narrowed down
 * to this computer. The component doesn't check again that an agent belongs here.
 */
interface ComputerContactsProps {
  readonly computer: ComputerRecord;
  readonly assigned: readonly AgentRecord[];
}

/**
 * Shows the assigned agents as cards, with a button for adding more. The list comes in through
 * props, while the open state of the dialog lives here. The dialog gets just the computer's id,
 * not the agents that are already assigned.
 */
export function ComputerContacts({ computer, assigned }: ComputerContactsProps) {
  const text = useNamespacedT("settings.computers");
  const goTo = useGoTo();
  // Until the workspace record is there, the optional chain gives undefined, and the strict
  // comparison turns that into false. The add button therefore stays hidden while the permission
  // is unknown, rather than showing up and vanishing again.
  const canCreate = useWorkspaceRecord()?.can.create_agent === true;
  const [adding, setAdding] = useState(false);
  const { can, state, capabilities } = computer;
  // Decides two things: whether agents can be added, and whether the cards look for an issue. On a
  // computer that isn't online the cards get undefined, so they carry no warning, whatever
  // localAgentIssue would have answered.
  const isOnline = state === "online";
  return (
    <div className="flex flex-col gap-3">
      <div className="flex min-h-8 flex-wrap items-center gap-2">
        <h2 className="font-medium">{text("assigned_agents")}</h2>
        <CountChip>{assigned.length}</CountChip>
        {canCreate && can.bind_agent && isOnline && capabilities.agents.length > 0 && (
          <Button variant="outline" className="ml-auto" onClick={() => setAdding(true)}>
            <Plus /> {text("add_agents.open")}
          </Button>
        )}
      </div>
      {assigned.length === 0 && (
        <p className="text-muted-foreground">
          {text("unassigned_hint")}{" "}
          {can.bind_agent && (
            <button
              type="button"
              className="text-link hover:underline"
              onClick={() => goTo({ page: { kind: "members" } })}
            >
              {text("open_agents")}
            </button>
          )}
        </p>
      )}
      <div className={cardGrid}>
        {assigned.map((agent) => (
          <AssignedAgentCard
            key={agent.id}
            agent={agent}
            programs={capabilities.agents}
            issue={isOnline ? localAgentIssue(agent, [computer])?.kind : undefined}
            onOpen={() => goTo({ page: { kind: "agent-detail", agentId: agent.id } })}
          />
        ))}
      </div>
      <AddComputerAgentsDialog computerId={computer.id} open={adding} onOpenChange={setAdding} />
    </div>
  );
}

interface AssignedAgentCardProps {
  readonly agent: AgentRecord;
  /**
   * The programs the computer reports, needed to turn an agent's driver id into a readable name.
   */
  readonly programs: readonly LocalAgentProgram[];
  /**
   * The kind of the issue, or undefined when there is none or the computer isn't online.
   * "model_unavailable" has its own text; any other kind gets the general one.
   */
  readonly issue: string | undefined;
  readonly onOpen: () => void;
}

/**
 * The whole card is one button, so its content is built from spans. An issue changes the border
 * and adds a warning line, but the card can still be opened.
 */
function AssignedAgentCard({ agent, programs, issue, onOpen }: AssignedAgentCardProps) {
  const { t } = useI18n();
  const text = useNamespacedT("settings.computers");
  const { callsign, avatar, local_agent_driver: driver, model } = agent;
  // Finds nothing when the computer doesn't report the agent's program. The last line of the card
  // then shows the raw driver id instead of a name.
  const program = programs.find(({ id }) => id === driver);
  // Gets the program too, which may be undefined here. If no name comes back, the card shows the
  // agent's raw model. With driver "codex", no matching program and neither a model name nor a
  // model, the line reads just "codex", because empty parts are filtered out before joining.
  const modelName = localModelName(t, program, model);
  return (
    <button
      type="button"
      onClick={onOpen}
      className={mergeClassNames(
        "flex min-w-0 flex-col gap-1.5 rounded-xl border bg-card p-3 text-left hover:bg-muted/60",
        issue && "border-warning/60",
      )}
    >
      <span className="flex w-full items-center gap-2.5">
        <AgentAvatar name={callsign} avatar={avatar} size="sm" />
        <span className="truncate font-medium">{callsign}</span>
      </span>
      {issue && (
        <span className="flex items-center gap-1.5 text-warning text-xs">
          <TriangleAlert className="size-3.5" />
          {text(
            issue === "model_unavailable"
              ? "assigned_agent_model_unavailable"
              : "assigned_agent_unavailable",
          )}
        </span>
      )}
      <span className="line-clamp-2 text-muted-foreground text-xs">
        {[program?.name ?? driver, modelName ?? model].filter(Boolean).join(" · ")}
      </span>
    </button>
  );
}
