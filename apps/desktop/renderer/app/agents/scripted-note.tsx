import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useAgentMap } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { resolveModelId, useModelsQuery } from "./models.ts";

const SCRIPTED_MODEL = "orvane/scripted";

/** Beside texts that only a model reads, where none of the agents has one. */
export function ScriptedNote({ agentIds }: { readonly agentIds: readonly string[] }) {
  const { t } = useI18n();
  const known = useAgentMap(useWorkspaceId());
  const defaultModel = useModelsQuery()?.default_model_id;
  const isScripted = (id: string) => {
    const agent = known.get(id);
    return (
      agent?.runtime_kind === "cloud" &&
      resolveModelId(agent.model, defaultModel) === SCRIPTED_MODEL
    );
  };
  if (agentIds.length === 0 || !agentIds.every(isScripted)) return null;
  return <p className="text-muted-foreground text-xs">{t("desktop.agents.until_a_model")}</p>;
}
