import type { WorkspaceShell } from "@orvane/protocol/records/workspace";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fillHouse, type House } from "./test-house.ts";
import { TestService, type TestVisitor } from "./test-service.ts";

let service: TestService;
let house: House;
beforeEach(async () => {
  service = await TestService.open();
  house = fillHouse(service.service.core, 30);
});
afterEach(() => service.discard());

async function come(index: number): Promise<TestVisitor> {
  const visitor = await service.connect(house.people[index]?.token ?? "");
  await vi.waitFor(() => expect(kindsOf(visitor)).toContain("shell_updated"));
  visitor.events.length = 0;
  return visitor;
}

const kindsOf = ({ events }: TestVisitor) => new Set(events.map(({ kind }) => kind));

test("a message wakes those of its conversation, and a workspace's name everybody", async () => {
  const { workspaceId, people } = house;
  const team = people[1]?.groups[0] ?? "";
  expect(people[2]?.groups).toContain(team);
  expect(people[20]?.groups).not.toContain(team);
  const [owner, writer, colleague, other] = await Promise.all([0, 1, 2, 20].map(come));
  if (!owner || !writer || !colleague || !other) throw new Error("Somebody is missing");
  await writer.send(workspaceId, team, "Good morning");
  await vi.waitFor(() =>
    expect([...kindsOf(colleague)].sort()).toEqual([
      "badge_changed",
      "conversation_changed",
      "inbox_changed",
      "notification_due",
      "shell_updated",
    ]),
  );
  expect(other.events).toEqual([]);

  await owner.request("PATCH", `/api/app/workspaces/${workspaceId}`, workspaceId, { name: "Ours" });
  await vi.waitFor(() => expect(kindsOf(other)).toContain("shell_updated"));
  const shell = await other.ask<WorkspaceShell>("query", "workspace.getShell");
  expect(shell.workspaces[0]?.name).toBe("Ours");
});
