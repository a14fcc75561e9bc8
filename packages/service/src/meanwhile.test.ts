// What is said while an application isn't there, or only seems to be, or shows something else.

import { TestCore, withoutPrograms } from "@orvane/local-core/test-core";
import type { ActivityFeed } from "@orvane/protocol/records/activity";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BadLine } from "./bad-line.ts";
import { TestService, type TestVisitor } from "./test-service.ts";

const BEAT_MS = 5000;

let house: TestService;
let ann: TestVisitor;
let workspaceId: string;
beforeEach(async () => {
  // Only the service's beat goes by this clock.
  vi.useFakeTimers({ toFake: ["setInterval"] });
  house = await TestService.open();
  ann = await house.connect(await house.enter("Ann"));
  workspaceId = await ann.workspace();
});
afterEach(async () => {
  await house.discard();
  vi.useRealTimers();
});

async function createGroup(name: string): Promise<{ id: string; code: string }> {
  const { id } = await ann.group(name, { visibility: "public" });
  return { id: `group:${id}`, code: (await ann.invite({ max_uses: 10, group_id: id })).code };
}

test("what comes into the open conversation of a computer that sleeps is read by nobody", async () => {
  const { id: convStreamId, code } = await createGroup("Launch");
  const asleep = await house.connect(await house.enter("Ben", code));
  const link = house.service.entrance.makeLink("ben@x.y");
  const awake = await house.connect(await house.enter("", link));
  asleep.socket.on("close", () => undefined);
  await asleep.call("windowFocused", "main");
  await asleep.ask("query", "conv.open", { workspaceId, convStreamId });
  const isUnread = async () => {
    const { rows } = await awake.ask("query", "inbox.open", { workspaceId });
    return rows.find((row) => row.kind === "group" && row.name === "Launch")?.unread;
  };
  await ann.send(workspaceId, convStreamId, "Seen");
  await vi.waitFor(() => expect(JSON.stringify(asleep.events)).toContain("Seen"));
  expect(await isUnread()).toBe(false);

  asleep.socket.pause();
  await new Promise((resolve) => setTimeout(resolve, 10));
  await ann.send(workspaceId, convStreamId, "URGENT");
  awake.events.length = 0;
  for (let beat = 0; beat < 5; beat += 1) {
    vi.advanceTimersByTime(BEAT_MS);
    // Whoever is there answers.
    await Promise.all([ann.workspace(), awake.workspace()]);
  }
  await vi.waitFor(async () => expect(await isUnread()).toBe(true));
  await vi.waitFor(() => expect(awake.events.map(({ kind }) => kind)).toContain("inbox_changed"));
});

