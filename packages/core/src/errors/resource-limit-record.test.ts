import { expect, test } from "vitest";
import {
  readResourceUsage,
  resourceLimitRules,
  validateResourceLimitDetails,
  withResourceLimitErrors,
} from "./resource-limit-record.ts";

const usage = {
  archiveEntryCount: 1,
  declaredInflatedBytes: 2,
  distinctInflatedBytes: 3,
  operationInflatedBytes: 4,
};

function details(stage: string, key: string, changes: object = {}) {
  const [resource, metric] = key.split(":");
  const violation = {
    format: "docx",
    operation: "parse",
    resource,
    metric,
    limit: 10,
    observed: 10,
    configurable: false,
    scalable: false,
    usage,
    ...changes,
  };
  return { stage, violation };
}

test("every known limit is accepted at its stage, with a part exactly where it has one", () => {
  expect(resourceLimitRules.size).toBe(21);
  for (const [key, rule] of resourceLimitRules) {
    const part = { part: "word/document.xml" };
    expect([key, validateResourceLimitDetails(details(rule.stage, key))]).toEqual([
      key,
      rule.part !== "required",
    ]);
    expect([key, validateResourceLimitDetails(details(rule.stage, key, part))]).toEqual([
      key,
      rule.part !== "forbidden",
    ]);
    const given = rule.part === "required" ? part : {};
    expect(validateResourceLimitDetails(details("layout", key, given))).toBe(false);
    const configurable = details(rule.stage, key, { ...given, configurable: true });
    expect(validateResourceLimitDetails(configurable)).toBe(rule.configurable !== false);
    const scalable = details(rule.stage, key, { ...given, scalable: true });
    expect(validateResourceLimitDetails(scalable)).toBe(rule.scalable !== false);
  }
});

test.each<[string, unknown, boolean]>([
  ["a limit defined elsewhere", details("serialization", "worksheet-json:bytes"), true],
  ["known names in a pairing of their own", details("container", "archive:bytes"), false],
  [
    "a limit both set by the caller and scaled",
    details("container", "archive:entry-count", { configurable: true, scalable: true }),
    false,
  ],
  ["a part without a value", details("parsing", "xml-event:bytes", { part: undefined }), false],
  [
    "an operation with a line feed",
    details("parsing", "xml-event:bytes", { operation: "a\n" }),
    false,
  ],
  ["a fractional limit", details("parsing", "xml-event:bytes", { limit: 0.5 }), false],
  ["a list", [], false],
  ...["/a/b", "a\\b", "a/../b", "a//b", "a/b?c", "a/b#c", "http://a", "C:a", "./a", ""].map(
    (part): [string, unknown, boolean] => [
      `the part path ${JSON.stringify(part)}`,
      details("parsing", "xml-event:bytes", { part }),
      false,
    ],
  ),
])("%s", (_name, value, valid) => {
  expect(validateResourceLimitDetails(value)).toBe(valid);
});

test("a parser call that signals a limit fails with the coded error, any other as it was", () => {
  const signal = (failure: unknown) => () =>
    withResourceLimitErrors(() => {
      throw failure;
    });
  const limit = details("parsing", "xml-event:bytes", { part: "a/b.xml", observed: 11 });
  const text = `OOXML_RESOURCE_LIMIT:${JSON.stringify({ code: "ooxml-resource-limit", details: limit })}`;
  expect(signal(text)).toThrow(
    "OOXML resource limit exceeded for a/b.xml (xml-event, parsing): bytes 11 > 10",
  );
  const other = new Error("OOXML_RESOURCE_LIMIT:{}");
  expect(signal(other)).toThrow(other);
});

test("usage is read from a parser's bytes only when it is whole", () => {
  const read = (text: string) => readResourceUsage(new TextEncoder().encode(text));
  expect(read(JSON.stringify(usage))).toEqual(usage);
  expect(() => read("{")).toThrow("OOXML resource usage checkpoint is not valid JSON");
  expect(() => read(JSON.stringify({ ...usage, archiveEntryCount: -1 }))).toThrow(
    "OOXML resource usage checkpoint is invalid",
  );
});
