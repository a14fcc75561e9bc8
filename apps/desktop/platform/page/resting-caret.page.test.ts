/*
 * Tries the resting caret in a real browser: a key in a field starts the delayed animation, which
 * is ended by hand instead of waited for, and a focused menu must be left with none.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { restCaret } from "./resting-caret.ts";

test("a caret rests after a pause, and nothing else is kept waiting for it", async () => {
  restCaret();
  document.body.innerHTML = `<input /><div role="menu" tabindex="0">A menu</div>`;
  const [field, menu] = document.body.children as unknown as [HTMLInputElement, HTMLElement];
  field.focus();
  await userEvent.keyboard("a");
  const [rest] = field.getAnimations();
  rest?.finish();
  expect(getComputedStyle(field).getPropertyValue("caret-animation")).toBe("manual");
  // The next key cancels that animation, whose forwards fill would otherwise go on holding the
  // caret still.
  await userEvent.keyboard("b");
  expect(getComputedStyle(field).getPropertyValue("caret-animation")).toBe("auto");
  menu.focus();
  await userEvent.keyboard("{Escape}");
  // Whatever fades out is taken away once nothing moves on it.
  expect(menu.getAnimations()).toEqual([]);
});
