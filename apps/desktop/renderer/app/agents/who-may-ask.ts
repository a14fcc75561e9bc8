import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useAgentText } from "./models.ts";

/** Where others share the workspace, whoever puts an agent of their computer there is told. */
export function useWhoMayAsk(): string {
  const text = useAgentText();
  return useWorkspaceIdentity()?.at_service === true ? text("create.who_may_ask") : "";
}
