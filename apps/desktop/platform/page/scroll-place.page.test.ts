/*
 * Plays a reader of a long PDF: a scroll right after a trusted click counts as a link followed,
 * and the trail must keep that one place.
 */
import { afterEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { followTrail } from "./scroll-place.ts";

afterEach(() => {
  document.body.replaceChildren();
});

const scrolled = () =>
  new Promise((resolve) => void addEventListener("scroll", resolve, { once: true }));

test("Back leads to where a link in a PDF was followed, and to no other place", async () => {
  const pages = document.createElement("div");
  pages.style.height = "9000px";
  const text = document.createElement("p");
  text.textContent = "See page 7";
  text.style.cssText = "position: fixed; top: 0";
  document.body.append(text, pages);
  const goBack = followTrail(true);
  const moveTo = async (top: number) => {
    // followTrail listened first, so it has handled the scroll by the time this resolves.
    const isThere = scrolled();
    scrollTo({ top, behavior: "instant" });
    await isThere;
  };
  await moveTo(500);
  await userEvent.click(text);
  await moveTo(4000);
  await moveTo(4500);
  await userEvent.click(text);
  // The key drops the 4500 that the second click noted, so 500 stays alone on the trail.
  await userEvent.keyboard("{Shift}");
  await moveTo(6000);

  expect(goBack()).toBe(true);
  expect(Math.abs(scrollY - 500)).toBeLessThan(2);
  expect(goBack()).toBe(false);
});
