/*
 * Types through the browser's own input, because keepTypedEarly ignores key events that a script
 * makes.
 */
import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { keepTypedEarly } from "./typed-early.ts";

test("What is typed before a page is there is told once, unless its reader has turned elsewhere", async () => {
  const take = keepTypedEarly();
  await userEvent.keyboard("Dea{Backspace}ar Ivy{Enter}{Control>}k{/Control}Moss{Enter}");
  // Backspace takes the "a" of "Dea"; Control+k ends the keeping, so "Moss" is lost.
  expect([take(), take()]).toEqual(["Dear Ivy\n", ""]);
  const takeLater = keepTypedEarly();
  await userEvent.keyboard("stray");
  const button = document.body.appendChild(document.createElement("button"));
  onTestFinished(() => button.remove());
  // Focus forgets "stray" and stops the listening.
  button.focus();
  await userEvent.keyboard("s");
  expect(takeLater()).toBe("");
});