test("what is said to somebody in a thread is new to them until it is open, as their group is", async () => {
  const { id: group, code } = await createGroup("Launch");
  const ben = await house.connect(await house.enter("Ben", code));
  const open = (convStreamId: string) =>
    ben.ask<GroupSnapshot>("query", "conv.open", { workspaceId, convStreamId });
  const row = async () => {
    const { rows } = await ben.ask("query", "inbox.open", { workspaceId });
    return rows.find((one) => one.kind === "group" && one.name === "Launch");
  };
  const told = () =>
    ben.events.flatMap(({ kind, payload }) =>
      kind === "notification_due" ? `${payload.kind}: ${payload.preview}` : [],
    );
  const isRead = { unread: false, mentioned: false, missed_thread: null };
  await ben.call("windowFocused", "main");
  await open(group);
  await ann.send(workspaceId, group, "Who brings what?");
  const root = (await open(group)).messages.at(-1)?.id;
  const thread = `${group.replace("group:", "thread:")}:${root}`;
  await ann.send(workspaceId, thread, "I have plates");
  expect(await row()).toMatchObject(isRead);

  await ann.send(workspaceId, thread, "@Ben the cake?");
  await ann.send(workspaceId, thread, "For ten");
  const latest_reply = { name: "Ann", preview: "For ten" };
  const isMissed = { unread: true, mentioned: true, missed_thread: thread };
  expect(await row()).toMatchObject({ ...isMissed, latest_reply });
  await ann.send(workspaceId, group, "Back to work");
  await open(group);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(await row()).toMatchObject({ ...isMissed, latest_reply: null });
  expect(told()).toEqual(["mention: @Ben the cake?", "message: For ten"]);

  await open(thread);
  await vi.waitFor(async () => expect(await row()).toMatchObject(isRead));
  await ben.send(workspaceId, thread, "Of course");
  await ann.send(workspaceId, thread, "Thanks");
  expect(await row()).toMatchObject(isRead);
  // A file lies over the thread. Who has spoken there waits for what follows.
  await ben.ask("command", "conv.tellInSight", { convStreamIds: [group] });
  await ann.send(workspaceId, thread, "Chocolate?");
  expect(await row()).toMatchObject({ ...isMissed, mentioned: false });
  await vi.waitFor(() => expect(told().slice(2)).toEqual(["message: Chocolate?"]));
  const feed = await ben.request<ActivityFeed>("GET", "/api/app/activity", workspaceId);
  const unread = ({ entries }: ActivityFeed) => entries.filter((entry) => entry.has_unread);
  expect(unread(feed)).toMatchObject([{ key: thread, unread_count: 1 }]);
  const all = { filter: "all", snapshot: feed.snapshot };
  await ben.request("POST", "/api/app/activity/read", workspaceId, all);
  expect(await row()).toMatchObject(isRead);

  // He reads the thread beside an older part of the group, to which its replies were news as well.
  await ben.ask("command", "conv.close", { convStreamId: group });
  await ann.send(workspaceId, thread, "@Ben hello?");
  expect(await row()).toMatchObject(isMissed);
  await ben.ask("command", "conv.tellInSight", { convStreamIds: [group, thread] });
  await vi.waitFor(async () => expect(await row()).toMatchObject(isRead));
  // What he sees there is no mention that waits for him in the group.
  await ann.send(workspaceId, group, "Plates are here");
  await ann.send(workspaceId, thread, "@Ben thanks");
  expect(await row()).toMatchObject({ ...isRead, unread: true });
  const nowUnread = async () =>
    unread(await ben.request<ActivityFeed>("GET", "/api/app/activity", workspaceId));
  expect(await nowUnread()).toMatchObject([{ key: group }]);
  await ben.ask("command", "conv.tellInSight", { convStreamIds: [] });
  await ann.send(workspaceId, thread, "Bye");
  expect(await nowUnread()).toMatchObject([{ key: group }, { key: thread, unread_count: 1 }]);
  await ben.ask("command", "conv.tellInSight", { convStreamIds: [thread] });
  expect(await nowUnread()).toMatchObject([{ key: group }]);
});

/** His application, which begins with this invitation. */
async function startBen(code: string, origin = house.origin): Promise<TestCore> {
  const ben = new TestCore();
  await enter(ben, code, "Ben", origin);
  return ben;
}

async function enter(
  core: TestCore,
  code: string,
  name: string,
  origin = house.origin,
): Promise<void> {
  const inviteCode = `${origin}/app/join/${code}`;
  const address = await core.addressFor(() => core.run("auth.startBrowserSignIn", { inviteCode }));
  const body = new URLSearchParams({ name, email: `${name.toLowerCase()}@x.y` });
  await withoutPrograms(() => fetch(address, { method: "POST", body }));
}

test("only what comes to a conversation on the screen is seen, whatever else holds it open", async () => {
  const { id: convStreamId, code } = await createGroup("Launch");
  const ben = await startBen(code);
  const shows = (convStreamIds: readonly string[], windowId = "main") =>
    ben.run("conv.tellInSight", { convStreamIds }, windowId);
  const isUnread = async () => {
    const { rows } = await ben.get("inbox.open", { workspaceId });
    return rows.find((row) => row.kind === "group" && row.name === "Launch")?.unread;
  };
  const expectHeard = async (...told: readonly string[]) => {
    ben.events.length = 0;
    await ann.send(workspaceId, convStreamId, "@Ben?");
    await new Promise((resolve) => setTimeout(resolve, 100));
    const notices = ben.events.flatMap(({ kind, payload }) =>
      kind === "notification_due" ? [payload.kind] : [],
    );
    expect([notices, await isUnread()]).toEqual([told, told.length > 0]);
  };
  const open = (windowId = "main") => ben.get("conv.open", { workspaceId, convStreamId }, windowId);
  ben.core.windowFocused("main");
  await open();
  // Applications of earlier releases don't say what is in sight.
  await expectHeard();
  await shows([]);
  await expectHeard("mention");
  await shows([convStreamId]);
  await vi.waitFor(async () => expect(await isUnread()).toBe(false));
  await expectHeard();

  await open("wc:2");
  await shows([], "wc:2");
  await expectHeard();
  ben.core.windowFocused("wc:2");
  await expectHeard("mention");
  // The next connection knows nothing of the one before, and pages ask again for all that they hold.
  const { link } = ben.core.services?.active ?? {};
  link?.renew();
  await ben.until(() => link?.state !== "connected");
  await ben.until(() => link?.state === "connected");
  for (const windowId of ["main", "wc:2"]) await open(windowId);
  await expectHeard("mention");
  ben.core.windowClosed("wc:2");
  ben.core.windowFocused("main");
  await vi.waitFor(async () => expect(await isUnread()).toBe(false));
  await expectHeard();
  await ben.discard();
});

