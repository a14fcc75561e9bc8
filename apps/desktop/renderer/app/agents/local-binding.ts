// Where a local agent runs: a computer, a program on it, a model of that program.

import type { ComputerRecord, LocalAgentProgram } from "@orvane/protocol/records/computers";

/** The program whose models take a thinking level. */
export const THINKING_PROGRAM = "codex";

/** An empty id stands for no choice. */
export interface LocalBinding {
  readonly computerId: string;
  readonly programId: string;
  readonly modelId: string;
  readonly thinkingLevel: string | null;
}

/** What a field that changes the binding is given. */
export interface BindingFieldProps {
  readonly binding: LocalBinding;
  readonly computer: ComputerRecord | undefined;
  readonly onChange: (binding: LocalBinding) => void;
  readonly disabled: boolean;
}

export const noBinding: LocalBinding = {
  computerId: "",
  programId: "",
  modelId: "",
  thinkingLevel: null,
};

function firstModelOf(program: LocalAgentProgram | undefined): string {
  return program?.default_model_id ?? program?.models[0]?.id ?? "";
}

/** What follows from choosing a program: its own model, and a level only where there is one. */
export function withProgram(
  binding: LocalBinding,
  program: LocalAgentProgram | undefined,
): LocalBinding {
  return {
    ...binding,
    programId: program?.id ?? "",
    modelId: firstModelOf(program),
    thinkingLevel: program?.id === THINKING_PROGRAM ? binding.thinkingLevel : null,
  };
}

/** The choice as far as it can still be had; for what can't, the first that can. */
export function offeredBinding(
  binding: LocalBinding,
  computers: readonly ComputerRecord[],
): LocalBinding {
  const online = computers.filter(({ state }) => state === "online");
  const computer = online.find(({ id }) => id === binding.computerId) ?? online[0];
  const programs = computer?.capabilities.agents ?? [];
  const program = programs.find(({ id }) => id === binding.programId) ?? programs[0];
  const placed = { ...binding, computerId: computer?.id ?? "" };
  const isOffered =
    program?.id === binding.programId && program.models.some(({ id }) => id === binding.modelId);
  return isOffered ? placed : withProgram(placed, program);
}
