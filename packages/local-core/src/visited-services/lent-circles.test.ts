/*
 * Checks when an agent can take a noted question, with one `OwnQuestions` carrying its state
 * through the whole test under a faked clock.
 */
import { afterEach, expect, test, vi } from "vitest";
import { OwnQuestions } from "./lent-circles.ts";

afterEach(() => void vi.useRealTimers());

test("a question of the owner speaks for one answer in its conversation, and not for ever", () => {
  vi.useFakeTimers();
  const questions = new OwnQuestions();
  for (const place of ["session:a", "session:b", "group:c"]) questions.note(place, "1", " Hello ");
  questions.showAgent("session:a", "coder");
  expect(questions.take("session:a", "another")).toBeUndefined();
  expect(questions.take("session:a", "coder")).toBe("Hello");
  expect(questions.take("session:a", "coder")).toBeUndefined();
  expect(questions.take("group:c", "coder")).toBeUndefined();
  // Two hours on, the "Hello" noted in session:b has lapsed: once "Again" is taken, nothing is
  // left there.
  vi.advanceTimersByTime(2 * 60 * 60_000);
  questions.note("session:b", "2", "Again");
  expect(questions.take("session:b", "coder")).toBe("Again");
  expect(questions.take("session:b", "coder")).toBeUndefined();
});
