// Which computer runs a local agent, with which program and model.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { RotateCw } from "lucide-react";
import type { ReactNode } from "react";
import { localAgentIssue } from "../../conversation/panes/local-agent.tsx";
import { useProgramDetection } from "../../conversation/panes/program-detection.ts";
import { useComputersList } from "../../data/computers.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { Field } from "../../design/field.tsx";
import { SelectField } from "../../design/select.tsx";
import { isHostVersionOutdated } from "../computers/host-version.ts";
import { type LocalBinding, withProgram } from "./local-binding.ts";
import { useAgentText } from "./models.ts";
import { ProgramFields } from "./program-fields.tsx";
import { useProgramNotes } from "./program-notes.ts";
import { LocalThinkingField } from "./thinking-select.tsx";

/**
 * Compared with the computer's version. A host that counts as outdated gets the upgrade notice in
 * place of the hint about missing programs, and no refresh button.
 */
const CONVERSATION_VERSION = [0, 2, 2];

/**
 * The binding is what the fields show and change; the agent is consulted only for the computer it
 * is already bound to.
 */
interface LocalExecutionProps {
  readonly agent: AgentRecord;
  readonly binding: LocalBinding;
  readonly onChange: (binding: LocalBinding) => void;
  readonly disabled: boolean;
}

/**
 * Holds no choice of its own: each field hands a whole new binding to onChange, and the warnings
 * are worked out again from the binding that comes back.
 */
export function LocalExecution({ agent, binding, onChange, disabled }: LocalExecutionProps) {
  const text = useAgentText();
  const { openSettings } = useWorkbenchActions();
  const { detect, isDetecting } = useProgramDetection();
  const computers = useComputersList().data?.computers ?? [];
  const { computerId, programId, modelId } = binding;
  // The computer the agent is bound to stays on offer without the right to bind others, or the
  // agent's own place would be missing from the list. It must still be online.
  const eligible = computers.filter(
    ({ id, state, can }) => state === "online" && (can.bind_agent || id === agent.local_runtime_id),
  );
  // An empty name counts as none and gives way to the hostname, then to the text for unnamed
  // computers.
  const nameOf = (computer: ComputerRecord | undefined) =>
    computer?.name || computer?.hostname || text("create.runtime_unnamed");
  // Searched among all computers, not just the eligible ones, so that a bound computer that is
  // offline still has its name in the placeholder and its programs below.
  const computer = computers.find(({ id }) => id === computerId);
  const programs = computer?.capabilities.agents ?? [];
  const program = programs.find(({ id }) => id === programId);
  const notes = useProgramNotes(program);
  const isOnline = computer?.state === "online";
  const isTooOld =
    computer !== undefined && isHostVersionOutdated(computer.version, CONVERSATION_VERSION);
  // The check is given an agent made up from the current binding, so its verdict follows a choice
  // that has just been changed, not the one stored with the agent.
  const issue = localAgentIssue(
    {
      runtime_kind: "local",
      local_runtime_id: computerId,
      local_agent_driver: programId,
      model: modelId,
    },
    computers,
  );
  // An empty id means that nothing is chosen, which is no loss to warn about. The same holds for
  // the model on the next line.
  const isProgramGone = programId !== "" && issue?.kind === "driver_unavailable";
  const isModelGone = modelId !== "" && issue?.kind === "model_unavailable";
  // Looking for programs again takes a computer that is online, that the user may edit and whose
  // version is recent enough.
  const canRefresh = isOnline && computer.can.edit && !isTooOld;
  // A program that is still listed but reports an error also calls for a refresh, even if neither
  // it nor its model counts as gone.
  const needsRefresh = isProgramGone || isModelGone || Boolean(program?.error);

  return (
    <fieldset className="flex flex-col gap-4 rounded-xl border p-4">
      <legend className="sr-only">{text("local_binding_title")}</legend>
      <div>
        <h3 className="font-medium">{text("local_binding_title")}</h3>
        <p className="text-muted-foreground text-xs">{text("local_binding_description")}</p>
      </div>
      <Field label={text("local_computer_label")}>
        <SelectField
          className="text-ui"
          aria-label={text("local_computer_label")}
          options={eligible.map((known) => ({ value: known.id, label: nameOf(known) }))}
          value={computerId}
          placeholder={computerId ? nameOf(computer) : text("create.runtime_choose")}
          disabled={disabled || eligible.length === 0}
          onValueChange={(id) => {
            // Another computer may not have the same program, so its first one is taken along with
            // that program's model. If the first is codex with the default model "deep", the
            // binding gets exactly these and keeps its thinking level; with any other program the
            // level becomes null. A computer without programs leaves both ids empty.
            const [first] = computers.find((known) => known.id === id)?.capabilities.agents ?? [];
            onChange(withProgram({ ...binding, computerId: id }, first));
          }}
        />
      </Field>
      <ProgramFields
        computer={computer}
        binding={binding}
        onChange={onChange}
        disabled={disabled}
      />
      {notes && <p className="text-muted-foreground text-xs">{notes}</p>}
      {isProgramGone && (
        <Warning>
          {text("local_driver_unavailable", { driver: program?.name ?? programId })}
          {program?.error && ` (${program.error})`}
        </Warning>
      )}
      {isModelGone && <Warning>{text("local_model_unavailable", { model: modelId })}</Warning>}
      <LocalThinkingField
        binding={binding}
        computer={computer}
        onChange={onChange}
        disabled={disabled}
      />
      {isTooOld ? (
        <div className="rounded-lg bg-warning-soft px-3 py-2 text-xs">
          <p className="font-medium text-warning">{text("local_upgrade_title")}</p>
          <p>{text("local_upgrade_hint", { version: computer.version || "—" })}</p>
        </div>
      ) : (
        computer &&
        programs.length === 0 && (
          <p className="text-muted-foreground text-xs">{text("create.local_agent_none_hint")}</p>
        )
      )}
      {computer && (
        <div className="flex flex-wrap items-center gap-3">
          {needsRefresh && canRefresh && (
            <Button
              variant="outline"
              size="sm"
              loading={isDetecting}
              disabled={disabled}
              onClick={() => void detect(computer.id)}
            >
              {!isDetecting && <RotateCw />} {text("local_refresh_computer")}
            </Button>
          )}
          <Button
            variant="link"
            size="sm"
            className="px-0"
            onClick={() => openSettings("computers")}
          >
            {text("create.local_view_diagnostics")}
          </Button>
        </div>
      )}
    </fieldset>
  );
}

/**
 * The status role lets screen readers announce a warning that appears after a choice, without
 * interrupting as an alert would.
 */
function Warning({ children }: { readonly children: ReactNode }) {
  return (
    <p role="status" className="text-warning text-xs">
      {children}
    </p>
  );
}
