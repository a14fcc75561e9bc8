/*
 * Feeds short conversations to the grouping and checks two things: which messages and targets
 * remain, and whether unchanged results are the same objects as before. The helpers build messages
 * by one agent with text or hand-off notices.
 */
import type { ChatMessage, MessageBlock } from "@orvane/protocol/records/messages";
import { expect, test } from "vitest";
import { groupAgentRuns } from "./agent-runs.ts";

function from(authorName: string, id: string, ...blocks: MessageBlock[]): ChatMessage {
  return { id, author: "agent", authorName, createdAt: "2026-03-02T10:00:00Z", blocks };
}

function text(value: string): MessageBlock {
  return { type: "text", text: value };
}

/**
 * The name doubles as the agent's id, by which repeated targets are recognised.
 */
function handedTo(...names: string[]): MessageBlock {
  const targets = names.map((name) => ({ agentId: name, agentName: name, callsign: name }));
  return { type: "notice", key: "sent_to_agents", targets } as unknown as MessageBlock;
}

test("An agent's run tells once, at its end, whom it handed work to", () => {
  // Message 1 keeps its text, 2 has nothing left without its notice, and blank 3 is skipped
  // without ending the run. Moss, named twice, is listed once; 5 has another author and so a run
  // of its own.
  const shown = groupAgentRuns([
    from("Fern", "1", text("I'll ask around"), handedTo("Moss")),
    from("Fern", "2", handedTo("Moss", "Ivy")),
    from("Fern", "3", text("  ")),
    from("Fern", "4", text("Done"), handedTo("Oak")),
    from("Moss", "5", handedTo("Fern")),
  ]);
  const targets = ({ blocks }: ChatMessage) =>
    blocks.flatMap((block) =>
      block.type === "notice" && block.key === "sent_to_agents"
        ? block.targets.map(({ agentId }) => agentId)
        : [],
    );
  expect(shown.map((message) => [message.id, targets(message)])).toEqual([
    ["1", []],
    ["4", ["Moss", "Ivy", "Oak"]],
    ["5", ["Fern"]],
  ]);
});

test("What didn't change keeps its identity, so that its row isn't drawn again", () => {
  const messages = [
    from("Fern", "1", text("One"), handedTo("Moss")),
    from("Fern", "2", text("Two"), handedTo("Ivy")),
  ];
  const before = groupAgentRuns(messages);
  // Passes the same message objects again, since the remembered copies are found by object. The
  // added message has no notice, so the merged targets stay equal.
  const after = groupAgentRuns([...messages, from("Fern", "3", text("Three"))]);
  expect(after.slice(0, 2).every((message, index) => message === before[index])).toBe(true);
});
