/*
 * Draws the real picker in a browser page and drives it by clicks and keys, so that focus, layout
 * and scrolling are the browser's own. Before a test runs, a fresh picker is drawn with its search
 * field focused; the tests rely on that when they type without a click. The one spy for picks is
 * shared and cleared between tests.
 */
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../design/styles.css";
import { EmojiPicker } from "./emoji-picker.tsx";

const onPick = vi.fn();
let root: Root;

// The emoji arrive asynchronously, so the wait for the first one keeps a test from pressing keys
// while the skeleton is still shown.
beforeEach(async () => {
  onPick.mockClear();
  const container = document.body.appendChild(document.createElement("div"));
  container.style.width = "320px";
  root = createRoot(container);
  root.render(<EmojiPicker value="" focusSearch onPick={onPick} />);
  await expect.element(page.getByRole("radio", { name: "😀", exact: true })).toBeVisible();
});

afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

/**
 * Counts the radios present in the document, on screen or not, which is how a test sees how much
 * of the list exists.
 */
const drawn = () => document.querySelectorAll("[role=radio]").length;
const focused = () => document.activeElement?.textContent;

test("Of 1,900 emoji only those near the sight are drawn, wherever it is", async () => {
  expect(drawn()).toBeLessThan(150);
  await page.getByRole("tab").last().click();
  const first = page.getByRole("radio", { name: "🏁" });
  await expect.element(first).toBeInViewport();
  const title = page.getByRole("heading").last().element();
  expect(first.element().getBoundingClientRect().top).toBeCloseTo(
    title.getBoundingClientRect().bottom,
  );
  await expect.element(page.getByRole("tab").last()).toHaveAttribute("aria-selected", "true");
  expect(drawn()).toBeLessThan(150);
});

test("Keys go through all of them, from the search field to the last one", async () => {
  await userEvent.keyboard("{ArrowDown}");
  expect(focused()).toBe("😀");
  await userEvent.keyboard("{ArrowDown>60/}");
  await userEvent.keyboard("{ArrowRight}");
  const there = document.activeElement as HTMLElement;
  expect(there.getAttribute("role")).toBe("radio");
  const frame = page.getByRole("radiogroup").element().getBoundingClientRect();
  const { top, bottom } = there.getBoundingClientRect();
  expect(top).toBeGreaterThan(frame.top);
  expect(bottom).toBeLessThanOrEqual(frame.bottom + 1);
  // Two presses more than went down: the surplus must stay in the grid, because Enter in an empty
  // search field picks nothing.
  await userEvent.keyboard("{ArrowUp>62/}");
  await userEvent.keyboard("{ArrowLeft}{Enter}");
  expect(onPick).toHaveBeenCalledExactlyOnceWith("😀");
});

test("Enter takes the first that a search finds", async () => {
  await userEvent.keyboard("{Enter}");
  expect(onPick).not.toHaveBeenCalled();
  await userEvent.keyboard("rocket{Enter}");
  expect(onPick).toHaveBeenCalledExactlyOnceWith("🚀");
});

test("The keys still go on when the emoji that had the focus was scrolled away", async () => {
  await userEvent.keyboard("{ArrowDown}");
  const grid = page.getByRole("radiogroup").element();
  grid.scrollTop = 4000;
  // The focused radio leaves the document some time after the scroll, so the test waits until the
  // grid itself holds the focus.
  await vi.waitFor(() => expect(document.activeElement).toBe(grid));
  await userEvent.keyboard("{ArrowDown}");
  expect(document.activeElement?.getAttribute("role")).toBe("radio");
  // A key that started over from the first emoji would bring the scroll position back near 0.
  expect(grid.scrollTop).toBeGreaterThan(3500);
});
