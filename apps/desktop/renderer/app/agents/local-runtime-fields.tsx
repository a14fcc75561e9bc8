// Which of the agent programs on a computer runs the new agent, and with which model.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { BotMessageSquare, RotateCw } from "lucide-react";
import { LOCAL_DEFAULT_MODEL } from "../../conversation/panes/local-agent.tsx";
import { useProgramDetection } from "../../conversation/panes/program-detection.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Field } from "../../design/field.tsx";
import { SelectField } from "../../design/select.tsx";
import { displayVersion } from "../computers/agent-programs.ts";
import { LocalAgentLogo } from "../computers/computer-identity.tsx";
import { isHostVersionOutdated } from "../computers/host-version.ts";
import { type LocalBinding, withProgram } from "./local-binding.ts";
import { useAgentText } from "./models.ts";
import { LocalThinkingField } from "./thinking-select.tsx";

const DETECTING_VERSION = [0, 2, 2];
const DETECTING_AGAIN_VERSION = [0, 4, 13];

interface LocalRuntimeFieldsProps {
  readonly runtime: ComputerRecord;
  readonly binding: LocalBinding;
  readonly onChange: (binding: LocalBinding) => void;
  readonly disabled: boolean;
}

export function LocalRuntimeFields(props: LocalRuntimeFieldsProps) {
  const text = useAgentText();
  const { openSettings } = useWorkbenchActions();
  const { runtime, disabled } = props;
  const { detect, isDetecting } = useProgramDetection();
  const isOnline = runtime.state === "online";
  const isTooOld = isHostVersionOutdated(runtime.version, DETECTING_VERSION);
  const isOld = isHostVersionOutdated(runtime.version, DETECTING_AGAIN_VERSION);
  const hasPrograms = runtime.capabilities.agents.length > 0;
  const state = !isOnline
    ? "offline"
    : isTooOld
      ? "upgrade"
      : isDetecting
        ? "checking"
        : "undetected";
  return (
    <section
      aria-label={text("create.local_agent_label")}
      className="flex flex-col gap-3 rounded-xl border p-3"
    >
      <header className="flex items-center gap-2">
        <BotMessageSquare className="size-4 text-muted-foreground" />
        <h3 className="grow font-medium">{text("create.local_agent_label")}</h3>
        <Button
          variant="outline"
          size="sm"
          title={isOld ? text("create.local_detection_upgrade") : undefined}
          disabled={disabled || isDetecting || !isOnline || !runtime.can.edit || isOld}
          onClick={() => void detect(runtime.id)}
        >
          <RotateCw className={mergeClassNames(isDetecting && "animate-spin")} />
          {text(isDetecting ? "create.local_refreshing" : "create.local_refresh")}
        </Button>
      </header>
      {!isTooOld && (!isDetecting || hasPrograms) && (
        <p role={isDetecting ? "status" : undefined} className="text-muted-foreground text-xs">
          {text(isDetecting ? "create.local_state_checking_hint" : "create.local_refresh_hint")}
        </p>
      )}
      {isOld && (
        <p className="text-muted-foreground text-xs">{text("create.local_detection_upgrade")}</p>
      )}
      {hasPrograms ? (
        <ProgramChoice {...props} />
      ) : (
        <div role="status" className="rounded-lg bg-muted px-3 py-2.5">
          <p className="font-medium">{text(`create.local_state_${state}`)}</p>
          <p className="text-muted-foreground text-xs">
            {text(`create.local_state_${state}_hint`)}
          </p>
        </div>
      )}
      <Button
        variant="link"
        size="sm"
        className="self-start px-0"
        onClick={() => openSettings("computers")}
      >
        {text(isOld ? "create.local_update_program" : "create.local_view_diagnostics")}
      </Button>
    </section>
  );
}

function ProgramChoice({ runtime, binding, onChange, disabled }: LocalRuntimeFieldsProps) {
  const text = useAgentText();
  const { programId, modelId } = binding;
  const programs = runtime.capabilities.agents;
  const program = programs.find(({ id }) => id === programId);
  const models = program?.models ?? [];
  const labels = {
    program: text("create.local_agent_label"),
    model: text("create.local_model_label"),
  };
  return (
    <>
      <div className="grid gap-3 sm:grid-cols-2">
        <Field label={labels.program}>
          <SelectField
            className="text-ui"
            aria-label={labels.program}
            placeholder={text("create.local_agent_placeholder")}
            value={programId}
            disabled={disabled}
            options={programs.map(({ id, name, version }) => ({
              value: id,
              label: name,
              aside: displayVersion(version) ?? text("create.local_agent_ready"),
              icon: <LocalAgentLogo driverId={id} className="size-5 rounded" />,
            }))}
            onValueChange={(id) =>
              onChange(
                withProgram(
                  binding,
                  programs.find((known) => known.id === id),
                ),
              )
            }
          />
        </Field>
        <Field label={labels.model}>
          <SelectField
            className="text-ui"
            aria-label={labels.model}
            placeholder={text("create.local_model_placeholder")}
            value={modelId}
            disabled={disabled || !program}
            options={models.map(({ id, name, description }) => ({
              value: id,
              label: id === LOCAL_DEFAULT_MODEL ? text("create.local_default_model") : name,
              ...(description && { description }),
            }))}
            onValueChange={(id) => onChange({ ...binding, modelId: id })}
          />
        </Field>
      </div>
      <LocalThinkingField
        binding={binding}
        computer={runtime}
        onChange={onChange}
        disabled={disabled}
      />
      {program && (
        <p className="text-muted-foreground text-xs">
          {text("create.local_agent_execution_note", { agent: program.name })}
        </p>
      )}
    </>
  );
}
