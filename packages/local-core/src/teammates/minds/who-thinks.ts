import type { ModelServers } from "@orvane/model-servers";
import type { AgentRow } from "../../store/rows.ts";

/** For agents that are to recite, whatever models there are. */
export const SCRIPTED_MODEL = "orvane/scripted";

/** Whether its answers come from a program or a model, and not from a script. */
export function thinks(
  { models }: { readonly models: ModelServers },
  { program, model }: AgentRow,
) {
  if (program !== null) return true;
  if (model === SCRIPTED_MODEL) return false;
  return model !== null || models.isLent;
}
