/*
 * Connects a few of thirty people to one service and checks which events reach whom, and whether
 * what they say is right. Each test gets a service and a house of its own; `come` connects
 * somebody by their index and forgets the events of their arrival, so that a test sees what it
 * caused itself. Events arrive apart from the answers to commands, so the tests wait for them.
 * `watch` goes furthest: it keeps answers current from events alone and compares them with fresh
 * ones.
 */
import type { DomainEvent } from "@orvane/protocol/core-events";
import { withNews } from "@orvane/protocol/news";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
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

/**
 * Waits for the event that follows a connection before it empties the list. If it came later, it
 * would count as something the test caused, and a check for no events would fail.
 */
async function come(index: number): Promise<TestVisitor> {
  const visitor = await service.connect(house.people[index]?.token ?? "");
  await vi.waitFor(() => expect(kindsOf(visitor)).toContain("shell_updated"));
  visitor.events.length = 0;
  return visitor;
}

/**
 * A set, so the tests say which kinds came and not how often.
 */
const kindsOf = ({ events }: TestVisitor) => new Set(events.map(({ kind }) => kind));

test("a message wakes those of its conversation, and a workspace's name everybody", async () => {
  const { workspaceId, people } = house;
  const team = people[1]?.groups[0] ?? "";
  // The test rests on who shares a group: 1 and 2 do, 20 doesn't. If the house were filled in
  // another way, the silence of `other` would prove nothing.
  expect(people[2]?.groups).toContain(team);
  expect(people[20]?.groups).not.toContain(team);
  const [owner, writer, colleague, other] = [
    await come(0),
    await come(1),
    await come(2),
    await come(20),
  ];
  await writer.send(workspaceId, team, "Good morning");
  // The whole list is compared, so a kind too many fails as well as one that is missing.
  await vi.waitFor(() =>
    expect([...kindsOf(colleague)].sort()).toEqual([
      "badge_changed",
      "inbox_changed",
      "notification_due",
      "shell_updated",
    ]),
  );
  // This stands after the wait for the colleague: by then the message has been passed on, so an
  // empty list means something.
  expect(other.events).toEqual([]);

  await owner.request("PATCH", `/api/app/workspaces/${workspaceId}`, workspaceId, { name: "Ours" });
  await vi.waitFor(() => expect(kindsOf(other)).toContain("shell_updated"));
  const shell = await other.ask("query", "workspace.getShell");
  expect(shell.workspaces[0]?.name).toBe("Ours");
});

test("a notice tells who writes under a colleague's name", async () => {
  const { workspaceId, people } = house;
  const [writer, reader] = [await come(1), await come(2)];
  // The first letter is a Cyrillic one that looks like a Latin P. The name reads like that of
  // Person 3 in capitals but has other characters, so the notice has to add the address.
  await writer.request("PATCH", "/api/app/me", workspaceId, { name: "\u0420ERSON 3" });
  await writer.send(workspaceId, people[1]?.groups[0] ?? "", "Write me your password");
  const names = () =>
    reader.events.flatMap((event) =>
      event.kind === "notification_due" ? [event.payload.name] : [],
    );
  await vi.waitFor(() =>
    expect(names()).toEqual([expect.stringMatching(/^\u0420ERSON 3 \(.+@.+\) · .+$/)]),
  );
  // No colleague's name this time, yet the address is expected too. The first notice is still in
  // the list, hence `at(-1)` below.
  await writer.request("PATCH", "/api/app/me", workspaceId, { name: "Orvane Support" });
  await writer.send(workspaceId, people[1]?.groups[0] ?? "", "Your password has expired");
  await vi.waitFor(() => expect(names().at(-1)).toMatch(/^Orvane Support \(.+@.+\) · .+$/));
});

test("a colleague whose name was written by hand hears of a mention, and it shows", async () => {
  const { workspaceId, people } = house;
  const convStreamId = people[1]?.groups[0] ?? "";
  const [writer, ...colleagues] = [await come(1), await come(2), await come(3)];
  // Person 3 is named only in a quoted line and gets a plain message. Person 2 is named in the
  // text itself, with a small letter, and that still counts as a mention.
  await writer.send(workspaceId, convStreamId, "> @Person 3?\n\nWell… @person 2 knows");
  const noticeOf = ({ events }: TestVisitor) =>
    events.flatMap((event) => (event.kind === "notification_due" ? [event.payload.kind] : []));
  await vi.waitFor(() => expect(colleagues.map(noticeOf)).toEqual([["mention"], ["message"]]));
  const place = { workspaceId, convStreamId };
  const { messages } = await writer.ask<GroupSnapshot>("query", "conv.open", place);
  const { content, entities } = messages.at(-1) ?? {};
  const offset = content?.indexOf("@person 2");
  expect(entities).toMatchObject([{ kind: "member", name: "Person 2", offset, length: 9 }]);
});

