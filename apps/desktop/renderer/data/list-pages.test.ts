/*
 * Checks how renewPages joins a new first page to the held items 4, 3, 2, 1 with cursor 0, and
 * which cursor it keeps.
 */
import { expect, test } from "vitest";
import { renewPages } from "./list-pages.ts";

/**
 * Each character becomes one item, so "54" is a page of the ids 5 and 4.
 */
const page = (ids: string, next_cursor: string | null) => ({
  items: [...ids].map((id) => ({ id })),
  next_cursor,
});

test.each([
  ["what newer items pushed off the first page", page("54", "3"), "54321", "0"],
  ["no item that is gone", page("3", "2"), "321", "0"],
  ["nothing that a gap parts from it", page("98", "7"), "98", "7"],
  ["nothing behind a first page that is the only one", page("4", null), "4", null],
  ["nothing once all are gone", page("", null), "", null],
])("Pages read earlier keep %s", (_name, first, kept, cursor) => {
  const { items, next_cursor } = renewPages(page("4321", "0"), first);
  expect([items.map(({ id }) => id).join(""), next_cursor]).toEqual([kept, cursor]);
});
