/*
 * Keeps typed texts under several places, deletes what they belong to step by step, and checks
 * after each step which places are left. The first test goes from session to agent to sign-out and
 * then searches the database file itself; the second compares dropTypedFor with real deletions.
 */
import { readFileSync } from "node:fs";
import { afterEach, beforeEach, expect, test } from "vitest";
import { TestCore } from "../test-core.ts";
import { dropTypedFor } from "./typed-texts.ts";

let core: TestCore;
let account: string;
let workspaceId: string;
beforeEach(async () => {
  core = new TestCore();
  workspaceId = await core.signIn("ann@home.x", "Ann");
  account = core.core.activeAccount?.id ?? "";
});
afterEach(() => core.discard());

const keep = (place: string, texts: string, key = account) =>
  core.run("typed.keep", { account_key: key, place, texts });
const places = async () => (await core.get("typed.get")).map(({ place }) => place).sort();

test("what is typed and not saved goes with what it belongs to, and leaves no word on the disk", async () => {
  const { agent } = await core.call("POST", "/api/app/agents", { callsign: "Otto" });
  const session = await core.session(workspaceId, "Otto");
  await core.send(workspaceId, session, "Hello");
  const message = core.core.store.value<string>(
    "SELECT id FROM messages WHERE conversation_id = ?",
    session,
  );
  // "badger" and "otter" are the marks that the file is searched for at the end, so they must
  // occur in no other data.
  await keep("profile", '{"name":"badger"}');
  await keep(`agents/${agent.id}/AGENTS.md`, '{"content":"otter"}');
  await keep(`cards/${message}:card`, '{"state":{"wish":"otter"}}');
  await keep(
    "cards/elsewhere",
    JSON.stringify({ state: { wish: "otter" }, conversation: session }),
  );
  await keep("profile", '{"name":"otter"}', "nobody");
  // typed.get doesn't filter by account, so four places also mean that isKnown turned "nobody"
  // away.
  expect(await places()).toHaveLength(4);

  await core.call("DELETE", `/api/app/sessions/${session.replace("session:", "")}`);
  // Both cards went with the session: one has the id of its message in its place, the other names
  // the conversation only in its texts.
  expect(await places()).toEqual([`agents/${agent.id}/AGENTS.md`, "profile"]);
  await core.call("DELETE", `/api/app/agents/${agent.id}`);
  expect(await places()).toEqual(["profile"]);
  await core.restart();
  const path = core.core.store.path;
  expect(await places()).toEqual(["profile"]);
  await core.run("auth.signOut");
  expect(await places()).toEqual([]);
  await core.core.shutdown();
  // As latin1 each byte becomes one character, so a binary file can be searched like text.
  expect(readFileSync(path, "latin1")).not.toMatch(/badger|otter/);
});

test("words for other conversations, and forms that only mention one, outlive it until their workspace goes", async () => {
  await core.call("POST", "/api/app/agents", { callsign: "Otto" });
  const session = await core.session(workspaceId, "Otto");
  const addressed = JSON.stringify({ question: "otter", addressee: session });
  const other = `typed ahead/1/${workspaceId} session:b`;
  // It reads "question", which is declared further down. That works because the first call comes
  // after that line.
  const keepAll = async () => {
    await keep(`typed ahead/1/${workspaceId} ${session}`, '{"words":"badger"}');
    await keep(other, '{"words":"otter"}');
    await keep(question, addressed);
  };
  const question = `quick-ask/${workspaceId}`;
  // In sorted order, as places() gives them.
  const left = [question, other];

  await keepAll();
  dropTypedFor(core.core.store, account, session);
  expect(await places()).toEqual(left);
  // Puts back what dropTypedFor took, so that deleting the session is tested on the same three
  // places.
  await keepAll();
  await core.call("DELETE", `/api/app/sessions/${session.replace("session:", "")}`);
  expect(await places()).toEqual(left);
  // Both remaining places contain the workspace's id.
  await core.call("DELETE", `/api/app/workspaces/${workspaceId}`);
  expect(await places()).toEqual([]);
});
