/*
 * Covers failures and payloads that do not qualify for a coded error, at both ends of the channel
 * between worker and page. The first table sends thrown values through `normalizeWorkerError` and
 * compares the records it returns. The second hands records straight to `decodeWorkerError`,
 * without a worker, and expects ordinary errors. The two tables are independent: no output of the
 * first is fed to the second.
 */
import { expect, test } from "vitest";
import { OoxmlError, OoxmlResourceLimitError } from "./coded-errors.ts";
import { decodeWorkerError } from "./worker-error-decoder.ts";
import { normalizeWorkerError } from "./worker-error-record.ts";

/**
 * Valid as it stands: "archive:entry-count" belongs to the container stage, forbids a part and
 * leaves `configurable` open. The case that spreads it changes the metric alone, so nothing else
 * can be the cause of the refusal.
 */
const limitDetails = {
  stage: "container",
  violation: {
    format: "pptx",
    operation: "open",
    resource: "archive",
    metric: "entry-count",
    limit: 4096,
    observed: 5000,
    configurable: true,
    scalable: false,
    usage: {
      archiveEntryCount: 5000,
      declaredInflatedBytes: 0,
      distinctInflatedBytes: 0,
      operationInflatedBytes: 0,
    },
  },
};
// The first case lacks a violation and loses its code. The second keeps its code, because an image
// limit of 5 with 5 observed fails the check for a passed limit and is then described like any
// other error.
test.each<[string, unknown, object]>([
  [
    "a limit error whose details do not hold",
    { code: "ooxml-resource-limit", message: "x", details: { stage: "container" } },
    { message: "Invalid OOXML resource-limit error payload", errorName: "Error" },
  ],
  [
    "an image limit that was only met",
    Object.assign(new RangeError("met"), {
      code: "ooxml-decoded-image-limit",
      metric: "image-pixels",
      limit: 5,
      observed: 5,
    }),
    { message: "met", errorName: "RangeError", code: "ooxml-decoded-image-limit" },
  ],
  [
    "an error that cannot be read",
    {
      // Throws as soon as the code is read, which is the first thing the normalizer does, so only
      // its outer catch can answer.
      get code() {
        throw new Error("hostile");
      },
    },
    { message: "Worker operation failed with an unreadable error", errorName: "Error" },
  ],
])("%s leaves the worker as a plain record", (_name, failure, record) => {
  // `toEqual` compares the whole record, so a stray `decodedImage` or `code` would fail the case.
  expect(normalizeWorkerError(failure)).toEqual(record);
});

// In the recombined case "archive" and "bytes" are both known, but only from different rules:
// "archive:bytes" is no key of the table, and a pairing of known names is refused. The
// control-character case also has a number as its message, so it tests the replacement text too.
test.each<[string, unknown, object]>([
  [
    "an image limit of an unknown metric",
    {
      message: "m",
      code: "ooxml-decoded-image-limit",
      decodedImage: { metric: "pixels", limit: 1, observed: 2 },
    },
    { name: "Error", message: "m", code: "ooxml-decoded-image-limit" },
  ],
  [
    "an image limit that was not passed",
    {
      message: "m",
      errorName: "RangeError",
      code: "ooxml-decoded-image-limit",
      decodedImage: { metric: "image-pixels", limit: 2, observed: 2 },
    },
    { name: "RangeError", message: "m", code: "ooxml-decoded-image-limit" },
  ],
  [
    "a resource limit with a recombined name",
    {
      message: "m",
      code: "ooxml-resource-limit",
      resourceLimit: {
        ...limitDetails,
        violation: { ...limitDetails.violation, metric: "bytes" },
      },
    },
    { name: "Error", message: "m", code: "ooxml-resource-limit" },
  ],
  [
    "a font quota with a foreign metric",
    {
      message: "m",
      code: "font-source-limit",
      fontSourceLimit: {
        resource: "font-source",
        quota: "face",
        metric: "length",
        limit: 1,
        observed: 2,
      },
    },
    { name: "Error", message: "Invalid font-source-limit error payload" },
  ],
  [
    "a name with control characters",
    { message: 5, errorName: "Bad\nName", code: "own-code" },
    {
      name: "Error",
      message: "Worker operation failed with an invalid error payload",
      code: "own-code",
    },
  ],
  [
    "no record at all",
    undefined,
    { message: "Worker operation failed with an unreadable error payload" },
  ],
])("%s arrives on the page as a plain error", (_name, payload, expected) => {
  const error = decodeWorkerError(payload);
  expect(error).toMatchObject(expected);
  // The fields alone would not settle it: a coded error could carry the same message and code.
  expect(error).not.toBeInstanceOf(OoxmlError);
  expect(error).not.toBeInstanceOf(OoxmlResourceLimitError);
});
