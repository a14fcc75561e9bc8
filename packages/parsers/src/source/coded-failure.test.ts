/*
 * Follows one failed import from the lazy loader through codedFailure and the worker's error
 * record. It must arrive as "missing-code", although a file was just being opened.
 */
import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { decodeWorkerError } from "@orvane/core/errors/worker-error-decoder";
import { normalizeWorkerError } from "@orvane/core/errors/worker-error-record";
import { createLazyLoader } from "@orvane/core/lazy-module";
import { expect, test } from "vitest";
import { codedFailure, isDamage } from "./coded-failure.ts";

test("no file is called damaged because the code for it can't be had", async () => {
  let isThere = false;
  const reader = createLazyLoader(async () => {
    if (!isThere) throw new TypeError("Failed to fetch dynamically imported module");
    return "reader";
  });
  const failure = await reader.load().catch((error: unknown) => error);
  expect(isDamage(failure)).toBe(false);
  // With isOpening set, anything that counts as damage would become "not-ooxml", so this is the
  // strictest case.
  const opening = { format: "docx", operation: "open", isOpening: true } as const;
  const told = codedFailure(failure, { ...opening, usage: noResourceUsage });
  expect(decodeWorkerError(normalizeWorkerError(told))).toMatchObject({ code: "missing-code" });
  // The same loader must try again after a failure, not keep it.
  isThere = true;
  expect(await reader.load()).toBe("reader");
});
