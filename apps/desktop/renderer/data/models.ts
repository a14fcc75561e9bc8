// Which models there are, and which one an agent uses.

import {
  type ModelCatalogue,
  type ModelEntry,
  SCRIPTED_MODEL,
} from "@orvane/protocol/records/agents";
import type { LocalAgentProgram } from "@orvane/protocol/records/computers";
import { useMemo } from "react";
import { type TextFunction, useI18n } from "../i18n/provider.tsx";
import { useApiQuery } from "./hooks.ts";
import { useWorkspaceId } from "./store/workbench-store.tsx";

/** When neither the agent nor the catalogue names a model. */
export const DEFAULT_MODEL_ID = "anthropic/claude-opus-5.5";

/** The model that a program takes when it is told none. */
export const LOCAL_DEFAULT_MODEL = "__default__";

/** Programs name their models; for their own choice, the name is in the reader's language. */
export function localModelName(
  t: TextFunction,
  program: LocalAgentProgram | undefined,
  modelId: string | null,
): string | undefined {
  if (modelId === LOCAL_DEFAULT_MODEL) return t("settings.computers.default_model");
  return program?.models.find(({ id }) => id === modelId)?.name;
}

export function useModelsQuery(enabled = true): ModelCatalogue | undefined {
  const { t } = useI18n();
  const params = { workspaceId: useWorkspaceId() };
  const { data } = useApiQuery("GET /api/app/models", params, { enabled });
  return useMemo(() => {
    const named = (model: ModelEntry) =>
      model.id === SCRIPTED_MODEL ? { ...model, name: t("desktop.models.scripted") } : model;
    return data && { ...data, models: data.models.map(named) };
  }, [data, t]);
}

export function resolveModelId(
  model: string | null | undefined,
  workspaceDefault: string | null | undefined,
): string {
  return model || workspaceDefault || DEFAULT_MODEL_ID;
}
