// The models and thinking levels of a session. Programs name them as options of the
// session; older ones list their models in a field of their own.

import type { SessionConfigOption } from "@agentclientprotocol/sdk";
import { DEFAULT_MODEL, type ProgramModel } from "./talk.ts";

/** What a program answers about a new or continued session. */
export interface SessionAnswer {
  /**
   * Optional because an answer about a continued session may leave it out; open() refuses a new
   * session without one.
   */
  readonly sessionId?: string;
  readonly configOptions?: readonly SessionConfigOption[] | null;
  readonly modes?: {
    readonly currentModeId?: string;
    readonly availableModes?: readonly { readonly id: string }[];
  } | null;
  readonly models?: {
    readonly currentModelId?: string;
    readonly availableModels?: readonly {
      readonly modelId: string;
      readonly name: string;
      readonly description?: string | null;
    }[];
  } | null;
}

/**
 * One form for both ways in which programs list their choices, so that choosing and showing
 * needn't tell them apart.
 */
export interface SessionChoice {
  /** Null where the program has no such option. */
  readonly optionId: string | null;
  readonly current: string | null;
  readonly values: readonly ProgramModel[];
}

const valueNamed = (id: string, name: string, description?: string | null): ProgramModel => ({
  id,
  name,
  ...(description && { description }),
});

export function choiceOf(
  { configOptions }: SessionAnswer,
  category: "model" | "thought_level" | "mode",
): SessionChoice | undefined {
  // Only options with a list of values count; one of another type in the same category is passed
  // over.
  const option = configOptions?.find((one) => one.category === category && one.type === "select");
  if (option?.type !== "select") return undefined;
  // Entries may be groups with options of their own. A group of A and B followed by a single C
  // becomes A, B, C, and the group's name is dropped.
  const values = option.options.flatMap((entry) => ("options" in entry ? entry.options : [entry]));
  return {
    optionId: option.id,
    current: option.currentValue,
    values: values.map(({ value, name, description }) => valueNamed(value, name, description)),
  };
}

export function modelChoice(answer: SessionAnswer): SessionChoice | undefined {
  const { availableModels, currentModelId } = answer.models ?? {};
  const option = choiceOf(answer, "model");
  // The session's option wins even when the older field is filled too. That field is used only
  // without such an option, and the null optionId below tells #choose to set the model by its
  // separate method.
  if (option || !availableModels) return option;
  return {
    optionId: null,
    current: currentModelId ?? null,
    values: availableModels.map(({ modelId, name, description }) =>
      valueNamed(modelId, name, description),
    ),
  };
}

export const ownModelOnly: readonly ProgramModel[] = [{ id: DEFAULT_MODEL, name: "Default" }];

export function modelsOf(answer: SessionAnswer): {
  readonly models: readonly ProgramModel[];
  readonly defaultModelId: string;
} {
  const choice = modelChoice(answer);
  // No choice and an empty list are treated alike: the default model stands alone, without
  // thinking levels.
  if (!choice?.values.length) return { models: ownModelOnly, defaultModelId: DEFAULT_MODEL };
  const thinking = choiceOf(answer, "thought_level");
  // The levels belong to the session and not to a model, so every model gets the same ones.
  // Without such an option this is undefined, and spreading it adds nothing.
  const levels = thinking && {
    thinkingLevels: thinking.values.map(({ id }) => id),
    defaultThinkingLevel: thinking.current,
  };
  const models = choice.values.map((model) => ({ ...model, ...levels }));
  // If the program names no current model, the first in its list is taken as the default.
  return { models, defaultModelId: choice.current ?? choice.values[0]?.id ?? DEFAULT_MODEL };
}
