/*
 * Checks which resource limit records the validator accepts. The first test builds a record for
 * each entry of the rule table and varies its part, stage and flags, so what it expects follows
 * the table. The second takes single records, most with one thing wrong, and states the answer
 * outright. `details` supplies the common shape for both.
 */
import { expect, test } from "vitest";
import { resourceLimitRules, validateResourceLimitDetails } from "./resource-limit-record.ts";

const usage = {
  archiveEntryCount: 1,
  declaredInflatedBytes: 2,
  distinctInflatedBytes: 3,
  operationInflatedBytes: 4,
};

/**
 * The key joins resource and metric with a colon, as the rule table's keys do. `changes` is spread
 * last, so it can replace any default, even with undefined.
 */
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
  // Pins the table's size, since the loop alone would not notice a rule that went missing.
  expect(resourceLimitRules.size).toBe(21);
  for (const [key, rule] of resourceLimitRules) {
    const part = { part: "word/document.xml" };
    // The key is compared along with the answer so that a failure names its rule. A part that is
    // neither required nor forbidden passes both this check and the next.
    expect([key, validateResourceLimitDetails(details(rule.stage, key))]).toEqual([
      key,
      rule.part !== "required",
    ]);
    expect([key, validateResourceLimitDetails(details(rule.stage, key, part))]).toEqual([
      key,
      rule.part !== "forbidden",
    ]);
    const given = rule.part === "required" ? part : {};
    // No rule belongs to the stage "layout", so an otherwise valid record must fail there.
    expect(validateResourceLimitDetails(details("layout", key, given))).toBe(false);
    const configurable = details(rule.stage, key, { ...given, configurable: true });
    // Only an explicit `false` forbids the flag; a rule that says nothing accepts it.
    expect(validateResourceLimitDetails(configurable)).toBe(rule.configurable !== false);
    const scalable = details(rule.stage, key, { ...given, scalable: true });
    expect(validateResourceLimitDetails(scalable)).toBe(rule.scalable !== false);
  }
});

// A resource absent from the table is let through, but known names must pair as the table has
// them: "archive:bytes" is refused. A `part` key holding undefined differs from no key at all and
// is refused too. The part paths cover absolute, climbing, empty-segment, URL-like and drive
// forms.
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
