/*
 * Drives a Workbench without React, with a fake preload and a fake activation in place of the
 * core. Each preload is recorded and stays unanswered until a test settles it, so a test can look
 * at the state on the way as well as after arrival. `goTo` starts a journey, `arrive` lets its
 * data come, and `afterCommit` stands for the drawing that ends the hold on queries. The tests
 * follow places, typed words, history, panels and the media viewer.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { QueryPreloadHandle, QueryPreloadSpec } from "../preload.ts";
import type { Page } from "./place.ts";
import { Workbench } from "./workbench.ts";

interface Warming {
  readonly specs: readonly QueryPreloadSpec[];
  readonly timeoutMs: number;
  readonly settle: () => void;
  /**
   * A count and not a flag, so that a handle released twice would show.
   */
  released: number;
}

let warmings: Warming[];
let rows: readonly object[];
const preload = (specs: readonly QueryPreloadSpec[], timeoutMs: number): QueryPreloadHandle => {
  // The promise runs its function at once, so the real resolver is in place before the record
  // below copies it.
  let settle = () => {};
  const ready = new Promise<void>((resolve) => {
    settle = resolve;
  });
  const warming = { specs, timeoutMs, settle, released: 0 };
  warmings.push(warming);
  return {
    ready,
    // Reads `rows` when asked, so a test may change the inbox after the preload began. Only
    // inbox.open has data here.
    data: (index) => (specs[index]?.name === "inbox.open" ? { rows } : undefined),
    release: () => {
      warming.released += 1;
    },
  };
};

/**
 * A timer runs after the promise callbacks that are already waiting, so their effects can be seen
 * afterwards.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
/** Everything that is asked for is there at once. */
async function arrive(): Promise<void> {
  // Several rounds, because an answer can lead to another preload: the inbox first, then the
  // conversation that it names.
  for (let step = 0; step < 3; step += 1) {
    for (const { settle } of warmings) settle();
    await settled();
  }
}
/**
 * Becomes "session:first", where a workspace opens when no conversation is named.
 */
const sessionRow = { kind: "session", session_id: "first", agent: {}, preview: "Hi" };

let workbench: Workbench;
let activated: string[];
beforeEach(() => {
  warmings = [];
  activated = [];
  rows = [sessionRow];
  const activate = async (workspaceId: string) => {
    activated.push(workspaceId);
    // "closed" plays the workspace that the core refuses to open.
    return workspaceId !== "closed";
  };
  workbench = new Workbench("w1", "session:a", { preload, activate });
});

const open = (convStreamId: string, messageId?: string) =>
  workbench.goTo({ workspaceId: "w1", convStreamId, messageId });
const show = (page: Page | null, workspaceId = "w1") => workbench.goTo({ workspaceId, page });
/** Whose data was asked for, in this order. */
const opened = () =>
  warmings.flatMap(({ specs }) =>
    specs.flatMap(({ name, params }) =>
      name === "conv.open" ? [(params as { convStreamId?: string }).convStreamId] : [],
    ),
  );

test("a conversation is there at once, and holds its queries until it is drawn", () => {
  open("thread:g1:m9");
  // Nothing was awaited: the thread's group is in front already, with the thread beside it.
  expect(workbench.getState()).toMatchObject({
    activeConvStreamId: "group:g1",
    goingTo: null,
    rightInspector: { kind: "thread", rootId: "m9" },
  });
  // Still held, for the views haven't taken the queries over yet. Letting go is left to
  // afterCommit.
  expect(warmings.map(({ released }) => released)).toEqual([0]);
  workbench.afterCommit();
  expect(warmings.map(({ released }) => released)).toEqual([1]);
  // What was typed on the way is for the thread, and not for its group.
  workbench.getJourney().typed = "Dear";
  // Asking for the group must neither get the words nor use them up, as the next line still finds
  // them.
  expect(workbench.takeTyped("group:g1").typed).toBe("");
  expect(workbench.takeTyped("thread:g1:m9").typed).toBe("Dear");
});

