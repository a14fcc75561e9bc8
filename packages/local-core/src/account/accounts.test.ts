import { expect, test } from "vitest";
import { firstNameOf } from "./accounts.ts";

test.each([
  ["Ada Moreno", "Ada"],
  ["김 철수", "김 철수"],
  ["张 伟", "张 伟"],
  ["Dr. Anna Berg", "Dr. Anna Berg"],
  ["García, Ana", "García, Ana"],
])("%s is called %s", (name, called) => {
  expect(firstNameOf({ name })).toBe(called);
});
