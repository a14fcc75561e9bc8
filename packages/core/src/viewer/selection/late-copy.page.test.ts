/*
 * Checks askForCopy with a simulated copy command, once with the page in focus and once without.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { askForCopy } from "./late-copy.ts";

test.each([
  ["is answered whatever the browser has marked", true],
  ["leaves the clipboard to whoever went on elsewhere", false],
])("a late copy %s", (_name, isHere) => {
  const asked = vi.spyOn(document, "execCommand").mockImplementation(() => {
    const event = new ClipboardEvent("copy", { bubbles: true, cancelable: true });
    // dispatchEvent gives false once the event's default is prevented, so an answered copy counts
    // as done.
    return !document.body.dispatchEvent(event);
  });
  // Without focus askForCopy returns before the command, so no answer is called.
  const focus = vi.spyOn(document, "hasFocus").mockReturnValue(isHere);
  onTestFinished(() => {
    asked.mockRestore();
    focus.mockRestore();
  });
  const answer = vi.fn((event: ClipboardEvent) => event.preventDefault());
  expect(askForCopy(document, answer)).toBe(isHere);
  expect(answer).toHaveBeenCalledTimes(isHere ? 1 : 0);
});
