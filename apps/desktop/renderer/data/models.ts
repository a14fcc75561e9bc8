// Which models there are, and which one an agent uses.

import {
  type ModelCatalogue,
  type ModelEntry,
  SCRIPTED_MODEL,
} from "@orvane/protocol/records/agents";
import { useMemo } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { useApiQuery } from "./hooks.ts";
import { useWorkspaceId } from "./store/workbench-store.tsx";

/** When neither the agent nor the catalogue names a model. */
export const DEFAULT_MODEL_ID = "anthropic/claude-opus-5.5";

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
