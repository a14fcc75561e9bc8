/*
 * Checks localAgentIssue against a table of agent records and computer lists. The rows start from
 * one agent that matches the computer built here, and most change a single thing about it.
 */
import { expect, test } from "vitest";
import { type AgentComputer, localAgentIssue } from "./local-agent.tsx";

const agent = {
  runtime_kind: "local" as const,
  local_runtime_id: "c1",
  local_agent_driver: "pilot",
  model: "small",
};

/**
 * Its id and program match the agent above, so a row decides the outcome by state and models. The
 * cast covers the capabilities that are left out.
 */
function computer(state: AgentComputer["state"], models: readonly string[]): AgentComputer {
  const programs = [{ id: "pilot", name: "Pilot", models: models.map((id) => ({ id, name: id })) }];
  const capabilities = { agents: programs } as unknown as AgentComputer["capabilities"];
  return { id: "c1", name: "Studio", state, can: { edit: false }, capabilities };
}

test.each([
  ["all is there", agent, [computer("online", ["small"])], null],
  [
    "the program's own choice",
    { ...agent, model: "__default__" },
    [computer("online", ["x"])],
    null,
  ],
  ["the computer is away", agent, [computer("offline", ["small"])], "computer_offline"],
  ["nobody knows the computer", agent, [], "computer_offline"],
  ["the program offers nothing", agent, [computer("online", [])], "driver_unavailable"],
  ["another model", agent, [computer("online", ["large"])], "model_unavailable"],
  [
    "no model was chosen",
    { ...agent, model: null },
    [computer("online", ["x"])],
    "model_unavailable",
  ],
  ["computers aren't read yet", agent, undefined, null],
  ["an agent of the service", { ...agent, runtime_kind: "cloud" as const }, [], null],
])("What keeps a local agent from answering: %s", (_, record, computers, kind) => {
  // Only the kind is compared. Without an issue the chain gives undefined, which is turned into
  // null to match the table.
  expect(localAgentIssue(record, computers)?.kind ?? null).toBe(kind);
});
