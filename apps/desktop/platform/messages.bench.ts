// What a call between a page and the shell costs, one alone and many at once.

import { afterAll, bench, describe } from "vitest";
import { startTestHost } from "./chromium/test-host.ts";

/**
 * Started once for the module, so the start isn't part of any measured time.
 */
const running = await startTestHost();
afterAll(() => running.end());
running.host.messages.onRequest("echo", (_call, value) => value);
const { page } = await running.open("");

describe("calls of a page", () => {
  const options = { time: 500, warmupTime: 100 };
  // The loop runs inside the page, so one `evaluate` is spread over 100 calls. The time shown is
  // for all 100.
  bench(
    "100 one after the other",
    () =>
      page
        .evaluate(`(async () => {
      for (let count = 0; count < 100; count += 1) await shell.request("echo", count);
    })()`)
        .then(() => undefined),
    options,
  );
  bench(
    "100 at once",
    () =>
      page
        .evaluate(
          `Promise.all(Array.from({ length: 100 }, (_, count) => shell.request("echo", count)))`,
        )
        .then(() => undefined),
    options,
  );
  // The text crosses both ways, as the echo returns it. Just its length leaves through `evaluate`,
  // which keeps a further trip of the text out of the time.
  bench(
    "one with a megabyte of text back",
    () =>
      page
        .evaluate(`shell.request("echo", "x".repeat(1e6)).then(({ length }) => length)`)
        .then(() => undefined),
    options,
  );
});
