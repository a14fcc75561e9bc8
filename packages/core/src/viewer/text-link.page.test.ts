/*
 * Makes a bare span into a link, then moves the pointer over it, clicks it and presses Enter. The
 * cases differ in whether the link may be followed, which decides the count of calls and the look
 * of the element.
 */
import { expect, test, vi } from "vitest";
import { makeLink } from "./text-link.ts";

test.each([
  [{ kind: "external", url: "https://example.org/" }, true, "https://example.org/"],
  [{ kind: "internal", ref: "end" }, true, ""],
  // These wouldn't be opened.
  [{ kind: "external", url: "http://example.org/" }, false, "http://example.org/"],
  [{ kind: "external", url: "mailto:me@example.org" }, false, "mailto:me@example.org"],
] as const)("%o is offered as a link: %s", (link, isOffered, title) => {
  const element = document.createElement("span");
  const follow = vi.fn();
  makeLink(element, link, follow);
  element.dispatchEvent(new PointerEvent("pointermove"));
  element.click();
  element.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  // One call comes from the click, one from Enter.
  expect(follow).toHaveBeenCalledTimes(isOffered ? 2 : 0);
  const { style, role, tabIndex } = element;
  // A span that was left alone has no role, and its tabIndex reads -1.
  expect([style.cursor, role, tabIndex]).toEqual(
    isOffered ? ["pointer", "link", 0] : ["", null, -1],
  );
  // An external address is shown even where it can't be followed.
  expect(element.title).toBe(title);
});
