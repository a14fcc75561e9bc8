/*
 * Walks one bar through closing while shut, closing while something loads, and a repeated close,
 * counting the presses of the key.
 */
import { expect, test, vi } from "vitest";
import { SearchBar } from "./search-bar.ts";

test("the search bar closes once, with its file, and not while anything loads", async () => {
  const pressEscape = vi.fn(async () => undefined);
  const bar = new SearchBar(pressEscape);
  bar.close(Promise.resolve());
  await bar.closed;
  expect(pressEscape).not.toHaveBeenCalled();

  let load = () => {};
  const isLoading = new Promise<void>((resolve) => {
    load = resolve;
  });
  bar.opened();
  bar.close(isLoading);
  // Lets waiting callbacks run, so a press that did not wait for `isLoading` would show.
  await Promise.resolve();
  expect(pressEscape).not.toHaveBeenCalled();
  load();
  await bar.closed;
  bar.close(Promise.resolve());
  await bar.closed;
  expect(pressEscape).toHaveBeenCalledOnce();
});