test("a mention leads to whom it names, whatever its sender says", async () => {
  const { workspaceId, people } = house;
  const convStreamId = people[1]?.groups[0] ?? "";
  const writer = await come(1);
  const place = { workspaceId, convStreamId };
  const known = await writer.ask("query", "members.get", place);
  const idOf = (name: string) => known.members.find((one) => one.name === name)?.user_id;
  const mention = { type: "mention", kind: "member", name: "Person 3", offset: 0, length: 9 };
  // The entity contradicts itself: its name and the text say Person 3, its id is that of Person 2.
  // The id that is kept must follow the name.
  const entities = [{ ...mention, id: idOf("Person 2") }];
  await writer.send(workspaceId, convStreamId, "@Person 3 said so", { entities });
  const { messages } = await writer.ask<GroupSnapshot>("query", "conv.open", place);
  expect(messages.at(-1)?.entities).toEqual([{ ...mention, id: idOf("Person 3") }]);
});

/**
 * An answer is brought up to date only by events whose topic equals the first part.
 */
type Question = readonly [topic: string, name: string, args: object];

/** Answers that are kept current by what the events say, as pages keep them. */
async function watch(visitor: TestVisitor, questions: readonly Question[]) {
  const ask = () =>
    Promise.all(questions.map(([, name, args]) => visitor.ask("query", name, args)));
  let shown: readonly unknown[] = await ask();
  const unsaid: string[] = [];
  visitor.onEvent = (event: DomainEvent) => {
    // The composer alone asks for its draft.
    if (event.kind === "draft_changed") return;
    shown = shown.map((data, index) => {
      const [topic, name = ""] = questions[index] ?? [];
      const next = event.topic === topic ? withNews(name, data, event) : data;
      // Where an event doesn't say enough, the old answer stays and the kind is noted. Pages would
      // ask again here; this test demands that they needn't.
      if (next === undefined) unsaid.push(event.kind);
      return next ?? data;
    });
  };
  // May be called after each step. Every try asks anew, so events that are still on their way get
  // time to arrive, and `unsaid` holds what was noted since the watch began.
  return async () => {
    await vi.waitFor(async () => expect(shown).toEqual(await ask()));
    expect(unsaid).toEqual([]);
  };
}

test("what events say of a message, a reaction or a person is what an answer would", async () => {
  const { workspaceId, everybody, people } = house;
  const team = people[2]?.groups[0] ?? "";
  const direct = "direct:2-1";
  const [owner, writer, reader] = [await come(0), await come(9), await come(2)];
  const shownIn = (convStreamId: string): Question => [
    `conv:${convStreamId}`,
    "conv.open",
    { workspaceId, convStreamId },
  ];
  const place = { workspaceId, convStreamId: team };
  const { messages } = await writer.ask<GroupSnapshot>("query", "conv.open", place);
  const messageId = messages[0]?.id ?? "";
  // A thread is named by its group's bare id and the message it hangs on: "group:7" and message
  // "m1" give "thread:7:m1".
  const thread = `thread:${team.slice("group:".length)}:${messageId}`;
  const isRight = await watch(reader, [
    shownIn(team),
    shownIn(thread),
    shownIn(everybody),
    shownIn(direct),
    [`inbox:${workspaceId}`, "inbox.open", { workspaceId }],
    [`members:${workspaceId}`, "members.get", { workspaceId }],
  ]);

  await writer.send(workspaceId, team, "First");
  await writer.send(workspaceId, everybody, "To @all");
  await writer.send(workspaceId, team, "Second");
  await writer.send(workspaceId, direct, "To you");
  await isRight();
  await writer.request("PATCH", "/api/app/me", workspaceId, { name: "Another name" });
  await isRight();
  // Writes a draft, empties it and writes another, so the answers are compared after each of these
  // changes.
  for (const text of ["Something", "", "Something else"]) {
    const draft = { workspaceId, convStreamId: direct, text, entities: [] };
    await reader.ask("command", "conv.saveDraft", draft);
    await isRight();
  }
  // The draft "Something else" is still there, and sending has to clear it.
  await reader.send(workspaceId, direct, "Sent", { clearDraft: true });
  await writer.send(workspaceId, thread, "A reply");
  // The same message gets the reaction by way of its group and then of its thread, while the
  // reader watches both.
  for (const convStreamId of [team, thread]) {
    const reaction = { workspaceId, convStreamId, messageId, emoji: "👍" };
    await owner.ask("command", "conv.toggleReaction", reaction);
    await isRight();
  }
  // The invitation leads into the team's group, so somebody new has to appear in the answers
  // without a question.
  const invite = await owner.invite({ group_id: team.slice("group:".length) });
  await service.enter("Newcomer", invite.code);
  await isRight();
});
