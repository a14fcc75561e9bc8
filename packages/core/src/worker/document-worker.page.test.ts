import { expect, test, vi } from "vitest";
import { DocumentWorker } from "./document-worker.ts";

test("a worker that falls silent is stopped, and what it owes has failed", async () => {
  vi.useFakeTimers();
  const worker = { postMessage: vi.fn(), terminate: vi.fn() } as unknown as Worker;
  const answer = (requestId: number) => {
    const data = { kind: "answered", requestId, output: requestId };
    worker.onmessage?.({ data } as MessageEvent);
  };
  const file = new DocumentWorker<{ read(part: string): number }>(worker, { timeoutMs: 100 });
  const answers = Promise.allSettled([file.call("read", "a"), file.call("read", "b")]);
  vi.advanceTimersByTime(99);
  answer(1);
  vi.advanceTimersByTime(99);
  expect(file.isStopped).toBe(false);
  vi.advanceTimersByTime(1);
  vi.useRealTimers();

  expect(worker.terminate).toHaveBeenCalledOnce();
  expect(await answers).toMatchObject([{ value: 1 }, { reason: { code: "parser-crashed" } }]);
  await expect(file.call("read", "c")).rejects.toThrow("has not answered for 100 ms");
});
