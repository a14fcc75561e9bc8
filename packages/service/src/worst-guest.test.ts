// One member who sends the worst there is, while others work.

import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { hashOf } from "@orvane/local-core/sign-in/entry-codes";
import { remind } from "@orvane/local-core/test-reminders";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fillHouse, type House } from "./test-house.ts";
import { TestService } from "./test-service.ts";

let service: TestService;
let house: House;
beforeEach(async () => {
  service = await TestService.open();
  house = fillHouse(service.service.core, 12);
});
afterEach(() => service.discard());

const tokenOf = (index: number) => house.people[index]?.token ?? "";
/**
 * Each call opens another connection with the same token, so repeated calls stand for several
 * applications of one person.
 */
const come = (index: number) => service.connect(tokenOf(index));

test("whoever asks without an end waits, and the others don't", async () => {
  const [eve, ann] = await Promise.all([come(1), come(2)]);
  const { workspaceId } = house;
  let answered = 0;
  // All 2000 are asked before any is awaited, and the counter shows how far the service has come
  // with them.
  const flood = Array.from({ length: 2000 }, () =>
    eve.ask("query", "inbox.open", { workspaceId }).then(() => {
      answered += 1;
    }),
  );
  // After the first answer the flood is surely being worked on, with nearly all of it still ahead
  // when Ann asks.
  await flood[0];
  const before = answered;
  await ann.ask("query", "inbox.open", { workspaceId });
  // If Ann had to wait behind all that Eve asked before her, close to 2000 answers would come
  // first.
  expect(answered - before).toBeLessThan(100);
  // Calls of one application are made in their order.
  for (const [index, call] of flood.slice(0, 300).entries()) {
    await call;
    expect(answered).toBeGreaterThan(index);
  }
});

/**
 * One mention in the usual form, so that in the case below it is the number of them, 1001, that is
 * too much.
 */
const mention = { type: "mention", kind: "member", id: "a", name: "A", offset: 0, length: 1 };
test.each([
  ["a message", "conv.sendMessage", { content: "x".repeat(100_001) }, "message_too_long"],
  ["mentions", "conv.sendMessage", { entities: Array(1001).fill(mention) }, "invalid_argument"],
  ["a draft", "conv.saveDraft", { text: "x".repeat(600_000) }, "message_too_long"],
  [
    "a picture's address",
    "api.request",
    { method: "PATCH", path: "/api/app/me", body: { image: "x".repeat(3000) } },
    "invalid_argument",
  ],
])("%s has a longest length", async (_name, command, args, code) => {
  const eve = await come(1);
  const place = { workspaceId: house.workspaceId, convStreamId: house.everybody };
  const usual = { content: "x", text: "x", entities: [], attachmentIds: [] };
  // The case's own fields come last and replace the usual ones, so one value alone is out of
  // bounds. Other tests send 99,000 characters in a message and save 490,000 in a draft, and both
  // are taken.
  await expect(eve.ask("command", command, { ...place, ...usual, ...args })).rejects.toThrow(code);
});

test("all drafts of a member have a size together", async () => {
  const eve = await come(1);
  const { store } = service.service.core;
  const { workspaceId, people } = house;
  const groups = people[1]?.groups ?? [];
  // A thread is named by its group's bare id and its first message, so "group:" is cut off. This
  // doubles the places where Eve can keep a draft.
  const threads = groups.map((group) => {
    const root = store.value("SELECT id FROM messages WHERE conversation_id = ?", group);
    return `thread:${group.slice("group:".length)}:${root}`;
  });
  // The version is a million characters long each time, so a store that kept it whole would soon
  // break the bound at the end, whatever the texts are.
  const save = (convStreamId: string, length: number) =>
    eve.ask("command", "conv.saveDraft", {
      workspaceId,
      convStreamId,
      text: "x".repeat(length),
      entities: [],
      version: "v".repeat(1_000_000),
    });
  const [last = "", ...places] = [...groups, ...threads];
  for (const place of places) await save(place, 490_000);
  // Drafts of this length were just taken one by one, so it is their sum that is refused. Any of
  // the three saves may be the one that goes over.
  await expect(
    save(last, 490_000)
      .then(() => save(house.everybody, 490_000))
      .then(() => save("direct:1-1", 490_000)),
  ).rejects.toThrow("message_too_long");
  // A refusal doesn't lock the member out: a short draft still fits. Emptying another place then
  // makes room for the long one that follows.
  await save(last, 100);
  await save(places[0] ?? "", 0);
  await save(last, 490_000);
  const size = "SELECT total(octet_length(draft) + octet_length(version)) FROM drafts";
  // The sum is in bytes and takes in the versions as well as the drafts.
  expect(store.value(size)).toBeLessThan(11_000_000);
});