test("of quick choices the last one wins, and the others let go", async () => {
  // Choosing session:c twice in a row makes one preload, so four choices make three.
  for (const id of ["session:b", "session:c", "session:c", "session:d"])
    workbench.goTo({ workspaceId: "w2", convStreamId: id });
  expect(workbench.getState()).toMatchObject({
    activeWorkspaceId: "w1",
    goingTo: { workspaceId: "w2", convStreamId: "session:d" },
  });
  expect(warmings).toHaveLength(3);
  await arrive();
  expect(workbench.getState().activeConvStreamId).toBe("session:d");
  // The two that were overtaken are let go once each. The chosen one and the one that arrival adds
  // are still held, since nothing was drawn.
  expect(warmings.map(({ released }) => released)).toEqual([1, 1, 0, 0]);
});

test("what is typed on the way is for the conversation that it leads to", async () => {
  const make = (id: string) => workbench.goTo({ workspaceId: "w1", find: async () => id });
  make("session:b");
  const left = workbench.getJourney();
  left.typed = "Dear B";
  make("session:c");
  workbench.getJourney().typed = "Dear C";
  // A journey that was overtaken still tells where it would have led, so what was sent on it can
  // follow.
  expect(await left.end()).toEqual({ workspaceId: "w1", convStreamId: "session:b" });
  await arrive();
  // `takeTyped` is passed without its object, so it has to work without a `this` from the caller.
  const taken = ["session:b", "session:c", "session:c"].map(workbench.takeTyped);
  // Words are handed out once: the second take for session:c is empty. Those for session:b stay
  // with the journey that was left.
  expect(taken.map(({ typed }) => typed)).toEqual(["", "Dear C", ""]);
  expect(left.typed).toBe("Dear B");

  await Promise.all([workbench.goToNewWorkspace(async () => "w2"), arrive()]);
  await arrive();
  expect(workbench.getState()).toMatchObject({
    activeWorkspaceId: "w2",
    activeConvStreamId: "session:first",
  });
  // No workspace was made, so the user stays in w2 and is no longer on the way.
  await workbench.goToNewWorkspace(async () => undefined);
  expect(workbench.getState()).toMatchObject({ activeWorkspaceId: "w2", goingTo: null });
});

test("words for what can't be made are nobody else's, and wait for the next try", async () => {
  // Null stands for a group that was refused. With an id the same attempt succeeds.
  const group = (id: string | null = null) =>
    workbench.goTo({ workspaceId: "w1", makes: "group", find: async () => id });
  const person = () =>
    workbench.goTo({ workspaceId: "w1", makes: "ben", find: async () => "direct:b" });
  const space = () => workbench.goToNewWorkspace(async () => undefined);
  for (const attempt of [group, space]) {
    void attempt();
    const journey = workbench.getJourney();
    // One text is sent and one only typed. Both come back later as a single draft, "Dear all\nI".
    journey.sent.push({ text: "Dear all", files: [] });
    journey.typed = "I";
    expect(await journey.end()).toBeNull();
    await arrive();
    // The words have left the current place, though they are kept for another try.
    expect(workbench.getJourney().typed).toBe("");
  }
  // Something else is being made, so it starts with no words.
  person();
  expect(workbench.getJourney().typed).toBe("");
  await arrive();
  // The group and the workspace each kept their own words, and each new attempt finds them again.
  for (const attempt of [space, () => group("group:g")]) {
    void attempt();
    expect(workbench.getJourney().typed).toBe("Dear all\nI");
  }
  await arrive();
  expect(workbench.takeTyped("group:g").typed).toBe("Dear all\nI");
  // The words went to group:g above, so another attempt begins empty.
  group();
  expect(workbench.getJourney().typed).toBe("");
});

