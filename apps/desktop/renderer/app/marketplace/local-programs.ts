// The same program on several computers is one thing to add.

import type { ComputerRecord, LocalAgentProgram } from "@orvane/protocol/records/computers";
import { readyAgentsFirst } from "../computers/agent-programs.ts";

export interface ProgramHost {
  readonly computer: ComputerRecord;
  readonly program: LocalAgentProgram;
}

export interface LocalProgramGroup {
  readonly id: string;
  readonly name: string;
  /** The first is the one to suggest. */
  readonly hosts: readonly [ProgramHost, ...ProgramHost[]];
}

export function isOnline({ state }: ComputerRecord): boolean {
  return state === "online";
}

/** Computers that may get agents, those that answer first. */
export function usableComputers(computers: readonly ComputerRecord[]): readonly ComputerRecord[] {
  return computers
    .filter(({ can }) => can.bind_agent)
    .toSorted((one, other) => Number(isOnline(other)) - Number(isOnline(one)));
}

export function groupPrograms(computers: readonly ComputerRecord[]): readonly LocalProgramGroup[] {
  const hosts = computers.flatMap((computer) =>
    readyAgentsFirst(computer.capabilities.agents).map((program) => ({ computer, program })),
  );
  return [...Map.groupBy(hosts, ({ program }) => program.id)].flatMap(([id, [first, ...others]]) =>
    first ? [{ id, name: first.program.name, hosts: [first, ...others] }] : [],
  );
}
