/*
 * Checks how options turn into limits, and what a recorder reports about a load. Accepted options
 * are compared with the resulting policy, refused ones with both the class and the message of the
 * error. The worksheet part looks at how cache sizes follow from the worksheet's own limits. The
 * last test runs a recorder from its first figures to a second, late outcome.
 */
import { describe, expect, test, vi } from "vitest";
import { ResourceMetricsRecorder } from "./resource-metrics.ts";
import {
  defaultResourcePolicy,
  normalizeResourceLimits,
  type ResourceLimitOptions,
  scaleInternalLimit,
} from "./resource-policy.ts";
import { normalizeWorksheetLimits, type WorksheetLimitOptions } from "./worksheet-policy.ts";

/**
 * Takes unknown values and casts them, so that the tests can pass what the option types forbid,
 * such as null or a string.
 */
const limits = (resourceLimits: unknown, maxZipEntryBytes?: unknown) =>
  ({ resourceLimits, maxZipEntryBytes }) as ResourceLimitOptions;
const sheet = (xlsxWorksheetLimits: unknown) => ({ xlsxWorksheetLimits }) as WorksheetLimitOptions;

describe("resource limits", () => {
  test("options fill in for the defaults, under either name of the entry cap", () => {
    expect(normalizeResourceLimits({})).toEqual(defaultResourcePolicy);
    // A scale of 1024 is still allowed, and the cap of 7 given under the older name comes out as
    // 7, not multiplied.
    expect(normalizeResourceLimits(limits({ internalLimitScale: 1024 }, 7))).toMatchObject({
      maxArchiveEntryBytes: 7,
      internalLimitScale: 1024,
    });
    // Both names may be used together as long as they agree.
    expect(normalizeResourceLimits(limits({ maxArchiveEntryBytes: 7 }, 7))).toMatchObject({
      maxArchiveEntryBytes: 7,
    });
    // The scale of 2 raises the highest acceptable entry count from 20,000 to 40,000, and the
    // value itself comes out unscaled.
    const scaled = { maxArchiveEntries: 40_000, internalLimitScale: 2 };
    expect(normalizeResourceLimits(limits(scaled)).maxArchiveEntries).toBe(40_000);
  });

  // Null has its own row because a plain fallback to the defaults would let it pass as if nothing
  // had been given. The scales 0, 1025 and 1.5 stand for below the range, above it and not whole.
  // With no scale given, 20,001 entries are one too many.
  test.each<[ResourceLimitOptions, typeof Error, string]>([
    [limits([]), TypeError, "resourceLimits must be an object when provided"],
    [limits(null), TypeError, "resourceLimits must be an object when provided"],
    [
      limits({ maxArchiveEntryBytes: 8 }, 7),
      RangeError,
      "maxZipEntryBytes conflicts with resourceLimits.maxArchiveEntryBytes",
    ],
    ...[0, 1025, 1.5].map((internalLimitScale): [ResourceLimitOptions, typeof Error, string] => [
      limits({ internalLimitScale }),
      RangeError,
      "resourceLimits.internalLimitScale must be a safe integer between 1 and 1024",
    ]),
    [limits({ maxTotalInflatedBytes: 0 }), RangeError, "resourceLimits.maxTotalInflatedBytes"],
    [limits({ maxArchiveEntries: 20_001 }), RangeError, "no greater than 20000"],
    [limits({}, "7"), TypeError, "maxZipEntryBytes must be a number"],
  ])("%j is refused", (options, Kind, message) => {
    expect(() => normalizeResourceLimits(options)).toThrow(Kind);
    expect(() => normalizeResourceLimits(options)).toThrow(message);
  });

  // The second case multiplies 2 ** 52 by 4, which gives 2 ** 54 and is cut to 2 ** 53 - 1.
  test("scaled limits stop at the largest safe integer", () => {
    expect(scaleInternalLimit(16, 3)).toBe(48);
    expect(scaleInternalLimit(2 ** 52, 4)).toBe(2 ** 53 - 1);
  });
});

describe("worksheet limits", () => {
  // A small worksheet limit leaves the cache at 500,000 cells and the index at 250,000 entries. A
  // limit of 600,000 is above both, so both grow to 600,000.
  test("the cache always holds a worksheet at its limits", () => {
    expect(normalizeWorksheetLimits(sheet({ maxCells: 1000 }))).toMatchObject({
      worksheet: { maxRows: 100_000, maxCells: 1000 },
      cache: { maxCells: 500_000 },
      maxCoordinateIndexEntries: 250_000,
    });
    expect(normalizeWorksheetLimits(sheet({ maxCells: 600_000 }))).toMatchObject({
      cache: { maxCells: 600_000 },
      maxCoordinateIndexEntries: 600_000,
    });
    // The largest value that a worksheet limit may have; the table below shows that 2 ** 53 - 1 is
    // refused.
    const largest = 2 ** 53 - 2;
    expect(normalizeWorksheetLimits(sheet({ maxRows: largest })).cache.maxRows).toBe(largest);
  });

  // The bound in the message, 9007199254740990, is 2 ** 53 - 2, so the last number in the list
  // exceeds it by one.
  test.each<[unknown, typeof Error, string]>([
    [null, TypeError, "xlsxWorksheetLimits must be a non-null, non-array object"],
    [{ maxRows: "100" }, TypeError, "xlsxWorksheetLimits.maxRows must be a number"],
    ...[0, -1, 1.5, 2 ** 53 - 1].map((maxJsonBytes): [unknown, typeof Error, string] => [
      { maxJsonBytes },
      RangeError,
      "xlsxWorksheetLimits.maxJsonBytes must be a positive safe integer no greater than 9007199254740990",
    ]),
  ])("%j is refused", (given, Kind, message) => {
    expect(() => normalizeWorksheetLimits(sheet(given))).toThrow(Kind);
    expect(() => normalizeWorksheetLimits(sheet(given))).toThrow(message);
  });
});

test("a load's metrics reach the caller once, and a callback that throws does not fail it", () => {
  // Keeps the expected report about the throwing callback out of the test output and lets it be
  // counted at the end.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const onMetrics = vi.fn(() => {
    throw new Error("caller's fault");
  });
  const recorder = new ResourceMetricsRecorder({
    enabled: true,
    format: "pptx",
    mode: "worker",
    policy: defaultResourcePolicy,
    onMetrics,
  });
  // Only the two counts that the test compares vary; the others stay at 0.
  const usage = (entries: number, inflated: number) => ({
    archiveEntryCount: entries,
    declaredInflatedBytes: 0,
    distinctInflatedBytes: inflated,
    operationInflatedBytes: 0,
  });
  recorder.setSourceBytes(42);
  recorder.checkpoint("container ready");
  // Neither report is the larger in both counts, so the expected 5 and 20 can only come from
  // taking each maximum separately.
  recorder.observeUsage(usage(5, 10));
  recorder.observeUsage(usage(4, 20));
  recorder.setMode("main");
  recorder.succeed({ slides: 3 });
  // Comes after the success and must leave no trace: the list of calls below has a single entry,
  // with the outcome succeeded.
  recorder.fail(new Error("too late"));
  expect(onMetrics.mock.calls).toMatchObject([
    [
      {
        format: "pptx",
        mode: "main",
        sourceBytes: 42,
        usage: { archiveEntryCount: 5, distinctInflatedBytes: 20 },
        checkpoints: [{ label: "container ready" }],
        outcome: { kind: "succeeded", summary: { slides: 3 } },
      },
    ],
  ]);
  // One call of the callback threw, so one error was logged.
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});
