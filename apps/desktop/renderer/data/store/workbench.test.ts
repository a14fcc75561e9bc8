import { beforeEach, expect, test, vi } from "vitest";
import type { QueryPreloadHandle, QueryPreloadSpec } from "../hooks.ts";
import type { MainView } from "./main-view.ts";
import { Workbench } from "./workbench.ts";

interface Warming {
  readonly specs: readonly QueryPreloadSpec[];
  readonly timeoutMs: number;
  readonly settle: () => void;
  released: number;
}

let warmings: Warming[];
let rows: readonly object[];
const preload = (specs: readonly QueryPreloadSpec[], timeoutMs: number): QueryPreloadHandle => {
  let settle = () => {};
  const ready = new Promise<void>((resolve) => {
    settle = resolve;
  });
  const warming = { specs, timeoutMs, settle, released: 0 };
  warmings.push(warming);
  return {
    ready,
    data: (index) => (specs[index]?.name === "inbox.open" ? { rows } : undefined),
    release: () => {
      warming.released += 1;
    },
  };
};

const settled = () => new Promise((resolve) => setTimeout(resolve));
/** Everything that is asked for is there at once. */
async function arrive(): Promise<void> {
  for (let step = 0; step < 3; step += 1) {
    for (const { settle } of warmings) settle();
    await settled();
  }
}
const sessionRow = { kind: "session", session_id: "first", agent: {}, preview: "Hi" };

let workbench: Workbench;
beforeEach(() => {
  warmings = [];
  rows = [sessionRow];
  workbench = new Workbench("w1", "session:a", preload);
});

test("a new place shows once it is ready, and holds its queries until it is drawn", async () => {
  workbench.selectConversation("thread:g1:m9");
  expect(workbench.getState()).toMatchObject({
    activeConvStreamId: "session:a",
    goingTo: { workspaceId: "w1", convStreamId: "group:g1" },
  });
  await arrive();
  expect(workbench.getState()).toMatchObject({
    activeConvStreamId: "group:g1",
    goingTo: null,
    rightInspector: { kind: "thread", rootId: "m9" },
  });
  expect(warmings.map(({ released }) => released)).toEqual([0]);
  workbench.afterCommit();
  expect(warmings.map(({ released }) => released)).toEqual([1]);
});

test("of quick choices the last one wins, and the others let go", async () => {
  for (const id of ["session:b", "session:c", "session:c", "session:d"])
    workbench.selectConversation(id);
  expect(warmings).toHaveLength(3);
  await arrive();
  expect(workbench.getState().activeConvStreamId).toBe("session:d");
  expect(warmings.map(({ released }) => released)).toEqual([1, 1, 0]);
});

test("one time limit holds for a whole switch", async () => {
  vi.useFakeTimers({ toFake: ["performance"] });
  workbench.setActiveWorkspaceId("w2");
  vi.advanceTimersByTime(200);
  await arrive();
  vi.useRealTimers();
  expect(warmings.map(({ timeoutMs }) => timeoutMs)).toEqual([300, 100]);
  expect(workbench.getState()).toMatchObject({
    activeWorkspaceId: "w2",
    activeConvStreamId: "session:first",
  });
});

test("a view chosen on the way to another workspace shows there, and here ends the way", async () => {
  workbench.setActiveWorkspaceId("w2");
  workbench.setMainView({ kind: "members" });
  expect(workbench.getState().mainView.kind).toBe("conversation");
  await arrive();
  expect(workbench.getState()).toMatchObject({
    activeWorkspaceId: "w2",
    mainView: { kind: "members" },
  });

  workbench.selectConversation("session:b");
  workbench.setMainView({ kind: "scheduled" });
  await arrive();
  expect(workbench.getState()).toMatchObject({
    goingTo: null,
    activeConvStreamId: null,
    mainView: { kind: "scheduled" },
  });
});

test("back and forward lead through conversations and views, but not out of the workspace", async () => {
  const here = () => {
    const { mainView, activeConvStreamId } = workbench.getState();
    return mainView.kind === "conversation" ? activeConvStreamId : mainView.kind;
  };
  const step = async (delta: number) => {
    workbench.stepHistory(delta);
    await arrive();
    return here();
  };
  workbench.selectConversation("session:b");
  await arrive();
  workbench.setMainView({ kind: "members" });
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

  workbench.forgetConversation("session:b");
  expect(await step(-1)).toBe("session:a");
  workbench.setActiveWorkspaceId("w2");
  await arrive();
  expect(await step(-1)).toBe("session:first");
});

test("the history keeps the last hundred places", () => {
  const show = (userId: string): MainView => ({ kind: "person-detail", userId });
  for (let person = 0; person <= 100; person += 1) workbench.setMainView(show(`u${person}`));
  for (let step = 0; step < 99; step += 1) workbench.stepHistory(-1);
  workbench.stepHistory(-1);
  expect(workbench.getState().mainView).toEqual(show("u1"));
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
  workbench.selectConversation("session:a");
  await arrive();
  expect(workbench.getState().rightInspector).toEqual({ kind: "artifact", file });
  workbench.openThread("m2");
  workbench.popArtifact();
  expect(workbench.getState().rightInspector).toEqual({ kind: "thread", rootId: "m2" });
});

test("pictures open among those of their conversation", () => {
  const items = ["1", "2", "3"].map((url) => ({ url, name: url, kind: "image" as const }));
  const shown = () => workbench.getState().mediaViewer;
  workbench.registerConversationMedia("session:a", items);
  workbench.openMediaItem({ url: "2", name: "elsewhere", kind: "image" });
  expect(shown()).toEqual({ items, index: 1 });
  workbench.openMediaViewer(items, 7);
  expect(shown()?.index).toBe(2);
  workbench.closeMediaViewer();
  workbench.openMediaViewer([]);
  expect(shown()).toBeNull();
});