test("nothing takes words for what can't be had now, until it can, or its person turns back", async () => {
  // Two tries find nothing and the third finds the conversation. Each call takes the next answer.
  const answers = [undefined, undefined, "direct:b"];
  const find = async () => answers.shift();
  const write = (word: string) => {
    workbench.getJourney().typed += word;
  };
  const retry = async () => {
    // Without a `retry` nothing would happen here, and the words expected at the end would not
    // come together.
    workbench.getState().goingTo?.retry?.();
    await arrive();
  };
  workbench.goTo({ workspaceId: "w1", makes: "ben", find });
  write("Dear");
  await arrive();
  write(" B");
  await retry();
  write("en");
  // The conversation behind the journey goes away meanwhile, so turning back can't lead to
  // session:a and ends at session:first.
  workbench.leave("session:a", { workspaceId: "w1", page: null });
  workbench.turnBack();
  await arrive();
  const first = "session:first";
  expect(workbench.getState()).toMatchObject({ activeConvStreamId: first, goingTo: null });
  expect(workbench.takeTyped(first).typed).toBe("");
  workbench.goTo({ workspaceId: "w1", makes: "ben", find });
  await arrive();
  // "Dear", " B" and "en" were typed across two failed tries, and all of it arrives with the
  // third.
  expect(workbench.takeTyped("direct:b").typed).toBe("Dear Ben");
});

test("one time limit holds for a whole switch", async () => {
  // Only the clock is faked. Timers stay real, or `arrive` would never finish.
  vi.useFakeTimers({ toFake: ["performance"] });
  show(null, "w2");
  vi.advanceTimersByTime(200);
  await arrive();
  vi.useRealTimers();
  // The first preload may take 300 ms. After 200 of them have passed, the second gets the 100 that
  // are left.
  expect(warmings.map(({ timeoutMs }) => timeoutMs)).toEqual([300, 100]);
  expect(workbench.getState()).toMatchObject({
    activeWorkspaceId: "w2",
    activeConvStreamId: "session:first",
  });
});

test("a place names its workspace, whatever the user was on the way to", async () => {
  show(null, "w2");
  open("session:b");
  await arrive();
  expect(workbench.getState()).toMatchObject({
    activeWorkspaceId: "w1",
    activeConvStreamId: "session:b",
    goingTo: null,
  });
  // The way to w2 was given up before it arrived, so the core was never told to activate it.
  expect(activated).toEqual([]);

  show({ kind: "members" }, "w2");
  await arrive();
  expect(workbench.getState()).toMatchObject({
    activeWorkspaceId: "w2",
    activeConvStreamId: null,
    page: { kind: "members" },
  });
  expect(activated).toEqual(["w2"]);
  // The page in w2 needs no conversation, so none was opened for it.
  expect(opened()).toEqual(["session:b"]);
});

test("a page covers the conversation at once, and ends the way to another", async () => {
  workbench.goTo({ workspaceId: "w1", find: async () => "session:b" });
  show({ kind: "scheduled" });
  expect(workbench.getState()).toMatchObject({ goingTo: null, page: { kind: "scheduled" } });
  // The search does find session:b, but too late: its journey has ended, and session:a is still
  // beneath the page.
  await arrive();
  show(null);
  expect(workbench.getState()).toMatchObject({ page: null, activeConvStreamId: "session:a" });
});

test("a deleted conversation gives way to the next one, and no third is opened", async () => {
  // The inbox still lists the deleted conversation first, so a plain choice of the first row would
  // lead back to it.
  rows = [{ ...sessionRow, session_id: "a" }, sessionRow];
  let made = (_id: string | undefined) => {};
  const find = () =>
    new Promise<string | undefined>((resolve) => {
      // Keeps the resolver, so that the test decides when the search ends.
      made = resolve;
    });
  workbench.leave("session:a", { workspaceId: "w1", find });
  expect(workbench.getState().goingTo).not.toBeNull();
  await settled();
  made("session:b");
  await arrive();
  expect(workbench.getState()).toMatchObject({ activeConvStreamId: "session:b", goingTo: null });
  // While the search ran, session:first was not opened as a stopgap.
  expect(opened()).toEqual(["session:b"]);

  // Nothing was found: the first that the inbox lists, but not one that is gone.
  workbench.leave("session:b", { workspaceId: "w1", find: async () => undefined });
  await arrive();
  expect(workbench.getState().activeConvStreamId).toBe("session:first");

  // Whoever has left already stays where they are, and doesn't come back to it.
  show({ kind: "members" });
  workbench.leave("session:first", { workspaceId: "w1", convStreamId: "session:c" });
  await arrive();
  expect(workbench.getState()).toMatchObject({
    page: { kind: "members" },
    activeConvStreamId: null,
  });
  // Every conversation visited before was left for good, so nothing lies behind this page.
  workbench.stepHistory(-1);
  expect(workbench.getState().page).toEqual({ kind: "members" });
});

