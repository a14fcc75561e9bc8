import type { ModelServers } from "@orvane/model-servers";
import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import type { CoreBase, CoreWith } from "../../core-base.ts";
import { isOfHouse } from "../../house-rules.ts";
import type { AgentRow } from "../../store/rows.ts";

/** Whether its answers come from a program or a model, and not from a script. */
export const thinks = (core: CoreWith<{ models: ModelServers }>, agent: AgentRow): boolean =>
  mayThink(core, agent) && (agent.program !== null || agent.model !== null || core.models.isLent);

/** Whether they would once there is a model: its program may have yet to start. */
export const mayThink = (
  { store }: CoreBase,
  { program, model, workspace_id: workspaceId }: AgentRow,
): boolean => program !== null || (model !== SCRIPTED_MODEL && isOfHouse(store, workspaceId));
