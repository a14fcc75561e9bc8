/*
 * Counts the changes to the status element's children, to show that repeating a state writes
 * nothing.
 */
import { expect, test } from "vitest";
import { LoadingOverlay } from "./loading-overlay.ts";

test("a status that has not changed is not read out again", () => {
  const overlay = new LoadingOverlay(document.createElement("div"), "Loading slide");
  const changes = new MutationObserver(() => {});
  changes.observe(overlay.status, { childList: true });
  overlay.setLoading(true);
  overlay.setLoading(true);
  // Taking the records also empties the queue, so the count below starts from nothing again.
  expect(changes.takeRecords().length).toBe(1);
  expect([overlay.layer.style.display, overlay.status.textContent]).toEqual([
    "flex",
    "Loading slide",
  ]);
  overlay.setLoading(false);
  overlay.setLoading(false);
  expect(changes.takeRecords().length).toBe(1);
  expect([overlay.layer.style.display, overlay.status.textContent]).toEqual(["none", ""]);
});
