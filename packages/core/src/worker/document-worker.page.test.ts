/*
 * A bare event target with mocked methods plays the worker, so nothing is answered until a test
 * dispatches a message itself. The ids in those messages rely on each port counting its calls from
 * 1. Fake timers drive the silence alarm in the first two tests, while the last one, on handing a
 * worker over, runs on real time.
 */
import { expect, test, vi } from "vitest";
import { DocumentWorker } from "./document-worker.ts";

test("a worker that falls silent is stopped, and what it owes has failed", async () => {
  vi.useFakeTimers();
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() });
  const answer = (id: number) => {
    const data = { kind: "answer", id, output: id };
    worker.dispatchEvent(new MessageEvent("message", { data }));
  };
  const file = new DocumentWorker<{ read(part: string): number }>(worker as unknown as Worker, {
    timeoutMs: 100,
  });
  const answers = Promise.allSettled([file.call("read", "a"), file.call("read", "b")]);
  vi.advanceTimersByTime(99);
  answer(1);
  // The answer at 99 ms started the alarm anew because the second call is still due, so it now
  // runs out at 199 ms, not at 100.
  vi.advanceTimersByTime(99);
  expect(file.isStopped).toBe(false);
  vi.advanceTimersByTime(1);
  vi.useRealTimers();

  expect(worker.terminate).toHaveBeenCalledOnce();
  expect(await answers).toMatchObject([{ value: 1 }, { reason: { code: "parser-crashed" } }]);
  // The stored failure is thrown before anything is posted.
  await expect(file.call("read", "c")).rejects.toThrow("has not answered for 100 ms");
});

test("a worker that waits for the page is not taken for a silent one", async () => {
  vi.useFakeTimers();
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() });
  const picture = Promise.withResolvers<string>();
  const painter = new DocumentWorker<{ paint(slide: number): void }>(worker as unknown as Worker, {
    timeoutMs: 100,
    pageCalls: { readPart: () => picture.promise },
  });
  const painted = painter.call("paint", 1);
  const data = { kind: "call", id: 1, name: "readPart", input: "a.png" };
  // The port's listener runs first and counts the call as owed, so the alarm's listener then
  // clears the timer and sets no other.
  worker.dispatchEvent(new MessageEvent("message", { data }));
  vi.advanceTimersByTime(1000);
  expect(painter.isStopped).toBe(false);
  picture.resolve("picture");
  // The async form lets the promise chain post the answer; only then is nothing owed, and the 100
  // ms begin.
  await vi.advanceTimersByTimeAsync(99);
  expect(painter.isStopped).toBe(false);
  // Attached before the last millisecond, so that the rejection already has a handler when it
  // comes.
  const failure = expect(painted).rejects.toThrow("has not answered for 100 ms");
  await vi.advanceTimersByTimeAsync(1);
  vi.useRealTimers();
  await failure;
});

test("a worker goes to another owner once it has forgotten the first", async () => {
  const terminate = vi.fn();
  const sent = vi.fn();
  const worker = Object.assign(new EventTarget(), { postMessage: sent, terminate });
  const say = (data: object) => worker.dispatchEvent(new MessageEvent("message", { data }));
  type Calls = { read(part: string): number; close(): void };
  const read = vi.fn();
  const own = (timeoutMs = 100) =>
    new DocumentWorker<Calls>(worker as unknown as Worker, { timeoutMs, pageCalls: { read } });

  const first = own();
  // The failure is set before release first waits, so the read below rejects without being posted,
  // and id 1 belongs to "close".
  const released = first.release("close", new Error("closed"));
  await expect(first.call("read", "a")).rejects.toThrow("closed");
  say({ kind: "answer", id: 1 });
  expect(await released).toBe(worker);
  // The first owner's listeners are gone by now, so this call reaches no one.
  say({ kind: "call", id: 1, name: "read", input: "late" });
  expect(read).not.toHaveBeenCalled();
  expect(terminate).not.toHaveBeenCalled();

  const busy = own();
  const due = expect(busy.call("read", "a")).rejects.toThrow("closed");
  // With a read still due the worker is not asked to forget: it is terminated at once, and the
  // read fails with the given reason.
  expect(await busy.release("close", new Error("closed"))).toBeUndefined();
  await due;
  expect(terminate).toHaveBeenCalledTimes(1);

  // One that never answers is no use to anybody.
  expect(await own(1).release("close", new Error("closed"))).toBeUndefined();
  expect(terminate).toHaveBeenCalled();
});
