import { expect, test } from "vitest";
import { SearchBar } from "./search-bar.ts";

test("the search bar closes once, with its file, and not while anything loads", async () => {
  const pressed: unknown[] = [];
  const bar = new SearchBar(async ({ type, nativeVirtualKeyCode }) =>
    // Without it, the key never gets from the page to the browser.
    pressed.push(nativeVirtualKeyCode === 27 && type),
  );
  bar.close(Promise.resolve());
  await bar.closed;
  expect(pressed).toEqual([]);

  let load = () => {};
  const isLoading = new Promise<void>((resolve) => {
    load = resolve;
  });
  bar.opened();
  bar.close(isLoading);
  await Promise.resolve();
  expect(pressed).toEqual([]);
  load();
  await bar.closed;
  bar.close(Promise.resolve());
  await bar.closed;
  expect(pressed).toEqual(["rawKeyDown", "keyUp"]);
});
