// A service that changes what it says at random, as a faulty one would, or one that means no
// good. Whoever belongs to it goes on, and nothing odd reaches their pages.

import { TestCore, withoutPrograms } from "@orvane/local-core/test-core";
import type { CoreNews } from "@orvane/protocol/core-messages";
import { readAnswer, readEvent } from "@orvane/protocol/reading";
import { expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { TestService } from "./test-service.ts";

/** A longer run finds rarer lies. */
const ROUNDS = Number(process.env.LIAR_ROUNDS ?? 50);

/**
 * Values of the wrong type, far out of range, or nearly right, such as an object whose id is
 * itself an object.
 */
const oddities = [null, true, -1, 1e300, "", "2026", "__proto__", [], {}, [[null]], { id: {} }];
const oneOf = <T>(choices: readonly T[]): T =>
  choices[Math.floor(Math.random() * choices.length)] as T;

/** The value with one part of it, at any depth, replaced or left out. */
function changed(value: unknown): unknown {
  // Plain values have no parts and are replaced whole, as are empty lists and objects. This is
  // where the descent ends at the latest.
  const parts = Object.entries(value && typeof value === "object" ? value : {});
  // One time in ten it stops at this level already, so whole branches are replaced too, and not
  // just single values deep down.
  if (parts.length === 0 || Math.random() < 0.1) return oneOf(oddities);
  const [name, part] = oneOf(parts);
  // A list keeps its length and only an element changes. An object can lose a part, since
  // `JSON.stringify` leaves out what is undefined.
  if (Array.isArray(value)) return value.with(Number(name), changed(part));
  const next = Math.random() < 0.1 ? undefined : changed(part);
  return { ...(value as object), [name]: next };
}

/** Answers and events are texts within the text. */
function lie(said: string): string {
  const news = JSON.parse(said) as CoreNews;
  // The inner text is parsed, changed and written again, so it remains valid JSON that says
  // something odd.
  const within = (text: unknown) => JSON.stringify(changed(JSON.parse(String(text))));
  if (Math.random() < 0.03) return JSON.stringify(changed(news)) ?? "";
  if (news.kind === "event") return JSON.stringify({ ...news, text: within(news.text) });
  // Only strings that begin like an object or a list are taken for JSON. Other answers go out as
  // they are, since parsing them could throw.
  const isText =
    news.kind === "answer" && typeof news.value === "string" && /^[{[]/.test(news.value);
  return isText ? JSON.stringify({ ...news, value: within(news.value) }) : said;
}

test("whoever belongs to a service that lies keeps their account, their words and their own", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const house = await TestService.open();
  const ann = new TestCore();
  const own = await ann.signIn("ann@x.y", "Ann");
  // A conversation that Ann had before she joined the service. The end of the test opens it again.
  const ownPlace = { workspaceId: own, convStreamId: await ann.session(own) };
  const code = house.service.entrance.makeLink(null);
  // The test plays the browser: it takes the address that would be opened there and posts the form
  // itself.
  const address = await ann.addressFor(() =>
    ann.run("auth.startBrowserSignIn", { inviteCode: `${house.origin}/app/join/${code}` }),
  );
  const body = new URLSearchParams({ name: "Ann", email: "ann@x.y" });
  await withoutPrograms(() => fetch(address, { method: "POST", body }));
  const { active_workspace_id: workspaceId } = await ann.get("workspace.getShell");
  const group = await ann.group("Launch", { visibility: "public" });
  const place = { workspaceId, convStreamId: `group:${group.id}` };
  const invite = await ann.invite(workspaceId);
  const ben = await house.connect(await house.enter("Ben", invite.code));

  let isLying = true;
  const { clients } = house.service.sockets;
  // Ben connected last, so his socket is the last in the set. It has to be picked out now, before
  // Ann connects anew. He is told no lies and can write in each round.
  const bens = [...clients].at(-1);
  const { send } = WebSocket.prototype;
  // Replaced on the prototype, so the sockets of later connections lie as well. Both ends run in
  // this process; `clients` holds those of the service, so what Ann sends isn't touched. It is no
  // arrow function because it needs the socket as `this`.
  vi.spyOn(WebSocket.prototype, "send").mockImplementation(function (
    this: WebSocket,
    said: unknown,
    ...rest: unknown[]
  ) {
    const isTold = isLying && this !== bens && clients.has(this) && Math.random() < 0.3;
    Reflect.apply(send, this, [isTold ? lie(String(said)) : said, ...rest]);
  });

  const lists = ["groups", "activity", "scheduled-tasks", "computers", "billing/members"];
  const asked: (readonly [string, object])[] = [
    ["workspace.getShell", {}],
    ...["inbox.open", "members.get", "agents.get", "billing.get", "conv.topics"].map(
      (name) => [name, { workspaceId }] as const,
    ),
    ["conv.open", place],
    ["conv.getDraft", place],
    ...lists.map((list) => {
      const request = { method: "GET", path: `/api/app/${list}`, workspaceId, query: {} };
      return ["api.request", request] as const;
    }),
  ];
  const words: string[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    // A service that says nonsense twice is left alone for a while, unless the network comes back.
    for (const isOnline of [false, true]) ann.core.networkChanged(isOnline);
    words.push(`Word ${round}`);
    // Whatever was said, the service's account must still be the active one, or the words would
    // have nowhere to go.
    const { key = "" } = ann.core.services?.active?.row ?? {};
    expect(key).not.toBe("");
    await Promise.all([
      ben.send(workspaceId, place.convStreamId, `Answer ${round}`),
      ann.send(workspaceId, place.convStreamId, words.at(-1) ?? ""),
      ann.run("conv.saveDraft", { ...place, text: `Draft ${round}`, entities: [] }),
      ...asked.map(async ([name, args]) => {
        const answer = await ann.ask("query", name, args);
        const route = "path" in args ? `GET ${args.path}` : name;
        // An answer must come through `readAnswer` unchanged, so nothing is left in it that
        // reading would mend or drop. A failure is fine unless it is of the kind "auth", which
        // would cost Ann her account. The name stands beside each value to show which question
        // failed.
        if (answer.ok) expect([name, readAnswer(route, answer.data)]).toEqual([name, answer.data]);
        else expect([name, answer.error.category]).not.toEqual([name, "auth"]);
      }),
    ]);
    for (const event of ann.events.splice(0)) expect(readEvent(event)).toEqual(event);
  }

  // The truth from here on, and a new connection, so that words still held back can arrive.
  isLying = false;
  ann.core.services?.renew();
  // Read from the service's own store. The pattern leaves out Ben's answers.
  const arrived = () =>
    house.service.core.store.values<string>(
      "SELECT plain_text FROM messages WHERE plain_text GLOB 'Word *' ORDER BY seq",
    );
  await ann.until(() => arrived().length >= words.length);
  // Each word once and in the order of writing: one that was lost, doubled or overtaken by another
  // fails here.
  expect(arrived()).toEqual(words);
  const { accounts } = await ann.get("auth.getBootstrap");
  expect(accounts.map(({ origin }) => origin)).toContain(house.origin);
  const ownAccount = accounts.find(({ origin }) => origin !== house.origin);
  await ann.run("auth.useAccount", { accountKey: ownAccount?.account_key });
  expect(await ann.ask("query", "conv.open", ownPlace)).toMatchObject({ ok: true });
  // The real `send` is put back before both sides are closed.
  vi.restoreAllMocks();
  await ann.discard();
  await house.discard();
});