test("a workspace that the core can't open is asked for again", async () => {
  expect(await workbench.activate("closed")).toBe(false);
  expect(await workbench.activate("closed")).toBe(false);
  // w1 is open already and counts as active without a command. A refusal is not remembered, so
  // "closed" was asked for twice.
  expect(await workbench.activate("w1")).toBe(true);
  expect(activated).toEqual(["closed", "closed"]);
});

test("back and forward lead through conversations and views, but not out of the workspace", async () => {
  const here = () => {
    const { page, activeConvStreamId } = workbench.getState();
    return page?.kind ?? activeConvStreamId;
  };
  const step = async (delta: number) => {
    workbench.stepHistory(delta);
    await arrive();
    return here();
  };
  open("session:b");
  await arrive();
  show({ kind: "members" });
  // The third step back finds nothing earlier and stays. The same holds for the third step
  // forward.
  expect([await step(-1), await step(-1), await step(-1)]).toEqual([
    "session:b",
    "session:a",
    "session:a",
  ]);
  expect([await step(1), await step(1), await step(1)]).toEqual([
    "session:b",
    "members",
    "members",
  ]);

  // Left while another page is in front: it only drops out of the history, so one step back skips
  // it.
  workbench.leave("session:b", { workspaceId: "w1", page: null });
  expect(await step(-1)).toBe("session:a");
  show(null, "w2");
  await arrive();
  // The step would lead to w1 if places of the former workspace were kept.
  expect(await step(-1)).toBe("session:first");
});

test("back leads to the place that was chosen before, though it never showed", () => {
  const next = () => workbench.getState().goingTo?.convStreamId;
  open("session:b");
  workbench.goTo({ workspaceId: "w1", find: () => new Promise(() => {}) });
  workbench.stepHistory(1);
  // Null and not undefined: the journey goes on, with no conversation known yet, and there was
  // nothing to step forward to.
  expect(next()).toBeNull();
  workbench.stepHistory(-1);
  expect(workbench.getState()).toMatchObject({ activeConvStreamId: "session:b", goingTo: null });
});

test("the history keeps the last hundred places", () => {
  const person = (userId: string): Page => ({ kind: "person-detail", userId });
  // With session:a at the start these make 102 visits, of which u1 to u100 are kept. From u100, 99
  // steps lead to u1, and one more changes nothing.
  for (let number = 0; number <= 100; number += 1) show(person(`u${number}`));
  for (let step = 0; step < 99; step += 1) workbench.stepHistory(-1);
  workbench.stepHistory(-1);
  expect(workbench.getState().page).toEqual(person("u1"));
});

test("a file covers a thread, a thread takes the place of a file", async () => {
  const file = { url: "/f", name: "f.txt" };
  workbench.openThread("m1");
  workbench.openArtifact(file);
  expect(workbench.getState().rightInspector).toEqual({
    kind: "artifact",
    file,
    backThreadRootId: "m1",
  });
  open("session:a");
  await arrive();
  // Going to the conversation itself closes the thread beneath the file, but not the file.
  expect(workbench.getState().rightInspector).toEqual({ kind: "artifact", file });
  workbench.openThread("m2");
  // The file is gone since the thread was opened, so this has nothing to take away.
  workbench.popArtifact();
  expect(workbench.getState().rightInspector).toEqual({ kind: "thread", rootId: "m2" });
});

test("pictures open among those of their conversation", () => {
  const items = ["1", "2", "3"].map((url) => ({ url, name: url, kind: "image" as const }));
  const shown = () => workbench.getState().mediaViewer;
  workbench.registerConversationMedia("session:a", () => items);
  // Found by its url, although the name differs, and shown with its neighbours.
  workbench.openMediaItem({ url: "2", name: "elsewhere", kind: "image" });
  expect(shown()).toEqual({ items, index: 1 });
  // An index past the end becomes the last one, 2. An empty list opens no viewer at all.
  workbench.openMediaViewer(items, 7);
  expect(shown()?.index).toBe(2);
  workbench.closeMediaViewer();
  workbench.openMediaViewer([]);
  expect(shown()).toBeNull();
});
