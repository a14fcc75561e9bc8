/*
 * Covers the text measures, the failure log and the dispatcher, working up from byte counts to a
 * viewer that changes documents. The dispatcher tests subscribe it to real logs, so a call to
 * `add` travels through the log's listeners and the dispatcher's queue into the callback. Both
 * classes catch what listeners and callbacks throw and report it through `console.error`. The spy
 * on that method therefore shows that an error was contained, and its call count shows how often a
 * listener or callback ran.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clampPartFailureMessage, utf8ByteLength } from "../text/text-measures.ts";
import { PartFailureDispatcher } from "./part-failure-dispatcher.ts";
import { type PartFailure, PartFailureLog } from "./part-failure-log.ts";

interface SlideFailure extends PartFailure {
  readonly slideIndex: number;
}

const slideOf = (failure: SlideFailure) => failure.slideIndex;
const slideLog = () =>
  new PartFailureLog<SlideFailure, number>(slideOf, (a, b) => a.slideIndex - b.slideIndex);
const failure = (slideIndex: number, message = `slide ${slideIndex}`) => ({ slideIndex, message });

const consoleError = vi.spyOn(console, "error");
// Counts must start at zero for each test, since several assert an exact number of reports.
beforeEach(() => {
  consoleError.mockReset().mockImplementation(() => {});
});
afterEach(() => {
  consoleError.mockReset();
});

/**
 * Four emoji of four bytes and three joiners of three make 25 bytes, which readers see as one
 * character.
 */
const family = "👨‍👩‍👧‍👦";
// The limit is 1024 bytes, the three of the ellipsis included. So 1025 letters keep 1021, and 400
// three-byte characters keep 340 (1020 + 3 = 1023, where 341 would give 1026). Forty families take
// 1000 + 3 bytes; one more would pass the limit.
test.each([
  ["a message at the limit stays whole", "a".repeat(1024), "a".repeat(1024)],
  ["one byte more makes room for the ellipsis", "a".repeat(1025), `${"a".repeat(1021)}…`],
  ["three-byte characters count as three", "語".repeat(400), `${"語".repeat(340)}…`],
  ["a character longer than the limit leaves nothing", `e${"\u0301".repeat(600)}`, "…"],
  ["a pair across the cut is not split", `${"a".repeat(1024)}😀`, `${"a".repeat(1021)}…`],
  ["joined emoji stay together", family.repeat(60), `${family.repeat(40)}…`],
])("%s", (_name, text, clamped) => {
  expect(clampPartFailureMessage(text)).toBe(clamped);
});

test("UTF-8 lengths count pairs once and lone surrogates as their replacement", () => {
  for (const text of ["aé語😀", "\ud800x", "x\udc00"]) {
    expect(utf8ByteLength(text)).toBe(new TextEncoder().encode(text).length);
  }
  // With a limit given, counting stops once it is passed: 11 is enough to know that the text
  // exceeds 10.
  expect(utf8ByteLength("a".repeat(20), 10)).toBe(11);
});

test("a log keeps the first failure of a part, sorted and bounded in total", () => {
  const log = slideLog();
  const heard = vi.fn();
  // Subscribed first, so that `heard` also proves that a throwing listener does not keep later
  // ones from being called.
  log.subscribe(() => {
    throw new Error("listener's fault");
  });
  log.subscribe(heard);
  log.add(failure(2));
  const before = log.list;
  expect(log.add(failure(2, "again"))).toBeUndefined();
  // A refused duplicate leaves the sorted list cached, hence the same array and not merely an
  // equal one.
  expect(log.list).toBe(before);
  log.add(failure(1));
  expect(log.list).toEqual([failure(1), failure(2)]);
  expect(heard).toHaveBeenCalledTimes(2);
  expect(consoleError).toHaveBeenCalledTimes(2);

  // Slides 1 and 2 have used 14 bytes of the 1,048,576. Another 1048 messages of 1000 bytes fit,
  // up to slide 1050; later slides are still recorded, but with an empty message.
  for (let slide = 3; slide < 1100; slide++) log.add(failure(slide, "x".repeat(1000)));
  expect(log.get(1000)?.message).toHaveLength(1000);
  expect(log.get(1099)?.message).toBe("");

  log.close();
  expect(log.list).toEqual([]);
  expect(log.add(failure(5000))).toBeUndefined();
});

test("only the latest document is heard, once for each slide, whatever the callback does", () => {
  const heard: string[] = [];
  const dispatcher = new PartFailureDispatcher<SlideFailure>(
    "Viewer",
    ({ message }) => {
      heard.push(message);
      throw new Error("caller's fault");
    },
    slideOf,
  );
  const [first, second] = [slideLog(), slideLog()];
  // Added before anyone subscribes, so it can reach the callback only through the replay of
  // `log.list` in `attach`.
  second.add(failure(2, "before it is shown"));
  dispatcher.attach(first);
  dispatcher.attach(second);
  first.add(failure(3, "of the first"));
  second.add(failure(1, "while it is shown"));
  dispatcher.attach(undefined);
  // Attaching the same log again replays both of its failures, but the keys delivered are
  // remembered for each log, so neither is heard twice.
  dispatcher.attach(second);
  expect(heard).toEqual(["before it is shown", "while it is shown"]);
  expect(consoleError).toHaveBeenCalledTimes(2);

  dispatcher.close();
  second.add(failure(9));
  expect(heard).toHaveLength(2);
});

test("failures that a callback causes follow it, and those of a replaced document are dropped", async () => {
  const heard: string[] = [];
  const log = slideLog();
  const dispatcher = new PartFailureDispatcher<SlideFailure>(
    "Viewer",
    async ({ slideIndex }) => {
      heard.push(`begin ${slideIndex}`);
      if (slideIndex === 1) log.add(failure(2));
      if (slideIndex === 2) {
        // Slide 3 is queued under the current generation, then `attach(undefined)` raises the
        // generation, and the drain drops the entry when it gets there.
        log.add(failure(3));
        dispatcher.attach(undefined);
      }
      heard.push(`end ${slideIndex}`);
      throw new Error("caller's fault");
    },
    slideOf,
  );
  dispatcher.attach(log);
  log.add(failure(1));
  // Slide 2 is added while slide 1 is being delivered, yet "end 1" comes first, because `#offer`
  // only queues while a drain is running.
  expect(heard).toEqual(["begin 1", "end 1", "begin 2", "end 2"]);
  // The callback is async, so its error arrives as a rejection; the report runs one microtask
  // later.
  await Promise.resolve();
  expect(consoleError).toHaveBeenCalledWith(
    "[ooxml] Viewer onPartFailure callback failed:",
    expect.any(Error),
  );
});