test("words that were on their way as their reader left are told once, and no others", async () => {
  const line = await BadLine.to(house.service.port, { delayMs: 50, lost: 0 });
  const { id: launch, code } = await createGroup("Launch");
  const ben = await startBen(code, `http://127.0.0.1:${line.port}`);
  const shows = (...convStreamIds: readonly string[]) =>
    ben.run("conv.tellInSight", { convStreamIds });
  const comesTo = async (convStreamId: string) => {
    ben.core.windowFocused("main");
    await shows(convStreamId);
    await ben.get("conv.open", { workspaceId, convStreamId });
  };
  /** The answer comes behind all that was told by then. */
  const isUnread = async (name: string) => {
    const { rows } = await ben.get("inbox.open", { workspaceId });
    return rows.find((row) => JSON.stringify(row).includes(name))?.unread;
  };
  const told = () =>
    ben.events.flatMap(({ kind, payload }) =>
      kind === "notification_due" ? [`${payload.kind}: ${payload.preview}`] : [],
    );
  const leaves: readonly (readonly [where: string, leave: () => unknown])[] = [
    ["to another page", () => shows()],
    ["to another conversation", () => shows("group:lunch")],
    ["to another program", () => ben.core.windowFocused(null)],
    ["to sleep", () => [ben.core.powerChanged(false), ben.core.windowFocused(null)]],
    ["and closes the window", () => ben.core.windowClosed("main")],
  ];
  for (const [where, leave] of leaves) {
    await comesTo(launch);
    ben.events.length = 0;
    // Something else opens beside it.
    void shows(launch, "group:lunch");
    await ann.send(workspaceId, launch, "Seen");
    await ben.until(() => JSON.stringify(ben.events).includes("Seen"));
    await ben.send(workspaceId, launch, "Bye");
    leave();
    await ann.send(workspaceId, launch, "@Ben wait");
    expect([where, await isUnread("Launch"), told()]).toEqual([
      where,
      true,
      ["mention: @Ben wait"],
    ]);
  }

  // That an agent has answered is heard before the answer.
  const session = await ben.session(workspaceId);
  await comesTo(session);
  ben.events.length = 0;
  await ben.send(workspaceId, session, "Hello");
  await ben.until(() =>
    ben.events.some(({ kind, payload }) => kind === "preview_snapshot" && payload.preview === null),
  );
  await shows();
  expect([await isUnread("Wren"), told().length]).toEqual([true, 1]);
  await comesTo(session);
  await shows();
  expect([await isUnread("Wren"), told().length]).toEqual([false, 1]);

  // What was read here is no news to who only passes by it at another computer.
  const link = house.service.entrance.makeLink("ben@x.y");
  const other = await house.connect(await house.enter("", link));
  await comesTo(launch);
  await ann.send(workspaceId, launch, "Read here");
  await ben.until(() => JSON.stringify(ben.events).includes("Read here"));
  await other.ask("command", "settings.setTimeZone", { timeZone: "UTC" });
  await other.call("windowFocused", "main");
  await other.ask("query", "conv.open", { workspaceId, convStreamId: launch });
  await other.ask("command", "conv.tellInSight", { convStreamIds: [], heardRev: 0 });
  expect([await isUnread("Launch"), told().length]).toEqual([false, 1]);
  line.close();
  await ben.discard();
});

test("who is at one of their accounts hears of the others, unless they have signed out", async () => {
  const { id: convStreamId, code } = await createGroup("Launch");
  const ben = await startBen(code);
  const atService = ben.core.services?.active?.row.key ?? "";
  const home = await ben.signIn("ben@home.x", "Ben");
  const atHome = ben.core.activeAccount?.id ?? "";
  const wren = await ben.session(home);
  const told = () =>
    ben.events.flatMap(({ kind, payload }) =>
      kind === "notification_due" ? [[payload.accountKey, payload.convStreamId]] : [],
    );
  await ann.send(workspaceId, convStreamId, "Where are you?");
  await vi.waitFor(() => expect(told()).toEqual([[atService, convStreamId]]));

  await ben.run("auth.useAccount", { accountKey: atService });
  // A page that is about to go says it for the account at home, whose teammate takes its time.
  const ask = (content: string) =>
    ben.askFor(atHome, "conv.sendMessage", {
      workspaceId: home,
      convStreamId: wren,
      content,
      entities: [],
      attachmentIds: [],
    });
  const answers = () =>
    ben.core.store.value("SELECT count(*) FROM messages WHERE author_kind = 'agent'");
  await ask("Hello");
  await vi.waitFor(() => expect(told().slice(1)).toEqual([[atHome, wren]]), 10_000);
  const before = Number(answers());
  await ask("And now?");
  await ben.run("auth.signOut", { accountKey: atHome });
  await ben.until(() => Number(answers()) > before);
  expect(told()).toHaveLength(2);

  // What he sees and writes under one account is no news to his other one at the same service.
  await house.enter("Bea", code);
  await enter(ben, house.service.entrance.makeLink("bea@x.y"), "Bea");
  ben.core.windowFocused("main");
  await ben.get("conv.open", { workspaceId, convStreamId });
  await ann.send(workspaceId, convStreamId, "Both of you?");
  await ben.send(workspaceId, convStreamId, "Yes");
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(told()).toHaveLength(2);
  await ben.discard();
});

