// Three people and three teammates in one group. Most of what they write is for each other.

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { ModelRequest } from "@orvane/model-servers/test-model-server";
import { startTestModelServer } from "@orvane/model-servers/test-model-server";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, expect, test } from "vitest";
import { TestService, type TestVisitor } from "./test-service.ts";

/** Behind the arrow stands who of the teammates answers that. */
const talk = `
Ann: Morning all
Ben: Morning! Coffee?
Cleo: Two please
Ann: Ben, did you call the printer yesterday?
Ben: I did. They say Tuesday.
Ann: This Tuesday or next?
Ben: This one
Cleo: That's tight
Ann: It is. Did they say anything about the paper?
Ben: Only that the thick one is gone
Cleo: Oh no
Ann: Which one do we take then?
Ben: I'd take the grey one
Cleo: +1
Ann: Fine, grey it is
Ann: @Milo how many posters did we order last year? -> Milo
Ann: And how many were left? -> Milo
Ann: Thanks!
Ben: That many?
Cleo: I still have a box of them under my desk
Ben: Ha
Ann: Cleo, can you bring them on Friday?
Cleo: Sure
Cleo: Do you need the stand as well?
Ann: Yes please
Ben: I can carry it
Cleo: You said that last time
Ben: True
Ann: Wren, can you write two lines for the poster? -> Wren
Ben: I like the first one
Cleo: Me too
Ann: Then let's take it
Ben: Who tells the printer?
Ann: I'll do it this afternoon
Cleo: What about the website?
Ben: Ask Ines, she did the last one
Ann: She did, and it was good
Cleo: Ines, could you make a page with the same two lines? -> Ines
Cleo: Make the title larger -> Ines
Cleo: Perfect
Ben: Looks good on my phone
Ann: On mine as well
Cleo: Lunch?
Ben: In ten minutes
Ann: I can't, I'm at the dentist
Cleo: Ouch
Ben: Good luck!
Ann: Thanks
Cleo: Did you see the match?
Ben: Only the second half
Cleo: The better one
Ben: I was told so
Ann: Back again
Cleo: Any holes?
Ann: None
Ben: Where did we put the budget?
Cleo: In the folder with the contracts
Ben: Found it
Ben: We're 200 over
Ann: Because of the paper?
Ben: And the stand
Cleo: Could one of you agents add up the posts of the budget? -> Wren
Ben: So it is 180
Ann: Still over
Cleo: We could leave out the stickers
Ben: Nobody wants stickers
Ann: I want stickers
Cleo: Then fewer of them
Ann: Deal
Ben: I asked Wren for a text about them last week
Cleo: And?
Ben: It was fine
Ann: Can you send it to me?
Ben: It's in your mail
Ann: Got it
Cleo: Who opens the door on Friday?
Ben: I have the key
Ann: Be there at eight
Ben: Eight??
Ann: Half past then
Ben: Better
Cleo: I'll bring rolls
Ann: You're the best
Ben: With cheese?
Cleo: With cheese
Ann: @Wren @Ines please both send me your drafts again -> Wren, Ines
Ann: Great
Ben: See you tomorrow
Cleo: Bye
Ann: Bye all
Ben: Sleep well
`;

/**
 * One line of the talk. `answerers` is empty where the teammates should keep silent.
 */
interface Line {
  readonly who: string;
  readonly words: string;
  readonly answerers: readonly string[];
}

const lines = talk
  .trim()
  .split("\n")
  .map((line): Line => {
    // The words are matched lazily, so that an arrow at the end goes to the last group and not
    // into the message. "Cleo: Make the title larger -> Ines" gives Cleo, "Make the title larger"
    // and ["Ines"]; a line without an arrow gives an empty list.
    const [, who = "", words = "", answerers] = /^(\w+): (.*?)(?: -> (.*))?$/.exec(line) ?? [];
    return { who, words, answerers: answerers?.split(", ") ?? [] };
  });

let house: TestService;
let models: Awaited<ReturnType<typeof startTestModelServer>>;
beforeEach(async () => {
  house = await TestService.open();
  models = await startTestModelServer();
});
afterEach(async () => {
  await house.discard();
  await models.close();
});

/** A model of some sense: where it may be silent, it speaks only if something is asked of it. */
function judge({ messages }: ModelRequest): string {
  const told = messages.map(({ content }) => String(content)).join("\n");
  // Only lines that begin with one of the three people's names count, so what teammates said is
  // passed over. The last one is what the model is to judge.
  const last = [...told.matchAll(/^(?:Ann|Ben|Cleo): (.*)$/gm)].at(-1)?.[1] ?? "";
  // Matches the lines of the talk that want an answer without naming a teammate, such as "And how
  // many were left?" or "Make the title larger".
  const isForIt = /\bagents\b|how many|Make the/.test(last);
  // Silence is a choice only where the request itself mentions it; otherwise the model has to
  // speak. For "Make the title larger", which has 21 characters, it says "Here you are: 21."
  return told.includes("(silent)") && !isForIt ? "(silent)" : `Here you are: ${last.length}.`;
}

