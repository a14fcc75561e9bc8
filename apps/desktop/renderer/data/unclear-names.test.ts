/*
 * Gives `unclearNames` five members and an agent's name, and expects the addresses of four: only
 * Ben, who resembles nobody, is left out.
 */
import { expect, test } from "vitest";
import { unclearNames } from "./unclear-names.ts";

test("who looks like a colleague, an agent or the application is told by address", () => {
  const members = ["Ann", "\u0410nn", "Ben", "Mi1o", "0rvane support"].map((name, index) => ({
    user_id: `u${index}`,
    name,
    email: `${index}@x.y`,
  }));
  const found = unclearNames(members, ["Milo"]);
  expect([...found]).toEqual([0, 1, 3, 4].map((index) => [`u${index}`, `${index}@x.y`]));
});
