/*
 * Checks which of the three stored texts makes the address, and what is put before a bare name.
 */
import { expect, test } from "vitest";
import { linkAddress } from "./link-address.ts";

test.each([
  [["Law", "http://example.com/law", "part_2"], "http://example.com/law#part_2"],
  [["Agenda", undefined, "257,2,Agenda"], "257,2,Agenda"],
  [["www.example.com/a", undefined, undefined], "http://www.example.com/a"],
  [["ann@example.com", undefined, undefined], "mailto:ann@example.com"],
  [["http://example.com/foo\r", undefined, undefined], "http://example.com/foo"],
  [["mailto:ann@example.com", undefined, undefined], "mailto:ann@example.com"],
  [["index.php", undefined, undefined], "index.php"],
] as const)("a link stored as %j leads to %s", ([name, target, place], expected) => {
  // The carriage return of the fifth case goes in the trim; "index.php" stays as typed, being
  // neither a www name nor a mail address.
  expect(linkAddress({ name, target, place })).toBe(expected);
});