test("what a member says of other windows' words is neither kept nor joined", async () => {
  const eve = await come(1);
  const { store } = service.service.core;
  const place = { workspaceId: house.workspaceId, convStreamId: house.everybody };
  // Both windows claim to have started from an empty draft, and say so when saving and again when
  // sending.
  const from = { text: "", entities: [], quote: null, reply_to: null };
  for (const page of ["a", "b"]) {
    const draft = { text: `From ${page}`, entities: [], version: `${page} 0 1`, from };
    await eve.ask("command", "conv.saveDraft", { ...place, ...draft });
    await eve.send(place.workspaceId, place.convStreamId, "Hi", { version: `${page} 0 2`, from });
  }
  // One row with the second window's words: "From a" was replaced, not put together with "From b".
  expect(store.values("SELECT draft ->> '$.text' FROM drafts")).toEqual(["From b"]);
  expect(store.value("SELECT count(*) FROM said_drafts")).toBe(0);
});

test("whoever has a link leaves no more behind the longer they ask", () => {
  const { entrance } = service.service;
  const link = entrance.makeLink(null);
  const person = { name: "Eve", email: "eve@x.y" };
  // The hash is of the same word that `enter` hands over below, so a code that fails there fails
  // for its age and not for a wrong word.
  const granted = Array.from({ length: 1001 }, () => entrance.grant(link, person, hashOf("mine")));
  const enter = (code = "") => entrance.exchange(code, "mine", { device: "test" });
  expect(enter(granted[0])).toBeUndefined();
  // The newest code still works, so it is the old ones that give way and not the new ones that are
  // refused.
  expect(enter(granted.at(-1))).toMatchObject({ token: expect.any(String) });
});

test("a file's name and kind are no longer than those on a disk", async () => {
  const [eve, ann] = await Promise.all([come(1), come(2)]);
  const place = { workspaceId: house.workspaceId, convStreamId: house.everybody };
  const long = "x".repeat(900_000);
  const file = { name: long, mimeType: long, fileHandle: randomUUID() };
  const path = `/api/uploads/${file.fileHandle}`;
  // Not awaited yet, because the message that names this handle is to be sent while the file may
  // still be on its way.
  const arrived = service.fetch(tokenOf(1), path, { method: "PUT", body: "x" });
  await eve.send(place.workspaceId, place.convStreamId, "Look", { files: [file] });
  await arrived;
  const page = JSON.stringify(await ann.ask("query", "conv.open", place));
  expect(page).toContain("Look");
  // Name and kind came with 900,000 characters each, so both must have been cut for Ann's page to
  // stay this small.
  expect(page.length).toBeLessThan(10_000);
});

test("whoever lends a thousand computers fills nobody's list of them", async () => {
  const [eve, ann] = await Promise.all([come(1), come(2)]);
  const { workspaceId } = house;
  const about = { installId: "0", name: "PC", platform: "linux", arch: "x64", version: "1" };
  const connect = (more: object) =>
    eve.call("connectComputer", workspaceId, JSON.stringify({ ...about, ...more }));
  const program = { id: "p", name: "P", version: "1", default_model_id: null, models: [] };
  // Each name takes 255 × 3 = 765 bytes in UTF-8. A thousand models come to 765,000 bytes of names
  // and are taken, 1200 come to 918,000 and are refused.
  const wordy = (count: number) => {
    const models = Array.from({ length: count }, (_, id) => ({
      id: String(id),
      name: "\u5b57".repeat(255),
    }));
    return { programs: [{ ...program, ready: true, error: null, custom: false, models }] };
  };
  await expect(connect(wordy(1200))).rejects.toThrow("failure");
  // Each round has an installId of its own, so these are 25 computers and not one that connects
  // again.
  for (let count = 0; count < 25; count += 1)
    await connect({ installId: String(count), ...wordy(1000) });
  const path = "/api/app/computers";
  const computersOf = (one: typeof ann) =>
    one.request<{ computers: ComputerRecord[] }>("GET", path, workspaceId);
  // The subquery gives a single id, so all agents move to one computer and use its model 99. The
  // others have no agent.
  service.service.core.store.run(
    "UPDATE agents SET model = '99', computer_id = (SELECT id FROM member_computers)",
  );
  const { computers } = await computersOf(ann);
  expect(JSON.stringify(computers).length).toBeLessThan(100_000);
  // The ids of one computer are joined by commas for comparing: "0" where just the first model is
  // shown, "0,99" where agents also use model 99.
  const models = computers.map(({ capabilities }) =>
    capabilities.agents.flatMap((program) => program.models.map(({ id }) => id)),
  );
  // Without any, its agents would seem to have lost their program.
  expect(new Set(models.map(String))).toEqual(new Set(["0", "0,99"]));
  // Whoever lends it chooses among them.
  const own = (await computersOf(eve)).computers[0]?.capabilities.agents[0];
  expect(own?.models).toHaveLength(1000);
  // 25 were connected and 20 are listed, so the list has an end of its own besides the shortened
  // models.
  expect(computers).toHaveLength(20);
});

