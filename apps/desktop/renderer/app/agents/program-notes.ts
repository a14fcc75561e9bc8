import type { LocalAgentProgram } from "@orvane/protocol/records/computers";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useAgentText } from "./models.ts";

/**
 * What people should know before a program of their computer becomes an agent: who may ask it where
 * others share the workspace, and whether anything but itself sees to it that it asks first.
 */
export function useProgramNotes(program: LocalAgentProgram | undefined): string {
  const text = useAgentText();
  const isShared = useWorkspaceIdentity()?.at_service === true;
  const notes = [
    isShared && text("create.who_may_ask"),
    program?.decides_itself && text("create.decides_itself", { name: program.name }),
  ];
  return notes.filter(Boolean).join(" ");
}
