/*
 * Turns a program found on the user's computers into a local agent of the workspace. A group holds
 * the hosts that have the program, and the dialog keeps the id of the chosen computer as its
 * state. On each render the host is looked up by that id, and version, notes, model and online
 * state are taken from it, so they change together with the choice. Adding sends a new agent bound
 * to that computer and then opens the agent's detail page.
 */
import type { NewAgent } from "@orvane/protocol/records/agents";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { localModelName } from "../../data/models.ts";
import { useGoTo, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { SelectField } from "../../design/select.tsx";
import { Fact } from "../../design/settings.tsx";
import { type TextFunction, useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { useAgentLimitText } from "../agents/limit-text.ts";
import { useProgramNotes } from "../agents/program-notes.ts";
import { defaultModelIdOf, displayVersion } from "../computers/agent-programs.ts";
import { computerDisplayName, LocalAgentLogo } from "../computers/computer-identity.tsx";
import { AddDialog } from "./add-dialog.tsx";
import { isOnline, type LocalProgramGroup, type ProgramHost } from "./local-programs.ts";

const NAME_LIMIT = 60;

/** A computer's name, and whether it is away. */
export function useComputerLabel(): (computer: ComputerRecord) => string {
  // The hook fetches the texts once and returns a plain function, which can therefore be called
  // inside loops and callbacks where a hook may not.
  const text = useNamespacedT("agent-marketplace");
  return (computer) => {
    const name = computerDisplayName(computer, "");
    return isOnline(computer) ? name : `${name} · ${text("local.offline")}`;
  };
}

function modelTextOf(t: TextFunction, { program }: ProgramHost): string {
  // Three steps, each for when the one before gives null or undefined: the name that the program's
  // models have for the id, the bare id, and the text for a default model.
  const { default_model_id: id } = program;
  return localModelName(t, program, id) ?? id ?? t("agent-marketplace.default_model");
}

interface AddProgramDialogProps {
  readonly group: LocalProgramGroup;
  readonly suggestedName: string;
  readonly open: boolean;
  readonly onClose: () => void;
}

/** Makes an agent that works with a program on one of the computers that have it. */
export function AddProgramDialog({ group, suggestedName, open, onClose }: AddProgramDialogProps) {
  const { t } = useI18n();
  const text = useNamespacedT("agent-marketplace");
  const labelOf = useComputerLabel();
  const workspaceId = useWorkspaceId();
  const goTo = useGoTo();
  const { execute, pending } = useCoreCommand("POST /api/app/agents", {
    failed: text("use_failed"),
    reasons: {
      callsign_taken: text("local.name_taken"),
      agent_limit_reached: useAgentLimitText(),
      computer_offline: text("local.computer_offline"),
    },
  });
  const { id, name, hosts } = group;
  // The first host is the suggested one, and the group's type guarantees that it exists. The state
  // keeps an id and not the host, so that a refreshed list brings fresh data for the same
  // computer.
  const [computerId, setComputerId] = useState(hosts[0].computer.id);
  // If the chosen computer has left the group, the first host stands in for it. The state still
  // holds the old id, so the choice comes back if that computer does.
  const host = hosts.find(({ computer }) => computer.id === computerId) ?? hosts[0];
  const { computer, program } = host;
  const notes = useProgramNotes(program);

  const add = async (callsign: string) => {
    // Computer and model both come from the host shown at the moment, so the same program may
    // start with another model on another computer. The group's id is the program's id and serves
    // as the driver.
    const agent: NewAgent = {
      callsign,
      runtime_kind: "local",
      local_runtime_id: computer.id,
      local_agent_driver: id,
      model: defaultModelIdOf(program),
      thinking_level: null,
    };
    const result = await execute({ workspaceId, body: agent });
    // A taken name, a reached limit or a computer gone offline leaves the dialog open, with name
    // and computer as they were chosen.
    if (!result.ok) return;
    onClose();
    goTo({ page: { kind: "agent-detail", agentId: result.data.agent.id } });
  };
  return (
    <AddDialog
      open={open}
      face={<LocalAgentLogo driverId={id} ready={program.ready} className="size-10" />}
      title={name}
      note={displayVersion(program.version)}
      description={`${text("local.description", { name, computer: computerDisplayName(computer, "") })} ${notes}`}
      nameLabel={text("name")}
      nameLimit={NAME_LIMIT}
      suggestedName={suggestedName}
      busy={pending}
      {...(!isOnline(computer) && { blockedBecause: text("local.computer_offline") })}
      onAdd={(callsign) => void add(callsign)}
      onClose={onClose}
    >
      <Fact term={text("local.computer")}>
        {hosts.length > 1 ? (
          <SelectField
            size="sm"
            className="w-52"
            aria-label={text("local.computer")}
            disabled={pending}
            value={computer.id}
            onValueChange={setComputerId}
            options={hosts.map((other) => ({
              value: other.computer.id,
              label: labelOf(other.computer),
            }))}
          />
        ) : (
          labelOf(computer)
        )}
      </Fact>
      <Fact term={text("model")}>{modelTextOf(t, host)}</Fact>
    </AddDialog>
  );
}
