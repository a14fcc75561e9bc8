/*
 * Shows a short note whose button unfolds a card for lending a model, and renders nothing unless
 * each listed agent is a cloud agent that resolves to the scripted model. The agents are looked up
 * by id in the workspace's map, and the workspace's default model is handed to the resolver along
 * with the agent's own.
 */
import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import { useState } from "react";
import { LendModel } from "../../cards/models/lend-model.tsx";
import { resolveModelId, useModelsQuery } from "../../data/models.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useAgentMap } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";

/** This stands beside texts that only a model reads, where none of the agents has one. */
export function ScriptedNote({ agentIds }: { readonly agentIds: readonly string[] }) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const [isOpen, setIsOpen] = useState(false);
  const known = useAgentMap(workspaceId);
  const defaultModel = useModelsQuery()?.default_model_id;
  const isScripted = (id: string) => {
    const agent = known.get(id);
    return (
      agent?.runtime_kind === "cloud" &&
      resolveModelId(agent.model, defaultModel) === SCRIPTED_MODEL
    );
  };
  // `every` is true for an empty list, so without the length test the note would show for no
  // agents at all. One id that the map doesn't know is enough to hide it.
  if (agentIds.length === 0 || !agentIds.every(isScripted)) return null;
  return (
    <div className="flex flex-col gap-2 text-muted-foreground text-xs">
      <p>
        {t("desktop.agents.until_a_model")}{" "}
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
          className="text-link hover:underline"
        >
          {t("desktop.models.title")}
        </button>
      </p>
      {isOpen && <LendModel workspaceId={workspaceId} />}
    </div>
  );
}