test("too much in one go, and too many applications, are refused with a reason", async () => {
  const eve = await come(1);
  // Listening starts before the sending, or the close could come unheard. 1009 is the WebSocket
  // code for a message that is too big.
  const closed = new Promise((resolve) => eve.socket.once("close", resolve));
  eve.socket.send("[".repeat(3_000_000));
  expect(await closed).toBe(1009);
  // Eve's first connection is closed by now, so these twenty are all she has, and the next one is
  // refused.
  await Promise.all(Array.from({ length: 20 }, () => come(1)));
  await expect(come(1)).rejects.toThrow("429");
  // Another person still gets in, so the count is kept for each person and not for the whole
  // house.
  await come(2);
});

test("what waits for files or servers counts until it is answered, and the rest goes on", async () => {
  const eve = await come(1);
  const { workspaceId, everybody } = house;
  // The promise stays open until the file of this handle arrives, and all that time the message
  // weighs 1.9 million characters.
  const send = (fileHandle: string) => {
    const file = { name: "x".repeat(1_900_000), mimeType: "text/plain", fileHandle };
    return eve.send(workspaceId, everybody, "Look", { files: [file] });
  };
  const sendMany = async () => {
    const handles = Array.from({ length: 20 }, () => randomUUID());
    const sent = handles.map(send);
    // Twenty messages are waiting for their files here, and one without a file still goes through.
    await eve.send(workspaceId, everybody, "Words alone");
    // The uploads are handed back as a function, so the caller decides how long the twenty wait.
    // Awaiting them here would never end, since no file has been put yet.
    return async () => {
      const put = { method: "PUT", body: "x" };
      for (const handle of handles) await service.fetch(tokenOf(1), `/api/uploads/${handle}`, put);
      await Promise.all(sent);
    };
  };
  const finish = await sendMany();
  // The twenty already hold 38 million characters, and at least one of these two is refused.
  const more = [send(randomUUID()), send(randomUUID())];
  await expect(Promise.all(more)).rejects.toThrow("too_many_requests");
  await finish();
  // A second lot of the same size fits, so what was answered no longer counts.
  await (await sendMany())();
});

test("many requests at once are answered in turn", async () => {
  const asked = Array.from({ length: 300 }, () => service.fetch(tokenOf(1), "/_media/files/none"));
  const answers = await Promise.all(asked);
  // There is no such file, so 404 is the proper answer. A single status among 300 shows that none
  // was turned away for coming at once.
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([404]));
});

test("a conversation of long messages shows fewer of them", async () => {
  const eve = await come(1);
  const { workspaceId, everybody: convStreamId } = house;
  for (let count = 0; count < 8; count += 1)
    await eve.send(workspaceId, convStreamId, "x".repeat(99_000));
  const page = () =>
    eve.ask<{ messages: unknown[]; has_older: boolean }>("query", "conv.open", {
      workspaceId,
      convStreamId,
    });
  // Five of the eight make 495,000 characters. A page is thus bounded by the length of its
  // messages and not just by their number.
  expect((await page()).messages).toHaveLength(5);
  await eve.ask("command", "conv.loadOlder", { workspaceId, convStreamId });
  expect(await page()).toMatchObject({ has_older: false });
});

