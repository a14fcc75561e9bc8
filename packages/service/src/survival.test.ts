// Three applications write while their service is killed and their line is slow and cut.

import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { get } from "node:http";
import type { AddressInfo } from "node:net";
import { createServer } from "node:net";
import { join } from "node:path";
import { TestCore, withoutPrograms } from "@orvane/local-core/test-core";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import { afterAll, beforeAll, expect, test } from "vitest";
import { buildService } from "../../../scripts/build-service.mjs";
import { BadLine } from "./bad-line.ts";

const KILLS = Number(process.env.ORVANE_KILLS ?? 8);
// Inside the package, from where the service finds its database.
const dist = join(import.meta.dirname, "..", "dist");
// mkdtempSync makes only the last folder of its path, so dist has to be there first, even before
// any build.
mkdirSync(dist, { recursive: true });
const folder = mkdtempSync(join(dist, "survival-"));

let program = "";
beforeAll(async () => {
  program = await buildService(folder);
});
let service: ChildProcess | undefined;
afterAll(() => {
  service?.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Port 0 lets the system choose. The server is closed before the number is given out, so that the
 * service can listen there.
 */
async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

/** Resolves once it has said so much. */
async function serve(port: number, origin: string, awaited = /Orvane serves/): Promise<string> {
  const args = [
    "--data",
    join(folder, "data"),
    "--address",
    `127.0.0.1:${port}`,
    "--origin",
    origin,
  ];
  const child = spawn(process.execPath, [program, ...args]);
  service = child;
  let said = "";
  child.stderr.on("data", (text) => {
    said += text;
  });
  // Output comes in pieces that may end anywhere, so the pattern is tried on all that was said so
  // far, not on the latest piece.
  for await (const text of child.stdout) {
    said += text;
    if (awaited.test(said)) break;
  }
  // The output has ended without the awaited words. The error carries what came on stderr too,
  // which tells why.
  if (!awaited.test(said)) throw new Error(said);
  child.stdout.resume();
  return said;
}

async function killService(): Promise<void> {
  if (!service) return;
  // Listening starts before the kill, so the exit can't be missed. Waiting for it matters: the
  // next service needs the same port and the same data folder.
  const ended = once(service, "exit");
  service.kill("SIGKILL");
  await ended;
}

async function enter(name: string, link: string): Promise<TestCore> {
  const core = new TestCore();
  const address = await core.addressFor(() =>
    core.run("auth.startBrowserSignIn", { inviteCode: link }),
  );
  const body = new URLSearchParams({ name, email: `${name}@x.y` });
  const done = await withoutPrograms(() => fetch(address, { method: "POST", body }));
  expect(await done.text()).toContain(`Hello, ${name}`);
  return core;
}

test(`${KILLS} kills on a bad line lose nothing and double nothing, and all see one order`, {
  timeout: 600_000,
}, async () => {
  const port = await freePort();
  // The applications know only the port of the line. The service keeps its own port over all
  // restarts, so the origin stays true.
  const line = await BadLine.to(port, { delayMs: 150, lost: 0.05 });
  const origin = `http://127.0.0.1:${line.port}`;
  // The first start prints a link to join, by which Ann enters. The pattern wants the line break
  // after it, or the link might be cut short.
  const said = await serve(port, origin, /join\/\S+\n/);
  const ann = await enter("ann", /http\S+join\S+/.exec(said)?.[0] ?? "");
  const { active_workspace_id: workspaceId } = await ann.get("workspace.getShell");
  const group = await ann.group("Launch", { visibility: "public" });
  // Ben and Cat both enter by this one invite, so its uses aren't limited.
  const terms = { max_uses: null, expires_in_hours: null, group_id: group.id };
  const invite = await ann.invite(workspaceId, terms);
  const link = `${origin}/app/join/${invite.code}`;
  const people = [ann, await enter("ben", link), await enter("cat", link)];
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  for (const person of people) await person.get("conv.open", place);

  let isOver = false;
  const writing = people.map(async (person, index) => {
    const sent: string[] = [];
    while (!isOver) {
      // Each content is unique, such as "1 says 0" for Ben's first. A lost or doubled message
      // therefore shows, and the start tells whose it is.
      const content = `${index} says ${sent.length}`;
      // The next message waits for this one, so the order in sent is the order in which that
      // person wrote.
      await person.send(workspaceId, place.convStreamId, content);
      sent.push(content);
      await new Promise((resolve) => setTimeout(resolve, 400 * Math.random()));
    }
    return sent;
  });
  for (let kill = 0; kill < KILLS; kill += 1) {
    await new Promise((resolve) => setTimeout(resolve, 1500 * Math.random()));
    // With eight kills, the third and the sixth also cut the line.
    if (kill % 3 === 2) line.cut();
    await killService();
    await serve(port, origin);
  }
  // Each writer finishes the message it is at and then stops, so sent is complete once all have
  // settled.
  isOver = true;
  const sent = await Promise.all(writing);

  const read = async (person: TestCore) => {
    for (;;) {
      const shown = await person.get<GroupSnapshot>("conv.open", place);
      // The snapshot may hold only the latest messages. Older ones are loaded until none are left,
      // and the whole is taken from the last snapshot.
      if (!shown.has_older)
        return {
          waiting: shown.outbox.length,
          said: shown.messages.flatMap(({ system_event, content }) =>
            system_event ? [] : content,
          ),
        };
      await person.run("conv.loadOlder", place);
    }
  };
  const all = sent.flat().length;
  // No row in posts means that this application has nothing left to send. Reading earlier would
  // count messages still on their way as lost.
  const isSent = ({ core }: TestCore) => core.store.value("SELECT 1 FROM posts") === undefined;
  for (const person of people) await person.until(() => isSent(person), 120_000);
  const [first, ...others] = await Promise.all(people.map(read));
  // Sorted, both lists must hold the same contents equally often: this finds losses and doubles,
  // whatever the order.
  expect(first?.said.toSorted()).toEqual(sent.flat().toSorted());
  // What one person wrote must also stand in the order of writing, with the others' messages left
  // out.
  for (const [index, own] of sent.entries())
    expect(first?.said.filter((content) => content.startsWith(`${index} `))).toEqual(own);
  // The other two must show exactly what Ann sees, so the order between different writers is
  // compared as well.
  for (const other of others) expect(other).toEqual(first);
  console.log(`${all} messages over ${KILLS} kills`);

  for (const person of people) await person.discard();
  line.close();
});

test("a service whose terminal is gone goes on without it", async () => {
  // The test before leaves its last service running, and it holds the data folder that the next
  // one opens.
  await killService();
  const port = await freePort();
  const address = `http://127.0.0.1:${port}`;
  await serve(port, address);
  // With this end of the pipes closed, whatever the service writes from now on has nowhere to go.
  service?.stdout?.destroy();
  service?.stderr?.destroy();
  // Each of these is worth a warning.
  for (let count = 0; count < 4; count += 1) {
    // Asking again after each answer shows that the service outlived the warning before. The path
    // is a whole URL of another host, which it refuses with 400.
    const [answer] = await once(get(address, { path: "http://x/" }), "response");
    expect(answer.resume().statusCode).toBe(400);
  }
});
