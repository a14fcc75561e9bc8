/*
 * Checks that an error thrown in a timer, a promise or an event ends up with the call that began
 * the work. The real events of the process are used: each test first strips their listeners and
 * installs outliveErrors, and the runner's own listeners return afterwards.
 */
import { EventEmitter } from "node:events";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { answerFor, outliveErrors, withLooseEnds } from "./outlive-errors.ts";

// The test runner listens as well, and would call each of these a failed test.
const events = ["uncaughtException", "unhandledRejection"] as const;
const listeners = events.map((event) => process.listeners(event as "uncaughtException"));
beforeEach(() => {
  // Both have to go: only without a listener for unhandledRejection does Node raise a rejected
  // promise as an uncaughtException, which is the one event that outliveErrors listens to.
  for (const event of events) process.removeAllListeners(event);
  outliveErrors();
  vi.spyOn(console, "error").mockReturnValue();
});
afterEach(() => {
  process.removeAllListeners("uncaughtException");
  for (const [index, event] of events.entries())
    for (const listener of listeners[index] ?? []) process.on(event, listener);
  vi.restoreAllMocks();
});

const never = () => new Promise<never>(() => undefined);
const fail = () => {
  throw new Error("late");
};

test.each([
  ["a timer", () => void setTimeout(fail)],
  ["work that nobody waits for", () => void Promise.resolve().then(fail)],
  ["an event", () => void setImmediate(() => new EventEmitter().on("a", fail).emit("a"))],
])("what fails in %s fails the call that began it, and no other", async (_name, begin) => {
  const other = withLooseEnds(() => new Promise((resolve) => setTimeout(resolve, 50, "done")));
  const call = withLooseEnds(() => {
    begin();
    // It never settles by itself, so a rejection can only come through the hearer.
    return never();
  });
  await expect(call).rejects.toThrow("late");
  expect(await other).toBe("done");
  expect(console.error).toHaveBeenCalledOnce();
});

test("whoever answers for a connection hears of all that fails in it", async () => {
  const heard = vi.fn();
  answerFor(heard, () => {
    const beat = setInterval(fail, 1);
    setTimeout(() => clearInterval(beat), 50);
  });
  await vi.waitFor(() => expect(heard.mock.calls.length).toBeGreaterThan(1));
});
