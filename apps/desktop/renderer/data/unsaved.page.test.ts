/*
 * Types a letter every 100 ms of fake time and checks after each that fewer than three are still
 * unsaved.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { Unsaved } from "./unsaved.ts";

test("whoever types without a pause has all but the last moment saved", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const unsaved = new Unsaved();
  const saved: string[] = [];
  let text = "";
  for (const letter of "a thought that nobody interrupts") {
    text += letter;
    // `push` returns the new length, so each save counts as successful and is not tried again.
    unsaved.keep("composer", text, async (latest) => saved.push(latest) > 0);
    await vi.advanceTimersByTimeAsync(100);
    expect(text.length - (saved.at(-1)?.length ?? 0)).toBeLessThan(3);
  }
  // Whoever waits for the disk between two letters gains nothing.
  expect(saved.length).toBeLessThan(text.length);
});