test("what was said while the line was down is told once it is back, and once", async () => {
  const [launch, lunch] = [await createGroup("Launch"), await createGroup("Lunch")];
  const ben = await startBen(launch.code);
  const read = async (convStreamId: string) => {
    await ben.get("conv.open", { workspaceId, convStreamId });
    await ben.get("inbox.open", { workspaceId });
  };
  type Step = readonly [place: string, words: string] | (() => Promise<void>);
  const reconnect = async (...meanwhile: readonly Step[]) => {
    const { link } = ben.core.services?.active ?? {};
    ben.events.length = 0;
    // Ann's words come while Ben isn't there.
    const connect = vi.spyOn(Object.getPrototypeOf(link), "connect").mockReturnValue(undefined);
    // A container has started, which is nothing to the line.
    ben.core.networkChanged(true);
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(link?.state).toBe("connected");
    // The computer wakes up.
    ben.core.powerChanged(true);
    await ben.until(() => link?.state !== "connected");
    for (const step of meanwhile)
      await (typeof step === "function" ? step() : ann.send(workspaceId, ...step));
    // His own words, which go before he has seen hers, are no news to him.
    await ben.send(workspaceId, launch.id, "In a tunnel");
    connect.mockRestore();
    link?.connect();
    await ben.until(() => link?.state === "connected");
    await ben.get("inbox.open", { workspaceId });
    await new Promise((resolve) => setTimeout(resolve, 200));
    return ben.events.flatMap(({ kind, payload }) =>
      kind === "notification_due" ? [payload] : [],
    );
  };
  await read(launch.id);
  await read(lunch.id);
  expect(await reconnect([launch.id, "URGENT"])).toMatchObject([
    { kind: "message", name: "Ann · Launch", preview: "URGENT", convStreamId: launch.id },
  ]);
  expect(await reconnect()).toEqual([]);
  expect(
    await reconnect([launch.id, "Now"], [lunch.id, "Soup"], [lunch.id, "Or salad"]),
  ).toMatchObject([
    {
      kind: "many",
      count: 2,
      conversations: expect.arrayContaining([
        { workspaceId, convStreamId: launch.id },
        { workspaceId, convStreamId: lunch.id },
      ]),
    },
  ]);
  // Nobody hears that somebody joined, be it behind words that are still unread.
  await reconnect([lunch.id, "Soup again"]);
  const joined = await reconnect(async () => void (await house.enter("Carl", launch.code)));
  expect(joined).toEqual([]);
  const { messages } = await ann.ask<GroupSnapshot>("query", "conv.open", {
    workspaceId,
    convStreamId: launch.id,
  });
  const thread = `thread:${launch.id.slice("group:".length)}:${messages.at(-1)?.id}`;
  expect(await reconnect([thread, "In a thread"])).toMatchObject([
    { kind: "message", name: "Ann · Launch", preview: "In a thread", convStreamId: launch.id },
  ]);
  // Ben looks at the one, and has muted the other.
  ben.core.windowFocused("main");
  await read(launch.id);
  await ben.run("inbox.setPreference", { workspaceId, rowKey: lunch.id, muted: true });
  await ben.get("inbox.open", { workspaceId });
  expect(await reconnect([launch.id, "Seen"], [lunch.id, "Bread"])).toEqual([]);
  // A laptop that is closed over it tells the service in time.
  ben.core.powerChanged(false);
  await ben.get("inbox.open", { workspaceId });
  await ann.send(workspaceId, launch.id, "Good night");
  await ben.until(() => ben.events.some(({ kind }) => kind === "notification_due"));
  await ben.discard();
});