test("a handle takes one file, and an account only so many at once", async () => {
  const folder = join(service.folder, "files");
  const unclaimed = () => readdirSync(folder).filter((name) => name.endsWith(".part"));
  // fetch wants duplex "half" when the body is a stream. The cast is there for the type's sake.
  const put = (handle: string, body: string | ReadableStream) =>
    service.fetch(tokenOf(1), `/api/uploads/${handle}`, {
      method: "PUT",
      body,
      duplex: "half",
    } as RequestInit);
  const handle = randomUUID();
  // Each upload to the same handle succeeds and takes the place of the one before, so one file is
  // left, with the last content.
  for (const content of ["first", "second", "third"])
    expect((await put(handle, content)).status).toBe(204);
  expect(unclaimed().map((name) => readFileSync(join(folder, name), "utf8"))).toEqual(["third"]);

  const gates: (() => void)[] = [];
  // Sends 1000 bytes and then stays open until its gate is called, which keeps an upload
  // unfinished for as long as the test needs.
  const endless = () =>
    new ReadableStream({
      start(stream) {
        stream.enqueue(new Uint8Array(1000));
        gates.push(() => stream.close());
      },
    });
  const slow = Array.from({ length: 12 }, () => put(randomUUID(), endless()));
  // The twelve slow ones and "third" from above. Without this wait, the next upload could come
  // before all twelve count.
  await vi.waitFor(() => expect(unclaimed()).toHaveLength(13));
  const refused = await put(randomUUID(), endless());
  expect([refused.status, await refused.text()]).toEqual([503, expect.stringContaining("at once")]);
  for (const open of gates) open();
  for (const { status } of await Promise.all(slow)) expect(status).toBe(204);

  const { arrivals } = service.service.core;
  const claim = async (path: string) => readFileSync(path, "utf8");
  // The claim reads the file while it is still in its place. Afterwards it is gone from the
  // folder, which leaves the twelve.
  expect(await arrivals.take(house.people[1]?.id ?? "", handle, claim)).toBe("third");
  expect(unclaimed()).toHaveLength(12);
});

test("a person's jobs have an end, and nobody is told of one that wasn't planned", async () => {
  const eve = await come(1);
  const { workspaceId } = house;
  const { store } = service.service.core;
  const agent = store.value<string>("SELECT id FROM agents WHERE workspace_id = ?", workspaceId);
  const { convStreamId } = await eve.ask("command", "conv.prepareSession", {
    workspaceId,
    sessionId: randomUUID(),
    agent: { id: agent },
  });
  const planned = () => store.value<number>("SELECT count(*) FROM scheduled_tasks") ?? 0;
  const askFor = async (what: string) => {
    const said = () => store.value<number>("SELECT count(*) FROM messages") ?? 0;
    const before = said();
    const send = (text: string) => eve.send(workspaceId, convStreamId, text);
    await remind(store, send, `Remind me every day at 9:00: ${what}`);
    // Four more messages come whether the job is planned or refused, so the same wait serves both
    // calls.
    await vi.waitFor(() => expect(said()).toBe(before + 4), 10_000);
  };
  await askFor("stretch");
  expect(planned()).toBe(1);
  const columns = store
    .values<string>("SELECT name FROM pragma_table_info('scheduled_tasks') WHERE name <> 'id'")
    .join(", ");
  // Copies the one planned job 99 times under new ids, which makes 100. With two jobs there, each
  // new id would come up twice.
  store.run(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 99)
     INSERT INTO scheduled_tasks (id, ${columns}) SELECT 'job' || i, ${columns} FROM n, scheduled_tasks`,
  );
  await askFor("breathe");
  expect(planned()).toBe(100);
  // The newest message comes first, and it names the limit instead of promising a reminder.
  expect(store.value("SELECT plain_text FROM messages ORDER BY seq DESC")).toContain("100");
});

test("teammates from the catalogue count among those that one person makes", async () => {
  const eve = await come(1);
  const { workspaceId } = house;
  const { store } = service.service.core;
  const use = (id: string) =>
    eve.request("POST", `/api/app/agent-marketplace/${id}/use`, workspaceId, {});
  await use("researcher");
  // Taking the names from the table keeps the copy complete when columns are added. The id is left
  // out because each copy gets its own.
  const columns = store
    .values<string>("SELECT name FROM pragma_table_info('agents') WHERE name <> 'id'")
    .join(", ");
  // The teammate just made and its 99 copies make 100. This counts on Eve having made a single
  // one, or the new ids would repeat.
  store.run(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 99)
     INSERT INTO agents (id, ${columns}) SELECT 'agent' || i, ${columns} FROM n, agents
     WHERE created_by = ?`,
    house.people[1]?.id ?? "",
  );
  for (const id of ["researcher", "launch-team"])
    await expect(use(id)).rejects.toThrow("agent_limit_reached");
});
