import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { useComputersList } from "../../data/computers.ts";

/** Where the agent works; null once that is known to be gone. */
export function useAgentComputer(
  /** Null for an agent that needs nobody's computer. */
  computerId: string | null | undefined,
): ComputerRecord | null | undefined {
  const { data } = useComputersList(Boolean(computerId));
  if (!computerId || !data) return undefined;
  return data.computers.find(({ id }) => id === computerId) ?? null;
}
