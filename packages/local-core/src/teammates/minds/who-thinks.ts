import type { ModelServers } from "@orvane/model-servers";
import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import type { CoreWith } from "../../core-base.ts";
import { isOfHouse } from "../../house-rules.ts";
import type { AgentRow } from "../../store/rows.ts";

/** Whether its answers come from a program or a model, and not from a script. */
export function thinks(
  { models, store }: CoreWith<{ models: ModelServers }>,
  { program, model, workspace_id: workspaceId }: AgentRow,
) {
  if (program !== null) return true;
  if (model === SCRIPTED_MODEL || !isOfHouse(store, workspaceId)) return false;
  return model !== null || models.isLent;
}
