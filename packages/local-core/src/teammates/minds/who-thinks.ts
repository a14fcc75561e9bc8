import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import type { LocalCore } from "../../core.ts";
import type { CoreBase } from "../../core-base.ts";
import { isOfHouse } from "../../house-rules.ts";
import type { AgentRow } from "../../store/rows.ts";

/** Whether its answers come from a program or a model, and not from a script. */
export const thinks = (core: LocalCore, agent: AgentRow): boolean =>
  mayThink(core, agent) && (agent.program !== null || agent.model !== null || core.models.isLent);

/** Whether they would once there is a model: its program may have yet to start. */
export const mayThink = (
  { store }: CoreBase,
  { program, model, workspace_id: workspaceId }: AgentRow,
): boolean => program !== null || (model !== SCRIPTED_MODEL && isOfHouse(store, workspaceId));
