/*
 * Feeds layOutInSlices a hand-made generator of three pages and notes in one list when pages are
 * made and shown, so that the order alone proves that the layout waits for the first page.
 */
import { expect, test, vi } from "vitest";
import type { FreshPage } from "../layout/laid-out-page.ts";
import { layOutInSlices } from "./lay-out-in-slices.ts";

test("pages that nobody waits for are laid out when the first has been shown", async () => {
  let now = 0;
  // Each reading of the clock is 100 ms after the last, though no work takes that long.
  vi.spyOn(performance, "now").mockImplementation(() => (now += 100));
  const order: string[] = [];
  function* layOut() {
    for (const pageIndex of [0, 1, 2]) {
      order.push(`page ${pageIndex}`);
      yield { page: { pageIndex } } as FreshPage;
    }
    return [];
  }
  await layOutInSlices(layOut(), {
    store: (page) => page,
    keep: (page) => page,
    isWanted: () => true,
    rests: true,
    announceFrom: 1,
    onPages: (pages) =>
      pages.length === 1
        ? new Promise((resolve) => {
            setTimeout(() => {
              order.push("shown");
              resolve();
            }, 5);
          })
        : undefined,
  });
  vi.restoreAllMocks();
  expect(order).toEqual(["page 0", "shown", "page 1", "page 2"]);
});
