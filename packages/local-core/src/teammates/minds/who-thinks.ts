import type { ModelServers } from "@orvane/model-servers";
import { SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import type { AgentRow } from "../../store/rows.ts";

/** Whether its answers come from a program or a model, and not from a script. */
export function thinks(
  { models }: { readonly models: ModelServers },
  { program, model }: AgentRow,
) {
  if (program !== null) return true;
  if (model === SCRIPTED_MODEL) return false;
  return model !== null || models.isLent;
}