test("teammates speak when they are asked, and leave people to themselves", async () => {
  // The file has to be there before the models are refreshed. The test then asks until they are
  // lent, since without a model no teammate could answer.
  writeFileSync(join(house.folder, "models.json"), JSON.stringify({ url: models.url }));
  const { core } = house.service;
  const isLent = () => core.models.refresh().then(() => core.models.isLent);
  await expect.poll(isLent).toBe(true);
  // A function, so that the newest request is read when an answer is due and not once at the
  // start.
  const answer = () => ({ text: judge(models.requests.at(-1) as ModelRequest) });
  models.answers = [(response) => models.say(response, answer())];

  const ann = await house.connect(await house.enter("Ann"));
  const workspaceId = await ann.workspace();
  const post = <T>(path: string, body: object) =>
    ann.request<T>("POST", `/api/app/${path}`, workspaceId, body);
  const group = await ann.group("Fair");
  const people = new Map([["Ann", ann]]);
  for (const name of ["Ben", "Cleo"]) {
    const invite = await ann.invite({ group_id: group.id });
    people.set(name, await house.connect(await house.enter(name, invite.code)));
  }
  const { agents } = await ann.ask("query", "agents.get", { workspaceId });
  // The agent with the callsign Orvane stays out of the group, so three teammates are left to
  // answer.
  const agent_ids = agents.flatMap(({ id, callsign }) => (callsign === "Orvane" ? [] : [id]));
  await post(`groups/${group.id}/members`, { agent_ids });

  const convStreamId = `group:${group.id}`;
  // Callsigns of the agents that Ann's events mention while a line is dealt with. A teammate who
  // was merely seen to think about a line would stand here too, even without an answer.
  const shown = new Set<string>();
  ann.onEvent = ({ payload }) => {
    // Searching the text of the payload finds an id at any depth. An id that belongs to no known
    // agent adds an empty name, which makes the comparison fail.
    for (const [, id] of JSON.stringify(payload).matchAll(/"agent_id":"([^"]+)"/g))
      shown.add(agents.find((agent) => agent.id === id)?.callsign ?? "");
  };
  const talked = [];
  // One line after the other, because what a line asks for can depend on those before it: "And how
  // many were left?" goes to Milo only because he was asked just now.
  for (const { who, words } of lines) {
    shown.clear();
    await people.get(who)?.send(workspaceId, convStreamId, words);
    // All turns must be over before the messages are read, or a late answer would count for the
    // next line.
    await expect.poll(() => core.turns.all.length, { interval: 5 }).toBe(0);
    const { messages } = await ann.ask<GroupSnapshot>("query", "conv.open", {
      workspaceId,
      convStreamId,
    });
    // Whatever stands behind the line just sent is an answer to it. If the line weren't found, -1
    // + 1 would make the slice begin at the first message, and the comparison would fail.
    const own = messages.findLastIndex(({ content }) => content === words);
    const answered = messages.slice(own + 1).map(({ sender }) => sender?.name);
    talked.push([words, answered.sort(), [...shown].sort()]);
  }
  // Those who answered and those who showed in events must both be exactly the ones behind the
  // arrow. They are sorted, since several may answer in any order.
  expect(talked).toEqual(
    lines.map(({ words, answerers }) => [words, [...answerers].sort(), [...answerers].sort()]),
  );
  // Most of it costs nothing.
  expect(models.requests.length).toBeLessThan(lines.length / 2);

  // From here on the model server turns requests down, so the next question ends in a failure.
  models.answers = [(response) => void response.writeHead(401).end()];
  // Ann opens the conversation and its notice first. If her row is unread later, that comes from
  // Ben's new question and not from the talk before.
  await ann.ask("query", "conv.open", { workspaceId, convStreamId });
  await ann.call("notificationOpened", convStreamId);
  for (const { events } of people.values()) events.length = 0;
  await people.get("Ben")?.send(workspaceId, convStreamId, "@Milo how many now?");
  // Nobody but Ben can do anything about it.
  const told = () =>
    [...people.values()].map(({ events }) =>
      events.flatMap(({ kind, payload }) => (kind === "notification_due" ? payload.kind : [])),
    );
  await expect.poll(told).toEqual([["message"], ["failure"], ["message"]]);
  await expect.poll(() => core.turns.all.length).toBe(0);
  // The same check again now that the turns are over: a second notice that came after the first
  // check would show here.
  expect(told()).toEqual([["message"], ["failure"], ["message"]]);
  // What he asked is still new to the others.
  const rowOf = async (person: TestVisitor | undefined) => {
    const inbox = await person?.ask("query", "inbox.open", { workspaceId });
    return inbox?.rows.find((row) => row.kind === "group" && row.group_id === group.id);
  };
  const hers = await rowOf(ann);
  // The question is still the preview and no error stands beside it, in Ben's row as in Ann's. The
  // two rows are told apart by `preview_at`.
  const asked = { unread: true, preview: "@Milo how many now?", preview_error: null };
  expect(hers).toMatchObject(asked);
  // If he was away, his application tells him by this that something came of it.
  const failedAt = hers?.last_activity_at;
  expect(await rowOf(people.get("Ben"))).toMatchObject({ ...asked, preview_at: failedAt });
  // Without this, the line above would also pass if `preview_at` were the time of the last
  // activity for everybody.
  expect(hers).not.toMatchObject({ preview_at: failedAt });
});
