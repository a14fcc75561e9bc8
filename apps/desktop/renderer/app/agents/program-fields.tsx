// Which agent program of a computer answers, and with which of its models.

import { LOCAL_DEFAULT_MODEL } from "../../data/models.ts";
import { Field } from "../../design/field.tsx";
import { SelectField } from "../../design/select.tsx";
import { displayVersion } from "../computers/agent-programs.ts";
import { LocalAgentLogo } from "../computers/computer-identity.tsx";
import { type BindingFieldProps, withProgram } from "./local-binding.ts";
import { useAgentText } from "./models.ts";

interface ProgramFieldsProps extends BindingFieldProps {
  /** Says more of each program and model than its name. */
  readonly detailed?: boolean;
}

/**
 * Keeps no choice of its own: both selects show binding and report a whole new binding through
 * onChange. Without a computer there are no programs, and both are disabled.
 */
export function ProgramFields({
  computer,
  binding,
  onChange,
  disabled,
  detailed = false,
}: ProgramFieldsProps) {
  const text = useAgentText();
  const { programId, modelId } = binding;
  const programs = computer?.capabilities.agents ?? [];
  // Undefined if the bound program is not on this computer; the model list is then empty and its
  // select disabled until a program is chosen.
  const program = programs.find(({ id }) => id === programId);
  const models = program?.models ?? [];
  const programLabel = text("create.local_agent_label");
  const modelLabel = text("create.local_model_label");
  const defaultModel = { value: LOCAL_DEFAULT_MODEL, label: text("create.local_default_model") };
  // The default model gets the translated label instead of the name the program reports.
  const modelOptions = models.map(({ id, name, description }) => ({
    ...(id === LOCAL_DEFAULT_MODEL ? defaultModel : { value: id, label: name }),
    ...(detailed && description && { description }),
  }));
  // True when the default is bound but the program does not list it. It then has to be added, or
  // the select would have no option for the current value.
  const keepsDefault =
    modelId === LOCAL_DEFAULT_MODEL && !models.some(({ id }) => id === LOCAL_DEFAULT_MODEL);
  // Only beside other models; with an empty list the placeholder carries the default's label
  // instead.
  if (keepsDefault && models.length > 0) modelOptions.unshift(defaultModel);
  // The model placeholder falls back to the bound id, so a model that is no longer listed can
  // still be recognised.
  return (
    <div className="grid gap-[inherit] sm:grid-cols-2">
      <Field label={programLabel}>
        <SelectField
          className="text-ui"
          aria-label={programLabel}
          options={programs.map(({ id, name, version }) => ({
            value: id,
            label: name,
            ...(detailed && {
              aside: displayVersion(version) ?? text("create.local_agent_ready"),
              icon: <LocalAgentLogo driverId={id} className="size-5 rounded" />,
            }),
          }))}
          value={programId}
          placeholder={detailed ? text("create.local_agent_placeholder") : programLabel}
          disabled={disabled || programs.length === 0}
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
      <Field label={modelLabel}>
        <SelectField
          className="text-ui"
          aria-label={modelLabel}
          options={modelOptions}
          value={modelId}
          placeholder={
            keepsDefault ? defaultModel.label : modelId || text("create.local_model_placeholder")
          }
          disabled={disabled || !program}
          onValueChange={(id) => onChange({ ...binding, modelId: id })}
        />
      </Field>
    </div>
  );
}
