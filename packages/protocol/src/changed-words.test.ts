/*
 * Checks that a caret stays beside the same words after the text around it was changed.
 */
import { expect, test } from "vitest";
import { placeAfterChange } from "./changed-words.ts";

test.each([
  ["Dear Be|n", "From home\nDear Ben\nSoon", "From home\nDear Be|n\nSoon"],
  ["|Dear Ben", "From home\nDear Ben", "From home\n|Dear Ben"],
  ["Dear Ben| and Ann", "Dear old Kim and Ann, hello", "Dear old Kim| and Ann, hello"],
  ["Milk\nBread|", "Milk\nBread\nEggs", "Milk\nBread|\nEggs"],
  ["Milk\nBread| and tea", "Milk", "Milk|"],
  ["我们|明天见", "好的,我们后天见", "好的,我们|后天见"],
])("a caret at %j is at its place in %j", (before, now, after) => {
  // The bar marks the caret: its index is the position, and it is removed before comparing.
  const place = placeAfterChange(before.replace("|", ""), now)(before.indexOf("|"));
  expect(`${now.slice(0, place)}|${now.slice(place)}`).toBe(after);
});
